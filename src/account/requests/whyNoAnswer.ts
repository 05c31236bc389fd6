import { AxiosError } from 'axios';

export type NoAnswer = 'network' | 'timeout' | 'untrusted' | 'cancelled';

const reasons = new Map<string | undefined, NoAnswer>([
  [AxiosError.ERR_NETWORK, 'network'],
  [AxiosError.ECONNABORTED, 'timeout'],
  [AxiosError.ETIMEDOUT, 'timeout'],
  [AxiosError.ERR_CANCELED, 'cancelled'],
  ['trusted_customer_bootstrap_required', 'untrusted'],
]);

/** By the code of the HTTP client's error. */
export const whyNoAnswer = (code: string | undefined): NoAnswer | null => reasons.get(code) ?? null;
