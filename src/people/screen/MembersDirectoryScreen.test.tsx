// @vitest-environment jsdom

import { act, cleanup, fireEvent, render, screen, waitFor, within } from '@testing-library/react';
import axe from 'axe-core';
import { BehaviorSubject } from 'rxjs';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import '../../ui/texts/homeTexts.ts';
import { ParticipantsBloc } from '../../channel/bloc/ParticipantsBloc.ts';
import { SocketBloc } from '../../channel/bloc/SocketBloc.ts';
import { noSocketRepository } from '../../channel/noSocketRepository.fixture.ts';
import { sessionInTest } from '../../channel/session/SessionInTest.fixture.ts';
import { BlockedUsers } from '../../chat/BlockedUsers.ts';
import { getIt } from '../../services.ts';
import { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { CustomerMembersService, MembersMenuClosed } from '../CustomerMembersService.ts';
import { type DirectoryMember, readDirectoryMembers } from '../DirectoryMember.ts';
import { lastDirectory } from '../lastDirectory.ts';
import { readMembersDirectory } from '../MembersDirectory.ts';
import { DirectoryLoading } from './DirectoryLoading.ts';
import { LoadMoreRow } from './LoadMoreRow.tsx';
import { MembersDirectoryScreen } from './MembersDirectoryScreen.tsx';
import type { PeopleActions } from './PeopleActions.ts';
import { PeopleDirectory } from './PeopleDirectory.ts';

/**
 * Ada's handle is "kim" and another person is named Kimberly, so one search can match by handle
 * and by name. Only Ada has a speaking rank, which makes her the one who speaks first.
 */
const team = [
  { id: 1, name: 'Me', self: true },
  { id: 2, name: 'Ada', handle: 'kim', team: 'Ops', last_seen: 'today', speaking_rank: 5 },
  { id: 3, name: 'Ben', role: 'Driver' },
  { id: 4, name: 'Kimberly' },
];
/**
 * `own` replaces the team alone; the branch keeps all four. `more` says whether pages of the
 * branch are still to be fetched, and with it whether a search asks the server.
 */
const directoryOf = (more = false, own = team) =>
  readMembersDirectory({
    scopes: { team: true, branch: true, channel: true },
    team: own,
    branch: team,
    paging: { more, total: 4 },
  });

/**
 * Spying on the prototype also reaches the instances that the screen makes for itself.
 */
const service = CustomerMembersService.prototype;
/**
 * The log of whispers in their order: the socket id for each beginning, "end" for each ending.
 */
const whispers: string[] = [];
let channel: Awaited<ReturnType<typeof sessionInTest>>;

/**
 * Stands in for both observers and never reports anything, so no row comes into view and no size
 * changes unless a test puts its own class here.
 */
class Unseen {
  observe() {}
  disconnect() {}
}

beforeEach(async () => {
  vi.stubGlobal('IntersectionObserver', Unseen);
  vi.stubGlobal('ResizeObserver', Unseen);
  channel = await sessionInTest();
  // Tests start outside a room. Those about the channel set the name themselves before they open
  // the screen.
  await channel.store.removeKey('room_name');
  const session = {
    ...noSocketRepository,
    ...channel.events,
    isOwnSocket: (socketId: string | null) => channel.session.line.isOwnSocket(socketId),
    pttWhispering: (socketId: string) => void whispers.push(socketId),
    endPttWhispering: () => void whispers.push('end'),
  };
  const link = { state: new BehaviorSubject(null), channelLink: new BehaviorSubject(null) };
  getIt.lazySingleton(SharedPrefsStorageService, () => channel.store);
  getIt.lazySingleton(ParticipantsBloc, () => new ParticipantsBloc(session));
  getIt.lazySingleton(SocketBloc, () => link as unknown as SocketBloc);
});
// Unmounting comes first, so that no component is still listening when the services go and the
// shared subjects are reset. Those subjects outlive a single test and would carry its directory,
// chosen list and blocks into the next.
afterEach(() => {
  cleanup();
  getIt.clear();
  vi.useRealTimers();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
  whispers.length = 0;
  lastDirectory.next(null);
  PeopleDirectory.chosenListOf(null).next(null);
  BlockedUsers.of(null).blockedIds.next(new Set());
});

const answers = (directory = directoryOf()) =>
  vi.spyOn(service, 'fetch').mockImplementation(async () => {
    // The screen's parts read the directory from `lastDirectory`; of the returned value,
    // `DirectoryLoading` looks only at whether there is one. A stub that merely returned it would
    // leave the lists empty.
    lastDirectory.next(directory);
    return directory;
  });

/**
 * `given` is spread last, so passing `undefined` for an action takes it away.
 */
async function open(given: Partial<PeopleActions> = {}) {
  const actions = { onOpenProfile: vi.fn(), onMessage: vi.fn(), onGroupCall: vi.fn(), ...given };
  await act(async () => render(<MembersDirectoryScreen actions={actions} />));
  return actions;
}

const shown = () => within(screen.getByRole('tabpanel'));
const names = () =>
  shown()
    .queryAllByTestId('member-name')
    .map(({ textContent }) => textContent);
const button = (name: string | RegExp) => screen.getByRole('button', { name });
const click = (what: HTMLElement) => act(async () => fireEvent.click(what));
const type = (value: string) => fireEvent.change(screen.getByRole('searchbox'), { target: { value } });

it('tells a failure from a closed menu, tries again, and filters a complete list without the server', async () => {
  // Null leads to the outcome "failed", the rejection with `MembersMenuClosed` to "locked". The
  // two are used up one after the other, by the opening and by the first retry.
  vi.spyOn(service, 'fetch').mockResolvedValueOnce(null).mockRejectedValueOnce(new MembersMenuClosed());
  await open();
  screen.getByText('The people lists could not be loaded.');
  await click(button('Try again'));
  screen.getByText('The people menu is turned off for this account.');
  answers();
  await click(button('Try again'));
  expect(screen.getAllByRole('tab').map(({ textContent }) => textContent)).toEqual(['Team 4', 'Branch 4']);
  // The text runs together from the initial "A", the name, the line about her and the sign.
  expect(button(/^Ada/).textContent).toBe('AAdaOps · seen todaySpeaks first');

  // The clock is faked before anything is typed, so that a timer started by the search would be
  // under the test's control.
  vi.useFakeTimers();
  const find = vi.spyOn(service, 'findPeople');
  // "kim" finds Ada by her handle and Kimberly by her name. With the at sign only the handle can
  // match, since the sign is cut off for handles alone. The last one shows that spaces are trimmed
  // and case is ignored.
  for (const [text, found] of Object.entries({
    kim: ['Ada', 'Kimberly'],
    '@kim': ['Ada'],
    ' DRIV': ['Ben'],
  })) {
    type(text);
    expect(names()).toEqual(found);
  }
  // Well past the pause of 350 ms after typing, so a question to the server would have gone out by
  // now.
  await act(() => vi.advanceTimersByTimeAsync(1000));
  expect(find).not.toHaveBeenCalled();
});

it('is one stop of the Tab key, and steps through people and what can be done with them by arrows', async () => {
  answers();
  await open();
  const list = shown().getByRole('list');
  // The list itself takes the focus; a button inside it with a tab index of 0 or more would be a
  // further stop.
  expect([...list.querySelectorAll('button')].filter(({ tabIndex }) => tabIndex >= 0)).toEqual([]);
  expect((await axe.run(list, { runOnly: ['wcag2a'] })).violations).toEqual([]);
  const steps = ['ArrowDown', 'ArrowDown', 'ArrowRight', 'ArrowDown', 'ArrowUp', 'ArrowLeft'].map((key) => {
    // Keys go to whatever has the focus within the list, as they would in a browser, and to the
    // list itself before the first step.
    fireEvent.keyDown(list.contains(document.activeElement) ? (document.activeElement ?? list) : list, {
      key,
    });
    return document.activeElement?.getAttribute('aria-label') ?? document.activeElement?.textContent;
  });
  const [ada, ben, kimberly] = ['AAdaOps · seen todaySpeaks first', 'BBenDriver', 'KKimberly'];
  // Down from "Message Ben" leads to the next person and not to their message button. Left on a
  // person who is already focused stays there.
  expect(steps).toEqual([ada, ben, 'Message Ben', kimberly, ben, ben]);
});

it('asks for more people again after a refresh, also after one that brought the same answer', async () => {
  vi.stubGlobal(
    'IntersectionObserver',
    class {
      observe: () => void;
      constructor(seen: (entries: { isIntersecting: boolean }[]) => void) {
        // Reports the row as visible as soon as it is observed, so each new observer leads to one
        // request for a page.
        this.observe = () => seen([{ isIntersecting: true }]);
      }
      disconnect() {}
    },
  );
  answers(directoryOf(true));
  // False puts `nextPage` on "failed", which does not stand in the way of another request; only
  // "loading" does.
  const more = vi.spyOn(service, 'loadMore').mockResolvedValue(false);
  const loading = new DirectoryLoading(new CustomerMembersService(channel.store));
  await loading.load();
  await act(async () => render(<LoadMoreRow loading={loading} />));
  expect(more).toHaveBeenCalledTimes(1);
  // The very same directory object is published again, so the directory alone would not set up a
  // new observer. The outcome going to "loading" and back does.
  await act(() => loading.load());
  expect(more).toHaveBeenCalledTimes(2);

  // Whatever became of the screen's own fetch, the app goes on fetching the directory behind it.
  vi.spyOn(CustomerMembersService.prototype, 'fetch').mockRejectedValueOnce(new Error('offline'));
  // A failed fetch also ends the loading and leaves the earlier directory in place, so the row
  // asks a third time.
  await act(() => loading.load());
  expect(more).toHaveBeenCalledTimes(3);
});

it('opens on the branch for somebody who is alone on their team', async () => {
  // The slice leaves only the entry for oneself in the team, while the branch still has the
  // others.
  answers(directoryOf(false, team.slice(0, 1)));
  await open();
  expect(names()).toEqual(['Ada', 'Ben', 'Kimberly']);
});

it('drops the answer to an older search, and does not call a failed one empty', async () => {
  answers(directoryOf(true));
  // Holds the resolver of each question, so the test decides when and in which order the answers
  // arrive.
  const asked: ((found: DirectoryMember[] | null) => void)[] = [];
  vi.spyOn(service, 'findPeople').mockImplementation(() => new Promise((resolve) => asked.push(resolve)));
  await open();
  await click(screen.getByRole('tab', { name: 'Branch 4' }));
  vi.useFakeTimers();
  // The pause before a question is 350 ms. "z" is replaced after 349 and never sent, whereas "zo"
  // and "zoe" get their full time, which makes two questions.
  for (const [text, pause] of [
    ['z', 349],
    ['zo', 350],
    ['zoe', 350],
  ] as const) {
    type(text);
    await act(() => vi.advanceTimersByTimeAsync(pause));
  }
  expect(asked).toHaveLength(2);
  // This answers "zo" after "zoe" was typed. `searchFor` has unsubscribed from it by then, so
  // Zoltan must not appear and the waiting sign stays.
  await act(async () => asked[0]?.(readDirectoryMembers([{ id: 9, name: 'Zoltan' }])));
  shown().getByRole('status');
  // Null instead of a list becomes "failed", which has to read differently from a search without
  // matches.
  await act(async () => asked[1]?.(null));
  shown().getByText('The search did not work. Try again.');
});

it('refuses to pick the blocked, and drops whoever is blocked later', async () => {
  answers();
  const warning = vi.spyOn(AppNotifications.instance, 'warning').mockImplementation(() => {});
  const blocked = BlockedUsers.of(null);
  blocked.setBlocked(4, true);
  const { onGroupCall, onOpenProfile } = await open();
  const bar = () => screen.queryByTestId('people-pick-bar')?.textContent;
  fireEvent.contextMenu(button(/^Kimberly/));
  // The refused person still begins the picking, with an empty set, so the bar appears with a
  // count of 0 next to the warning.
  expect([bar(), warning.mock.calls]).toEqual(['Pick people to call', [['You cannot call this person.']]]);
  await click(button(/^Ben/));
  await click(button(/^Ada/));
  expect(bar()).toBe('2 pickedCall 2');
  // Ben is blocked while picked and a new directory arrives; pruning then leaves Ada alone, and
  // the offer to call goes away with him.
  act(() => {
    blocked.setBlocked(3, true);
    lastDirectory.next(directoryOf());
  });
  expect(bar()).toBe('1 picked · choose one more');
  await click(button(/^Ada/));
  // Taking out the last one ends the picking, and the bar is gone altogether instead of showing 0.
  expect(bar()).toBeUndefined();
  expect(onGroupCall).not.toHaveBeenCalled();
  // The taps on Ben and Ada during the picking must not have opened their profiles.
  expect(onOpenProfile).not.toHaveBeenCalled();
});

it('leaves out this device where the service names it among the others', async () => {
  answers();
  const { service, session, store } = channel;
  await session.connection.connect();
  await store.setStringValue('room_name', 'harbour');
  await open();
  session.stay.state.wantedRoom = 'harbour';
  const own = service.sockets.at(-1)?.id;
  // The device's own socket gets user 1 and "s2" gets user 2, which are Me and Ada in the
  // directory. Only Ada may show, as the first entry is this very device.
  const existingPeers = [own, 's2'].map((socket_id, index) => ({ socket_id, user_id: index + 1 }));
  await act(async () => service.letIn('harbour', { existingPeers }));
  await waitFor(() => expect(names()).toEqual(['Ada']));
  // The same user on another socket is a different device and does get a row.
  act(() => session.stay.roster.memberJoined({ socket_id: 'their tablet', user_id: 1 }));
  expect(names()).toEqual(['Ada', 'Me (your other device)']);
});

it('opens on the channel, whispers to one person at a time, and stops when that person leaves', async () => {
  answers();
  await channel.store.setStringValue('room_name', 'harbour');
  await open({ onMessage: undefined });
  const { roster, state } = channel.session.stay;
  state.wantedRoom = 'harbour';
  act(() => {
    for (const user_id of [1, 2, 3]) roster.memberJoined({ socket_id: `s${user_id}`, user_id });
    // Kimberly is on the channel but has closed her whispers, so her row gets signs and no whisper
    // button.
    roster.memberJoined({ socket_id: 's4', user_id: 4, whisper_closed: true, link_quality: 'bad' });
  });
  expect(names()).toEqual(['Me (your other device)', 'Ada', 'Ben', 'Kimberly']);
  // Else "(your other device)" would be cut at its beginning behind a name in Arabic.
  expect(screen.getByText(/your other device/).dir).toBe('ltr');
  button(/^Kimberly.*Not taking whispers.*Their network is very weak/);
  button('Message Ben, not available');
  const ears = screen.getAllByRole('button', { name: /^Hold to whisper/ });
  // Ada and Ben are left: one's own other device has no buttons, and Kimberly takes no whispers.
  expect(ears).toHaveLength(2);
  // Both buttons are held at once, yet only the first press may begin a whisper, the one to Ada on
  // "s2".
  for (const ear of ears) fireEvent.keyDown(ear, { key: ' ' });
  expect(whispers).toEqual(['s2']);
  act(() => roster.memberLeft({ socket_id: 's2' }));
  expect(whispers).toEqual(['s2', 'end']);
});

it('keeps the whisper button in its place until the finger has lifted from it', async () => {
  answers();
  await channel.store.setStringValue('room_name', 'harbour');
  await open();
  const { roster, state } = channel.session.stay;
  state.wantedRoom = 'harbour';
  // Joining again with the same socket id updates the person, which lets the test open and close
  // their whispers.
  const isAt = (whisper_closed: boolean) =>
    act(() => roster.memberJoined({ socket_id: 's2', user_id: 2, whisper_closed }));
  isAt(false);
  const ear = () => screen.queryByRole('button', { name: /^Hold to whisper/ });
  const pressed = ear() ?? expect.fail('There is no whisper button.');
  fireEvent.keyDown(pressed, { key: ' ' });
  await act(() => new Promise((resolve) => setTimeout(resolve, 10)));
  isAt(true);
  // Closing the whispers has ended the whisper at once, but the button is still there, because it
  // is still being held.
  expect([whispers, ear()]).toEqual([['s2', 'end'], pressed]);
  // The release is what lets the row drop the button, as neither `isOpen` nor `isHeld` is true any
  // more.
  fireEvent.keyUp(pressed, { key: ' ' });
  await waitFor(() => expect(ear()).toBeNull());
});

it('opens for the next account as if nobody had chosen a list before', () => {
  const peopleOf = (accountId: string) =>
    new PeopleDirectory(
      new AccountVisit({ scopeId: accountId, accountId, serverId: 'harbour' }),
      getIt.get(ParticipantsBloc),
    );
  // The choice is kept per account, so what one account picks must not decide the list on which
  // another one opens.
  peopleOf('amara').chosenList.next('branch');
  expect(peopleOf('mei').chosenList.value).toBeNull();
});
