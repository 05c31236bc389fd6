/*
 * Exercises a real `ChatTab` against mocked service answers and a fake clock: polling, pinning and
 * deleting, search, and which conversation ends up in the pane or on a page. `openTab` starts the
 * tab the way a screen would, and tests then drive it through its methods, stored permissions and
 * the shared `pending…` subjects. Results are read from `tab.list`, from `shown` and from the
 * collected `warnings`. Time moves only through `pass`, so a poll or a waiting period happens
 * exactly when a test lets it.
 */
import { firstValueFrom, Subject, Subscription } from 'rxjs';
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { MyAccount } from '../../account/profile/MyAccount.ts';
import { AppPermissions } from '../../account/rights/AppPermissions.ts';
import { signedInPrefs } from '../../account/signedInPrefs.fixture.ts';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { aQuietChannel } from '../../channel/bloc/aQuietChannel.fixture.ts';
import type { SocketBloc } from '../../channel/bloc/SocketBloc.ts';
import { ChatConversationsCache } from '../../chat/ChatConversationsCache.ts';
import { ChatDrafts } from '../../chat/ChatDrafts.ts';
import type { ChatResult } from '../../chat/ChatResult.ts';
import { CustomerChatService } from '../../chat/CustomerChatService.ts';
import { GroupChats } from '../../chat/GroupChats.ts';
import { readPrivateConversations } from '../../chat/PrivateConversation.ts';
import { keyOf } from '../../messages/ConversationId.ts';
import { readFoundMessage } from '../../messages/FoundMessage.ts';
import { readPeerCard } from '../../messages/PeerCard.ts';
import { conversationOnScreen } from '../../navigation/chatOnScreen.ts';
import { pendingChatPeer, pendingChatScope, pendingChatScopeAt } from '../../navigation/pendingChatPeer.ts';
import { getIt } from '../../services.ts';
import { prefs, SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import '../../ui/texts/homeTexts.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { ChatTab } from './ChatTab.ts';
import { conversationOf } from './OpenChat.ts';
import type { ChatPlace } from './OpenChats.ts';

const ok = <T>(value: T): ChatResult<T> => ({ kind: 'ok', value });
/**
 * Jonas is a day newer than Mei and stands first, so a pinned Mei is visible as a change of order.
 */
const listed = readPrivateConversations([
  { user_id: 2, display_name: 'Jonas', unread: 3, last_message_at: '2025-03-02T10:00:00Z' },
  { user_id: 3, display_name: 'Mei', last_message_at: '2025-03-01T10:00:00Z' },
]);
/**
 * The default never becomes a value: `expect.fail` throws, which also rids the type of
 * `undefined`.
 */
const [, mei = expect.fail()] = listed;
const draftIsKept = 'You are no longer in Group 2. What you were writing there is kept.';
const group = (id: number) => ({
  id,
  name: `Group ${id}`,
  icon: '',
  people: 4,
  mayWrite: true,
  prepared: [],
});
/**
 * The async variant lets promises settle between timers. `pass(0)` therefore moves no time, but
 * lets answers that are already there arrive.
 */
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);
/**
 * The spies sit on the prototype, so they also catch calls from a service that the tab gets for
 * itself.
 */
const asked = <Name extends keyof CustomerChatService>(name: Name) =>
  vi.mocked(CustomerChatService.prototype[name]);

let running: Subscription;
let visit: AccountVisit;
let channel: SocketBloc;
/**
 * Read through functions in `openTab`, so a test can change the window while the tab is open.
 */
let isNarrow: boolean;
let isCovered: boolean;
let places: ChatPlace[];
let warnings: string[];

beforeEach(async () => {
  const store = await signedInPrefs();
  getIt.clear();
  getIt.lazySingleton(SharedPrefsStorageService, () => store);
  channel = aQuietChannel(store);
  vi.useFakeTimers();
  running = new Subscription();
  visit = new AccountVisit({ scopeId: 'ada', accountId: 'ada', serverId: 'harbour' });
  isNarrow = false;
  isCovered = false;
  places = [];
  warnings = [];
  // By default the list loads, while pinning and deleting fail as offline; a test that wants
  // success says so. `refresh` does nothing, so groups appear only when a test puts them into
  // `groups`.
  const service = CustomerChatService.prototype;
  vi.spyOn(service, 'conversations').mockResolvedValue(ok(listed));
  vi.spyOn(service, 'pinConversation').mockResolvedValue({ kind: 'offline' });
  vi.spyOn(service, 'clearConversation').mockResolvedValue({ kind: 'offline' });
  vi.spyOn(service, 'searchRecipients').mockResolvedValue(ok([]));
  vi.spyOn(service, 'searchEverywhere').mockResolvedValue(ok([]));
  vi.spyOn(service, 'unreadCounts').mockResolvedValue({ kind: 'offline' });
  vi.spyOn(GroupChats.prototype, 'refresh').mockResolvedValue();
  vi.spyOn(AppNotifications.instance, 'warning').mockImplementation((words) => void warnings.push(words));
});

afterEach(() => {
  // Comes before the real clock returns, so no poll of the tab is left to run on it.
  running.unsubscribe();
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/**
 * `push` records the place and returns a promise that never settles, which stands for a page that
 * stays open. The closing `pass(0)` brings in the first list, so tests begin with Jonas and Mei
 * unless they mocked another answer.
 */
async function openTab(): Promise<ChatTab> {
  const tab = new ChatTab(visit, {
    isNarrow: () => isNarrow,
    isCovered: () => isCovered,
    push: (place) =>
      new Promise<void>(() => {
        places.push(place);
      }),
  });
  running.add(tab.start());
  running.add(tab.list.lookAt());
  running.add(tab.takeRequests());
  await pass(0);
  return tab;
}

const names = (tab: ChatTab) => tab.list.state.value.rows.map((row) => row.displayName);
/**
 * A page lies over the pane, so the last pushed place is asked first. Once its value is null, the
 * page is closed and the pane counts again; null means that neither shows a chat.
 */
function shown({ chats }: ChatTab): string | null {
  const chat = places.at(-1)?.value ?? chats.inPane.value;
  return chat && keyOf(conversationOf(chat));
}

// Of these failures only `forbidden` empties the list and its cache. The others, even the refusal
// `menuClosed`, leave the rows of the last good answer, and none is reported as failed.
it.each([
  [{ kind: 'offline' }, ['Jonas', 'Mei']],
  [{ kind: 'unavailable', cooldownSeconds: 0 }, ['Jonas', 'Mei']],
  [{ kind: 'refused', why: 'menuClosed' }, ['Jonas', 'Mei']],
  [{ kind: 'refused', why: 'forbidden' }, []],
] as const)('after a poll that comes to %o, the list and its cache hold %o', async (failure, left) => {
  const tab = await openTab();
  asked('conversations').mockResolvedValue(failure);
  await pass(4_000);
  expect(names(tab)).toEqual(left);
  expect(tab.list.state.value.failed).toBe(false);
  expect(ChatConversationsCache.of(visit).read('private-conversations')).toHaveLength(left.length);
});

it('says that it failed while there is nothing to show, and goes on asking until private chats are closed', async () => {
  // Holds for one call only. The poll after 4 seconds gets the default answer again and clears
  // `failed`.
  asked('conversations').mockResolvedValueOnce({ kind: 'offline' });
  const tab = await openTab();
  expect(tab.list.state.value).toEqual({ rows: [], loading: false, failed: true });
  await pass(4_000);
  expect(tab.list.state.value).toEqual({ rows: listed, loading: false, failed: false });

  await AppPermissions.store(prefs(), { chat_private: false });
  await pass(20_000);
  // Two calls are the failed one and the one after it. The 20 seconds after the permission went
  // would have had room for five more polls.
  expect(asked('conversations')).toHaveBeenCalledTimes(2);
  pendingChatPeer.next({ id: 2, name: 'Jonas', at: 0, system: false });
  expect([shown(tab), warnings]).toEqual([null, [expect.stringContaining('Private chats are closed')]]);
});

it('takes a failed pin back, and lets no older answer bring back a deleted chat', async () => {
  const tab = await openTab();
  // With polls offline as well, no fresh list can restore the order; it has to come from undoing
  // the pin.
  asked('conversations').mockResolvedValue({ kind: 'offline' });
  const pinning = tab.list.pin(mei, true);
  // Checked before awaiting: the row moves at once, and moves back only when the server's failure
  // is known.
  expect(names(tab)).toEqual(['Mei', 'Jonas']);
  await pinning;
  await tab.deleteConversation(mei, 'mine');
  expect(names(tab)).toEqual(['Jonas', 'Mei']);
  expect(warnings).toEqual(['That could not be pinned.', 'That chat could not be deleted.']);

  // Keeps a poll unanswered across the deletion. It was sent while Mei still had her chat, so its
  // answer lists her, and taking it would bring the deleted row back.
  const late = new Subject<ChatResult<typeof listed>>();
  asked('conversations').mockReturnValueOnce(firstValueFrom(late));
  asked('clearConversation').mockResolvedValue(ok(undefined));
  await pass(4_000);
  await tab.openPrivate(3, 'Mei');
  await tab.deleteConversation(mei, 'both');
  late.next(ok(listed));
  await pass(0);
  // 'both' reaches the service as `true`, with Mei's user id 3.
  expect(asked('clearConversation')).toHaveBeenLastCalledWith(3, true);
  expect([names(tab), shown(tab)]).toEqual([['Jonas'], null]);
});

it('keeps the rows that have not changed, and takes the same answer again for news after a change of its own', async () => {
  const tab = await openTab();
  const told = vi.fn();
  running.add(tab.list.state.subscribe(told));
  // Copies are equal but not identical, so the list has to compare contents to see that nothing is
  // new.
  const same = ok(structuredClone(listed));
  asked('conversations').mockResolvedValue(same);
  await pass(8_000);
  // The one call is the current value, which a `BehaviorSubject` gives on subscribing. Two polls
  // within 8 seconds add none.
  expect(told).toHaveBeenCalledOnce();

  asked('pinConversation').mockResolvedValue(ok(undefined));
  const pinning = tab.list.pin(mei, true);
  expect(names(tab)).toEqual(['Mei', 'Jonas']);
  await pinning;
  // The server's answer is the same as before the pin and does not show it. It must still be
  // applied, because the list has changed on its own since; skipping it as a repeat would leave
  // Mei on top.
  expect(tab.list.state.value.rows).toEqual(listed);

  asked('conversations').mockResolvedValue(
    ok(listed.map((row) => ({ ...row, unread: row.userId === 2 ? 4 : 0 }))),
  );
  // Only Jonas changes, from 3 unread to 4. Mei's row must stay the very same object, which `toBe`
  // checks, so that whatever compares rows by identity sees no change.
  const [, before] = tab.list.state.value.rows;
  await pass(4_000);
  expect(tab.list.state.value.rows).toMatchObject([{ unread: 4 }, { unread: 0 }]);
  expect(tab.list.state.value.rows[1]).toBe(before);
});

// Guards against `has` walking through the rows: looking for each of 10,000 ids in turn would take
// about 50 million comparisons.
it('knows at once of each of thousands of people whether they have a row', async () => {
  const ids = Array.from({ length: 10_000 }, (_, at) => at + 1);
  asked('conversations').mockResolvedValue(ok(readPrivateConversations(ids.map((user_id) => ({ user_id })))));
  const { list } = await openTab();
  // The time of this process alone, however busy the machine is.
  const began = process.cpuUsage();
  expect(ids.filter((id) => !list.has(id))).toEqual([]);
  // `cpuUsage` counts in microseconds, so the limit is a tenth of a second.
  expect(process.cpuUsage(began).user).toBeLessThan(100_000);
});

it('searches once the typing rests, drops an overtaken answer, and puts known people first', async () => {
  const tab = await openTab();
  const people = (...found: [number, string][]) =>
    ok(found.flatMap(([user_id, display_name]) => readPeerCard({ user_id, display_name }) ?? []));
  const late = new Subject<ReturnType<typeof people>>();
  asked('searchRecipients')
    .mockReturnValueOnce(firstValueFrom(late))
    .mockResolvedValue(people([8, 'Kofi'], [3, 'Mei'], [9, 'anna']));
  // "a" rests for 400 ms, so people are asked, but one letter is too short for messages. "an" is
  // overtaken after 200 ms, before either quiet time ends. " ann " is trimmed and asks both. The
  // answer to "a" is held back until after that and must not replace the newer hits.
  for (const [text, pause] of [
    ['a', 400],
    ['an', 200],
    [' ann ', 400],
  ] as const) {
    tab.search.searchFor(text);
    await pass(pause);
  }
  late.next(people([7, 'Late']));
  await pass(0);
  expect(asked('searchRecipients').mock.calls).toEqual([['a'], ['ann']]);
  expect(asked('searchEverywhere').mock.calls).toEqual([['ann']]);
  expect(tab.search.state.value.people.all.map((one) => one.displayName)).toEqual(['Mei', 'anna', 'Kofi']);

  asked('searchRecipients').mockResolvedValueOnce({ kind: 'offline' });
  tab.search.searchFor('ann');
  await pass(400);
  expect(tab.search.state.value).toMatchObject({ people: { all: [], search: 'failed' } });

  tab.search.searchFor('rope');
  expect(tab.search.state.value.people.search).toBe('running');
  await AppPermissions.store(prefs(), { chat_search: false });
  await pass(400);
  // Both calls were for "ann". The right to search goes before the 320 ms for "rope" are over, so
  // that search is never sent.
  expect(asked('searchEverywhere')).toHaveBeenCalledTimes(2);
  expect(tab.search.state.value.messages.search).toBe('notAsked');
});

it('waits a while for a group that is asked for, and gives every group its own count', async () => {
  const tab = await openTab();
  // The scope alone can set the tab off, as 'team' does further down, so the details must already
  // be in place when it comes.
  const ask = (id: number) => {
    pendingChatScopeAt.next({ at: 40, group: id, channel: null });
    pendingChatScope.next('group');
  };
  tab.unread.counts.next({ group: 7, team: 1 });
  tab.unread.unreadByGroup.next(
    new Map([
      [1, 2],
      [2, 5],
    ]),
  );
  // Group 2 is not known yet. The request has to outlast 3 seconds until the groups arrive, and
  // then open at the message asked for.
  ask(2);
  await pass(3_000);
  tab.groupChats.groups.next([group(1), group(2)]);
  // Each group shows its own number, 2 and 5, and the team shows 1; the group total of 7 appears
  // on no card.
  expect(tab.cards.value.map((card) => tab.waitingIn(card))).toEqual([2, 5, 1, 0]);
  await pass(500);
  expect([shown(tab), tab.chats.inPane.value]).toMatchObject(['group:2', { openAt: 40 }]);
  // While its old messages are shown, or another page covers it, its new ones wait.
  expect(tab.cards.value.map((card) => tab.waitingIn(card))).toEqual([2, 5, 1, 0]);
  conversationOnScreen.next({ scope: 'group', groupId: 2 });
  // This subject is shared by the whole module, so a leftover value would reach the tests that
  // follow.
  onTestFinished(() => conversationOnScreen.next(null));
  expect(tab.cards.value.map((card) => tab.waitingIn(card))).toEqual([2, 0, 1, 0]);
  // A request is cleared once it is met, or it would be taken again later.
  expect([pendingChatScope.value, pendingChatScopeAt.value, warnings]).toEqual([null, null, []]);

  // Group 3 never comes. After the wait there is one warning, and the open group 2 stays where it
  // was.
  ask(3);
  await pass(6_000);
  await AppPermissions.store(prefs(), { chat_team: false });
  pendingChatScope.next('team');
  expect(warnings).toEqual([
    'That conversation is not open to you now.',
    expect.stringContaining('Team chat is closed'),
  ]);
  expect(shown(tab)).toBe('group:2');
});

describe('of another channel', () => {
  const found = (foundIn: object) =>
    readFoundMessage({ id: 40, found_in: { scope: 'channel', ...foundIn } }) ?? expect.fail('No hit.');
  // `live` tells their own channel's chat from messages merely looked up in another; a chat that
  // is not a card gives null.
  const page = (tab: ChatTab) => {
    const chat = places.at(-1)?.value ?? tab.chats.inPane.value;
    return chat?.kind === 'card' ? [shown(tab), chat.card.title, chat.card.live] : null;
  };
  const askFor = (channel: string | null) => {
    pendingChatScopeAt.next({ at: 40, group: null, channel });
    pendingChatScope.next('channel');
  };

  beforeEach(async () => {
    // Two channels are called Harbour on purpose, so a name alone cannot tell them apart.
    const channels = [
      { channel_id: '11', name: 'Valley', permissions: {} },
      { channel_id: '12', name: 'Harbour', permissions: {} },
      { channel_id: '13', name: 'Harbour', permissions: {} },
    ];
    await prefs().setStringValue('customer_channel_cache', JSON.stringify({ channels, policy_revision: 1 }));
  });

  it('opens the messages that are asked for, also on none, and stays with them', async () => {
    const tab = await openTab();
    askFor('12');
    expect(page(tab)).toEqual(['channel:12', 'Harbour', false]);
    await prefs().setStringValue('room_name', '11');
    await pass(2_000);
    expect(page(tab)).toEqual(['channel:12', 'Harbour', false]);
    // Naming their own channel 11 and naming none lead to the same live chat. Going back to 12 in
    // between makes sure that each request really has to move the page.
    for (const own of ['11', null]) {
      askFor(own);
      expect(page(tab)).toEqual(['channel:11', 'Channel chat', true]);
      askFor('12');
    }
    // It was taken from them.
    askFor('14');
    await pass(6_000);
    expect([shown(tab), warnings]).toEqual(['channel:12', ['That conversation is not open to you now.']]);
  });

  // The id decides where there is one: 13 opens the second Harbour, and the unknown 14 opens
  // nothing although its title matches. With a title alone, the first channel of that name is
  // taken, 12. A title that no channel bears falls back to their own channel, 11, but not as live.
  it.each([
    [{ channel_id: 13, title: 'Harbour' }, ['channel:13', 'Harbour', false]],
    [{ title: 'Harbour' }, ['channel:12', 'Harbour', false]],
    [{ title: 'Renamed since' }, ['channel:11', 'Channel chat', false]],
    [{ channel_id: 14, title: 'Harbour' }, null],
  ])('opens the hit in %j where it was said', async (foundIn, where) => {
    const tab = await openTab();
    await prefs().setStringValue('room_name', '11');
    await pass(2_000);
    tab.openWhereItWasSaid(found(foundIn));
    expect(page(tab)).toEqual(where);
  });
});

it.each<[string, (tab: ChatTab) => unknown]>([
  ['a colleague', (tab) => tab.openPrivate(2, 'Jonas')],
  ['a card', (tab) => tab.openCard(tab.cards.value[0] ?? expect.fail('None.'))],
  [
    'a hit',
    (tab) =>
      tab.openWhereItWasSaid(readFoundMessage({ id: 40, found_in: { scope: 'team' } }) ?? expect.fail()),
  ],
])('opens no group that comes late over %s that they have chosen meanwhile', async (_what, choose) => {
  isNarrow = true;
  const tab = await openTab();
  pendingChatScopeAt.next({ at: 0, group: 2, channel: null });
  pendingChatScope.next('group');
  // Not awaited, since a pushed page's promise never settles here.
  void choose(tab);
  const chosen = shown(tab);
  tab.groupChats.groups.next([group(2)]);
  await pass(6_000);
  // Both outcomes are checked after the full wait: the late group must not replace the choice, and
  // the dropped request must not end in a warning.
  expect([shown(tab), warnings]).toEqual([chosen, []]);
});

// Runs the same closing and following rules twice, since a wide window keeps the chat in the pane
// and a narrow one pushes it as a page.
describe.each([
  ['the pane', false],
  ['a page', true],
])('%s', (_, isPage) => {
  it('goes along to the next channel as soon as they set out for it, and away on none', async () => {
    isNarrow = isPage;
    const tab = await openTab();
    await prefs().setStringValue('room_name', '11');
    pendingChatScope.next('channel');
    expect(shown(tab)).toBe('channel:11');
    await prefs().removeKey('room_name');
    await prefs().setStringValue('active_channel_id', '12');
    // Connecting is enough: the chat moves to 12 before the link stands.
    channel.channelLink.next('connecting');
    await pass(2_000);
    expect(shown(tab)).toBe('channel:12');
    // The stored id remains 12, so it is the state of the link alone that closes the chat.
    channel.channelLink.next('notOnAChannel');
    await pass(2_000);
    expect(shown(tab)).toBeNull();
  });

  it.each<[string, string, () => unknown]>([
    ['a group that they were taken out of', 'group:2', () => GroupChats.of(visit).groups.next([group(1)])],
    ['a group without chat', 'group:2', () => AppPermissions.store(prefs(), { chat_tab: false })],
    ['a team without chat', 'team:0', () => AppPermissions.store(prefs(), { chat_team: false })],
  ])('closes on %s, and follows what becomes of it before that', async (what, key, takeAway) => {
    isNarrow = isPage;
    const tab = await openTab();
    tab.groupChats.groups.next([group(1), group(2)]);
    const card = tab.cards.value.find(({ conversation }) => keyOf(conversation) === key) ?? expect.fail();
    tab.openCard(card);
    // Written while writing is still allowed. The warning about a kept draft belongs to the group
    // they were taken out of, not to the cases where a right goes.
    ChatDrafts.of(visit).write(card.conversation, 'On my');
    await AppPermissions.store(prefs(), { chat_send_text: false });
    tab.groupChats.groups.next([group(1), { ...group(2), mayWrite: false }]);
    // The open chat must take over a changed card while it stays open, not only notice when the
    // card is gone.
    expect(places.at(-1)?.value ?? tab.chats.inPane.value).toMatchObject({ card: { mayWrite: false } });
    await takeAway();
    await pass(2_000);
    expect(shown(tab)).toBeNull();
    // A right that goes is told elsewhere.
    expect(warnings).toEqual(what.includes('taken out') ? [draftIsKept] : []);
  });
});

it('lets somebody write where a search has led them as soon as they may', async () => {
  const tab = await openTab();
  await AppPermissions.store(prefs(), { chat_send_text: false });
  const conversation = { scope: 'channel', channelId: '12' } as const;
  const card = { conversation, title: 'Gate', subtitle: '', mayRead: true, mayWrite: false };
  // Pushed straight to `chats`, this goes to a page even in a wide window. Channel 12 is not their
  // own, so its card has to follow the permission by itself, without losing `openAt`.
  void tab.chats.push({ kind: 'card', card, openAt: 4 });
  await AppPermissions.store(prefs(), { chat_send_text: true });
  expect(places.at(-1)?.value).toMatchObject({ card: { mayWrite: true }, openAt: 4 });
});

it('opens its pane anew for a message that is asked for again, and not for the row of what is open', async () => {
  const tab = await openTab();
  const keys: string[] = [];
  // 50 names a message and 0 names none. Asking for 50 twice raises the counter from 1 to 2, so
  // the pane is built again and can jump there once more; the two plain openings keep
  // `private:2-2`.
  for (const at of [50, 50, 0, 0]) {
    await tab.openPrivate(2, 'Jonas', at);
    keys.push(tab.chats.paneKey);
  }
  expect(keys).toEqual(['private:2-1', 'private:2-2', 'private:2-2', 'private:2-2']);
});

it('leaves its pane as it is where a page covers it, and empties it in a window that has become narrow', async () => {
  const tab = await openTab();
  await tab.openPrivate(2, 'Jonas', 50);
  const { paneKey } = tab.chats;
  // The new chat goes onto the page on top, so the pane below must keep its key and with it what
  // it shows.
  isCovered = true;
  void tab.openPrivate(3, 'Mei', 60);
  expect([shown(tab), tab.chats.paneKey]).toEqual(['private:3', paneKey]);
  isNarrow = true;
  // In a narrow window chats are pages, so opening one also clears what the pane still held.
  void tab.openPrivate(3, 'Mei', 60);
  expect(tab.chats.inPane.value).toBeNull();
});

it("keeps a team's page as it is when the server names that team, and opens it anew for the next one", async () => {
  const tab = await openTab();
  const nameOf = async (team: string) => {
    await MyAccount.instance.heard(prefs(), { team, has_team: true });
    await pass(2_000);
    return [tab.chats.paneKey, shown(tab)];
  };
  pendingChatScope.next('team');
  const nameless = tab.chats.paneKey;
  // The conversation's key gains the name while the pane's key stays, so learning the name does
  // not rebuild the page. A change from Valley to Medics is another team, and gets a new pane key.
  expect(await nameOf('Valley')).toEqual([nameless, 'team:0:Valley']);
  expect(await nameOf('Medics')).toEqual(['team:0:Medics-0', 'team:0:Medics']);
  expect(nameless).not.toBe(tab.chats.paneKey);
});
