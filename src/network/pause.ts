import type { GenericAbortSignal } from 'axios';

/** Ends early, and without an error, when the signal says so. */
export function pause(ms: number, signal?: GenericAbortSignal): Promise<void> {
  if (signal?.aborted) return Promise.resolve();
  return new Promise((resolve) => {
    const end = () => {
      clearTimeout(timer);
      signal?.removeEventListener?.('abort', end);
      resolve();
    };
    const timer = setTimeout(end, ms);
    signal?.addEventListener?.('abort', end);
  });
}
