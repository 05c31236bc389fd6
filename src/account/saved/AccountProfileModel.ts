/*
 * Makes accounts from three sources: stored JSON, the answer to a sign-in and the answer to a
 * request to join. Both kinds of answer go through outcomeOf, which settles status, message and
 * refusal, and the caller's values then say whose account it is. What toJson leaves out, fromJson
 * fills with null or false, so a token or a demand for a new password lasts only as long as the
 * object made at sign-in.
 */
import { readObject } from '../../host/readers.ts';
import { enumToken, textForm } from '../../network/contractReaders.ts';
import { parseIsoDate } from '../../network/isoDate.ts';
import { serverProductName } from '../../ui/texts/serverProductName.ts';
import type { CustomerApprovalStateModel } from '../contract/CustomerApprovalStateModel.ts';
import { CustomerDeviceRegistrationResponseModel } from '../contract/CustomerDeviceRegistrationResponseModel.ts';
import { CustomerErrorClassification } from '../contract/CustomerErrorClassification.ts';
import { CustomerLoginResponseModel } from '../contract/CustomerLoginResponseModel.ts';
import type { AccountProfileEntity, AccountStatus } from './AccountProfileEntity.ts';

/** What the answer to a sign-in does not say itself. */
interface SignedInWith {
  id: string;
  serverId: string;
  /** What the person signed in with; their name too, as long as the server says no other. */
  name: string;
  /**
   * Left out or null, the name that was signed in with takes its place.
   */
  loginEmail?: string | null;
  connectionCode?: string | null;
  host?: string | null;
}

/** How an account is read, written and made from what the server answers. */
export const AccountProfileModel = {
  /** Null for what is no object. Earlier versions wrote some of the names with underscores. */
  fromJson(value: unknown): AccountProfileEntity | null {
    const json = readObject(value);
    if (!json) return null;
    // The first key that has a value wins, so the newer spelling goes before the older one. With
    // displayName null and display_name "Anna" the result is "Anna"; an empty string counts as a
    // value and ends the search.
    const text = (...keys: string[]) => {
      const stored = keys.map((key) => json[key]).find((one) => one !== null && one !== undefined);
      return stored === undefined ? null : textForm(stored);
    };
    // Fields that must be text fall back to an empty string, the others to null. The two flags
    // need a real true: the text "true" reads as false.
    return {
      id: text('id') ?? '',
      serverId: text('serverId', 'server_id') ?? '',
      displayName: text('displayName', 'display_name', 'name') ?? '',
      userId: text('userId', 'user_id') ?? '',
      authMode: text('authMode', 'auth_mode') ?? 'user',
      status: statusWords.get(enumToken(json.status)) ?? 'pending',
      token: null,
      statusMessage: text('statusMessage', 'status_message'),
      reasonCode: text('reasonCode', 'reason_code'),
      errorState: CustomerErrorClassification.parseErrorState(text('errorState', 'error_state')),
      userState: CustomerErrorClassification.parseUserState(text('userState', 'user_state')),
      retryable: json.retryable === true,
      terminal: json.terminal === true,
      createdAt: parseIsoDate(text('createdAt', 'created_at') ?? ''),
      loginEmail: text('loginEmail', 'login_email'),
      connectionCode: text('connectionCode', 'connection_code'),
      host: text('host'),
      mustChangePassword: false,
    };
  },

  /** Without the token: secrets are kept elsewhere. What is null is left out, but for the date. */
  toJson({ token: _, mustChangePassword: __, createdAt, ...account }: AccountProfileEntity) {
    // Only null is dropped, so false flags and empty texts are written. A name that is absent
    // reads back as null, which makes the round trip exact.
    const present = Object.entries(account).filter(([, value]) => value !== null);
    return { ...Object.fromEntries(present), createdAt: createdAt?.toISOString() ?? null };
  },

  // The token is taken only if the whole answer lets the person in, even when a session came with
  // a refusal. AccountLocalDataSource relies on this: it takes an account without a token for one
  // that comes back to its old session. Without a server time the device's clock dates the
  // account.
  fromCustomerLogin(
    answer: CustomerLoginResponseModel,
    { id, serverId, name, loginEmail, connectionCode, host }: SignedInWith,
  ): AccountProfileEntity {
    const { approval, user, session } = answer;
    return {
      ...outcomeOf(approval, 'Login approved.'),
      id,
      serverId,
      displayName: user?.displayName ?? name,
      userId: user?.userId ?? '',
      authMode: 'user',
      token: CustomerLoginResponseModel.canEnterApp(answer) ? (session?.accessToken ?? null) : null,
      createdAt: answer.serverTime ?? new Date(),
      loginEmail: loginEmail ?? name,
      connectionCode: connectionCode ?? null,
      host: host ?? null,
      mustChangePassword: answer.mustChangePassword,
    };
  },

  // The fields after the spread must stay after it, because they overrule the outcome: a request
  // is terminal and not retryable even when approved, and a duplicate device hides the status that
  // the server gave. The message and the error state still come from the outcome.
  fromCustomerDeviceRegistration(
    answer: CustomerDeviceRegistrationResponseModel,
    { id, serverId, name }: SignedInWith,
  ): AccountProfileEntity {
    const approved = `This device is approved. Log in with your ${serverProductName} account.`;
    const outcome = outcomeOf(answer.approval, approved);
    return {
      ...outcome,
      id,
      serverId,
      displayName: name,
      userId: answer.registrationId,
      authMode: 'registration_request',
      status: CustomerDeviceRegistrationResponseModel.isDuplicateDevice(answer)
        ? 'duplicate'
        : outcome.status,
      token: null,
      retryable: false,
      terminal: true,
      createdAt: answer.submittedAt ?? new Date(),
      loginEmail: null,
      connectionCode: null,
      host: null,
      mustChangePassword: false,
    };
  },
};

/**
 * Keys must have the form that enumToken returns, or they are never found. "pending" needs no
 * entry, being what fromJson falls back to. "disabled" has none either: outcomeOf has made it
 * "blocked" before an account is stored, so a stored "disabled" would read as "pending".
 */
const statusWords: ReadonlyMap<string, AccountStatus> = new Map([
  ['guest', 'guest'],
  ['approved', 'approved'],
  ['active', 'approved'],
  ['accepted', 'approved'],
  ['rejected', 'rejected'],
  ['reject', 'rejected'],
  ['blocked', 'blocked'],
  ['banned', 'blocked'],
  ['duplicate', 'duplicate'],
  ['duplicate_device', 'duplicate'],
]);

const duplicate =
  'This device already has a registration request. Wait for your manager to approve it or log in if it was approved.';

/** What an approval means for the account, and why it is refused if it is. */
function outcomeOf({ status, reasonCode, message }: CustomerApprovalStateModel, approved: string) {
  if (status === 'approved') {
    // Used only if the server sent no message of its own. An approval with the reason
    // "duplicate_device" stays approved here, but gets the sentence about the earlier request.
    const ownWords = enumToken(reasonCode) === 'duplicate_device' ? duplicate : approved;
    return {
      status,
      statusMessage: message ?? ownWords,
      reasonCode,
      errorState: null,
      userState: null,
      retryable: false,
      terminal: false,
    };
  }
  // The classification gets the server's own status, "disabled" included; only the account's
  // status is changed to "blocked" below. The sentence shown comes from the classification, not
  // from the approval's message.
  const refusal = CustomerErrorClassification.fromApproval(reasonCode, status);
  return {
    status: status === 'disabled' ? ('blocked' as const) : status,
    statusMessage: refusal.message,
    reasonCode,
    errorState: refusal.state,
    userState: refusal.userState,
    retryable: refusal.retryable,
    terminal: refusal.terminal,
  };
}
