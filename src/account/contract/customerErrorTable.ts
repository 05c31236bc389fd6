/*
 * Defines how the app describes each failure it can name: its state, what the person can do,
 * whether to retry, what it means to code, and the words to show. General failures come first,
 * then descriptions shared by several codes, then the table from server codes to both. That table
 * is turned into a map in which every entry carries the code it was found by. The classification
 * module looks a code up in the map and falls back on a general failure when it isn't there. From
 * that module this one takes types only, so the two don't load each other in a circle.
 */
import { serverProductName } from '../../ui/texts/serverProductName.ts';
import type {
  CustomerErrorClassification,
  CustomerErrorState,
  CustomerUserState,
} from './CustomerErrorClassification.ts';
import { type Meaning, meanings } from './Meaning.ts';

/**
 * Picked from the finished classification, so a change to one of these fields there is checked
 * here as well. retryable and means are separate answers: an expired session is retryable, yet its
 * meaning ends the session at the first refused renewal.
 */
type Kind = Pick<CustomerErrorClassification, 'state' | 'userState' | 'retryable' | 'terminal' | 'means'>;

/** A failure in this app's words. Where it may be told better, the server's own sentence comes first. */
type Words = { title: string } & ({ message: string } | { unlessTold: string });

/**
 * Which of the two texts an entry has decides whose words are shown. With message, the app's
 * sentence stands and the server's is ignored. With unlessTold, the server's sentence is shown,
 * and the app's own only fills in when the server's is missing or blank. An entry with both would
 * show message, because that one is tested for first.
 */
export type CustomerErrorKind = Kind & Words & { code: string };

/** Nothing is gained by trying again. */
const stops = (
  state: CustomerErrorState,
  userState: CustomerUserState,
  means: Meaning = meanings.refused,
): Kind => ({ state, userState, retryable: false, terminal: true, means });

/**
 * The counterpart of stops, for failures that may be over when the same request is made again. The
 * default meaning, notNow, has no limit after which a session ends, so a renewal that keeps
 * failing for lack of a network doesn't sign anybody out. With the default of stops, ten minutes
 * of such refusals would. Pass a meaning of its own where the server has really decided something,
 * as sessionExpired does. The unknown failure uses neither helper, since it is neither retryable
 * nor terminal.
 */
const passes = (
  state: CustomerErrorState,
  userState: CustomerUserState,
  means: Meaning = meanings.notNow,
): Kind => ({ state, userState, retryable: true, terminal: false, means });

/** What a failure is when nothing more exact is known. Each has the code it goes by if it came without one. */
export const commonErrors = {
  requestRejected: {
    code: 'request_rejected',
    ...stops('requestRejected', 'supportRequired'),
    title: 'Request rejected',
    message: `${serverProductName} rejected the request.`,
  },
  requestCancelled: {
    code: 'request_cancelled',
    ...passes('requestRejected', 'supportRequired'),
    title: 'Request rejected',
    message: 'Request was cancelled. Try again when you are ready.',
  },
  sessionExpired: {
    code: 'session_expired',
    ...passes('sessionExpired', 'signInAgain', meanings.newSession),
    title: 'Session expired',
    message: 'Please sign in again.',
  },
  accessDenied: {
    code: 'access_denied',
    ...stops('requestRejected', 'accessDisabled'),
    title: 'Access denied',
    message: 'This account or device cannot use the app. Ask your administrator about it.',
  },
  approvalPending: {
    code: 'customer_admin_review_required',
    ...stops('approvalPending', 'waitingForApproval', meanings.notYetLetIn),
    title: 'Approval pending',
    message: 'This device is waiting for approval. Ask your manager to approve it.',
  },
  approvalRejected: {
    code: 'customer_admin_rejected',
    ...stops('approvalRejected', 'accessDisabled', meanings.notLetIn),
    title: 'Registration rejected',
    unlessTold:
      'This device was not let in. Ask your manager about it, or sign in on a device you used before.',
  },
  duplicateDevice: {
    code: 'duplicate_device',
    ...stops('duplicateDevice', 'waitingForApproval', meanings.notYetLetIn),
    title: 'Registration already submitted',
    message: 'This device has already asked to be let in. Wait until it is approved, then sign in.',
  },
  deviceDisabled: {
    code: 'device_disabled',
    ...stops('deviceDisabled', 'accessDisabled', meanings.notLetIn),
    title: 'Device disabled',
    message: 'This device is switched off for your account. Ask your administrator about it.',
  },
  userDisabled: {
    code: 'user_disabled',
    ...stops('userDisabled', 'accessDisabled', meanings.notLetIn),
    title: 'Account disabled',
    message: 'This account is switched off. Ask your manager to switch it back on.',
  },
  channelDenied: {
    code: 'channel_denied',
    ...stops('channelDenied', 'policyDenied', meanings.channelClosed),
    title: 'Channel unavailable',
    message: 'Customer policy did not allow this channel.',
  },
  zonePolicyDenied: {
    code: 'zone_policy_denied',
    ...stops('zonePolicyDenied', 'policyDenied'),
    title: 'Location policy denied',
    message: 'Customer zone policy did not allow this session.',
  },
  rtcAdmissionDenied: {
    code: 'rtc_admission_denied',
    ...stops('rtcAdmissionDenied', 'policyDenied', meanings.offTheChannel),
    title: 'Channel unavailable',
    message: 'Customer policy did not allow this channel session.',
  },
  rateLimited: {
    code: 'rate_limited',
    ...passes('rateLimited', 'retryLater'),
    title: 'Try again later',
    message: 'Too many requests. Please wait and try again.',
  },
  networkUnavailable: {
    code: 'network_unavailable',
    ...passes('networkUnavailable', 'connectionUnavailable'),
    title: `${serverProductName} unavailable`,
    message: 'Check your connection and try again.',
  },
  notLetThrough: {
    code: 'not_let_through',
    ...passes('networkUnavailable', 'connectionUnavailable', meanings.unclear),
    title: `${serverProductName} unavailable`,
    message: `Something on the way to ${serverProductName} blocks the connection. Try again, or use another network.`,
  },
  timeout: {
    code: 'timeout',
    ...passes('timeout', 'connectionUnavailable'),
    title: 'Request timed out',
    message: `${serverProductName} did not respond in time. Try again.`,
  },
  serviceUnavailable: {
    code: 'service_unavailable',
    ...passes('serviceUnavailable', 'retryLater'),
    title: 'Service unavailable',
    message: `${serverProductName} is unavailable. Please try again later.`,
  },
  serverError: {
    code: 'server_error',
    ...passes('serverError', 'retryLater'),
    title: 'Service error',
    message: `${serverProductName} could not complete the request. Try again.`,
  },
  unknown: {
    code: 'unknown_error',
    state: 'unknown',
    userState: 'unknown',
    retryable: false,
    terminal: false,
    means: meanings.refused,
    title: 'Request failed',
    message: 'Corvane could not complete the request.',
  },
  malformedResponse: {
    code: 'malformed_response',
    ...stops('malformedResponse', 'supportRequired'),
    title: 'Service response unavailable',
    message: `Corvane could not read the ${serverProductName} response.`,
  },
} satisfies Record<string, CustomerErrorKind>;

/**
 * Has the same state as a disabled account but other words: unlessTold lets the server's sentence
 * about the ban through, where userDisabled has a fixed message. The meaning notLetIn has a limit
 * of 0 milliseconds, so a session is over at the first renewal refused this way. There is no code
 * here because two codes share the entry, and each gets its own when the map is built.
 */
const banned = {
  ...stops('userDisabled', 'accessDisabled', meanings.notLetIn),
  title: 'You cannot sign in',
  unlessTold:
    'A warning on this account stops it signing in. Ask your operator what it is for and when it ends.',
};

/**
 * The message is fixed, so both codes show the same sentence whatever the server adds. It doesn't
 * say which of the two was wrong. password_managed_by_system has the same state and meaning but is
 * kept apart, because there the server's own sentence may be shown.
 */
const wrongPassword = {
  ...stops('invalidCredentials', 'checkCredentials', meanings.newSession),
  title: 'Login failed',
  message: 'Username or password is incorrect.',
};

/**
 * The 10 characters are only what the app says when the server sends no sentence; nothing here
 * measures a password. If the server explains its own rule, that text is shown instead. The
 * default meaning of stops applies: it is the request that was refused, not the person.
 */
const passwordTooShort = {
  ...stops('requestRejected', 'checkCredentials'),
  title: 'Check what you typed',
  unlessTold: 'Choose a password of at least 10 characters.',
};

/**
 * Retryable, but its meaning asks for another admission, not for another session. Two of its codes
 * are also searched for inside sentences: "Error: missing RTC admission" is normalized to
 * "error:_missing_rtc_admission", which contains missing_rtc_admission and so leads here.
 * rtc_token_missing isn't on that list and has to arrive as the exact code.
 */
const admissionMissing = {
  ...passes('rtcAdmissionMissing', 'retryLater', meanings.newAdmission),
  title: 'Connection not ready',
  message: 'Request channel access before connecting to voice.',
};

/**
 * Differs from a missing admission in its state and words only. It must not be swapped for
 * sessionExpired: that one means a new session and ends the old one at once, while here the
 * account's session has nothing wrong with it and a new admission may be enough.
 */
const admissionExpired = {
  ...passes('rtcAdmissionExpired', 'retryLater', meanings.newAdmission),
  title: 'Connection expired',
  message: 'Request channel access again before connecting to voice.',
};

/**
 * Stops the attempt and shows it, unlike a missing or expired admission, which may be retried. The
 * meaning is still newAdmission, so code that asks it learns that another admission may let the
 * person in, even though the same one won't. Codes about a mismatched channel or an outdated
 * policy revision lead here too.
 */
const admissionInvalid = {
  ...stops('rtcAdmissionInvalid', 'policyDenied', meanings.newAdmission),
  title: 'Voice access denied',
  message: 'Customer policy did not allow this voice connection.',
};

/**
 * Keys must be written as normalizeCode leaves a code: lower case, with underscores for spaces and
 * hyphens. It doesn't split words, so "BlacklistDenied" becomes "blacklistdenied", which is why
 * that spelling has its own key beside blacklist_denied. Codes that share an entry keep their own
 * name: device_pending shows the words of approvalPending but is reported as device_pending. A
 * code left out, such as access_denied, is judged by the HTTP status and has an unclear meaning.
 * Look codes up in knownErrors, not here: a plain object would also answer to inherited names such
 * as "constructor".
 */
const byCode: Readonly<Record<string, Kind & Words>> = {
  customer_account_banned: banned,
  account_banned: banned,

  guest_access_closed: {
    ...stops('requestRejected', 'policyDenied'),
    title: 'Guest access',
    unlessTold: 'Guest access is not turned on here.',
  },
  guest_code_required: {
    ...stops('requestRejected', 'policyDenied'),
    title: 'Guest access',
    unlessTold: 'This branch asks guests for a guest code.',
  },
  guest_code_wrong: {
    ...stops('requestRejected', 'policyDenied'),
    title: 'Guest access',
    unlessTold: 'That guest code is not right.',
  },
  guest_code_locked: {
    ...passes('rateLimited', 'retryLater'),
    title: 'Guest access',
    unlessTold: 'Too many wrong guest codes. Try again in a few minutes.',
  },
  guest_capacity_full: {
    ...passes('rateLimited', 'retryLater'),
    title: 'Guest access',
    unlessTold: 'Every guest place is taken right now. Try again later.',
  },
  guest_visit_ended: {
    ...stops('requestRejected', 'policyDenied', meanings.visitOver),
    title: 'Guest access',
    unlessTold: 'Your guest visit has ended.',
  },

  customer_auth_too_many_attempts: {
    ...passes('rateLimited', 'retryLater'),
    title: 'Too many wrong passwords',
    unlessTold: 'Too many wrong passwords. Wait a little and try again.',
  },
  customer_auth_invalid_credentials: wrongPassword,
  invalid_credentials: wrongPassword,
  password_managed_by_system: {
    ...stops('invalidCredentials', 'checkCredentials', meanings.newSession),
    title: 'Use your workplace password',
    unlessTold:
      'Your password is the one your workplace gave you. Sign in with it, and change it or get a new one there.',
  },

  branch_not_found: {
    ...stops('requestRejected', 'checkCredentials', meanings.noSuchBranch),
    title: 'Check the address',
    message: 'This server has no branch with that code. Use the address on its own, or ask your admin.',
  },
  branch_mismatch: {
    ...stops('requestRejected', 'checkCredentials', meanings.noSuchBranch),
    title: 'Check the address',
    message: 'That branch code does not belong to this address. Check it with your admin.',
  },
  branch_not_named: {
    ...stops('requestRejected', 'checkCredentials'),
    title: 'Check the address',
    unlessTold: 'Open this branch at its own address, or add its code to the address. Ask your admin for it.',
  },
  customer_auth_wrong_branch: {
    ...stops('invalidCredentials', 'checkCredentials', meanings.otherBranch),
    title: 'Wrong branch',
    message: 'Your account is not on that branch. Sign in with your own branch code, or ask your admin.',
  },

  activation_code_invalid: {
    ...stops('invalidCredentials', 'checkCredentials', meanings.newSession),
    title: 'That code does not work',
    unlessTold: 'That activation code does not work. Ask for a new one.',
  },
  activation_password_too_short: passwordTooShort,
  password_too_short: passwordTooShort,
  activation_email_required: {
    ...stops('requestRejected', 'checkCredentials'),
    title: 'Check what you typed',
    unlessTold: 'Enter your email address. You will sign in with it.',
  },
  activation_email_mismatch: {
    ...stops('requestRejected', 'checkCredentials'),
    title: 'Check what you typed',
    unlessTold: 'Use the email address your manager has for you.',
  },
  activation_email_taken: {
    ...stops('requestRejected', 'checkCredentials'),
    title: 'Check what you typed',
    unlessTold: 'That email address already has an account. Use another one.',
  },

  customer_auth_invalid_token: commonErrors.sessionExpired,
  invalid_session: commonErrors.sessionExpired,
  session_expired: commonErrors.sessionExpired,
  expired_session: commonErrors.sessionExpired,
  unauthorized: { ...commonErrors.sessionExpired, means: meanings.unclear },
  password_change_required: { ...commonErrors.accessDenied, means: meanings.newPassword },

  customer_admin_review_required: commonErrors.approvalPending,
  customer_device_pending: commonErrors.approvalPending,
  device_pending: commonErrors.approvalPending,
  approval_pending: commonErrors.approvalPending,

  customer_admin_rejected: commonErrors.approvalRejected,
  customer_device_rejected: commonErrors.approvalRejected,
  approval_rejected: commonErrors.approvalRejected,
  device_rejected: commonErrors.approvalRejected,
  customer_joining_closed: {
    ...stops('approvalRejected', 'accessDisabled', meanings.notLetIn),
    title: 'Registration is closed',
    unlessTold:
      'This branch is not taking new members from the app. Ask your admin for an account, then sign in with it.',
  },
  customer_branch_full: {
    ...stops('approvalRejected', 'accessDisabled', meanings.notLetIn),
    title: 'Branch is full',
    unlessTold: 'This branch has no room for new members right now. Ask your admin.',
  },
  customer_device_limit_reached: {
    ...stops('approvalRejected', 'accessDisabled', meanings.notLetIn),
    title: 'Device limit reached',
    unlessTold:
      'This account has reached the number of devices your admin allows. Sign in on the device you used before, or ask your admin to remove one.',
  },
  customer_device_kind_not_allowed: {
    ...stops('approvalRejected', 'accessDisabled', meanings.notLetIn),
    title: 'Device not allowed',
    unlessTold:
      'Your admin does not allow this kind of device on this account. Use another device, or ask your admin.',
  },

  duplicate_device: commonErrors.duplicateDevice,
  device_duplicate: commonErrors.duplicateDevice,
  registration_duplicate: commonErrors.duplicateDevice,
  device_disabled: commonErrors.deviceDisabled,
  disabled_device: commonErrors.deviceDisabled,
  customer_account_disabled: commonErrors.userDisabled,
  user_disabled: commonErrors.userDisabled,
  disabled_user: commonErrors.userDisabled,
  account_disabled: commonErrors.userDisabled,

  channel_denied: commonErrors.channelDenied,
  channel_not_allowed: commonErrors.channelDenied,
  channel_permission_denied: commonErrors.channelDenied,
  channel_disabled: commonErrors.channelDenied,
  disabled_channel: commonErrors.channelDenied,
  zone_policy_denied: commonErrors.zonePolicyDenied,
  blacklist_denied: commonErrors.zonePolicyDenied,
  blacklistdenied: commonErrors.zonePolicyDenied,
  whitelist_denied: commonErrors.zonePolicyDenied,
  whitelistdenied: commonErrors.zonePolicyDenied,
  unknown_denied: commonErrors.zonePolicyDenied,
  unknowndenied: commonErrors.zonePolicyDenied,

  // Unlike the others, these are not changed again soon.
  customer_channel_denied: { ...commonErrors.channelDenied, means: meanings.offTheChannel },
  rtc_admission_denied: commonErrors.rtcAdmissionDenied,
  missing_rtc_admission: admissionMissing,
  rtc_admission_required: admissionMissing,
  rtc_token_missing: admissionMissing,
  expired_rtc_admission: admissionExpired,
  rtc_admission_expired: admissionExpired,
  rtc_token_expired: admissionExpired,
  invalid_rtc_admission: admissionInvalid,
  rtc_token_invalid: admissionInvalid,
  wrong_rtc_audience: admissionInvalid,
  channel_mismatch: admissionInvalid,
  policy_mismatch: admissionInvalid,
  rtc_token_replayed: admissionInvalid,
  policy_revision_stale: admissionInvalid,
  policy_revision_mismatch: admissionInvalid,

  rate_limited: commonErrors.rateLimited,
  too_many_requests: commonErrors.rateLimited,
  not_let_through: commonErrors.notLetThrough,
  network_unavailable: commonErrors.networkUnavailable,
  connection_error: commonErrors.networkUnavailable,
  timeout: commonErrors.timeout,
  request_timeout: commonErrors.timeout,
  service_unavailable: commonErrors.serviceUnavailable,
  rtc_service_unavailable: commonErrors.serviceUnavailable,
  malformed_response: commonErrors.malformedResponse,
  malformed_bootstrap_config: commonErrors.malformedResponse,
  malformed_device_registration_response: commonErrors.malformedResponse,
};

/** What each code of the server means. */
export const knownErrors: ReadonlyMap<string, CustomerErrorKind> = new Map(
  Object.entries(byCode).map(([code, kind]) => [code, { ...kind, code }]),
);
