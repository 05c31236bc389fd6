// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { cloneElement, Profiler, type ReactNode } from 'react';
import { afterEach, expect, it, onTestFinished, vi } from 'vitest';
import { MyAccount } from '../../account/profile/MyAccount.ts';
import { AppPermissions } from '../../account/rights/AppPermissions.ts';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { OngoingCall } from '../../calls/OngoingCall.ts';
import { CallState } from '../../calls/records/CallState.ts';
import { aQuietChannel } from '../../channel/bloc/aQuietChannel.fixture.ts';
import { ChatUnreadStore } from '../../chat/ChatUnreadStore.ts';
import { CustomerChatService } from '../../chat/CustomerChatService.ts';
import { readPrivateConversations } from '../../chat/PrivateConversation.ts';
import { answered, threadsInTest } from '../../conversation/thread/threadsInTest.fixture.ts';
import { DirectoryNames } from '../../messages/DirectoryNames.ts';
import { readPeerCard } from '../../messages/PeerCard.ts';
import { conversationOnScreen } from '../../navigation/chatOnScreen.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { showActionMenu } from '../../ui/elements/showActionMenu.tsx';
import { BackStops } from '../../ui/layout/BackStops.ts';
import { IsInFront, useBackStop } from '../../ui/pages/thisPage.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { ChatListView } from '../list/ChatListView.tsx';
import { OpenChatPage } from '../OpenChatPage.tsx';
import { SearchResults } from '../search/SearchResults.tsx';
import { ChatTab } from '../tab/ChatTab.ts';
import type { GroupChatCard } from '../tab/GroupChatCard.ts';
import { GroupChatPage } from './GroupChatPage.tsx';
import { PrivateChatPage } from './PrivateChatPage.tsx';

// No menu opens in these tests. The mock records what it was given, and menuEntries reads the
// entries from there.
vi.mock('../../ui/elements/showActionMenu.tsx');
// Answers the question at once with 'mine', so that emptying goes straight on to the server call.
vi.mock('../askHowToEmpty.tsx', () => ({ askHowToEmpty: async () => 'mine' }));
// jsdom has no ResizeObserver, and code that constructs one would throw. This one observes nothing
// and never calls back.
vi.stubGlobal(
  'ResizeObserver',
  class {
    observe() {}
    disconnect() {}
  },
);

// Testing Library does this by itself only where the test globals are switched on. Said here, it
// holds either way, and no page is left in the document for the next test.
afterEach(cleanup);

/**
 * Sets up a visit, a colleague who is online and one render root, and returns the means to build
 * pages and show them. A test that needs another answer from the server spies on the service again
 * after this.
 */
async function chatPages() {
  const { visit, history } = await threadsInTest();
  AccountVisit.current.next(visit);
  const service = CustomerChatService.prototype;
  // The reader may return nothing for a card it cannot read. Failing here narrows the type and
  // points at the fixture, not at a later expectation.
  const jonas = readPeerCard({ user_id: 2, display_name: 'Jonas', online: true }) ?? expect.fail();
  // Set on the prototype, so that it reaches the service whichever instance a page asks.
  vi.spyOn(service, 'peerProfile').mockResolvedValue({ kind: 'ok', value: jonas });
  const onClose = vi.fn();
  const may = { mayRead: true, mayWrite: true };
  const shared = { onOpenProfile() {}, onClose };
  const { rerender } = render(null);
  return {
    history,
    onClose,
    // Draws into the same root each time, so a component of the same type in the same place keeps
    // its state, focus and typed text. The tests on focus depend on that. The wait inside act lets
    // the updates be drawn before a test looks.
    show: async (pages: ReactNode) => {
      rerender(pages);
      await act(answered);
    },
    privately: (peer: number | 'system') => <PrivateChatPage {...shared} peer={peer} name="Jonas" />,
    together: (conversation: GroupChatCard['conversation'], live = false) => (
      <GroupChatPage {...shared} card={{ ...may, conversation, live, title: 'Chat', subtitle: '' }} />
    ),
  };
}

/**
 * Stores one right as false while pages are open. The act around it has them drawn again before
 * the next expectation.
 */
const withdraw = (right: string) => act(() => AppPermissions.store(prefs(), { [right]: false }));
const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }));

/**
 * Stands in for the pane around a chat page: a back stop of its own, with the page inside.
 */
function Pane({ onBack, children }: { onBack: () => boolean; children: ReactNode }) {
  useBackStop(onBack);
  return children;
}

/**
 * Presses the button first, so a page with that button must be on screen. The last call is read
 * because the mock may hold earlier ones, and the filter drops the false left by entries that do
 * not apply.
 */
function menuEntries() {
  press('More');
  const [entries = []] = vi.mocked(showActionMenu).mock.lastCall ?? [];
  return entries.filter((entry) => typeof entry === 'object' && entry !== null);
}

// The live channel stays mounted below while other pages come and go over it, and is in front only
// when nothing lies over it. So the value has to follow the page on top, return to the channel
// when that goes, and be null over a page that has no conversation.
it('tells which conversation is in front, wherever its page stands', async () => {
  const { show, privately, together } = await chatPages();
  const live = { scope: 'channel', channelId: '11' } as const;
  const group = { scope: 'group', groupId: 4 } as const;
  const stack = (over: ReactNode) => (
    <>
      <IsInFront value={!over}>{together(live, true)}</IsInFront>
      {over}
    </>
  );
  for (const [over, told] of [
    [null, live],
    [privately(2), { scope: 'private', peer: 2 }],
    [privately('system'), { scope: 'private', peer: 'system' }],
    [together(group), group],
    [null, live],
    ['A page without a conversation', null],
  ] as const) {
    await show(stack(over));
    expect(conversationOnScreen.value).toEqual(told);
  }
  // Here nothing lies beneath. When the last page goes, its conversation must not stay behind as
  // the one on screen.
  await show(privately(2));
  await show(null);
  expect(conversationOnScreen.value).toBe(null);
});

// The team's conversation has no name until the server gives one, so the card changes under an
// open page. Were that taken for another conversation and the thread mounted anew, the field would
// lose both the focus and the draft.
it('goes on under the hands of whoever writes to their team while the server names that', async () => {
  const { show, together } = await chatPages();
  await show(together({ scope: 'team' }));
  const field = screen.getByRole<HTMLTextAreaElement>('textbox', { name: 'Message' });
  field.focus();
  fireEvent.change(field, { target: { value: 'On my' } });
  await act(() => MyAccount.instance.heard(prefs(), { team: 'Valley' }));
  await show(together({ scope: 'team', name: 'Valley' }));
  // The field found before the change must still be the focused element. A new one that looks the
  // same would fail here.
  expect([document.activeElement, field.value]).toEqual([field, 'On my']);
});

// The same change seen from the list: a row mounted anew because of the new name would drop the
// focus.
it('leaves the focus on the row of a team whatever the server comes to call that', async () => {
  const { show } = await chatPages();
  aQuietChannel(prefs());
  // The second argument tells the tab about the layout and how to push a page. This test needs
  // none of it, so an empty object is passed by means of a cast.
  const tab = new ChatTab(AccountVisit.current.value ?? expect.fail(), {} as never);
  const following = tab.followTheCards();
  onTestFinished(() => following.unsubscribe());
  await show(<ChatListView tab={tab} selected={null} onStartPrivateChat={() => {}} />);
  const row = screen.getByRole('button', { name: /^Team chat/ });
  row.focus();
  await act(() => MyAccount.instance.heard(prefs(), { team: 'Medics' }));
  // Makes sure that the new name has reached the cards, or an unmoved focus would prove nothing.
  expect(tab.cards.value.map((card) => card.conversation)).toContainEqual({ scope: 'team', name: 'Medics' });
  expect(document.activeElement).toBe(row);
});

// Of 620 conversations the first 60 are drawn, then 300 more, which makes 360, and then the 260
// that are left. Drawing them all in one go would hold up the first sight of the list.
it('draws the conversations of years a part at a time, and in the end all of them', async () => {
  const { show } = await chatPages();
  aQuietChannel(prefs());
  const tab = new ChatTab(AccountVisit.current.value ?? expect.fail(), {} as never);
  const rows = readPrivateConversations(Array.from({ length: 620 }, (_, at) => ({ user_id: at + 1 })));
  // Goes straight into the state of the list, so that nothing has to be loaded.
  tab.list.state.next({ rows, loading: false, failed: false });
  const drawn: number[] = [];
  // Runs at each commit of the list and counts the tiles then in the document. Commits that leave
  // the count as it was repeat a number, which the Set below takes out.
  const count = () => void drawn.push(screen.getAllByTestId('conversation-tile').length);
  await show(
    <Profiler id="list" onRender={count}>
      <ChatListView tab={tab} selected={null} onStartPrivateChat={() => {}} />
    </Profiler>,
  );
  expect([...new Set(drawn)]).toEqual([60, 360, 620]);
});

// The tab exists but its list is not drawn, so the page has to follow the rights without it.
// Losing chat_tab closes both reading and writing, losing chat_send_text closes writing alone, and
// giving the right back opens everything again.
it('opens a private chat again as the right comes back, also where the tab behind it has gone', async () => {
  const { show } = await chatPages();
  aQuietChannel(prefs());
  const tab = new ChatTab(AccountVisit.current.value ?? expect.fail(), {} as never);
  const chat = { kind: 'private', peer: 2, name: 'Jonas', openAt: 0, waitingCount: 0 } as const;
  await show(<OpenChatPage {...{ tab, chat }} place="ownPage" onClose={() => {}} />);
  // Both look for the words that stand where something is closed, so finding null means that it is
  // allowed.
  const mayRead = () => screen.queryByText(/^Reading this chat is turned off/) === null;
  const mayWrite = () => screen.queryByPlaceholderText(/^You cannot write messages/) === null;
  for (const [right, after] of [
    ['chat_tab', [false, false]],
    ['chat_send_text', [true, false]],
  ] as const) {
    await withdraw(right);
    expect([mayRead(), mayWrite()]).toEqual(after);
    await act(() => AppPermissions.store(prefs(), { [right]: true }));
    expect([mayRead(), mayWrite()]).toEqual([true, true]);
  }
});

it('closes the search as its right goes', async () => {
  const { show, together } = await chatPages();
  await show(together({ scope: 'team' }));
  press('Search messages');
  fireEvent.change(screen.getByPlaceholderText('Search messages'), { target: { value: 'x' } });
  // Shows that the search was open and had looked for something. Without this, the null at the end
  // would also hold for a search that never opened.
  expect(screen.queryByText('Nothing found here')).not.toBeNull();
  await withdraw('chat_search');
  expect(screen.queryByText('Nothing found here')).toBeNull();
});

// The pane and the open search both want Back, and the search must get it first. Covering the page
// takes both out of the running, and uncovering brings them back together, which must not turn
// their order round.
it('gives Back to the search before the pane around it, also after having been covered', async () => {
  const { show, together } = await chatPages();
  const closePane = vi.fn(() => true);
  const pane = (inFront: boolean, page: ReactNode = together({ scope: 'team' })) => (
    <IsInFront value={inFront}>
      <Pane onBack={closePane}>{page}</Pane>
    </IsInFront>
  );
  // The pane goes up empty first, so that its stop is there before the page's.
  await show(pane(true, null));
  await show(pane(true));
  press('Search messages');
  await show(pane(false));
  // While covered, neither the search nor the pane takes Back, so the offer finds no taker.
  expect(BackStops.offer()).toBe(false);
  await show(pane(true));
  act(() => void BackStops.offer());
  // One Back has closed the search, and the pane was not asked to close.
  expect([screen.queryByPlaceholderText('Search messages'), closePane.mock.calls]).toEqual([null, []]);
});

it('shows who is online, and closes a private chat only once the server has emptied it', async () => {
  const { show, privately, onClose } = await chatPages();
  // Without a right to empty the chat, the menu would have no delete entry to find.
  await AppPermissions.store(prefs(), { chat_clear_own: true });
  const clear = vi.spyOn(CustomerChatService.prototype, 'clearConversation');
  const warning = vi.spyOn(AppNotifications.instance, 'warning');
  await show(privately(2));
  expect(screen.queryByText('Online')).not.toBeNull();
  const empty = menuEntries().find(({ title }) => title === 'Delete chat') ?? expect.fail();

  // First a failure: the warning comes, and onClose has not been called. Then the same entry runs
  // again with success, and only that closes the page.
  clear.mockResolvedValue({ kind: 'offline' });
  await act(async () => empty.run());
  expect([warning.mock.lastCall?.[0], onClose.mock.calls]).toEqual(['That chat could not be deleted.', []]);
  clear.mockResolvedValue({ kind: 'ok', value: undefined });
  await act(async () => empty.run());
  // The colleague's id, and false because the mocked answer was 'mine' and not 'both'.
  expect(clear).toHaveBeenLastCalledWith(2, false);
  expect(onClose).toHaveBeenCalledOnce();
});

// In front, the page has asked again within 30 seconds and shows the colleague as gone. Covered,
// it asks nothing for two minutes, and on coming back it asks once, right away.
it('asks again and again whether a colleague is online, while somebody looks', async () => {
  const { show, privately } = await chatPages();
  const page = (inFront: boolean) => <IsInFront value={inFront}>{privately(2)}</IsInFront>;
  await show(page(true));
  const gone = readPeerCard({ user_id: 2, display_name: 'Jonas' }) ?? expect.fail();
  const asked = vi.spyOn(CustomerChatService.prototype, 'peerProfile');
  // Forgets the calls made so far and changes the answer to a card that is not online.
  asked.mockClear().mockResolvedValue({ kind: 'ok', value: gone });
  await act(() => vi.advanceTimersByTimeAsync(30_000));
  expect(screen.queryByText('Offline')).not.toBeNull();

  await show(page(false));
  asked.mockClear();
  await act(() => vi.advanceTimersByTimeAsync(120_000));
  expect(asked).not.toHaveBeenCalled();
  // However late they look again, and until the answer has come.
  await act(() => vi.advanceTimersByTimeAsync(600_000));
  // A promise that never settles holds the page between question and answer. What was last known
  // must stay in view for that time.
  asked.mockReturnValue(new Promise(() => {}));
  await show(page(true));
  expect(asked).toHaveBeenCalledOnce();
  expect(screen.queryByText('Offline')).not.toBeNull();
});

// The page is handed the plain name "Jonas", as a member would have it, while the card gives the
// role of a guest. The heading must still read "Jonas (Guest)".
it('says of a guest that they are one, also by the name of a member', async () => {
  const { show, privately } = await chatPages();
  const guest = readPeerCard({ user_id: 2, display_name: 'Jonas', role: 'Guest' }) ?? expect.fail();
  vi.spyOn(CustomerChatService.prototype, 'peerProfile').mockResolvedValue({ kind: 'ok', value: guest });
  // The directory is one shared instance, so the guest's name would otherwise reach the tests that
  // follow.
  onTestFinished(() => DirectoryNames.instance.clear());
  await show(privately(2));
  expect(screen.queryByRole('heading', { name: 'Jonas (Guest)' })).not.toBeNull();
});

it("offers no profile for the system's messages, and no emptying of another side", async () => {
  const { show, privately } = await chatPages();
  // Only the right to empty both sides is on. With a colleague that would bring the delete entry;
  // with the system it must not.
  await AppPermissions.store(prefs(), { chat_clear_own: false, chat_clear_both: true });
  await show(privately('system'));
  expect(menuEntries().map(({ title }) => title)).toEqual(['Search in this chat', 'Report']);
  expect(screen.queryByRole('button', { name: 'View profile' })).toBeNull();
});

// Two things on the system's page: the call button turns into the way back while a call is
// running, though nobody can be called from there, and the Back button tells of unread chats in
// one of the three places.
it('leads back into a running call from where nobody can be called, and tells of other chats only in place of their list', async () => {
  const { show, privately } = await chatPages();
  const { current } = OngoingCall.instance;
  ChatUnreadStore.of(AccountVisit.current.value).hasAny.next(true);
  current.next(CallState.fromJson({ call_id: '7', status: 'answered' }));
  // The running call lives in a shared instance as well and has to be taken out again.
  onTestFinished(() => current.next(null));
  const marks: boolean[] = [];
  for (const place of ['ownPage', 'besideTheList', 'inPlaceOfTheList'] as const) {
    // The helper builds the page without a place, so each round sets it on a copy of the element.
    await show(cloneElement(privately('system'), { place }));
    marks.push(screen.getByRole('button', { name: 'Back' }).hasAttribute('aria-description'));
  }
  expect(marks).toEqual([false, false, true]);
  expect(screen.queryByRole('button', { name: 'Back to your call' })).not.toBeNull();
});

// A search for "a" speaks only of people even with the right to look in messages, and "ann" does
// so without that right. Only "ann" with the right also says that no message has those words. The
// note must not claim a search that did not happen.
it.each([
  ['a', true, 'Nothing in the people on this branch matches "a".'],
  ['ann', false, 'Nothing in the people on this branch matches "ann".'],
  [
    'ann',
    true,
    'Nothing in this branch matches "ann".Nobody by that name, and nothing said with those words',
  ],
])(
  'says of a search for "%s" only where it was looked (messages: %s)',
  async (words, mayLookInMessages, said) => {
    const { visit } = await threadsInTest();
    aQuietChannel(prefs());
    const nobody = { kind: 'ok', value: [] } as const;
    vi.spyOn(CustomerChatService.prototype, 'searchRecipients').mockResolvedValue(nobody);
    vi.spyOn(CustomerChatService.prototype, 'searchEverywhere').mockResolvedValue(nobody);
    const tab = new ChatTab(visit, { isNarrow: () => true, isCovered: () => false, push: async () => {} });
    tab.search.allowMessages(mayLookInMessages);
    tab.search.searchFor(words);
    render(<SearchResults tab={tab} selected={null} />);
    // Both sides of the search have to give the same account.
    for (const side of ['everything', 'messages'] as const) {
      tab.search.chooseSide(side);
      // Lets 400 milliseconds of fake time pass, so that the search has come to its answer before
      // the notes are read.
      await act(() => vi.advanceTimersByTimeAsync(400));
      const notes = screen.getAllByRole('status').map(({ textContent }) => textContent);
      // Expects exactly one note that contains the words; a second note would fail as surely as a
      // wrong one.
      expect(notes).toEqual([expect.stringContaining(said)]);
    }
  },
);
