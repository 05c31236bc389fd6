/*
 * Pins down how failures from the customer's server and from the voice service become one
 * classification with a state, a code, a text for the person and advice on retrying. The cases
 * follow the order of precedence: first what became of the request, then a known code, then the
 * HTTP status. Further cases cover the loose payloads of the voice service, refused channels,
 * approvals and the names stored with an account. The last test follows a classification into the
 * exception that callers receive.
 */
import { describe, expect, it } from 'vitest';
import { AccountRepositoryException } from './AccountRepositoryException.ts';
import { CustomerErrorClassification } from './CustomerErrorClassification.ts';
import { meanings } from './Meaning.ts';

/**
 * Taken out of their object and called bare, so these functions can't rely on `this`.
 */
const { fromApproval, fromCustomerApi, fromRtcAdmissionDenial, fromRtcSignalingError } =
  CustomerErrorClassification;

describe('CustomerErrorClassification', () => {
  // Each row is tried without a code and with an unknown one. The unknown code does not alter the
  // state, which still comes from the status, but it replaces the default code in its normalised
  // form: 'New Trouble' becomes 'new_trouble'. A 5xx status with no entry of its own, such as 599,
  // is a server error, while 418 stays unknown.
  it.each([
    [400, 'requestRejected', 'request_rejected'],
    [401, 'sessionExpired', 'session_expired'],
    [403, 'requestRejected', 'access_denied'],
    [408, 'timeout', 'timeout'],
    [418, 'unknown', 'unknown_error'],
    [423, 'approvalPending', 'customer_admin_review_required'],
    [425, 'rateLimited', 'rate_limited'],
    [429, 'rateLimited', 'rate_limited'],
    [500, 'serverError', 'server_error'],
    [503, 'serviceUnavailable', 'service_unavailable'],
    [599, 'serverError', 'server_error'],
    [null, 'unknown', 'unknown_error'],
  ])('reads the status %s as %s where no known code is given', (statusCode, state, code) => {
    expect(fromCustomerApi(null, { statusCode })).toMatchObject({ state, code, statusCode });
    expect(fromCustomerApi('New Trouble', { statusCode })).toMatchObject({ state, code: 'new_trouble' });
  });

  it('lets the code win over the status, however it is written', () => {
    // `toEqual` compares the whole object, so a field added to the classification has to be added
    // here. The status 500 is reported but has no say: the state comes from the code, once its
    // spaces, capitals and hyphen are normalised.
    expect(fromCustomerApi(' Session-Expired ', { statusCode: 500 })).toEqual({
      source: 'customerApi',
      state: 'sessionExpired',
      userState: 'signInAgain',
      code: 'session_expired',
      statusCode: 500,
      retryable: true,
      terminal: false,
      means: meanings.newSession,
      title: 'Session expired',
      message: 'Please sign in again.',
    });
  });

  it('looks at what became of the request before it looks at the answer', () => {
    const failure = { statusCode: 401, cancelled: true };
    // All three flags are set, and a timeout outranks the others.
    expect(fromCustomerApi(null, { ...failure, timeout: true, connectionFailure: true }).state).toBe(
      'timeout',
    );
    // A lost connection outranks both the cancellation and the code's own meaning, yet the code is
    // kept for the record.
    expect(fromCustomerApi('unauthorized', { ...failure, connectionFailure: true })).toMatchObject({
      state: 'networkUnavailable',
      code: 'unauthorized',
    });
    // With only the cancellation left, it still beats 'unauthorized' and the status 401, and here
    // the code is replaced too. Otherwise a request that was merely called off would ask the
    // person to sign in again.
    expect(fromCustomerApi('unauthorized', failure)).toMatchObject({
      code: 'request_cancelled',
      retryable: true,
      terminal: false,
    });
  });

  // The columns are the code, the state, the user state and whether a retry makes sense.
  // 'toString' is a name every plain object inherits, so it guards against a lookup that finds
  // inherited members. 'BlacklistDenied' shows that a code written without separators is known as
  // well; it is only lowercased and gets no underscore.
  it.each([
    ['guest_code_wrong', 'requestRejected', 'policyDenied', false],
    ['guest_code_locked', 'rateLimited', 'retryLater', true],
    ['account_banned', 'userDisabled', 'accessDisabled', false],
    ['customer_device_pending', 'approvalPending', 'waitingForApproval', false],
    ['device_rejected', 'approvalRejected', 'accessDisabled', false],
    ['registration_duplicate', 'duplicateDevice', 'waitingForApproval', false],
    ['disabled_channel', 'channelDenied', 'policyDenied', false],
    ['BlacklistDenied', 'zonePolicyDenied', 'policyDenied', false],
    ['rtc_token_missing', 'rtcAdmissionMissing', 'retryLater', true],
    ['policy_revision_stale', 'rtcAdmissionInvalid', 'policyDenied', false],
    ['toString', 'unknown', 'unknown', false],
  ])('knows %s', (code, state, userState, retryable) => {
    expect(fromCustomerApi(code)).toMatchObject({ state, userState, retryable, code: code.toLowerCase() });
  });

  // For an activation code or an administrator's refusal the server's sentence is shown, trimmed;
  // a blank one falls back to the built-in text. For wrong credentials the server's sentence is
  // ignored, so 'No such user.' does not reveal which half was wrong.
  it("shows the server's own sentence only where it knows better", () => {
    const said = (code: string, serverSaid: string) => fromCustomerApi(code, { serverSaid }).message;
    expect(said('activation_code_invalid', ' It ran out on Monday. ')).toBe('It ran out on Monday.');
    expect(said('activation_code_invalid', ' ')).toBe(
      'That activation code does not work. Ask for a new one.',
    );
    expect(said('customer_admin_rejected', 'Ask Grace.')).toBe('Ask Grace.');
    expect(said('customer_auth_invalid_credentials', 'No such user.')).toBe(
      'Username or password is incorrect.',
    );
  });

  // The voice service has no fixed form for its errors, so the code is looked for in nested
  // objects, lists, error messages and running sentences. Blank and null entries are passed over.
  // Where no code is found the state is `serviceUnavailable`, not `unknown` as for the customer's
  // server.
  it.each([
    ['an object in an object', { error: { reason_code: 'RTC token  expired' } }, 'rtcAdmissionExpired'],
    ['the first of the words that say something', { code: ' ', message: 'channel-denied' }, 'channelDenied'],
    ['a list', [null, { error_code: 'rate_limited' }], 'rateLimited'],
    ['a sentence', 'Join refused: channel_denied for you', 'channelDenied'],
    ['an error', new Error('expired_rtc_admission'), 'rtcAdmissionExpired'],
    ['a sentence without a code', 'It broke', 'serviceUnavailable'],
    ['nothing', null, 'serviceUnavailable'],
  ])('finds the code of the voice service in %s', (_what, payload, state) => {
    expect(fromRtcSignalingError(payload)).toMatchObject({ source: 'rtcSignaling', state });
  });

  it('has an answer for every refusal of a channel and every approval', () => {
    // An unknown reason such as 'quota' gives way to the general code, and the refusal is final.
    expect(fromRtcAdmissionDenial('quota')).toMatchObject({
      source: 'rtcAdmission',
      code: 'rtc_admission_denied',
      terminal: true,
    });
    expect(fromRtcAdmissionDenial('channel mismatch').state).toBe('rtcAdmissionInvalid');
    expect(fromRtcSignalingError('rate_limited').message).toBe(
      'Too many requests. Please wait and try again.',
    );
    // Without a code the approval status supplies one. An unknown code like 'by_hand' is kept
    // while the status decides the state, a known one brings its own title, and an empty one
    // counts as none.
    expect(fromApproval(null, 'pending').code).toBe('customer_admin_review_required');
    expect(fromApproval('by_hand', 'rejected')).toMatchObject({ state: 'approvalRejected', code: 'by_hand' });
    expect(fromApproval('customer_branch_full', 'pending').title).toBe('Branch is full');
    expect(fromApproval('', 'disabled').code).toBe('access_denied');
  });

  // A 200 that could not be read is still a failure, so the code must decide here and the status
  // must not.
  it('never takes a status for an answer that could not be read', () => {
    const error = fromCustomerApi('malformed_bootstrap_config', { statusCode: 200 });
    expect(error).toMatchObject({ state: 'malformedResponse', code: 'malformed_bootstrap_config' });
    expect(CustomerErrorClassification.malformedResponse('localContract')).toMatchObject({
      source: 'localContract',
      code: 'malformed_response',
    });
  });

  // Spaces around a stored name are forgiven but its case is not: 'Timeout' gives null. Renaming a
  // state would therefore make names already stored read as null.
  it('reads back the names that are stored with an account', () => {
    expect(CustomerErrorClassification.parseErrorState(' timeout ')).toBe('timeout');
    expect(CustomerErrorClassification.parseErrorState('Timeout')).toBeNull();
    expect(CustomerErrorClassification.parseUserState('retryLater')).toBe('retryLater');
    expect(CustomerErrorClassification.parseUserState(null)).toBeNull();
  });
});

it('an AccountRepositoryException says what the classification says', () => {
  // The status 403 alone would give `requestRejected`; the known code makes it `approvalRejected`.
  const classified = fromCustomerApi('customer_device_limit_reached', { statusCode: 403 });
  // The second argument ends up in `reason` and leaves the code and the message as classified.
  const error = AccountRepositoryException.fromCustomerError(classified, 'two_devices');
  expect(error).toMatchObject({
    message: classified.message,
    title: 'Device limit reached',
    errorState: 'approvalRejected',
    userState: 'accessDisabled',
    reason: 'two_devices',
    retryable: false,
    terminal: true,
  });
  // Built without a classification, so the title is null and `terminal` comes from the
  // constructor's default of true.
  expect(AccountRepositoryException.missingSession('guest sign in')).toMatchObject({
    message: 'Didedido Rarav guest sign in did not include a usable session.',
    code: 'missing_session',
    title: null,
    terminal: true,
  });
});
