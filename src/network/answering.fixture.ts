import type { AxiosAdapter, InternalAxiosRequestConfig } from 'axios';
import { AxiosError } from 'axios';

export interface FakeAnswer {
  status?: number;
  data?: unknown;
  headers?: Record<string, string>;
  /** Instead of an answer: the code with which the request fails. */
  fails?: string;
}

/** For tests: a server that answers by the given function, in place of the network. */
export function answering(
  answer: (request: InternalAxiosRequestConfig) => FakeAnswer | Promise<FakeAnswer>,
): AxiosAdapter {
  return async (config) => {
    const givenUp = new Promise<never>((_, reject) => config.signal?.addEventListener?.('abort', reject));
    const { status = 200, data = {}, headers = {}, fails } = await Promise.race([answer(config), givenUp]);
    if (fails) throw new AxiosError('No answer', fails, config);
    const response = { status, statusText: '', data, headers, config };
    if (status < 300) return response;
    throw new AxiosError(`Status ${status}`, AxiosError.ERR_BAD_REQUEST, config, null, response);
  };
}
