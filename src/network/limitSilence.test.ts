/*
 * Sends the same request twice on a fake clock, through an adapter that delivers three pieces 15
 * seconds apart and notes the limit after each.
 */
import axios from 'axios';
import { afterEach, expect, it, vi } from 'vitest';
import { limitSilence } from './limitSilence.ts';

afterEach(() => vi.useRealTimers());

it('counts the time limit anew from each piece of an answer, also when the request is sent again', async () => {
  vi.useFakeTimers();
  const limits: number[] = [];
  const client = axios.create({
    timeout: 20_000,
    adapter: async (config) => {
      const target = { timeout: config.timeout ?? 0 };
      for (let piece = 0; piece < 3; piece++) {
        vi.advanceTimersByTime(15_000);
        config.onDownloadProgress?.({ event: { target }, loaded: piece, bytes: 1, lengthComputable: false });
        limits.push(target.timeout);
      }
      return { data: '', status: 200, statusText: '', headers: {}, config };
    },
  });
  client.interceptors.request.use(limitSilence);
  const { config } = await client.get('/list');
  await client.request(config);
  // Time since the start plus 20 seconds: 15 + 20, 30 + 20, 45 + 20. The second round begins at 35
  // again because the interceptor takes a new start.
  expect(limits).toEqual([35_000, 50_000, 65_000, 35_000, 50_000, 65_000]);
});
