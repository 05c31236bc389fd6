/*
 * Checks `GroupChats` together with `KeptFresh` against an account whose server answers are set by
 * hand in `chat.answer`. The requests made pile up in `chat.asked`, and the tests count them while
 * fake timers move the clock. One test is about what outlasts a change of account, the other about
 * which events lead to a new request.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { AccountInTest, answerWith } from '../account/AccountInTest.fixture.ts';
import { LiveStateService } from '../channel/live/LiveStateService.ts';
import { getIt } from '../services.ts';
import { GroupChats } from './GroupChats.ts';
import { WaitingToSend } from './WaitingToSend.ts';

let chat: AccountInTest;

// Time is faked before the account starts, so that whatever it schedules runs on the fake clock
// too.
beforeEach(async () => {
  vi.useFakeTimers();
  chat = await AccountInTest.start();
});
afterEach(() => void vi.useRealTimers());

it('keeps the last good answer for the next start of the same account', async () => {
  const groups = [
    { id: 1, name: 'Cranes', may_write: false },
    { id: 2, name: ' ' },
    { id: '3', name: 'Gate' },
  ];
  chat.answer = () => answerWith({ groups, team: { name: ' Dockers ' } });
  await GroupChats.of(chat.visit).refresh();
  // Neither a 502 nor an answer without the expected content may replace the good one.
  for (const useless of [{ status: 502 }, { data: { ok: true } }]) {
    chat.answer = () => useless;
    await GroupChats.of(chat.visit).refresh();
  }

  await chat.switchTo('ben');
  expect(GroupChats.of(chat.visit).groups.value).toEqual([]);
  await chat.switchTo('ada');
  const again = GroupChats.of(chat.visit);
  // The blank name and the id given as text are left out, and the missing icon and head count get
  // their defaults.
  expect(again.groups.value).toEqual([{ id: 1, name: 'Cranes', icon: 'group', people: 0, mayWrite: false }]);
  expect([again.teamWord(), again.branchWord()]).toEqual(['Dockers', 'Branch']);
});

it('asks again when its answer is old or never came, or the server says that something changed', async () => {
  const live = new LiveStateService();
  getIt.lazySingleton(LiveStateService, () => live);
  const groups = GroupChats.of(chat.visit);
  // `splice(0)` empties the list as it counts, so each number covers one step alone.
  const requestsAfter = async (wait: number, step: () => unknown) => {
    await vi.advanceTimersByTimeAsync(wait);
    step();
    await vi.advanceTimersByTimeAsync(0);
    return chat.asked.splice(0).length;
  };
  // The second start joins the request that is still under way.
  expect(await requestsAfter(0, () => [groups.start(chat.visit), groups.start(chat.visit)])).toBe(1);
  expect(await requestsAfter(19_000, () => groups.ensureFresh())).toBe(0);
  // 19 and 2 seconds make 21, which is past the 20 that an answer stays fresh.
  expect(await requestsAfter(2_000, () => groups.ensureFresh())).toBe(1);
  // With the clock set back an hour, the last fetch lies in the future, and that must not pass for
  // fresh.
  vi.setSystemTime(Date.now() - 3_600_000);
  expect(await requestsAfter(0, () => groups.ensureFresh())).toBe(1);
  expect(await requestsAfter(0, () => live.handle('live:message', { event_id: 'a', data: {} }))).toBe(0);
  expect(
    await requestsAfter(0, () => live.handle('live:group-chats-changed', { event_id: 'b', data: {} })),
  ).toBe(1);
  expect(await requestsAfter(0, () => live.refillNeeded('gap'))).toBe(1);

  const theNetworkIsThere = () => void WaitingToSend.of(chat.visit).flush();
  chat.answer = () => ({ status: 502 });
  expect(await requestsAfter(0, () => groups.refresh())).toBe(1);
  chat.answer = () => answerWith({});
  // The 502 left `needsAnotherTry` set. This try succeeds and clears it, so the next flush asks
  // nothing.
  expect(await requestsAfter(0, theNetworkIsThere)).toBe(1);
  expect(await requestsAfter(0, theNetworkIsThere)).toBe(0);
});
