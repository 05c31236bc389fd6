/*
 * Drives ChatDrafts over an account's store with a fake clock, since both the pause before saving
 * and the age of a draft depend on the time. Writes go in through `drafts`, and `stored()` looks
 * past it at the JSON under the key.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { AccountInTest } from '../account/AccountInTest.fixture.ts';
import { ChatDrafts } from './ChatDrafts.ts';

let chat: AccountInTest;
let drafts: ChatDrafts;
const key = 'chat_drafts::harbour::ada';
const team = { scope: 'team' } as const;
const stored = () => JSON.parse(chat.store.getStringValue(key) ?? 'null');

beforeEach(async () => {
  vi.useFakeTimers({ now: new Date(2026, 2, 5, 9, 7) });
  chat = await AccountInTest.start();
  drafts = ChatDrafts.of(chat.visit);
});
afterEach(() => void vi.useRealTimers());

it('saves as typed after a pause, beside what the page before saved as it went, and removes what is blank', async () => {
  drafts.write(team, 'On');
  // A write restarts the 400 ms timer, so 399 + 399 ms after the first one nothing is stored yet.
  vi.advanceTimersByTime(399);
  drafts.write(team, 'On my way ');
  vi.advanceTimersByTime(399);
  expect(stored()).toBeNull();
  const before = { 'branch:0': { text: 'Hello', at: '2026-03-05T09:00:00.000' } };
  // Saving reads the store again and merges, so `branch:0` survives, while `group:1`, whose text
  // is a number, is dropped.
  await chat.store.setStringValue(key, JSON.stringify({ ...before, 'group:1': { text: 4 } }));
  vi.advanceTimersByTime(1);
  expect(stored()).toEqual({ ...before, 'team:0': { text: 'On my way ', at: '2026-03-05T09:07:00.399' } });

  // Blank drafts are laid over the stored ones and then filtered out. None is left, so the key
  // itself goes.
  drafts.write(team, ' ');
  drafts.write({ scope: 'branch' }, '');
  expect(drafts.read(team)).toBe('');
  vi.advanceTimersByTime(400);
  expect(chat.store.hasKey(key)).toBe(false);
});

it('keeps the latest fifty for two weeks, and starts over on what it cannot read', async () => {
  await chat.store.setStringValue(key, '{"team:0');
  const to = (peer: number) => ({ scope: 'private', peer }) as const;
  for (let peer = 1; peer <= 51; peer++) {
    drafts.write(to(peer), 'Hello');
    vi.advanceTimersByTime(1000);
  }
  expect([drafts.read(to(1)), drafts.read(to(2))]).toEqual(['', 'Hello']);
  // Draft 51 was already one second old, which puts it just past the two weeks.
  vi.advanceTimersByTime(14 * 86_400_000);
  expect(drafts.read(to(51))).toBe('');
});

it('says when the device has no room for what is being written', async () => {
  let toldOf = 0;
  drafts.notStored.subscribe(() => toldOf++);
  const isKept = vi.spyOn(chat.store, 'isKept').mockReturnValue(false);
  drafts.write(team, 'On my way');
  await vi.advanceTimersByTimeAsync(400);
  expect([toldOf, drafts.read(team)]).toEqual([1, 'On my way']);
  // The second save merges with the first, so both keys are there and nobody is told again.
  isKept.mockReturnValue(true);
  drafts.write({ scope: 'branch' }, 'Hello');
  await vi.advanceTimersByTimeAsync(400);
  expect([toldOf, Object.keys(stored())]).toEqual([1, ['team:0', 'branch:0']]);
});
