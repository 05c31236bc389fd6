// @vitest-environment jsdom
import { act, cleanup, render, screen } from '@testing-library/react';
import { createMemoryRouter } from 'react-router';
import { afterEach, expect, it, onTestFinished, vi } from 'vitest';
import '../../ui/texts/homeTexts.ts';
import { AccountInTest } from '../../account/AccountInTest.fixture.ts';
import { ChannelEntity } from '../../account/channels/ChannelEntity.ts';
import { AppPermissions } from '../../account/rights/AppPermissions.ts';
import { aQuietChannel } from '../../channel/bloc/aQuietChannel.fixture.ts';
import { ChannelListBloc } from '../../channel/bloc/ChannelListBloc.ts';
import { nobodyHere, ParticipantsBloc } from '../../channel/bloc/ParticipantsBloc.ts';
import { noSocketRepository } from '../../channel/noSocketRepository.fixture.ts';
import { SocketRepository } from '../../channel/SocketRepository.ts';
import { SessionEvents } from '../../channel/session/SessionEvents.ts';
import { fixAt } from '../../host/fixAt.fixture.ts';
import { getIt } from '../../services.ts';
import { DrawnModals } from '../../ui/layout/DrawnModals.tsx';
import { dismissAllModals, openModals } from '../../ui/layout/modals.ts';
import { dismissPushedPages, openPages, setOpenPages } from '../../ui/pages/openPages.ts';
import { Pages } from '../../ui/pages/Pages.ts';
import { pushPage } from '../../ui/pages/pushPage.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { AudioRouteController } from '../../voice/AudioRouteController.ts';
import { PttSessionServiceController } from '../../voice/PttSessionServiceController.ts';
import { SosPage } from './SosPage.tsx';
import { SosSpeakScreen } from './SosSpeakScreen.tsx';

// The page hook does nothing here, so a change of the SOS reaches the screen without that hook
// acting on it.
vi.mock('./useOwnSosPage.ts', () => ({ useOwnSosPage() {} }));
// The screen reads Pages.top, and a test pushes and dismisses pages, so Pages needs a router to
// follow. This one matches any path.
Pages.follow(createMemoryRouter([{ path: '*' }]));
// Open modals live outside the React tree, so cleanup() alone would leave the question of one test
// open. The next screen would then count as covered and ignore taps on "End SOS".
afterEach(() => {
  cleanup();
  dismissAllModals();
});

const harbour = ChannelEntity.fromRow({ id: 1, name: 'Harbour', remote_channel_id: 'c1', can_listen: true });

// Takes one mounted screen through several states of the SOS in a row. The order matters: each
// step builds on the channels, rights and people that the steps before it left behind.
it('says to whom no channel is left that their SOS cannot go out again, and leads to the branch chat', async () => {
  const { store } = await AccountInTest.start();
  const list = new ChannelListBloc({ execute: async () => ({ ok: true, value: [] }) }, async () => []);
  getIt.lazySingleton(ChannelListBloc, () => list);
  getIt.lazySingleton(SocketRepository, () => noSocketRepository);
  const people = new ParticipantsBloc(noSocketRepository);
  getIt.lazySingleton(ParticipantsBloc, () => people);
  const { ownSos, sosCalls } = aQuietChannel(store);
  const buttons = () => screen.getAllByRole('button').map(({ textContent }) => textContent);
  // Looks only for the attribute that the screen puts on a button. The press itself is not tried
  // out here.
  const takesATremblingFinger = (name: string) =>
    screen.getByRole('button', { name }).matches('[data-sure-press]');
  // Publishes a new channel list inside act(), so the screen has rendered again before the next
  // check. Called with nothing, it leaves the person without a channel.
  const knows = (...channels: ChannelEntity[]) =>
    act(async () => list.state.next({ channels, isLoading: false, failure: null }));

  ownSos.next({ kind: 'stopped' });
  render(<SosSpeakScreen />);
  await knows(harbour);
  expect(buttons()).toEqual(['Try again', 'Close']);
  expect(['Try again', 'Close'].map(takesATremblingFinger)).toEqual([true, false]);
  // Without WebRTC even a known channel is no way to call again. The same list is published once
  // more because taking the global away tells nobody, and the screen would not render.
  vi.stubGlobal('RTCPeerConnection', undefined);
  await knows(harbour);
  expect(buttons()).toEqual(['Ask in the branch chat', 'Close']);
  // Put back before the list is emptied, so that the next answer comes from the missing channel
  // alone.
  vi.unstubAllGlobals();
  await knows();
  expect(buttons()).toEqual(['Ask in the branch chat', 'Close']);
  expect(screen.getByRole('alert').textContent).toContain('No channel is open to you now');

  // Whoever calls for help hears a whisper, and has to know that nobody else does.
  await act(async () => ownSos.next({ kind: 'live' }));
  const whisper = { room: 'harbour', name: 'Ben', socketId: 's-ben', target: 's-ada', producerId: 'p' };
  await act(async () => people.state.next({ ...nobodyHere, whisper }));
  screen.getByText('Ben is whispering to you... Only you can hear this. The channel cannot.');

  // They wait for an answer.
  const controller = AudioRouteController.instance;
  // The controller is one for the whole app. Left muted, it would add its note to the screens of
  // later tests.
  onTestFinished(() => controller.setSpeakerOutputMuted(false));
  // The whisper has to go first: while there is one, the screen tells about it instead of the note
  // that the speaker is cut.
  await act(async () => people.state.next(nobodyHere));
  await act(() => controller.setSpeakerOutputMuted(true));
  screen.getByText('You hear nobody: your phone speaker is cut.');

  // Two devices of the same person may call: that is nobody else.
  await act(async () => ownSos.next({ kind: 'notHeard' }));
  const callOf = (userId: number, socketId: string) => {
    const place = { latitude: null, longitude: null };
    return { room: 'harbour', name: 'Kim', socketId, userId, ...place };
  };
  // The first call comes from user 1, the second from the given user. With 1 again both are the
  // person's own devices, so nothing is said; with 2 the second one is somebody else.
  const saysThatAnotherCalls = async (userId: number) => {
    await act(async () => sosCalls.next([callOf(1, 'phone'), callOf(userId, 'computer')]));
    return screen.queryByText(/Somebody else needs help too/) !== null;
  };
  expect([await saysThatAnotherCalls(1), await saysThatAnotherCalls(2)]).toEqual([false, true]);

  // They can ask in the chat as well: an SOS that is not confirmed goes on meanwhile.
  await act(async () => ownSos.next({ kind: 'waiting' }));
  // "waiting" has not failed, so the way out reads "End SOS" and not "Close". As nobody is known
  // to have the call yet, the branch chat is offered beside it.
  expect(buttons()).toEqual(['Ask in the branch chat', 'End SOS']);
  expect(takesATremblingFinger('Ask in the branch chat')).toBe(true);
  await act(async () => screen.getByRole('button', { name: 'Ask in the branch chat' }).click());
  // One question is open, and the SOS is still "waiting": asking in the chat must not end it.
  expect([openModals.value.length, ownSos.value.kind]).toEqual([1, 'waiting']);
  await act(async () => ownSos.next({ kind: 'stopped' }));
  // With no channel and no right to the branch chat there is nothing left to offer, so only the
  // way out remains.
  await act(() => AppPermissions.store(store, { chat_branch: false }));
  expect(buttons()).toEqual(['Close']);
});

// Follows the taps of somebody in a hurry: each time something that lay over the page goes away, a
// tap on "End SOS" right after it must do nothing, and one a little over two seconds later must
// count.
it('leads whoever is alone on the channel to the branch chat, and no second tap there ends their SOS', async () => {
  const account = await AccountInTest.start();
  const { store } = account;
  // The server never answers, so whatever asking for help sends stays pending while the test goes
  // on.
  account.answer = () => new Promise<never>(() => {});
  const list = new ChannelListBloc({ execute: async () => ({ ok: true, value: [] }) }, async () => []);
  getIt.lazySingleton(ChannelListBloc, () => list);
  getIt.lazySingleton(SocketRepository, () => noSocketRepository);
  getIt.lazySingleton(ParticipantsBloc, () => new ParticipantsBloc(noSocketRepository));
  const channel = aQuietChannel(store);
  // The buttons call endOwnSos, and this is where a tap that counts arrives. The spy therefore
  // tells ignored taps from real ones.
  const ends = vi.spyOn(channel, 'userSosEnd');
  channel.ownSos.next({ kind: 'live' });
  channel.voiceWay.next('open');
  // Put back at the end, so that later tests don't start with an open voice way or a person who is
  // alone.
  onTestFinished(() => {
    channel.voiceWay.next('closed');
    channel.isAlone.next(false);
  });
  render(
    <>
      <SosSpeakScreen />
      <DrawnModals />
    </>,
  );
  // Also finds buttons that are hidden from the accessibility tree, as the page may be while a
  // question lies over it.
  const button = (name: string) => screen.queryByRole('button', { name, hidden: true });
  const branch = 'Ask in the branch chat';
  expect([screen.getByRole('heading').textContent, button(branch)]).toEqual(['Speak Now', null]);
  // While others are there, a live SOS has no branch button. Being alone changes the heading and
  // brings the button.
  await act(async () => channel.isAlone.next(true));
  expect(screen.getByRole('heading').textContent).toBe('Nobody else is here');

  // Only Date is faked. Timers and promises run as usual, while the test decides how much time
  // seems to pass between two taps.
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  await act(async () => button(branch)?.click());
  await act(async () => button('Ask for help')?.click());
  // No time has passed since the question closed, so this is taken for a second tap on "Ask for
  // help".
  button('End SOS')?.click();
  expect(ends).not.toHaveBeenCalled();
  // The screen wants more than 2,000 ms, so 2,001 is the first whole number that counts.
  vi.setSystemTime(Date.now() + 2_001);
  // "Send it now" lies there, or "Decline", and Back leaves either page.
  for (const name of ['whileTheyAreHeard', 'call']) {
    // The page on top stays for ten seconds. If the wait were counted from when it came up, the
    // tap after Back would already count; it has to start when the page goes.
    const isOpen = pushPage(() => null, { name });
    await act(async () => vi.setSystemTime(Date.now() + 10_000));
    await act(async () => dismissPushedPages());
    // The promise of pushPage settles once its page has been left, so the tap below falls on the
    // uncovered screen.
    await isOpen;
    button('End SOS')?.click();
    expect(ends).not.toHaveBeenCalled();
    vi.setSystemTime(Date.now() + 2_001);
  }
  button('End SOS')?.click();
  expect(ends).toHaveBeenCalledOnce();

  // Their countdown is over while they look at a call.
  cleanup();
  // Now the other way round: the call is there first and the SOS page is laid over it. The screen
  // is never covered itself, so it has to find the call directly under its own page.
  void pushPage(() => null, { name: 'call' });
  const itsPage = {
    kind: 'addressed',
    key: 'sos',
    path: '/sos_speak',
    slides: false,
    opensByItself: true,
  } as const;
  // Appended last, it makes the SOS page the top one and the call the second from the top, which
  // is where the screen looks.
  setOpenPages([...openPages.value, itsPage]);
  onTestFinished(() => setOpenPages([]));
  render(<SosSpeakScreen />);
  // The screen has only just come up, so this tap may have been meant for the call. The count
  // stays at one until the time is over.
  button('End SOS')?.click();
  expect(ends).toHaveBeenCalledOnce();
  vi.setSystemTime(Date.now() + 2_001);
  button('End SOS')?.click();
  expect(ends).toHaveBeenCalledTimes(2);
});

// The hint needs three things at once: an SOS that is on, no way onto the channel, and the stored
// flag for a new password. The test keeps the first and the last and changes only the connection.
it('says to whom no channel is open before they have a new password that the app waits for that, not for a line', async () => {
  const { store } = await AccountInTest.start();
  const list = new ChannelListBloc({ execute: async () => ({ ok: true, value: [] }) }, async () => []);
  getIt.lazySingleton(ChannelListBloc, () => list);
  // A copy of its own whose socketId can change midway. Null stands for no connection at all.
  const session = { ...noSocketRepository, socketId: null as string | null };
  getIt.lazySingleton(SocketRepository, () => session);
  getIt.lazySingleton(ParticipantsBloc, () => new ParticipantsBloc(noSocketRepository));
  const { ownSos, channelLink } = aQuietChannel(store);
  await store.setBoolValue('must_change_password', true);
  ownSos.next({ kind: 'unconfirmed' });
  channelLink.next('reconnecting');
  render(<SosSpeakScreen />);
  const asksForOne = () => screen.queryByText(/until you have chosen a new password/) !== null;
  expect(asksForOne()).toBe(true);
  // The flag is still set, but the person is on the channel, so the password holds nothing up.
  await act(async () => channelLink.next('onTheChannel'));
  expect(asksForOne()).toBe(false);
  // Only the sound is lost: it comes back by itself.
  session.socketId = 's-ada';
  await act(async () => channelLink.next('reconnecting'));
  expect(asksForOne()).toBe(false);
});

// The clock stands at 10:00 on 5 March. 40 minutes back is 09:20, and 660 are eleven hours, so
// 23:00 on the day before, which needs its date. An accuracy of 9 m is left out, one of 800 m is
// told.
it.each([
  ['now', 0, 9, 'Your position: 54.50000, -3.10000'],
  ['40 minutes ago', 40, 9, 'Your position at 09:20: 54.50000, -3.10000'],
  ['the day before', 660, 9, 'Your position at 4 Mar, 23:00: 54.50000, -3.10000'],
  ['roughly', 40, 800, 'Your position at 09:20, to about 800 m: 54.50000, -3.10000'],
])(
  'says when they were where they are told to be, found %s, and that a full device needs the app open',
  async (_, minutes, accuracyMetres, words) => {
    // Months count from 0, so 2 is March. The date is in local time, as are the times expected on
    // the screen.
    vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 2, 5, 10) });
    onTestFinished(() => void vi.useRealTimers());
    const { store } = await AccountInTest.start();
    const list = new ChannelListBloc({ execute: async () => ({ ok: true, value: [] }) }, async () => []);
    getIt.lazySingleton(ChannelListBloc, () => list);
    const at = new Date(Date.now() - minutes * 60_000);
    const fix = fixAt({ latitude: 54.5, longitude: -3.1, accuracyMetres, at });
    const { ownSosPlace } = new SessionEvents();
    // The subject has its place before the screen is rendered, so the first render already shows
    // it.
    ownSosPlace.next({ ...fix, isUntold: false });
    // This alone brings the note to keep the app open; nothing is said here about notifications.
    const sos = { ...noSocketRepository.sos, endsWithThePage: true };
    getIt.lazySingleton(SocketRepository, () => ({ ...noSocketRepository, ownSosPlace, sos }));
    getIt.lazySingleton(ParticipantsBloc, () => new ParticipantsBloc(noSocketRepository));
    aQuietChannel(store).ownSos.next({ kind: 'live' });
    render(<SosSpeakScreen />);
    screen.getByText(words);
    screen.getByText('This device is full. Keep the app open.');
  },
);

it('asks whoever is heard to say where they are while others may not know, and to keep the app open without notifications', async () => {
  const { store } = await AccountInTest.start();
  const list = new ChannelListBloc({ execute: async () => ({ ok: true, value: [] }) }, async () => []);
  getIt.lazySingleton(ChannelListBloc, () => list);
  const { ownSosPlace } = new SessionEvents();
  const sos = { ...noSocketRepository.sos, isOnTheAir: true };
  getIt.lazySingleton(SocketRepository, () => ({ ...noSocketRepository, ownSosPlace, sos }));
  getIt.lazySingleton(ParticipantsBloc, () => new ParticipantsBloc(noSocketRepository));
  const { ownSos, voiceWay, isAlone } = aQuietChannel(store);
  // Belongs to the one controller of the app, so it is set back to false at the end, as is the
  // voice way.
  const { lacksNotices } = PttSessionServiceController.instance;
  onTestFinished(() => {
    voiceWay.next('closed');
    lacksNotices.next(false);
  });
  ownSos.next({ kind: 'live' });
  render(<SosSpeakScreen />);
  // Makes one change and returns whether the request is on the screen afterwards. The changes add
  // up: each starts from what the one before it left.
  const asks = async (change: () => void) => {
    await act(async () => change());
    return screen.queryByText('Say where you are: others may not see it.') !== null;
  };
  const place = fixAt({ latitude: 54.5, longitude: -3.1 });
  // Old enough that the place no longer counts as recent, though its coordinates are the same.
  const elevenMinutesAgo = new Date(Date.now() - 11 * 60_000);
  // Without a microphone nobody hears them, so there is nothing to ask. Open voice asks, being
  // alone stops it, and company brings it back. A good place ends it, 2,000 m of accuracy brings
  // it back, a good one ends it again. A place eleven minutes old asks, and so does a fresh one
  // that is still untold.
  const asked = [
    await asks(() => voiceWay.next('noMicrophone')),
    await asks(() => voiceWay.next('open')),
    await asks(() => isAlone.next(true)),
    await asks(() => isAlone.next(false)),
    await asks(() => ownSosPlace.next({ ...place, isUntold: false })),
    await asks(() => ownSosPlace.next({ ...place, accuracyMetres: 2000, isUntold: false })),
    await asks(() => ownSosPlace.next({ ...place, isUntold: false })),
    await asks(() => ownSosPlace.next({ ...place, at: elevenMinutesAgo, isUntold: false })),
    await asks(() => ownSosPlace.next({ ...place, isUntold: true })),
  ];
  expect(asked).toEqual([false, true, false, true, false, true, false, true, true]);
  // The last place is untold, yet its owner sees it: they can read it out.
  screen.getByText('Your position: 54.50000, -3.10000');

  await act(async () => lacksNotices.next(true));
  screen.getByText('Notifications are off. Keep the app open, or you may lose the channel.');
});

// SosPage stands alone here, since it is the page itself that sets how many toasts may show. With
// room for two, the call has to appear beside the critical one and not wait until that is gone.
it("shows somebody in distress who calls them, also while another's SOS is told", () => {
  const toasts = AppNotifications.instance;
  // hostIsPresent() returns the function that takes the host away again, and that is what runs at
  // the end.
  onTestFinished(toasts.hostIsPresent());
  onTestFinished(() => toasts.clear());
  render(
    <SosPage mark="SOS" title="Speak Now" hint="">
      {null}
    </SosPage>,
  );
  toasts.critical('Mei needs help', 'mei');
  toasts.show('Leila is calling', { priority: 'high' });
  expect(toasts.showing.value.map(({ message }) => message)).toEqual(['Mei needs help', 'Leila is calling']);
});
