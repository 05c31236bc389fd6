/*
 * Runs the queue against a store in memory that is made anew for each test. Every call of `queue`
 * builds another OfflinePayloadQueue, so whatever one call sees of an earlier one has gone through
 * the store. Times are handed in, which lets expiry be tested without a fake clock.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import { memoryPrefs } from '../storage/memoryBackends.fixture.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { type NewOfflinePayload, OfflinePayloadQueue } from './OfflinePayloadQueue.ts';

const now = new Date('2026-03-01T10:00:00.000Z');
const later = (milliseconds: number) => new Date(now.getTime() + milliseconds);
/**
 * The queue's prefix followed by the scope that `queue` names. Tests use it to read and damage the
 * stored list directly.
 */
const listKey = 'customer_offline_payload_queue_v1::server::ann';

let store: SharedPrefsStorageService;
const queue = (maxItems = 10) => new OfflinePayloadQueue(store, { maxItems, scopeId: () => 'server::ann' });
const report = (change: Partial<NewOfflinePayload> = {}): NewOfflinePayload => ({
  accountId: 'ann',
  now,
  endpointPath: '/presence/events',
  kind: 'presence',
  payload: { state: 'away' },
  ...change,
});
const states = async (accountId = 'ann', at = now) =>
  (await queue().pending(accountId, at)).map((item) => item.payload.state);

beforeEach(async () => {
  store = await memoryPrefs();
});

describe('OfflinePayloadQueue', () => {
  // The id starts with the time in milliseconds times 1000. Its random part is below 2^31 - 1, so
  // it fits in eight hex digits, of which the first is at most 7. Changing a name here would make
  // items that are already on devices unreadable.
  it('stores an item in the form that later versions read', async () => {
    await queue().enqueue(report({ accountId: ' ann ', idempotencyKey: ' once ', ttl: 60_000 }));
    const [stored = ''] = store.getStringListValue(listKey);
    expect(JSON.parse(stored)).toEqual({
      id: expect.stringMatching(/^1772359200000000-presence-[0-7][0-9a-f]{7}$/),
      kind: 'presence',
      endpoint_path: '/presence/events',
      payload: { state: 'away' },
      created_at: '2026-03-01T10:00:00.000Z',
      idempotency_key: 'once',
      expires_at: '2026-03-01T10:01:00.000Z',
      active_account_id_at_enqueue: 'ann',
      attempts: 0,
    });
  });

  // Three queues write at once, and the lock makes each read what the one before it wrote; without
  // it they would overwrite each other. With room for two, `a` falls out. A limit of 0 removes the
  // new item along with the rest.
  it('keeps the newest items, whoever adds them at the same moment', async () => {
    await Promise.all(['a', 'b', 'c'].map((state) => queue(2).enqueue(report({ payload: { state } }))));
    expect(await states()).toEqual(['b', 'c']);
    await queue(0).enqueue(report());
    expect(await states()).toEqual([]);
  });

  // An item is gone at the very millisecond it expires: with 1000 ms to live it is there at 999
  // and not at 1000. A blank account turns the filter off, so even expired items and those of ben
  // are returned.
  it('gives an account its own items that have not expired, and everything to nobody in particular', async () => {
    await queue().enqueue(report({ payload: { state: 'short' }, ttl: 1000 }));
    await queue().enqueue(report({ payload: { state: 'long' } }));
    await queue().enqueue(report({ payload: { state: 'of ben' }, accountId: 'ben' }));
    expect(await states('ann', later(999))).toEqual(['short', 'long']);
    expect(await states('ann', later(1000))).toEqual(['long']);
    expect(await states(' ', later(1e12))).toEqual(['short', 'long', 'of ben']);
  });

  // Comparing with the item that enqueue returned also shows that its dates survive being stored
  // as text.
  it('counts attempts, and lets go of what was sent', async () => {
    const first = await queue().enqueue(report({ payload: { state: 'a' } }));
    const second = await queue().enqueue(report({ payload: { state: 'b' } }));
    await queue().markAttempted(second.id);
    await queue().remove(first.id);
    expect(await queue().pending('ann', now)).toEqual([{ ...second, attempts: 1 }]);
  });

  // The checks come before the list is touched, so a refusal doesn't even create the key.
  it.each([
    [{ endpointPath: 'https://evil.example/a' }, 'Offline queue endpoint must be relative.'],
    [{ accountId: ' ' }, 'Offline queue requires an active account.'],
    [{ payload: { session_token: 'x' } }, 'payload.session_token'],
  ])('refuses %j and stores nothing', async (change, message) => {
    await expect(queue().enqueue(report(change))).rejects.toThrow(message);
    expect(store.hasKey(listKey)).toBe(false);
  });

  // Broken JSON, an array and items with a blank required field are skipped. The second `good` has
  // an id that is taken and gets `~2`, the odd one `~3`. An odd kind, count or payload is no
  // reason to drop an item: it gets a usable value instead.
  it('passes over damaged items and tells copies of one apart', async () => {
    await queue().enqueue(report());
    const [good = ''] = store.getStringListValue(listKey);
    const without = (key: string) => JSON.stringify({ ...JSON.parse(good), [key]: ' ' });
    const odd = JSON.stringify({ ...JSON.parse(good), kind: 'unheard of', attempts: '3', payload: 7 });
    await store.setStringList(listKey, [
      good,
      '{"id":',
      '[]',
      without('idempotency_key'),
      without('expires_at'),
      good,
      odd,
    ]);

    const items = await queue().pending('ann', now);
    const id = items[0]?.id;
    expect(items.map((item) => item.id)).toEqual([id, `${id}~2`, `${id}~3`]);
    expect(items[2]).toMatchObject({ kind: 'report', attempts: 3, payload: {} });

    // The suffix isn't in the stored text yet. Removing works because each read numbers the copies
    // in the same order.
    await queue().remove(`${id}~2`);
    expect(await queue().pending('ann', now)).toHaveLength(2);
  });
});
