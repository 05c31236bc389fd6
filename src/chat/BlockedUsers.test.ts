/*
 * Checks how an account's list of blocked people is fetched, kept and applied against answers
 * scripted for each request. Some tests hold an answer back, so that a block or its end happens
 * while an older list is still on its way. Others let this device share its place with person 12
 * and expect that to end once a list names them. Each test starts with a fresh account and faked
 * time, which drives the polling.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { AccountInTest, answerWith, noNetwork } from '../account/AccountInTest.fixture.ts';
import { noSessionHooks } from '../channel/session/noSessionHooks.fixture.ts';
import { sessionHooks } from '../channel/session/SessionHooks.ts';
import { BlockedUsers } from './BlockedUsers.ts';
import { LivePlaceKeeper } from './LivePlaceKeeper.ts';
import { chat as subject } from './start.ts';

let chat: AccountInTest;
/**
 * Called without ids it answers with an empty list, which is a success and stops the polling,
 * unlike a failure.
 */
const listOf = (...ids: number[]) => answerWith({ users: ids.map((user_id) => ({ user_id })) });

beforeEach(async () => {
  vi.useFakeTimers();
  chat = await AccountInTest.start();
});
afterEach(() => void vi.useRealTimers());

it('asks until it is answered, keeps the list through a failure, and tells the channel of this account’s alone', async () => {
  sessionHooks.fill(noSessionHooks);
  subject.register?.(chat.store);
  // Two failures and then the list. Rounds are 10 s apart, so 120 s would leave room for many more
  // than three if the polling did not stop.
  const answers = [noNetwork, { status: 502 }, listOf(12)];
  chat.answer = () => answers.shift() ?? noNetwork;
  BlockedUsers.of(chat.visit).start(chat.visit);
  await vi.advanceTimersByTimeAsync(120_000);
  expect(chat.asked).toHaveLength(3);
  // The scripted answers are used up, so this refresh fails, and 12 must still be blocked.
  await BlockedUsers.of(chat.visit).refresh();
  expect(sessionHooks.all.isBlocked(12)).toBe(true);

  await chat.switchTo('ben');
  expect(sessionHooks.all.isBlocked(12)).toBe(false);
});

it('lets nobody follow them for long whom they have blocked on another device', async () => {
  const places = LivePlaceKeeper.of(chat.visit);
  places.sent(places.begin({ scope: 'private', peer: 12 }, 3600, 'a'), 1);
  chat.answer = () => listOf();
  BlockedUsers.of(chat.visit).start(chat.visit);
  await vi.advanceTimersByTimeAsync(100_000);
  chat.answer = () => listOf(12);
  // The look for followers runs once a minute. Its tick at 120 s falls into this stretch and
  // fetches the list that names 12.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(chat.asked.at(-1)).toMatchObject({ path: 'live-location/stop', body: { message_id: 1 } });
});

// The held list [3] was asked for before 4 was blocked, so it is dropped and a new one gives 3 and
// 4. Ending the block on 3 leaves 4. The 403 answers then neither add 5 nor remove 4.
it('changes only what the server has done, and a list from before does not undo it', async () => {
  const blocked = BlockedUsers.of(chat.visit);
  chat.answer = () => listOf(3, 4);
  // Has to be set up before refresh(), which sends its request straight away.
  const held = chat.holdNextAnswer();
  const refreshed = blocked.refresh();
  const answer = await held;
  await blocked.block(4);
  answer(listOf(3));
  await refreshed;
  await blocked.unblock(3);
  chat.answer = () => ({ status: 403 });
  await Promise.all([blocked.block(5), blocked.unblock(4)]);
  expect([...blocked.blockedIds.value]).toEqual([4]);
});

it('asks for the list where nobody knows whether a block or its end was done, and takes none from before it', async () => {
  const blocked = BlockedUsers.of(chat.visit);
  const held = chat.holdNextAnswer();
  blocked.start(chat.visit);
  const answerFromBefore = await held;
  chat.answer = (path) => (path === 'blocked' ? listOf(12) : { status: 504 });
  const blocking = blocked.block(12);
  await vi.advanceTimersByTimeAsync(5_000);
  expect(await blocking).toMatchObject({ mayHaveArrived: true });
  // The empty list was asked for before the block. The count of changes has moved on since, so it
  // is thrown away and the list is asked for again.
  answerFromBefore(listOf());
  await vi.advanceTimersByTimeAsync(1);
  expect(blocked.isBlocked(12)).toBe(true);
  chat.answer = (path) => (path === 'blocked' ? listOf() : { status: 504 });
  void blocked.unblock(12);
  // The end of the block is uncertain too. It is the empty list fetched afterwards that removes
  // 12, not the 504.
  await vi.advanceTimersByTimeAsync(5_000);
  expect(blocked.isBlocked(12)).toBe(false);
});

it('lets nobody follow this device any more who was blocked on another one, once the person is back on it', async () => {
  chat.answer = () => listOf();
  BlockedUsers.of(chat.visit).start(chat.visit);
  // Lets the first, empty list arrive and end the polling, so that what follows comes from the
  // return to the app.
  await vi.advanceTimersByTimeAsync(1);
  const places = LivePlaceKeeper.of(chat.visit);
  places.sent(places.begin({ scope: 'private', peer: 12 }, 3600, 'a'), 1);
  const answers = [noNetwork, listOf(12)];
  // Requests other than the list find no network, so the place must stop running here even though
  // the server cannot be told.
  chat.answer = (path) => (path === 'blocked' ? (answers.shift() ?? listOf(12)) : noNetwork);
  subject.cameBack?.blockedUsers?.({} as never);
  // The first round fails and the next comes 10 s later, so 11 s take in both.
  await vi.advanceTimersByTimeAsync(11_000);
  expect(places.running).toEqual([]);
  expect(answers).toEqual([]);
});
