import { readObject } from '../../host/readers.ts';
import { textForm } from '../../network/contractReaders.ts';
import type { CustomerApprovalStatus } from './CustomerApprovalStateModel.ts';
import type { CustomerErrorKind } from './customerErrorTable.ts';
import { commonErrors, knownErrors } from './customerErrorTable.ts';
import { type Meaning, meanings } from './Meaning.ts';

export type CustomerErrorSource = 'customerApi' | 'rtcAdmission' | 'rtcSignaling' | 'localContract';

// Saved accounts keep these names, so they stay as they are.
const customerErrorStates = [
  'invalidCredentials',
  'sessionExpired',
  'approvalPending',
  'approvalRejected',
  'duplicateDevice',
  'deviceDisabled',
  'userDisabled',
  'channelDenied',
  'zonePolicyDenied',
  'rtcAdmissionDenied',
  'rtcAdmissionMissing',
  'rtcAdmissionExpired',
  'rtcAdmissionInvalid',
  'rateLimited',
  'networkUnavailable',
  'timeout',
  'serviceUnavailable',
  'malformedResponse',
  'serverError',
  'requestRejected',
  'unknown',
] as const;

const customerUserStates = [
  'checkCredentials',
  'signInAgain',
  'waitingForApproval',
  'accessDisabled',
  'policyDenied',
  'connectionUnavailable',
  'retryLater',
  'supportRequired',
  'unknown',
] as const;

/** What went wrong. */
export type CustomerErrorState = (typeof customerErrorStates)[number];

/** What the person can do about it. */
export type CustomerUserState = (typeof customerUserStates)[number];

/** A failure of the customer's server or of its voice service, in the one form that the app knows. */
export interface CustomerErrorClassification {
  readonly source: CustomerErrorSource;
  readonly state: CustomerErrorState;
  readonly userState: CustomerUserState;
  readonly code: string;
  /** The HTTP status, if there was an answer. */
  readonly statusCode: number | null;
  /** The same request may succeed later without anybody changing anything. */
  readonly retryable: boolean;
  /** What failed must stop here and show it. */
  readonly terminal: boolean;
  /** What code may ask. All else is for the person's eyes, and for what is stored of their account. */
  readonly means: Meaning;
  readonly title: string;
  readonly message: string;
}

interface CustomerApiFailure {
  statusCode?: number | null;
  /** The server's own sentence for the person. */
  serverSaid?: string | null;
  timeout?: boolean;
  connectionFailure?: boolean;
  cancelled?: boolean;
}

export const CustomerErrorClassification = {
  /** The server's code decides first; only an unknown one leaves it to the HTTP status. */
  fromCustomerApi(code: string | null, failure: CustomerApiFailure = {}): CustomerErrorClassification {
    const { statusCode = null, serverSaid = null } = failure;
    return classify(apiErrorKind(normalizeCode(code), failure), 'customerApi', statusCode, serverSaid);
  },

  fromRtcAdmissionDenial(code: string | null): CustomerErrorClassification {
    return classify(knownErrors.get(normalizeCode(code)) ?? commonErrors.rtcAdmissionDenied, 'rtcAdmission');
  },

  /** The voice service reports errors in many shapes: a text, an object in an object, a list. */
  fromRtcSignalingError(payload: unknown): CustomerErrorClassification {
    const code = normalizeCode(reasonCodeIn(payload));
    return classify(knownErrors.get(code) ?? commonErrors.serviceUnavailable, 'rtcSignaling');
  },

  /** Why an account that isn't approved may not come in. */
  fromApproval(reasonCode: string | null, status: CustomerApprovalStatus): CustomerErrorClassification {
    const code = normalizeCode(reasonCode);
    return classify(knownErrors.get(code) ?? withCode(approvalErrors[status], code), 'customerApi');
  },

  malformedResponse(source: CustomerErrorSource, code = ''): CustomerErrorClassification {
    return classify(withCode(commonErrors.malformedResponse, normalizeCode(code)), source);
  },

  /** Of a refusal that the server names. Any other may be the word of something in between. */
  meaningOf: (code: string): Meaning => knownErrors.get(normalizeCode(code))?.means ?? meanings.unclear,

  parseErrorState: (text: string | null): CustomerErrorState | null =>
    customerErrorStates.find((state) => state === text?.trim()) ?? null,

  parseUserState: (text: string | null): CustomerUserState | null =>
    customerUserStates.find((state) => state === text?.trim()) ?? null,
};

const approvalErrors: Readonly<Record<CustomerApprovalStatus, CustomerErrorKind>> = {
  pending: commonErrors.approvalPending,
  rejected: commonErrors.approvalRejected,
  disabled: { ...commonErrors.accessDenied, means: meanings.notLetIn },
  approved: commonErrors.unknown,
};

const statusErrors: ReadonlyMap<number, CustomerErrorKind> = new Map([
  [400, commonErrors.requestRejected],
  [401, { ...commonErrors.sessionExpired, means: meanings.unclear }],
  [403, commonErrors.accessDenied],
  [408, commonErrors.timeout],
  [423, commonErrors.approvalPending],
  [425, commonErrors.rateLimited],
  [429, commonErrors.rateLimited],
  [502, commonErrors.serviceUnavailable],
  [503, commonErrors.serviceUnavailable],
  [504, commonErrors.serviceUnavailable],
]);

function apiErrorKind(code: string, failure: CustomerApiFailure): CustomerErrorKind {
  if (failure.timeout) return withCode(commonErrors.timeout, code);
  if (failure.connectionFailure) return withCode(commonErrors.networkUnavailable, code);
  if (failure.cancelled) return commonErrors.requestCancelled;
  const status = failure.statusCode ?? 0;
  const byStatus =
    statusErrors.get(status) ?? (status >= 500 ? commonErrors.serverError : commonErrors.unknown);
  return knownErrors.get(code) ?? withCode(byStatus, code);
}

function withCode(kind: CustomerErrorKind, code: string): CustomerErrorKind {
  return code ? { ...kind, code } : kind;
}

function classify(
  kind: CustomerErrorKind,
  source: CustomerErrorSource,
  statusCode: number | null = null,
  serverSaid: string | null = null,
): CustomerErrorClassification {
  return {
    source,
    state: kind.state,
    userState: kind.userState,
    code: kind.code,
    // An answer that can't be read says nothing by its status either.
    statusCode: kind.state === 'malformedResponse' ? null : statusCode,
    retryable: kind.retryable,
    terminal: kind.terminal,
    means: kind.means,
    title: kind.title,
    message: 'message' in kind ? kind.message : serverSaid?.trim() || kind.unlessTold,
  };
}

/** "Session-Expired" and "session expired" mean what "session_expired" means. */
function normalizeCode(code: string | null): string {
  return (code ?? '')
    .trim()
    .toLowerCase()
    .replace(/[\s-]+/g, '_');
}

const reasonKeys = ['code', 'reason_code', 'error_code', 'denial_code', 'message', 'error'];

/** Codes that are also looked for inside a sentence. */
const codesInSentences = [
  'rtc_admission_denied',
  'missing_rtc_admission',
  'rtc_admission_required',
  'expired_rtc_admission',
  'rtc_admission_expired',
  'invalid_rtc_admission',
  'channel_mismatch',
  'policy_mismatch',
  'policy_revision_stale',
  'policy_revision_mismatch',
  'channel_denied',
  'disabled_channel',
  'service_unavailable',
  'rtc_service_unavailable',
];

function reasonCodeIn(payload: unknown): string {
  const object = readObject(payload);
  const parts = object ? reasonKeys.map((key) => object[key]) : payload;
  if (Array.isArray(parts)) return firstReasonCode(parts);
  const text = textForm(payload);
  const code = normalizeCode(text);
  return codesInSentences.find((known) => code.includes(known)) ?? text;
}

function firstReasonCode(parts: readonly unknown[]): string {
  for (const part of parts) {
    const code = reasonCodeIn(part);
    if (code.trim()) return code;
  }
  return '';
}
