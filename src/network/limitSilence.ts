import type { InternalAxiosRequestConfig } from 'axios';

/**
 * A browser's time limit is for the whole of a request, and on a slow line it would cut off a long answer, only for the
 * next try to begin anew. As an interceptor, this puts the limit off whenever a piece of the answer has come.
 */
export function limitSilence(request: InternalAxiosRequestConfig): InternalAxiosRequestConfig {
  const { timeout } = request;
  if (!timeout) return request;
  const start = Date.now();
  request.onDownloadProgress = ({ event }) => {
    if (event?.target) event.target.timeout = Date.now() - start + timeout;
  };
  return request;
}
