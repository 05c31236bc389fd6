import { AxiosError } from 'axios';
import { notTheServer } from '../../network/notTheServer.ts';

/** The code of an error without a response: the session has run out, and could not be renewed just now. */
export const sessionPending = 'session_pending';

export type NoAnswer = 'network' | 'timeout' | 'untrusted' | 'sessionPending' | 'notTheServer' | 'cancelled';

const reasons = new Map<string | undefined, NoAnswer>([
  [AxiosError.ERR_NETWORK, 'network'],
  [AxiosError.ECONNABORTED, 'timeout'],
  [AxiosError.ETIMEDOUT, 'timeout'],
  [AxiosError.ERR_CANCELED, 'cancelled'],
  ['trusted_customer_bootstrap_required', 'untrusted'],
  [sessionPending, 'sessionPending'],
  [notTheServer, 'notTheServer'],
]);

/** By the code of the HTTP client's error. */
export const whyNoAnswer = (code: string | undefined): NoAnswer | null => reasons.get(code) ?? null;
