/*
 * Runs untilSilence on a fake clock over a replaced default adapter, first with pieces that keep
 * coming, then with none.
 */
import axios from 'axios';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { untilSilence } from './untilSilence.ts';

const usual = axios.defaults.adapter;
beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  Object.assign(axios.defaults, { adapter: usual });
});

it('cuts off a request after a long silence, not a long answer, and also when it is sent again', async () => {
  let pieces = 3;
  // A function in place of the usual list is what leavesNoCopy then uses, even for a GET.
  axios.defaults.adapter = async (config) => {
    for (let piece = 0; piece < pieces; piece++) {
      await vi.advanceTimersByTimeAsync(15_000);
      // Each piece restarts the 20 seconds, so 45 in all cut nothing off.
      config.onDownloadProgress?.({ loaded: piece, bytes: 1, lengthComputable: false });
    }
    if (pieces === 0) await vi.advanceTimersByTimeAsync(20_000);
    if (config.signal?.aborted) throw new Error('stopped');
    return { data: 'all of it', status: 200, statusText: '', headers: {}, config };
  };
  const client = axios.create({ timeout: 20_000, adapter: untilSilence });
  const { data, config } = await client.get('/list');
  expect(data).toBe('all of it');
  pieces = 0;
  // Times out only because the first run put the limit back into the config.
  await expect(client.request(config)).rejects.toMatchObject({ code: 'ECONNABORTED' });
});
