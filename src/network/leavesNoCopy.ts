import axios, { type AxiosAdapter, AxiosError, isAxiosError } from 'axios';

/**
 * The browser would keep what was read, whole messages among it, in clear text and past the sign-out. Only `fetch` can
 * tell it not to, or to let a request outlive its page, and only the other way says how much of a body has been sent.
 */
export const leavesNoCopy: AxiosAdapter = async (request) => {
  const { adapter } = axios.defaults;
  const reads = request.method?.toLowerCase() === 'get';
  const needsFetch = reads || request.fetchOptions?.keepalive;
  const send = axios.getAdapter(needsFetch && Array.isArray(adapter) ? 'fetch' : adapter);
  if (reads) request.fetchOptions = { cache: 'no-store', ...request.fetchOptions };
  try {
    return await send(request);
  } catch (error) {
    // A line that is cut within the answer.
    if (isAxiosError(error) && !error.response) error.code ??= AxiosError.ERR_NETWORK;
    throw error;
  }
};
