import { AxiosError } from 'axios';

declare module 'axios' {
  interface AxiosRequestConfig<D, P> {
    /** This request is never sent again by itself. */
    corvane_skip_retry?: boolean;
    /** How many times it was sent again already. */
    corvane_retry_attempt?: number;
    /** The time that a request sent again has, where it differs from the first one's. */
    corvane_retry_timeout?: number;
  }
}

const readOnlyMethods = ['GET', 'HEAD', 'OPTIONS'];
const noAnswerCodes = [AxiosError.ERR_NETWORK, AxiosError.ECONNABORTED, AxiosError.ETIMEDOUT];
const passingStatuses = [408, 425, 502, 503, 504];
const longestWait = 120_000;

/** How the app talks to a customer's server: how long it waits, and which failures it tries again by itself. */
export const CustomerHttpPolicy = {
  /** The waits before the first and the second retry, in milliseconds. */
  retryDelays: [250, 750] as readonly number[],

  /** A browser has one limit for the whole request: 10 s to connect, 10 to send and 20 for the answer. */
  baseOptions: (baseURL = '') => ({ baseURL, timeout: 40_000 }),

  shouldRetry({ code, config, response }: AxiosError): boolean {
    const method = (config?.method ?? 'get').toUpperCase();
    const isReadOnly = readOnlyMethods.includes(method);
    if (config?.corvane_skip_retry || !(isReadOnly || method === 'POST')) return false;
    if (!response) return noAnswerCodes.some((one) => one === code);
    // Too many requests: what a POST asked for may have been counted already.
    return passingStatuses.includes(response.status) || (response.status === 429 && isReadOnly);
  },

  /** How long the server asked us to wait, in milliseconds; null when it didn't, or for longer than we would. */
  waitFor({ response }: AxiosError, now = Date.now()): number | null {
    const asked = String(response?.headers['retry-after'] ?? '').trim();
    const wait = /^\d+$/.test(asked) ? Number(asked) * 1000 : readTime(asked) - now;
    return wait > 0 && wait <= longestWait ? wait : null;
  },
};

function readTime(text: string): number {
  return /^\d{4}-\d\d-\d\d[T ]\d\d:\d\d/.test(text) ? new Date(text).getTime() : Number.NaN;
}
