/*
 * Tests how a thread loads its messages: the first load, the polls after it, jumps to old messages
 * and back, and loads set off by live events. The fake server answers the latest messages from
 * `says`, `window` answers for those around one message, and `nextPoll` moves the thread on to its
 * next load. Loads that fetch with `peek` leave messages unread, so the tests count the calls
 * without it as reports of reading. Window focus and app lifecycle are shared by all tests, and
 * whoever changes them puts them back.
 */
import { firstValueFrom, Subject } from 'rxjs';
import { expect, it, onTestFinished, vi } from 'vitest';
import { SaidOnce } from '../../alerts/SaidOnce.ts';
import { LiveStateService } from '../../channel/live/LiveStateService.ts';
import { ChatOpenedUpTo } from '../../chat/ChatOpenedUpTo.ts';
import type { ChatFailure, ChatResult } from '../../chat/ChatResult.ts';
import { ChatUnreadStore } from '../../chat/ChatUnreadStore.ts';
import { WaitingToSend } from '../../chat/WaitingToSend.ts';
import { appLifecycle } from '../../host/appLifecycle.ts';
import { windowFocus } from '../../host/windowFocus.ts';
import { VoicePlayback } from '../../media/voice/playing/VoicePlayback.ts';
import { aMessage } from '../../messages/ChatMessage.fixture.ts';
import { type ChatMessage, optimisticMessage } from '../../messages/ChatMessage.ts';
import { isInFront, isOnScreen } from '../../navigation/chatOnScreen.ts';
import { pause } from '../../network/pause.ts';
import { SystemNotices } from '../../notifications/SystemNotices.ts';
import { getIt } from '../../services.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { AudioPlayerHelper } from '../../ui/sounds/AudioPlayerHelper.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import type { ChatThread } from './ChatThread.ts';
import { answered, nextPoll, threadsInTest } from './threadsInTest.fixture.ts';

const theirs = (...ids: number[]) => ids.map((id) => aMessage({ id }));
const shown = (thread: ChatThread) => thread.state.value.messages.map(({ id }) => id);
/**
 * An answer for the messages around an old one. By default there are newer ones beyond it, and the
 * message asked for was found.
 */
const around = (messages: ChatMessage[], hasNewer = true, foundAskedFor = true) =>
  ({ kind: 'ok', value: { messages, hasNewer, foundAskedFor } }) as const;

it.each<[ChatFailure, string]>([
  [{ kind: 'offline' }, 'unreachable'],
  [{ kind: 'unavailable', cooldownSeconds: 0 }, 'unreachable'],
  [{ kind: 'refused', why: 'menuClosed' }, 'menuClosed'],
  [{ kind: 'refused', why: 'other' }, 'refused'],
])('says why after %j, goes on asking, and keeps what is shown and cached', async (failure, why) => {
  const { server, open } = await threadsInTest();
  server.says = failure;
  const thread = open();
  await answered();
  expect([thread.state.value.loading, thread.loading.failure.value]).toEqual([false, why]);

  server.says = theirs(1, 2);
  await nextPoll();
  expect(thread.loading.failure.value).toBeNull();
  // The failure now comes after a success. The messages stay in this thread, and a second one,
  // looked at before any answer can reach it, starts with them from the cache.
  server.says = failure;
  await nextPoll();
  expect(shown(thread)).toEqual([1, 2]);
  expect(shown(open())).toEqual([1, 2]);
  // Being offline does not replace a reason that the server gave: after 'menuClosed' it still says
  // 'menuClosed'.
  server.says = { kind: 'offline' };
  await nextPoll();
  expect(thread.loading.failure.value).toBe(why);
});

it('asks nothing for somebody who may not read, and shows nothing that the server has come to refuse', async () => {
  const { server, history, open } = await threadsInTest();
  const closed = open({ mayRead: false });
  // Neither an explicit refresh nor the poll may reach the server. `loading` has to be false all
  // the same, or the thread would wait for an answer that nobody asked for.
  await closed.loading.refresh();
  await nextPoll();
  expect([closed.state.value.loading, history.mock.calls.length]).toEqual([false, 0]);

  server.says = theirs(1);
  const thread = open();
  await answered();
  server.says = { kind: 'refused', why: 'forbidden' };
  await nextPoll();
  // The last value is a newly opened thread: the refusal has emptied the cache as well, or the
  // messages would come up again at the next opening.
  expect([shown(thread), thread.loading.failure.value, shown(open())]).toEqual([[], 'closed', []]);
  // The refused thread goes on polling, which is how it finds out that it has been let in again.
  server.says = theirs(1, 2);
  await nextPoll();
  expect([shown(thread), thread.loading.failure.value]).toEqual([[1, 2], null]);
});

it("keeps each channel's messages and marks apart, and draws the line above the first unread", async () => {
  const { visit, server, open } = await threadsInTest();
  const on = (channelId: string) => ({ conversation: { scope: 'channel', channelId } }) as const;
  server.says = theirs(99, 100);
  const first = open(on('11'));
  await answered();
  // Nothing had been read here before, and a first visit draws no line.
  expect(first.state.value.dividerAt).toBeNull();
  first.close();

  server.says = theirs(99, 100, 101, 102);
  const [again, other] = [open(on('11')), open(on('12'))];
  // Looked at before any answer: channel 11 comes from its own cache, and 12 has none of it.
  expect([shown(again), shown(other)]).toEqual([[99, 100], []]);
  await nextPoll();
  // Channel 11 had been read up to 100, so the line stands above 101. Channel 12 gets the same
  // four messages, but on its first visit.
  expect([again.state.value.dividerAt, other.state.value.dividerAt]).toEqual([101, null]);

  // A deleted message cannot carry the line, so it moves from 101 to the next one, 102.
  server.says = [aMessage({ id: 101, deleted: true }), ...theirs(102, 103)];
  await nextPoll();
  expect(again.state.value.dividerAt).toBe(102);
  expect(ChatOpenedUpTo.read(visit, on('11').conversation)).toBe(103);
});

it('silences a voice note that was taken back while no event could come', async () => {
  const { server, open } = await threadsInTest();
  const silence = vi.spyOn(VoicePlayback.instance, 'messageWasDeleted');
  server.says = theirs(1, 2);
  open();
  await answered();
  // Message 1 was whole in the last answer and is deleted in this one. That difference is all the
  // thread has to go by, as no event is sent here.
  server.says = [aMessage({ id: 1, deleted: true }), ...theirs(2)];
  await nextPoll();
  expect(silence.mock.calls).toEqual([[1]]);
});

// Each row gives a way to hide the thread and to show it again, through the same function with
// `seen` false or true.
it.each<[string, (thread: ChatThread, seen: boolean) => void]>([
  ['a page covers it', (thread, seen) => thread.inFront.next(seen)],
  ['the app is out of sight', (_, seen) => appLifecycle.next(seen ? 'resumed' : 'hidden')],
])('neither polls nor reads while %s, and catches up at once', async (_, see) => {
  const { visit, server, history, open } = await threadsInTest();
  onTestFinished(() => appLifecycle.next('resumed'));
  const read = vi.spyOn(ChatUnreadStore.of(visit), 'read');
  const conversation = { scope: 'private', peer: 2 } as const;
  server.says = theirs(1);
  const thread = open({ conversation, waitingCount: 3 });
  await answered();

  see(thread, false);
  server.says = theirs(1, 2);
  history.mockClear();
  await nextPoll();
  expect(history).not.toHaveBeenCalled();
  await thread.loading.refresh();
  // An explicit refresh still loads while hidden, but it peeks, so the server does not take
  // message 2 as read. The mark stays at 1.
  expect(history.mock.calls).toEqual([[conversation, { peek: true }]]);
  expect(ChatOpenedUpTo.read(visit, conversation)).toBe(1);

  see(thread, true);
  await answered();
  // The last call comes without `peek`: the catching up ends with the report that the messages
  // were read.
  expect(history).toHaveBeenLastCalledWith(conversation);
  await nextPoll();
  expect(ChatOpenedUpTo.read(visit, conversation)).toBe(2);
  // The three that waited at the opening come off the count with the first report. The second
  // takes off 0, or they would be subtracted twice.
  expect(read.mock.calls).toEqual([[3], [0]]);

  history.mockClear();
  // The end of the visit stops the polls of a thread that nobody has closed.
  visit.end();
  await nextPoll();
  expect(history).not.toHaveBeenCalled();
});

it('reads nothing in a window that stands beside another one, and all once it has the focus', async () => {
  const { visit, server, history, window, everythingIsOld, open } = await threadsInTest();
  onTestFinished(() => windowFocus.next(true));
  const cleared = vi.spyOn(SystemNotices.instance, 'clearConversation');
  // Three traces of reading: the reports to the server, the mark kept for this conversation, and
  // how often its notices were cleared.
  const reads = () => [
    history.mock.calls.filter(([, how]) => !how?.peek).length,
    ChatOpenedUpTo.read(visit, { scope: 'team' }),
    cleared.mock.calls.length,
  ];
  windowFocus.next(false);
  server.says = theirs(1);
  const thread = open();
  await answered();
  server.says = theirs(1, 2);
  await nextPoll();
  // Both answers were on screen, so the notices were cleared twice, at 1 and at 2. Nobody was
  // looking, so nothing was reported or marked as read.
  expect([shown(thread), reads()]).toEqual([
    [1, 2],
    [0, 0, 2],
  ]);
  windowFocus.next(true);
  // Checked without waiting: the focus itself sets off the reading, not the next poll. The notices
  // had gone before.
  expect(reads()).toEqual([1, 2, 2]);

  everythingIsOld();
  await thread.loading.showAround(1);
  windowFocus.next(false);
  await nextPoll();
  // The one call is the jump. Without the focus, the poll does not ask again for the old messages.
  expect(window).toHaveBeenCalledOnce();
});

it('sounds for what others write into the open chat while another window has the focus, as far as it is news', async () => {
  const { server, open } = await threadsInTest();
  onTestFinished(() => windowFocus.next(true));
  const sound = vi.spyOn(AudioPlayerHelper, 'playTeamMessage').mockReturnValue();
  // Polls twice with the same answer, so a result of 1 also shows that the second poll stays
  // silent. The ids must rise from call to call, as an answer whose newest id is not higher than
  // before is passed over.
  const soundsFor = async (given: Partial<ChatMessage>) => {
    sound.mockClear();
    server.says = [...theirs(1), aMessage(given)];
    await nextPoll();
    await nextPoll();
    return sound.mock.calls.length;
  };
  windowFocus.next(false);
  server.says = theirs(1);
  open();
  await answered();
  // What is there at the opening is no news, even without the focus.
  expect(sound).not.toHaveBeenCalled();
  expect(await soundsFor({ id: 2 })).toBe(1);
  expect(await soundsFor({ id: 3, mine: true })).toBe(0);
  // It has rung.
  expect(await soundsFor({ id: 4, kind: 'call' })).toBe(0);
  // A notification has told of it.
  await new SaidOnce(prefs()).upTo({ scope: 'team' }, 5);
  expect(await soundsFor({ id: 5 })).toBe(0);
  windowFocus.next(true);
  expect(await soundsFor({ id: 6 })).toBe(0);
});

it('tells the server that messages were read once they are on screen, and again where that got lost', async () => {
  const { history, open } = await threadsInTest();
  const answer = { kind: 'ok', value: theirs(1) } as const;
  const reads = () => history.mock.calls.filter(([, how]) => !how?.peek).length;
  const late = new Subject<ChatResult<ChatMessage[]>>();
  // The first answer is held back until the thread has been closed. A load that ends after that
  // must not count as reading.
  history.mockReturnValueOnce(firstValueFrom(late));
  open().close();
  late.next(answer);
  await answered();
  expect(reads()).toBe(0);

  // The order matters: the opening load takes the first answer, the report of reading takes
  // 'offline', and all later calls succeed.
  history.mockResolvedValue(answer).mockResolvedValueOnce(answer).mockResolvedValueOnce({ kind: 'offline' });
  open();
  await answered();
  expect(reads()).toBe(1);
  await nextPoll();
  await nextPoll();
  // The first poll repeats the lost report, the second has nothing left to tell. Hence 2 and not
  // 3.
  expect(reads()).toBe(2);

  // The newest id rises to 2, but it is the person's own message, so no report is due.
  history.mockResolvedValue({ kind: 'ok', value: [...theirs(1), aMessage({ id: 2, mine: true })] });
  await nextPoll();
  expect(reads()).toBe(2);
});

it('lays unconfirmed changes over every answer, until the server has them', async () => {
  const { visit, server, open } = await threadsInTest();
  const flush = vi.spyOn(WaitingToSend.of(visit), 'flush');
  const thread = open();
  await answered();
  // Written after message 2, so an echo can be matched only by a later one. Two of them say 'Yes'
  // but for a space at the end, to show that one message takes away one echo.
  thread.update({
    echoes: [optimisticMessage('Yes ', -1), optimisticMessage('Yes', -2), optimisticMessage('Hello', -3)].map(
      (echo) => ({ ...echo, writtenAfter: 2 }),
    ),
    pendingEdits: new Map([[2, 'Gate 5']]),
    pendingMarks: new Map([[1, '👍']]),
  });
  const own = (id: number, body: string) => aMessage({ id, body, mine: true });
  server.says = [...theirs(1), own(2, 'Gate 4'), own(3, 'Yes')];
  await nextPoll();
  // Message 3 takes the first echo, -1, in spite of its space, and leaves -2 and -3. Message 2
  // shows the edit as pending, though the server still says 'Gate 4'.
  expect(thread.state.value).toMatchObject({
    messages: [
      { reactions: [{ emoji: '👍', count: 1, mine: true }] },
      { body: 'Gate 5', edited: true, status: 'pending' },
      { body: 'Yes' },
    ],
    echoes: [{ id: -2 }, { id: -3 }],
  });
  // Two answers since the spy was set, from the opening and from the poll, and two attempts to
  // send what waits.
  expect(flush).toHaveBeenCalledTimes(2);

  // The server now has the same words as the edit, which is what settles it.
  server.says = [own(2, 'Gate 5')];
  await nextPoll();
  expect([thread.state.value.messages[0]?.status, thread.state.value.pendingEdits.size]).toEqual(['sent', 0]);
});

it('drops an answer that a later load or a jump has overtaken', async () => {
  const { server, history, window, open } = await threadsInTest();
  const thread = open();
  await answered();
  // Functions, so that each overtaker starts inside the loop, after the load that it is to
  // overtake.
  const overtakers = [() => thread.loading.refresh(), () => thread.loading.showAround(7)];
  server.says = theirs(7);
  window.mockResolvedValue(around(theirs(7)));
  for (const overtake of overtakers) {
    const late = new Subject<ChatResult<ChatMessage[]>>();
    // Holds back just the next load. A refresh that overtakes it gets message 7 from the fake
    // server as usual, a jump gets it from `window`.
    history.mockReturnValueOnce(firstValueFrom(late));
    const loading = thread.loading.refresh();
    await overtake();
    // Arrives last, with 50, and must not replace the 7 that is already shown.
    late.next({ kind: 'ok', value: theirs(50) });
    await loading;
    expect(shown(thread)).toEqual([7]);
  }
});

it('opens at an old message, polls around it, and never takes what it shows there for the latest', async () => {
  const { server, window, open } = await threadsInTest();
  server.says = theirs(90, 91);
  window.mockResolvedValue(around(theirs(6, 7, 8)));
  const thread = open({ openAt: 7 });
  // Long enough for the opening to finish, and too short for the next poll, with which the
  // flashing is over.
  await vi.advanceTimersByTimeAsync(10);
  expect([shown(thread), thread.scrolling.flashing.value]).toEqual([[6, 7, 8], 7]);

  window.mockResolvedValue(around(theirs(6, 7)));
  await nextPoll();
  expect([shown(thread), thread.scrolling.flashing.value]).toEqual([[6, 7], null]);
  // A thread opened without `openAt` starts with 90 and 91, so the old messages never got into the
  // cache of the latest.
  expect(shown(open())).toEqual([90, 91]);

  // What they write next would else stand below the old ones.
  server.says = { kind: 'offline' };
  await thread.loading.backToTheLatest();
  // The server cannot be reached, so these come from what was held before, and the thread has left
  // the old place.
  expect([shown(thread), thread.state.value.anchor]).toEqual([[90, 91], null]);
});

// `readAtOnce` lists the expected calls to the unread count, and its length serves for the cleared
// notices and the reports as well: 0 of each when opening at 7, 1 of each at 90, which is among
// the latest.
it.each([
  ['the latest messages unread when it opens at an old one', 7, []],
  ['nothing unread when the message that it opens at is among them', 90, [[2]]],
])('leaves %s', async (_, openAt, readAtOnce) => {
  const { visit, server, history, window, open } = await threadsInTest();
  const read = vi.spyOn(ChatUnreadStore.of(visit), 'read');
  const cleared = vi.spyOn(SystemNotices.instance, 'clearConversation');
  const reads = () => [
    read.mock.calls,
    cleared.mock.calls.length,
    history.mock.calls.filter(([, how]) => !how?.peek).length,
  ];
  // The next poll comes before it.
  window.mockImplementation(async () => {
    // Makes the jump slower than a poll, so that an answer with the latest messages could slip in
    // while the old ones are still on their way.
    await pause(6000);
    return around(theirs(6, 7, 8));
  });
  server.says = theirs(90, 91);
  const thread = open({ conversation: { scope: 'private', peer: 2 }, openAt, waitingCount: 2 });
  await vi.advanceTimersByTimeAsync(10);
  for (let polls = 0; polls < 2; polls++) await nextPoll();
  expect(reads()).toEqual([readAtOnce, readAtOnce.length, readAtOnce.length]);
  // Or an older message with the same words would pass for what is written now.
  expect(thread.writing.newestListed).toBe(91);

  await thread.loading.backToTheLatest();
  await answered();
  // Both rows end alike. Opened at 7, the latest are read now that they are shown; opened at 90,
  // that was done already and is not done twice.
  expect(reads()).toEqual([[[2]], 1, 1]);
});

it('does not count as on screen while it shows old messages', async () => {
  const { server, window, open } = await threadsInTest();
  server.says = theirs(90);
  const thread = open();
  await answered();
  expect(isOnScreen({ scope: 'team' })).toBe(true);
  window.mockResolvedValue(around(theirs(7)));
  await thread.loading.showAround(7);
  // The thread is still open and in front, but what it shows is not where a new message would
  // appear.
  expect(isOnScreen({ scope: 'team' })).toBe(false);
  await thread.loading.backToTheLatest();
  expect(isOnScreen({ scope: 'team' })).toBe(true);
});

it('leaves unread what comes while they are further up, and has read it as soon as they are at the foot', async () => {
  const { server, history, open } = await threadsInTest();
  const reads = () => history.mock.calls.filter(([, how]) => !how?.peek).length;
  server.says = theirs(1);
  const thread = open();
  await answered();
  // As if they had scrolled up. The poll still shows message 2, but the one report stays the one
  // for message 1.
  thread.scrolling.isAtFoot.next(false);
  server.says = theirs(1, 2);
  await nextPoll();
  expect([shown(thread), reads(), isOnScreen({ scope: 'team' })]).toEqual([[1, 2], 1, false]);
  // It still reads its messages aloud itself.
  expect(isInFront({ scope: 'team' })).toBe(true);
  thread.scrolling.isAtFoot.next(true);
  // Nothing is awaited in between: arriving at the foot does the reading itself.
  expect([reads(), isOnScreen({ scope: 'team' })]).toEqual([2, true]);
});

// The ids that the server no longer finds, then what is shown and the anchor after that. With 7
// gone, the thread holds on to its neighbour 6; with 6, 7 and 8 gone it shows the latest and has
// no anchor.
it.each([
  ['stays beside an old message that has been deleted', [7], [6, 8], 6],
  ['goes back to the latest where its neighbours have gone too', [6, 7, 8], [90], null],
])('%s', async (_, gone, then, anchor) => {
  const { server, window, open } = await threadsInTest();
  server.says = theirs(90);
  // As the server does for a message that it does not find.
  window.mockImplementation(async (_, id) =>
    gone.includes(id) ? around(theirs(90), false, false) : around(theirs(6, 8)),
  );
  // The jump still finds message 7. It is gone from the first poll on.
  window.mockResolvedValueOnce(around(theirs(6, 7, 8)));
  const thread = open();
  await answered();
  await thread.loading.showAround(7);
  // Twice, because the first poll has to find the new place and the second has to stay there.
  for (let polls = 0; polls < 2; polls++) {
    await nextPoll();
    expect([shown(thread), thread.state.value.anchor]).toEqual([then, anchor]);
  }
});

it('says why it cannot go to a message, and stays where it is', async () => {
  const { server, window, open } = await threadsInTest();
  const toast = vi.spyOn(AppNotifications.instance, 'show');
  server.says = theirs(90);
  const thread = open();
  window.mockResolvedValueOnce({ kind: 'offline' }).mockResolvedValueOnce(around(theirs(3), true, false));
  // Three taps and two toasts: -1, an id as echoes have, passes without a word and without using
  // up an answer. The first 7 meets 'offline', the second an answer that does not contain it.
  for (const id of [-1, 7, 7]) await thread.scrolling.showQuoted(id);
  expect(toast.mock.calls.map(([words]) => words)).toEqual([
    'That conversation could not be reached just now.',
    'That message is not one this conversation can show you.',
  ]);
  expect(shown(thread)).toEqual([90]);
});

it('loads at once on a live event of its conversation, once more for a burst, and not while it is covered', async () => {
  const { server, history, open } = await threadsInTest();
  const live = new LiveStateService();
  // Registered before the thread opens, so that the thread listens to the service that `tell`
  // feeds.
  getIt.lazySingleton(LiveStateService, () => live);
  let sequence = 0;
  // A new id and a higher sequence for each event, so that none can pass for a repetition of the
  // last.
  const tell = (data: object, name = 'live:message') =>
    live.handle(name, { event_id: `e${++sequence}`, sequence, data });
  // Counts the loads that peek, so a report of reading does not pass for one more load.
  const loadsAfter = async (ms: number) => {
    history.mockClear();
    await vi.advanceTimersByTimeAsync(ms);
    return history.mock.calls.filter(([, how]) => how?.peek).length;
  };
  const thread = open({ conversation: { scope: 'group', groupId: 1 } });
  await answered();

  server.says = theirs(1);
  tell({ scope: 'team' });
  tell({ scope: 'group', group_id: 2 });
  expect(await loadsAfter(0)).toBe(0);
  // Twenty events at once give one load right away and a single one within the next second, which
  // picks up whatever came after the first.
  for (let count = 0; count < 20; count++) tell({ scope: 'group', group_id: 1 });
  expect([await loadsAfter(0), shown(thread)]).toEqual([1, [1]]);
  expect(await loadsAfter(1000)).toBe(1);
  // An event without a scope names no conversation, and this kind leads to a load all the same.
  tell({}, 'live:message-read');
  expect(await loadsAfter(1000)).toBe(1);

  thread.inFront.next(false);
  tell({ scope: 'group', group_id: 1 });
  expect(await loadsAfter(1000)).toBe(0);
});
