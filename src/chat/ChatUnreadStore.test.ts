/*
 * Checks how ChatUnreadStore merges the server's counts with what the person reads here, and what
 * follows for system notices and waiting messages. The setup has already made one request and
 * applied `counts`, so the tests start from 3 private and 5 group messages. Several hold an answer
 * back to let something happen between the question and its answer.
 */
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { AccountInTest, answerWith, noNetwork } from '../account/AccountInTest.fixture.ts';
import { AppPermissions } from '../account/rights/AppPermissions.ts';
import { LocalNotifications } from '../host/notifications/LocalNotifications.ts';
import { SystemNotices } from '../notifications/SystemNotices.ts';
import { ChatUnreadStore } from './ChatUnreadStore.ts';
import { pollUnreadChat } from './pollUnreadChat.ts';
import { WaitingToSend } from './WaitingToSend.ts';

let chat: AccountInTest;
let unread: ChatUnreadStore;
/**
 * The group total is the sum of the two groups, 2 + 3 = 5.
 */
const counts = answerWith({ unread: { private: 3, group: 5 }, groups: { 1: 2, 2: 3 } });

beforeEach(async () => {
  chat = await AccountInTest.start();
  unread = ChatUnreadStore.of(chat.visit);
  chat.answer = () => counts;
  await unread.refresh();
});

it('tells nobody of the same counts, a failure or an answer without counts', async () => {
  const before = [unread.counts.value, unread.unreadByGroup.value];
  // The first answer has equal numbers in new objects. `toBe` compares identity, so it shows that
  // nothing was emitted, not just that the numbers match.
  for (const answer of [counts, noNetwork, { status: 502 }, answerWith({ unread: {} })]) {
    chat.answer = () => answer;
    await unread.refresh();
    expect(unread.counts.value).toBe(before[0]);
    expect(unread.unreadByGroup.value).toBe(before[1]);
  }
});

it('lowers by what was read alone, and an earlier request does not bring it back', async () => {
  // Both lowerings happen while the request is under way. They raise the generation, so the late
  // answer, which still says 3 and 5, is ignored. Group 1 takes its 2 from the total, 5 - 2 = 3,
  // and reading 7 of 3 private messages stops at 0.
  const held = chat.holdNextAnswer();
  const refreshed = unread.refresh();
  const answer = await held;
  unread.readAll({ scope: 'group', groupId: 1 });
  unread.read(7);
  answer(counts);
  await refreshed;
  expect(unread.counts.value).toEqual({ private: 0, group: 3 });
  expect(Object.fromEntries(unread.unreadByGroup.value)).toEqual({ 1: 0, 2: 3 });
});

it('has nothing without the chat tab, and takes the notices down once', async () => {
  const clear = vi.spyOn(SystemNotices.instance, 'clear');
  onTestFinished(() => clear.mockRestore());
  expect(unread.hasAny.value).toBe(true);
  await AppPermissions.store(chat.store, { chat_tab: false });
  await unread.refresh();
  await unread.refresh();
  // The first refresh clears the notices because `hasAny` was true; the second finds it false. The
  // one request is that of the setup.
  expect([unread.hasAny.value, clear.mock.calls.length, chat.asked.length]).toEqual([false, 1, 1]);
});

it("keeps the count of the channel that they are on while they read another's messages", async () => {
  await chat.store.setStringValue('room_name', '11');
  chat.answer = () => answerWith({ unread: { channel: 4 } });
  await unread.refresh();
  // `readAll` also refreshes. Without a network that changes nothing, so the counts below come
  // from the lowering alone.
  chat.answer = () => noNetwork;
  unread.readAll({ scope: 'channel', channelId: '12' });
  expect(unread.howMany('channel')).toBe(4);
  unread.readAll({ scope: 'channel', channelId: '11' });
  expect(unread.howMany('channel')).toBe(0);
});

const notice = (id: number, route: object) => ({
  id,
  channelId: 'corvane_messages',
  payload: JSON.stringify({ acct: 'ada', ...route }),
});

// Notices 4 and 5 go in both cases, as nothing waits in groups or private chats. Notice 1 goes
// only for somebody on channel 11, the one channel whose count of 0 then applies to it.
it.each([
  ['on a channel', '11', [2, 3]],
  ['on none', '', [1, 2, 3]],
])('leaves the notices of channels that were not counted, for somebody %s', async (_where, on, left) => {
  await chat.store.setStringValue('room_name', on);
  let shown = [
    notice(1, { to: 'chatSection', scope: 'channel', channel: '11' }),
    notice(2, { to: 'chatSection', scope: 'channel', channel: '12' }),
    notice(3, { to: 'chatSection', scope: 'channel' }),
    notice(4, { to: 'chatSection', scope: 'group', group: 2 }),
    notice(5, { to: 'privateChat', person: 7, scope: 'private' }),
  ];
  // The two mocks share `shown`, so a cancelled notice is missing the next time they are listed.
  vi.spyOn(LocalNotifications, 'showing').mockImplementation(async () => shown);
  vi.spyOn(LocalNotifications, 'cancel').mockImplementation(async (id) => {
    shown = shown.filter((one) => one.id !== id);
  });
  onTestFinished(() => void vi.restoreAllMocks());
  // Some servers count the groups only together.
  chat.answer = () => answerWith({ unread: { channel: 0, private: 0, group: 0 } });
  await unread.refresh();
  // `refresh` does not await `clearRead`, so this further call to SystemNotices is awaited before
  // `shown` is looked at.
  await SystemNotices.instance.clearNotices([]);
  expect([unread.hasAny.value, shown.map(({ id }) => id)]).toEqual([false, left]);
});

it('takes down the notices of what was read on another device, and of nothing newer', async () => {
  const [read, group, call] = [
    notice(1, { to: 'privateChat', person: 7, scope: 'private', at: 5 }),
    notice(2, { to: 'chatSection', scope: 'group', group: 2, at: 6 }),
    notice(3, { to: 'callHistory' }),
  ];
  // The same id as `read`, but a later `at`: 8 instead of 5.
  const newer = notice(1, { to: 'privateChat', person: 7, scope: 'private', at: 8 });
  let shown = [read, group, call];
  vi.spyOn(LocalNotifications, 'showing').mockImplementation(async () => shown);
  vi.spyOn(LocalNotifications, 'cancel').mockImplementation(async (id) => {
    shown = shown.filter((one) => one.id !== id);
  });
  onTestFinished(() => void vi.restoreAllMocks());
  // This device never learned of the private message: to it, the counts are as before.
  const nothingPrivate = answerWith({ unread: { group: 3 }, groups: { 2: 3 } });
  // No private count means that nothing private waits. Group 2 still has 3, so its notice stays.
  chat.answer = () => nothingPrivate;
  await unread.refresh();
  await vi.waitFor(() => expect(shown).toEqual([group, call]));

  shown = [read, call];
  const held = chat.holdNextAnswer();
  const refreshed = unread.refresh();
  const answer = await held;
  // The store listed the notices before it asked. The newer one takes the place of the old under
  // the same id meanwhile, and must not be cancelled on the strength of that older list.
  shown = [newer, call];
  answer(nothingPrivate);
  await refreshed;
  await SystemNotices.instance.clearNotices([]);
  expect(shown).toEqual([newer, call]);
});

// Only a failed refresh holds the tries back. Without the chat tab the refresh ends as `notAsked`,
// which still lets the waiting text be tried.
it.each([
  ['a network that is back', () => {}, 1],
  ['no network', () => Object.assign(chat, { answer: () => noNetwork }), 0],
  ['a chat tab that was taken away', () => AppPermissions.store(chat.store, { chat_tab: false }), 1],
])('tries what waits to be sent with %s', async (_what, happens, tries) => {
  const send = vi.fn(async () => ({ kind: 'refused', why: 'forbidden' }) as const);
  WaitingToSend.of(chat.visit).hold('a text', send);
  await happens();
  pollUnreadChat(chat.visit);
  await unread.refresh();
  // A timer fires after the promise callbacks already queued, so a try that was set off has been
  // made by now.
  await new Promise((resolve) => setTimeout(resolve));
  expect(send).toHaveBeenCalledTimes(tries);
});
