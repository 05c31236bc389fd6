/*
 * Sends requests through a real axios client whose adapter is faked, and notes when each
 * transmission leaves. The clock is fake and starts at a fixed moment, so waits are exact and a
 * date in `retry-after` lies a known time ahead. The tables then cover method, status, header and
 * error code.
 */
import axios, { AxiosError } from 'axios';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { answering, type FakeAnswer } from './answering.fixture.ts';
import { CustomerRetryInterceptor } from './CustomerRetryInterceptor.ts';

const now = new Date('2026-05-04T10:00:00Z');
beforeEach(() => void vi.useFakeTimers({ now }));
afterEach(() => void vi.useRealTimers());

/** When each transmission left, in milliseconds since the first, and what the caller got in the end. */
async function transmissions(method: string, answer: () => FakeAnswer, skip = false) {
  const sentAt: number[] = [];
  const adapter = answering(() => {
    sentAt.push(Date.now() - now.getTime());
    return answer();
  });
  const client = axios.create({ adapter });
  client.interceptors.response.use(undefined, new CustomerRetryInterceptor(client).onError);
  const request = { method, url: '/members', data: { a: 1 }, corvane_skip_retry: skip };
  // Both outcomes are turned into a value before the clock moves, so a failure during the waits is
  // never an unhandled rejection.
  const result = client.request(request).then(
    ({ status }) => status,
    (error: AxiosError) => error.status ?? error.code,
  );
  // Also runs the timers that a retry sets on its way; without this the request would hang on the
  // fake clock.
  await vi.runAllTimersAsync();
  return { sentAt, result: await result };
}

// Times add up: 250 ms, then 750 more, make 1000. A date 30 s ahead sets the first wait; by the
// second it has been reached, so the usual 750 ms apply. Waits of 0 or over 120 s, and dates in
// another format, are ignored.
it.each([
  ['GET', 503, {}, [0, 250, 1000]],
  ['POST', 503, {}, [0, 250, 1000]],
  ['POST', 425, {}, [0, 250, 1000]],
  ['GET', 429, {}, [0, 250, 1000]],
  ['POST', 429, {}, [0]],
  ['PUT', 503, {}, [0]],
  ['GET', 500, {}, [0]],
  ['GET', 401, {}, [0]],
  ['GET', 503, { 'retry-after': '3' }, [0, 3000, 6000]],
  ['GET', 503, { 'retry-after': '0' }, [0, 250, 1000]],
  ['GET', 503, { 'retry-after': '600' }, [0, 250, 1000]],
  ['GET', 503, { 'retry-after': '2026-05-04T10:00:30Z' }, [0, 30_000, 30_750]],
  ['GET', 503, { 'retry-after': 'Mon, 04 May 2026 10:00:30 GMT' }, [0, 250, 1000]],
])('%s that draws %i with %o is sent at %o', async (method, status, headers, expected) => {
  expect(await transmissions(method, () => ({ status, headers }))).toEqual({
    sentAt: expected,
    result: status,
  });
});

// A cancelled request isn't among the codes that are tried again, and DELETE isn't among the
// methods.
it.each([
  ['POST', AxiosError.ECONNABORTED, 3],
  ['GET', AxiosError.ERR_NETWORK, 3],
  ['DELETE', AxiosError.ECONNABORTED, 1],
  ['GET', AxiosError.ERR_CANCELED, 1],
])('%s without an answer (%s) is sent %i times', async (method, code, times) => {
  const { sentAt, result } = await transmissions(method, () => ({ fails: code }));
  expect([sentAt.length, result]).toEqual([times, code]);
});

it('gives the answer of the retry that got through, and leaves alone what must not be repeated', async () => {
  const answers = [{ status: 502 }, { status: 200 }];
  expect(await transmissions('POST', () => answers.shift() ?? {})).toEqual({ sentAt: [0, 250], result: 200 });
  expect((await transmissions('POST', () => ({ status: 503 }), true)).sentAt).toHaveLength(1);
});
