/*
 * Tests the message link between the page and its host against a fake host that records what it is
 * sent. Calls from the page are matched to answers by id, events are shared by channel, and calls
 * from the host reach a registered handler. The tests also cover rubbish, silence, late answers
 * and a page without a host.
 */
import { firstValueFrom, toArray } from 'rxjs';
import { expect, it, onTestFinished, vi } from 'vitest';
import { type CorvaneHost, HostLink } from './HostLink.ts';

/** The host's side of the object in the page: keeps what it hears and says what a test tells it to. */
class StandInHost implements CorvaneHost {
  /**
   * Holds parsed messages in the order of sending, so tests can compare contents as well as order.
   */
  readonly heard: Record<string, unknown>[] = [];
  /**
   * The link sets this when it is created; before that, say() reaches nobody.
   */
  onmessage: CorvaneHost['onmessage'] = null;

  postMessage(text: string): void {
    this.heard.push(JSON.parse(text));
  }

  /**
   * A string goes out as it is, which lets a test send broken JSON; anything else is encoded
   * first.
   */
  say(message: unknown): void {
    this.onmessage?.({ data: typeof message === 'string' ? message : JSON.stringify(message) });
  }
}

it('gives each call its own answer, and tells a refusal from one', async () => {
  const host = new StandInHost();
  const link = new HostLink(host);
  // Ids count up from 1 in the order of the calls, so "second" gets id 2.
  const calls = ['first', 'second', 'third'].map((method) => link.call('corvane/test', method, { a: 1 }));
  expect(host.heard[1]).toEqual({ id: 2, channel: 'corvane/test', method: 'second', arguments: { a: 1 } });

  // Answered out of order on purpose: matching by arrival would give the first call the refusal.
  // An answer without a result counts as null.
  host.say({ id: 3, error: 'not_available' });
  host.say({ id: 2 });
  host.say({ id: 1, result: { b: [true] } });

  expect(await Promise.all(calls)).toEqual([
    { kind: 'answered', value: { b: [true] } },
    { kind: 'answered', value: null },
    { kind: 'notAvailable' },
  ]);
});

it('is not disturbed by rubbish, and gives up on silence', async () => {
  const host = new StandInHost();
  const link = new HostLink(host);
  const answered = link.call('corvane/test', 'answered');
  // Gives up after 30 milliseconds, which keeps the test short on the real clock.
  const silent = link.call('corvane/test', 'silent', undefined, 30);

  // The last two look like answers, but "1" is a string and 99 was never asked. Taking "1" for 1
  // would settle the first call with 0 instead of "good".
  for (const rubbish of ['', '{', 'null', '[1]', '7', { id: '1', result: 0 }, { id: 99, result: 0 }]) {
    host.say(rubbish);
  }
  host.say({ channel: 'corvane/nobody_listens', event: 1 });
  host.say({ id: 1, result: 'good' });

  expect(await answered).toEqual({ kind: 'answered', value: 'good' });
  expect(await silent).toEqual({ kind: 'noAnswerYet' });
  // An answer to a call that has given up must pass without an error.
  host.say({ id: 2, result: 'too late' });
});

it('takes what the host tells only once also from a late one', async () => {
  // Just the timeouts are faked; the rest of the clock stays real.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const host = new StandInHost();
  const kept = new HostLink(host).takeKept('corvane/test', 'takePressed');
  // Twenty seconds of silence must not end the wait: the host hands the value out once, so giving
  // up would lose it.
  vi.advanceTimersByTime(20_000);
  host.say({ id: 1, result: 'hangUp' });
  expect(await kept).toBe('hangUp');
});

it('shares the events of a channel until nobody listens or the host has no more', async () => {
  const host = new StandInHost();
  const events = new HostLink(host).events('corvane/test_events');
  // Two listeners on one channel: this one collects until the end, the next leaves after its first
  // event. The host still hears a single request to listen.
  const all = firstValueFrom(events.pipe(toArray()));
  const first = firstValueFrom(events);
  host.say({ channel: 'corvane/test_events', event: true });
  host.say({ channel: 'corvane/test_events', event: 'two' });
  // An error from the host completes the stream instead of failing it, so the collected events are
  // still delivered.
  host.say({ channel: 'corvane/test_events', error: 'gone' });

  expect(await first).toBe(true);
  expect(await all).toEqual([true, 'two']);
  // The stop is sent once, although the two listeners leave at different times.
  expect(host.heard).toEqual([
    { channel: 'corvane/test_events', listen: true },
    { channel: 'corvane/test_events', listen: false },
  ]);
});

it('answers the calls of the host, whatever the handler does', async () => {
  const host = new StandInHost();
  const link = new HostLink(host);
  link.handleCalls('corvane/test', async (method, values) => {
    if (method === 'fail') throw new Error('no');
    return { method, count: Object.keys(values).length };
  });

  host.say({ id: 1, channel: 'corvane/test', method: 'pressed', arguments: { kind: 'call', id: 'c1' } });
  // Arguments that are no object reach the handler as an empty one, hence the count of 0.
  host.say({ id: 2, channel: 'corvane/test', method: 'holding', arguments: 'rubbish' });
  host.say({ id: 3, channel: 'corvane/test', method: 'fail' });
  // No handler is registered for this channel, and the host is told so instead of being left to
  // wait.
  host.say({ id: 4, channel: 'corvane/unknown', method: 'pressed' });

  await vi.waitFor(() => expect(host.heard).toHaveLength(4));
  // Handlers are asynchronous, so replies may arrive in another order; sorting by id makes the
  // comparison steady.
  expect(host.heard.toSorted((a, b) => Number(a.id) - Number(b.id))).toEqual([
    { id: 1, result: { method: 'pressed', count: 2 } },
    { id: 2, result: { method: 'holding', count: 0 } },
    { id: 3, error: 'failed' },
    { id: 4, error: 'not_available' },
  ]);
});

// Without a host, a call is refused without waiting for a timeout and a stream of events completes
// empty, so callers need no check of their own.
it('answers at once where there is no host', async () => {
  const link = new HostLink(undefined);
  expect(await link.call('corvane/test', 'isLocked')).toEqual({ kind: 'notAvailable' });
  expect(await firstValueFrom(link.events('corvane/test_events').pipe(toArray()))).toEqual([]);
});
