import { type AxiosAdapter, AxiosError } from 'axios';
import { leavesNoCopy } from './leavesNoCopy.ts';
import { watchForSilence } from './watchForSilence.ts';

/**
 * The way of a client's requests whose time limit is for silence. The usual one is for the whole of a request: on a slow
 * line it cuts off a long answer, and the next try begins anew.
 */
export const untilSilence: AxiosAdapter = async (request) => {
  const { timeout, signal, onDownloadProgress } = request;
  if (!timeout) return leavesNoCopy(request);
  const silence = watchForSilence(timeout);
  const stops = signal instanceof AbortSignal ? [signal, silence.signal] : [silence.signal];
  Object.assign(request, {
    timeout: 0,
    signal: AbortSignal.any(stops),
    onDownloadProgress: silence.heard,
  });
  try {
    return await leavesNoCopy(request);
  } catch (error) {
    if (!silence.signal.aborted || signal?.aborted) throw error;
    throw new AxiosError('Nothing came for too long', AxiosError.ECONNABORTED, request);
  } finally {
    silence.end();
    // It may be sent again.
    Object.assign(request, { timeout, signal, onDownloadProgress });
  }
};
