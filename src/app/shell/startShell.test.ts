// @vitest-environment jsdom

import axios, { AxiosError } from 'axios';
import { createMemoryRouter } from 'react-router';
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { CustomerAuthRemoteDataSource } from '../../account/session/CustomerAuthRemoteDataSource.ts';
import { SessionKeeper } from '../../account/session/SessionKeeper.ts';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { beginVisit } from '../../account/visit/beginVisit.ts';
import { WhyTheSessionEnded } from '../../account/WhyTheSessionEnded.ts';
import type { ChannelLink } from '../../channel/bloc/nextChannelLink.ts';
import { SocketBloc } from '../../channel/bloc/SocketBloc.ts';
import { KnownRanks } from '../../channel/KnownRanks.ts';
import { SocketRepository } from '../../channel/SocketRepository.ts';
import { readObject } from '../../host/readers.ts';
import { PhoneTtsEngine } from '../../speech/engine/PhoneTtsEngine.ts';
import { TtsService } from '../../speech/TtsService.ts';
import { LocalStore } from '../../storage/database/LocalStore.ts';
import { Pages } from '../../ui/pages/Pages.ts';
import { VoiceTrace } from '../../voice/VoiceTrace.ts';
import { subjects } from '../subjects.ts';
import { letTheSubjectsForget } from './tellTheSubjects.ts';
import '../../ui/texts/homeTexts.ts';
import { BootstrapRouteGuard } from '../../account/BootstrapRouteGuard.ts';
import { GuestVisit } from '../../account/guests/GuestVisit.ts';
import { CustomerApiClient } from '../../account/requests/CustomerApiClient.ts';
import { AppPermissions } from '../../account/rights/AppPermissions.ts';
import { SessionState } from '../../account/SessionState.ts';
import { FakeCustomerServer } from '../../account/session/FakeCustomerServer.fixture.ts';
import { newDevice } from '../../account/session/newDevice.fixture.ts';
import { tellOfLeavings } from '../../account/visit/tellOfLeavings.ts';
import { CallWatchService } from '../../calls/CallWatchService.ts';
import { CallNotifications } from '../../calls/notices/CallNotifications.ts';
import { PresenceHeartbeat } from '../../channel/live/PresenceHeartbeat.ts';
import { sayOutLoud } from '../../channel/sayOutLoud.ts';
import type { OwnSos } from '../../channel/sos/OwnSos.ts';
import { SosCountdownStore } from '../../channel/sos/SosCountdownStore.ts';
import { SosFromTheHeadset } from '../../channel/sos/SosFromTheHeadset.ts';
import { UnfinishedSos } from '../../channel/sos/UnfinishedSos.ts';
import { BlockedUsers } from '../../chat/BlockedUsers.ts';
import { ChatUnreadStore } from '../../chat/ChatUnreadStore.ts';
import { CustomerChatService } from '../../chat/CustomerChatService.ts';
import { appLifecycle } from '../../host/appLifecycle.ts';
import { callServiceChannel } from '../../host/channels/callServiceChannel.ts';
import {
  type PttServiceAction,
  pttSessionServiceChannel,
} from '../../host/channels/pttSessionServiceChannel.ts';
import { AccessoryControlService } from '../../keys/AccessoryControlService.ts';
import { HardwareKeys } from '../../keys/HardwareKeys.ts';
import { handlePttServiceAction } from '../../keys/handlePttServiceAction.ts';
import { SystemNotices } from '../../notifications/SystemNotices.ts';
import { ClientErrorReporter } from '../../reporting/ClientErrorReporter.ts';
import { ClientPresenceAvailabilityReporter } from '../../reporting/ClientPresenceAvailabilityReporter.ts';
import { UpdateClient } from '../../reporting/updates/UpdateClient.ts';
import { getIt } from '../../services.ts';
import { memoryDatabase } from '../../storage/database/memoryDatabase.fixture.ts';
import { AudioPlayerHelper } from '../../ui/sounds/AudioPlayerHelper.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { AudioRouteController } from '../../voice/AudioRouteController.ts';
import { registerSubjects } from './registerSubjects.ts';
import { startShell } from './startShell.ts';

/**
 * One database serves all tests here. It is put behind LocalStore again before each test, because
 * the restoring of mocks afterwards takes it away.
 */
const database = memoryDatabase();
let device: Awaited<ReturnType<typeof newDevice>>;
let router: ReturnType<typeof createMemoryRouter>;
/**
 * Does nothing until a test has started a shell, since the cleanup calls it in any case. Several
 * tests call it themselves as well, so the function from startShell must bear a second call.
 */
let stop = () => {};

/**
 * An AxiosError with the network code, the form in which axios itself reports that no answer came.
 */
const noNetwork = () => Promise.reject(new AxiosError('no network', AxiosError.ERR_NETWORK));
const page = () => router.state.location.pathname;
/** How often the server was asked for the rights and the channels. */
const asked = () => vi.mocked(device.remote.listChannels).mock.calls.length;

/**
 * Logs in, sets the two flags in the store and only then begins the visit, so the visit finds
 * both. Called with another name, it puts a second account on the same device.
 */
async function signIn(loginIdentifier = 'ada'): Promise<void> {
  const who = { loginIdentifier, password: 'right', panelCode: '', connectionCode: '' };
  await device.repository.login(who);
  await device.store.setBoolValue('is_user_login', true);
  await device.store.setStringValue('auth_mode', 'logged_in');
  await beginVisit(device.store);
}

/**
 * Moving the clock by 0 ms runs the timers already due and lets settled promises go on, without
 * waiting for a step that hangs.
 */
async function start(): Promise<void> {
  stop = startShell();
  await vi.advanceTimersByTimeAsync(0);
}

/**
 * The key names the server and then the account, so ada and ben have separate countdowns on one
 * device.
 */
const countdownOf = (whose: string) =>
  SosCountdownStore.readActive(device.store, `harbour::harbour:${whose}`);

/**
 * Writes what an earlier run of the app would have left behind. endsIn counts in milliseconds from
 * now: 5_000 leaves five seconds, and -1 puts the deadline just into the past.
 */
async function storeACountdown(endsIn: number, whose = 'ada'): Promise<void> {
  const { store } = device;
  const deadline = new Date(Date.now() + endsIn).toISOString();
  await store.setBoolValue(`sos_countdown_active::harbour::harbour:${whose}`, true);
  await store.setStringValue(
    `sos_countdown_started_utc::harbour::harbour:${whose}`,
    new Date().toISOString(),
  );
  await store.setStringValue(`sos_countdown_deadline_utc::harbour::harbour:${whose}`, deadline);
}

beforeEach(async () => {
  // Comes first, so that whatever is made below already takes its time from the fake clock.
  vi.useFakeTimers();
  new FakeCustomerServer();
  device = await newDevice();
  // Asking for channels fails unless a test says otherwise. This spy is also what asked() counts
  // on.
  vi.spyOn(device.remote, 'listChannels').mockRejectedValue(new Error('no network'));
  getIt.lazySingleton(CustomerAuthRemoteDataSource, () => device.remote);
  getIt.lazySingleton(ClientErrorReporter, () => new ClientErrorReporter());
  getIt.lazySingleton(
    UpdateClient,
    () => new UpdateClient(axios.create({ adapter: noNetwork }), device.store),
  );
  registerSubjects();
  vi.spyOn(getIt.get(LocalStore), 'database', 'get').mockReturnValue(database);
  // The path '*' matches any address, so page() can show where the app was led without a real page
  // being drawn.
  router = createMemoryRouter([{ path: '*' }], { initialEntries: ['/ptt'] });
  Pages.follow(router);
  await signIn();
});
afterEach(() => {
  // The shell ends before the mocks are restored, so what it does on its way out still meets them.
  stop();
  AccountVisit.current.value?.end();
  AccountVisit.current.next(null);
  // The lifecycle is shared by all tests, and one that ended in 'hidden' would otherwise let the
  // next begin in the background.
  appLifecycle.next('resumed');
  vi.restoreAllMocks();
  vi.useRealTimers();
});

it.each([
  ['goes on with a countdown to a call for help', 5_000, '/sos'],
  ['sends a call for help whose countdown has run out', -1, '/sos_speak'],
])('%s, although others fail or hang', async (_what, endsIn, where) => {
  const report = vi.spyOn(ClientErrorReporter.prototype, 'captureError');
  const failure = new Error('no speaker');
  // A promise that never settles stands for the step that hangs. The error thrown below stands for
  // the one that fails.
  vi.spyOn(HardwareKeys, 'init').mockReturnValue(new Promise(() => {}));
  vi.spyOn(PresenceHeartbeat.instance, 'onScreen').mockImplementation(() => {
    throw failure;
  });
  // Stored before the start, so the shell has to find it by itself.
  await storeACountdown(endsIn);
  await start();
  expect(page()).toBe(where);
  // Just the step that threw is reported, once and as not fatal. The hanging one leaves no report
  // and holds up nobody.
  expect(report).toHaveBeenCalledExactlyOnceWith(failure, {
    fatal: false,
    source: 'session',
    context: 'presence',
  });
});

it('shows nobody the cards of somebody whose session the server has ended', async () => {
  // The hook is shared by the whole module, so the line below puts an empty one back when the test
  // is over.
  tellOfLeavings(letTheSubjectsForget);
  onTestFinished(() => tellOfLeavings(async () => {}));
  // The call returns its own undoing, which is handed on to run at the end of the test.
  onTestFinished(AppNotifications.instance.hostIsPresent());
  await start();
  for (const text of ['one', 'two', 'three', 'Jonas: Safe code 4711'])
    AppNotifications.instance.info(text, { waitsForThem: true });
  // Ends the session as the server would, not by a choice of the person. The cards that wait to be
  // seen must go as well.
  await BootstrapRouteGuard.clearStaleSignIn(device.store, 'endedByServer');
  expect(AppNotifications.instance.showing.value).toEqual([]);
});

it('leads the sound of nobody else where somebody wanted it whose session ended while no page ran', async () => {
  tellOfLeavings(letTheSubjectsForget);
  onTestFinished(() => tellOfLeavings(async () => {}));
  await device.store.setStringValue('audio_route_person_chose', 'earpiece|');
  // With no visit current, no page is there to hear of the end. The clearing has to work from the
  // store alone.
  AccountVisit.current.next(null);
  await BootstrapRouteGuard.clearStaleSignIn(device.store, 'leadsNowhere');
  expect(device.store.hasKey('audio_route_person_chose')).toBe(false);
});

it('the phone no longer says that somebody is on a channel or in a call, and rings no more, who has to sign in first after their page was ended', async () => {
  tellOfLeavings(letTheSubjectsForget);
  onTestFinished(() => tellOfLeavings(async () => {}));
  AccountVisit.current.next(null);
  // These spies only watch and let the real methods run. Each of the three must be called exactly
  // once, even though no shell was started.
  const ends = [
    vi.spyOn(pttSessionServiceChannel, 'stopSession'),
    vi.spyOn(callServiceChannel, 'stopCall'),
    vi.spyOn(CallNotifications.instance, 'takeDownAnyRing'),
  ];
  await BootstrapRouteGuard.clearStaleSignIn(device.store, 'leadsNowhere');
  for (const end of ends) expect(end).toHaveBeenCalledOnce();
});

it('leaves a countdown to the one who began it before the app was closed', async () => {
  const send = vi.spyOn(getIt.get(SocketBloc), 'userSosStart');
  // The countdown belongs to ben, while ada is the one signed in.
  await storeACountdown(5_000, 'ben');
  await start();
  // 11 seconds go well past the 5 that were left, so a countdown wrongly taken up would have sent
  // its call by now. ben's entry must also still be stored.
  await vi.advanceTimersByTimeAsync(11_000);
  expect([page(), send.mock.calls, countdownOf('ben') !== null]).toEqual(['/ptt', [], true]);
});

it('keeps the sound cut for whoever cut it, in the next page too, but for no other account and not into the next shift', async () => {
  tellOfLeavings(letTheSubjectsForget);
  onTestFinished(() => tellOfLeavings(async () => {}));
  const sound = AudioRouteController.instance;
  const isOff = () => [sound.speakerOutputMuted, sound.notificationsSilenced];
  const turnOff = async () => {
    await sound.setSpeakerOutputMuted(true);
    sound.setNotificationsSilenced(true);
  };
  // Imitates a new page within one process. The sound controller outlives the shell, so its two
  // fields are put back by hand, without the set methods, and only what was kept elsewhere can
  // bring them back.
  const inANewPage = async (hoursLater: number) => {
    stop();
    Object.assign(sound, { speakerOutputMuted: false, notificationsSilenced: false });
    // Moves the date without firing the timers in between.
    vi.setSystemTime(Date.now() + hoursLater * 3_600_000);
    await start();
    return isOff();
  };
  await start();
  await turnOff();
  // The entries are evaluated in order and their hours add up: after 7 hours the sound is still
  // cut, and after 7 + 2 = 9 it is on again. The choice thus lapses somewhere between the two.
  expect([await inANewPage(7), await inANewPage(2)]).toEqual([
    [true, true],
    [false, false],
  ]);

  await turnOff();
  // ada stays on the device while ben signs in. He begins with sound, and switching back finds her
  // choice as she left it.
  await signIn('ben');
  expect(isOff()).toEqual([false, false]);
  await device.repository.switchAccount('harbour:ada');
  await beginVisit(device.store);
  expect(isOff()).toEqual([true, true]);
  // Logging out, unlike switching, makes the device forget the choice, so the same person signing
  // in again begins with sound.
  await device.repository.logoutAccount('harbour:ada');
  await signIn();
  expect(isOff()).toEqual([false, false]);
});

it("sends no call for help in the next account's name", async () => {
  const send = vi.spyOn(getIt.get(SocketBloc), 'userSosStart');
  tellOfLeavings(letTheSubjectsForget);
  onTestFinished(() => tellOfLeavings(async () => {}));
  await start();
  // Raising it from the headset only begins a countdown, which is why one is stored under ada's
  // name before she logs out.
  await SosFromTheHeadset.instance.raise();
  expect(countdownOf('ada')).not.toBeNull();
  await device.repository.logoutAccount('harbour:ada');
  // The same account comes back, so the key would match again if the entry had survived the
  // logout.
  await signIn();
  expect(countdownOf('ada')).toBeNull();
  // Longer than the countdown could still run, so a timer left over from before the logout would
  // show itself here.
  await vi.advanceTimersByTimeAsync(11_000);
  expect(send).not.toHaveBeenCalled();
});

it.each<[string, OwnSos | null, OwnSos]>([
  ['tells them so', null, { kind: 'notSent', why: t('sos.notSentSignIn') }],
  ['still tells of the one before, which others may have', { kind: 'stopped' }, { kind: 'stopped' }],
])(
  'sends no SOS whose countdown was cut off for somebody who has to sign in anew, and %s',
  async (_what, stands, becomes) => {
    tellOfLeavings(letTheSubjectsForget);
    onTestFinished(() => tellOfLeavings(async () => {}));
    // Keeps what was known of an SOS before the end of the session: nothing in the first case, a
    // stopped one in the second. A stopped SOS must not be covered by the news that the new one
    // was not sent.
    await UnfinishedSos.keep(device.store, 'harbour::harbour:ada', { stands, request: null, over: [] });
    await storeACountdown(5_000);
    AccountVisit.current.next(null);
    await BootstrapRouteGuard.clearStaleSignIn(device.store, 'leadsNowhere');
    await signIn();
    const stood: OwnSos[] = [];
    // Subscribed before the start, so the list holds the state at rest first and then the single
    // change that the start brings.
    const following = getIt.get(SocketBloc).ownSos.subscribe((sos) => stood.push(sos));
    onTestFinished(() => following.unsubscribe());
    await start();
    // Time enough for the 5 seconds to run out. Any further state, such as that of a sent SOS,
    // would make the list too long.
    await vi.advanceTimersByTimeAsync(11_000);
    expect(stood).toEqual([{ kind: 'none' }, becomes]);
    expect(page()).toBe('/sos_speak');
  },
);

it('tells of an SOS that ends with the session, also once the pages of the account are gone', async () => {
  const show = vi.spyOn(SystemNotices.instance, 'showOwnSos').mockResolvedValue(true);
  await start();
  // The shell is gone before the SOS changes, so the notice must come from a listener that does
  // not end with it.
  stop();
  appLifecycle.next('hidden');
  getIt.get(SocketBloc).ownSos.next({ kind: 'stopped' });
  expect(show).toHaveBeenCalledOnce();
});

// The columns are the case, the reason for the end, the state of the channel link, the sentences
// expected in order, and a step that may be taken first. An empty list means that nothing may be
// said.
it.each<[string, 'signedOut' | 'endedByServer', ChannelLink, string[], (() => unknown)?]>([
  ['hears it', 'endedByServer', 'onTheChannel', ['You were signed out. Sign in again.']],
  [
    'hears why, where the server says it',
    'endedByServer',
    'onTheChannel',
    ['You were signed out. You have a new password.'],
    () =>
      WhyTheSessionEnded.heard({ error: { code: 'customer_auth_invalid_token', reason: 'password_reset' } }),
  ],
  ['and chose it hears nothing', 'signedOut', 'onTheChannel', []],
  ['and was on no channel hears nothing', 'endedByServer', 'notOnAChannel', []],
  [
    'while they call for help hears of that first',
    'endedByServer',
    'reconnecting',
    ['SOS not sent.', 'You were signed out. Sign in again.'],
    () => getIt.get(SocketRepository).sos.sosStart(),
  ],
  [
    'as a guest hears how they come back',
    'endedByServer',
    'onTheChannel',
    ['Your guest visit has ended. Join again as a guest, or sign in if you have an account.'],
    () => GuestVisit.began(),
  ],
])('whoever is signed out with the phone in their pocket %s', async (_what, why, link, words, before) => {
  // The notices and the phone's speech are replaced, so that only the choice of words is tested.
  vi.spyOn(SystemNotices.instance, 'showOwnSos').mockResolvedValue(true);
  vi.spyOn(PhoneTtsEngine.prototype, 'speak').mockResolvedValue();
  // What fails there is said again.
  const sayOne = vi.spyOn(getIt.get(TtsService).output, 'sayOne');
  tellOfLeavings(letTheSubjectsForget);
  onTestFinished(() => tellOfLeavings(async () => {}));
  await start();
  // Set by hand after the start, as no real channel is joined here.
  getIt.get(SocketBloc).channelLink.next(link);
  // Runs while the app is still in front and the session still stands, because an SOS or a guest
  // visit has to exist before it can end.
  await before?.();
  appLifecycle.next('hidden');
  await BootstrapRouteGuard.clearStaleSignIn(device.store, why);
  // Leaves room for more than one sentence, since the case with the SOS expects two, one after the
  // other.
  await vi.advanceTimersByTimeAsync(20_000);
  expect(sayOne.mock.calls.map(([{ text }]) => text)).toEqual(words);
});

it('starts a second time without doing anything twice', async () => {
  const setForeground = vi.spyOn(CallWatchService, 'setForeground');
  await start();
  stop();
  await start();
  // Drops the calls made by the two starts, so that only the regular repetitions are counted.
  setForeground.mockClear();
  const before = asked();
  await vi.advanceTimersByTimeAsync(60_000);
  // One minute holds 10 signs of the foreground, one every 6 seconds, and 2 questions to the
  // server. If the first shell still ran beside the second, there would be 20 and 4.
  expect([setForeground.mock.calls.length, asked() - before]).toEqual([10, 2]);
});

it('asks the server for nothing once nobody is signed in, and again for the next person', async () => {
  await start();
  await device.repository.logoutAccount('harbour:ada');
  // Gives the sign by hand that the state of the session has changed.
  SessionState.instance.next();
  const before = asked();
  // At two questions a minute, 90 seconds would show about three if the asking had gone on.
  await vi.advanceTimersByTimeAsync(90_000);
  expect(asked()).toBe(before);
  await signIn();
  await vi.advanceTimersByTimeAsync(0);
  // Exactly one question, at once: the new visit does not wait for the next round.
  expect(asked()).toBe(before + 1);
});

it('starts anew for the next account, and leaves nothing running when the shell ends', async () => {
  const look = vi.spyOn(SessionKeeper.instance, 'renewIfDueSoon');
  const post = vi.spyOn(CustomerApiClient.instance.dioFor(device.store), 'post').mockResolvedValue({});
  // Takes the recorded posts out as it reads them, so each call tells only what is new since the
  // last. Posts to other addresses are dropped.
  const onScreen = () =>
    post.mock.calls
      .splice(0)
      .flatMap(([url, body]) => (url === '/presence/here' ? [readObject(body)?.on_screen] : []));
  await start();
  const before = asked();
  // The result is thrown away on purpose: it empties the record of what the start itself posted.
  onScreen();
  look.mockClear();
  // The visit is ended and followed by a new one made from it, which is a change of visit without
  // a logout or a new login.
  const first = AccountVisit.current.value;
  first?.end();
  AccountVisit.current.next(first && new AccountVisit(first));
  await vi.waitUntil(() => post.mock.calls.some(([url]) => url === '/presence/here'));
  // The new visit asks once and looks at the session once, and its last word on presence is that
  // the person is here.
  expect([asked() - before, look.mock.calls.length, onScreen().at(-1)]).toEqual([1, 1, true]);

  stop();
  await vi.advanceTimersByTimeAsync(300_000);
  // The counts still stand at one after five minutes, and the only post since is the one that says
  // the person has gone.
  expect([asked() - before, look.mock.calls.length, onScreen()]).toEqual([1, 1, [false]]);
});

// The first row is the account in force: its rank, its admission and its unconfirmed SOS are all
// cleared or closed. In the second, another account is forgotten, and what belongs to the current
// one must stay: rank 4, the admission and the SOS.
it.each([
  { wasInForce: true, rank: null, stored: [0, null, 'stopped'] },
  { wasInForce: false, rank: 3, stored: [4, 'admitted', 'unconfirmed'] },
])('forgets without a shell, though one subject fails: %o', async ({ rank, stored, ...how }) => {
  const { store } = device;
  // Keeps the expected failure out of the test's output.
  vi.spyOn(console, 'error').mockReturnValue();
  // The chat subject fails, yet all the other expectations below must hold, so one failure may not
  // stop the rest.
  vi.spyOn(subjects.chat ?? {}, 'forget').mockRejectedValue(new Error('disk full'));
  KnownRanks.instance.remember(7, 3, null);
  await store.setIntValue('my_rank', 4);
  await store.setSecureStringValue('rtc_admission_token', 'admitted');
  await UnfinishedSos.keep(store, 's', { stands: { kind: 'unconfirmed' }, request: null, over: [] });
  await letTheSubjectsForget({ scopeId: 's', accountId: 'a', serverId: 'harbour', why: 'removed', ...how });
  expect(KnownRanks.instance.rankOf(7)).toBe(rank);
  const admission = await store.getSecureStringValue('rtc_admission_token');
  const sos = UnfinishedSos.read(store, 's').stands?.kind;
  expect([store.getIntValue('my_rank'), admission, sos]).toEqual(stored);
  // The failure is traced under the name of its subject, and the entry for the whole departure
  // still comes after it.
  expect(VoiceTrace.recent().slice(-2)).toMatchObject([
    { what: 'step_failed', step: 'chat', error: 'Error: disk full' },
    { what: 'account.left', why: 'removed' },
  ]);
});

it('says that the person has gone while there is still a session to say it with', async () => {
  const { accountHooks } = await import('./aroundTheAccount.ts');
  await start();
  // Watched only after the start, so the posts of the start are not among those compared.
  const post = vi.spyOn(CustomerApiClient.instance.dioFor(device.store), 'post').mockResolvedValue({});
  await accountHooks.noteSignedOut();
  // The body has to carry the session token, which shows that the message went out before the
  // session was cleared.
  expect(post).toHaveBeenCalledWith(
    '/presence/here',
    { session_token: 'cvses_ada_1', on_screen: false, on_channel: '' },
    expect.objectContaining({ corvane_session_tried: true }),
  );
});

// Losing the right to talk ends the talk but leaves the person on the channel. Losing the right to
// join ends the talk too and also changes the stored room.
it.each([
  ['ptt', 'harbour'],
  ['channel_join', ''],
])('ends a talk by a headset when the right "%s" is taken away', async (right, room) => {
  await start();
  await device.store.setStringValue('room_name', 'harbour');
  // Nothing is really sent, so the talk begun below exists only within the app.
  vi.spyOn(getIt.get(SocketRepository), 'push').mockResolvedValue();
  const release = vi.spyOn(getIt.get(SocketRepository), 'release');
  getIt.get(SocketBloc).togglePtt('service');
  // Storing the rights is the only trigger: the test never tells the channel itself to stop.
  await AppPermissions.store(device.store, { [right]: false });
  expect(release).toHaveBeenCalledOnce();
  expect(device.store.getStringValue('room_name')).toBe(room);
});

it('tells who looks at the app, and says it again while they do', async () => {
  const setForeground = vi.spyOn(CallWatchService, 'setForeground');
  const presence = vi.spyOn(ClientPresenceAvailabilityReporter.prototype, 'report');
  // Empties the record with each reading, so every expectation below covers just the time since
  // the one before.
  const said = () => setForeground.mock.calls.splice(0).map(([onScreen]) => onScreen);
  const reported = () =>
    presence.mock.calls
      .splice(0)
      .map(([{ availability, foreground, reasonCode }, { force }]) => [
        availability,
        foreground,
        reasonCode,
        force,
      ]);
  await start();
  await vi.advanceTimersByTimeAsync(12_000);
  // 12 seconds give three signs, at 0, 6 and 12. The report of the start is forced, so that it
  // goes out whatever was sent before.
  expect([said(), reported()]).toEqual([[true, true, true], [['available', true, 'startup_ready', true]]]);

  appLifecycle.next('hidden');
  await vi.advanceTimersByTimeAsync(12_000);
  // Being hidden is said once and not repeated during the next 12 seconds.
  expect([said(), reported()]).toEqual([[false], [['away', false, 'app_lifecycle_hidden', false]]]);
  appLifecycle.next('paused');
  expect(reported()).toEqual([['background', false, 'app_lifecycle_paused', false]]);
  appLifecycle.next('detached');
  // Of the lifecycle changes here, this is the only forced report, because the app may have no
  // later chance to send it.
  expect(reported()).toEqual([['offline', false, 'app_lifecycle_detached', true]]);

  appLifecycle.next('resumed');
  expect(reported()).toEqual([['available', true, 'app_lifecycle_resumed', false]]);
  stop();
  // Throws away what the end of the shell itself says. What counts is the silence afterwards.
  said();
  await vi.advanceTimersByTimeAsync(12_000);
  expect(said()).toEqual([]);
});

it('leaves the talk page as it is when it is open, and no countdown behind a call for help', async () => {
  await start();
  // The router gives each navigation a new key, even one to the same path, so an equal key proves
  // that none took place.
  const { key } = router.state.location;
  await handlePttServiceAction('openSession');
  expect(router.state.location.key).toBe(key);

  getIt.get(SocketRepository).sos.countDown(5);
  await vi.advanceTimersByTimeAsync(0);
  expect(page()).toBe('/sos');
  appLifecycle.next('paused');
  // The page's own clock stands still while the phone sleeps.
  vi.setSystemTime(Date.now() + 10_000);
  // The date has jumped 10 seconds past a countdown of 5 while no timer fired. Coming back must
  // compare with the date, or the page would go on counting.
  appLifecycle.next('resumed');
  await vi.advanceTimersByTimeAsync(1000);
  expect(page()).toBe('/sos_speak');
  // One step back leads to the talk page, not to '/sos': the page of the countdown was replaced in
  // the history, so nobody can return to a countdown that is over.
  await router.navigate(-1);
  expect(page()).toBe('/ptt');
});

it('looks after the channel whichever page is open', async () => {
  const service = getIt.get(SocketRepository);
  const check = vi.spyOn(getIt.get(SocketRepository), 'ensureChannelSession');
  const warning = vi.spyOn(AppNotifications.instance, 'warning');
  const speakCue = vi.spyOn(getIt.get(TtsService), 'speakCue').mockResolvedValue(true);
  await start();
  appLifecycle.next('paused');
  appLifecycle.next('resumed');
  // A single round of pausing and resuming brings a single check, though no page of the channel is
  // drawn.
  expect(check).toHaveBeenCalledOnce();

  // Pushed into the stream directly, to show that the shell listens to it and not some page.
  service.guardrailNotice.next({ text: 'The connection is poor.', quality: 'lowConnectivity' });
  expect(warning).toHaveBeenCalledExactlyOnceWith('The connection is poor.', expect.anything());
  // The cue is given by its key, but the speech service must receive the finished words together
  // with the language.
  await sayOutLoud('ptt.mayNotTalkNow');
  expect(speakCue).toHaveBeenCalledExactlyOnceWith(expect.stringContaining('talk'), {
    isSos: false,
    languageTag: 'en-US',
  });
});

it.each([
  ['could not be had', 0],
  ['are too long in coming', 5_000],
])('begins with what can wait once the channels %s', async (_, after) => {
  const warmUp = vi.spyOn(AudioPlayerHelper, 'warmUp').mockResolvedValue();
  let fail = () => {};
  // The answer stays open until the test calls fail, so the test decides when the channels could
  // not be had.
  const answer = new Promise<never>((_resolve, reject) => {
    fail = () => reject(new Error('no network'));
  });
  // Holds for the first question only. Later ones fail at once, as set up before each test.
  vi.mocked(device.remote.listChannels).mockReturnValueOnce(answer);
  await start();
  expect(warmUp).not.toHaveBeenCalled();
  // In the first case the failure itself sets things going. In the second nothing answers, and the
  // passing of 5 seconds has to be enough.
  if (after === 0) fail();
  await vi.advanceTimersByTimeAsync(after);
  expect(warmUp).toHaveBeenCalledOnce();
  // Settles the answer that is still open in the second case. In the first it has no effect, since
  // a promise settles only once.
  fail();
  await vi.advanceTimersByTimeAsync(0);
});

it('tells the sounds whether a headset is on', async () => {
  const setHeadsetOn = vi.spyOn(AudioPlayerHelper, 'setHeadsetOn');
  await start();
  const { connectedDevices } = AccessoryControlService.instance;
  const { preferConnectedAccessory } = AudioRouteController.instance;
  // Two things decide together: a device must be connected, and the person must want the sound
  // there. The last step keeps the headset connected and takes away only the wish.
  connectedDevices.next([]);
  expect(setHeadsetOn).toHaveBeenLastCalledWith(false);
  connectedDevices.next(['Headset']);
  expect(setHeadsetOn).toHaveBeenLastCalledWith(true);
  preferConnectedAccessory.next(false);
  expect(setHeadsetOn).toHaveBeenLastCalledWith(false);
});

it('gives the device a talk key once', async () => {
  await start();
  expect(device.store.getIntValue('hotkey_code')).toBe(25);
  // Stands for a key the person chose later. The second start must find it and not put the first
  // one, 25, back.
  await device.store.setIntValue('hotkey_code', 24);
  stop();
  await start();
  expect(device.store.getIntValue('hotkey_code')).toBe(24);
});

describe("the phone's push-to-talk service", () => {
  // Replaces the actions on the channel and notes them in one shared list, so that their order can
  // be compared too. An action with an origin is noted as 'stopRecord service', one without it by
  // its name alone.
  function pressed() {
    const done: string[] = [];
    const channel = getIt.get(SocketBloc);
    for (const name of ['startRecord', 'stopRecord', 'togglePtt', 'leave'] as const) {
      vi.spyOn(channel, name).mockImplementation(
        (...[from]: string[]) => void done.push(from ? `${name} ${from}` : name),
      );
    }
    vi.spyOn(SosFromTheHeadset.instance, 'raise').mockImplementation(async () => void done.push('raise'));
    return done;
  }

  // Each row gives the action, the calls it must cause in order, and the page afterwards. A press
  // that only talks must leave the map open, and leaving or raising an SOS ends a running talk
  // first.
  it.each<[PttServiceAction, string[], string]>([
    ['openSession', [], '/ptt'],
    ['leaveChannel', ['stopRecord notification', 'leave'], '/ptt'],
    ['hotkeyDown', ['startRecord service'], '/map'],
    ['pttEnd', ['stopRecord service'], '/map'],
    ['pttToggle', ['togglePtt service'], '/map'],
    ['sosHotkey', [], '/sos'],
    ['headsetSos', ['stopRecord service', 'raise'], '/map'],
  ])('asks for %s', async (action, does, where) => {
    await start();
    // Begins on a page that no action leads to, so that '/map' at the end means that nothing was
    // navigated.
    await router.navigate('/map');
    // The spies come after the start, so the list holds nothing but the effects of the action.
    const done = pressed();
    // Channel '11' is stored with all three rights and chosen as the room, so no action fails for
    // want of a channel or a permission.
    const permissions = { can_listen: true, can_speak: true, can_send_sos: true };
    const channels = [{ channel_id: '11', name: 'Harbour', permissions }];
    const list = JSON.stringify({ policy_revision: 1, channels });
    await device.store.setStringValue('customer_channel_cache', list);
    await device.store.setStringValue('room_name', '11');
    await handlePttServiceAction(action);
    expect([done, page()]).toEqual([does, where]);
  });
});

it('fills the very stores that the screens read, and stops asking with the shell', async () => {
  const unread = vi
    .spyOn(CustomerChatService.prototype, 'unreadCounts')
    .mockResolvedValue({ kind: 'ok', value: { byScope: { team: 1 }, byGroup: null } });
  const blocked = vi.spyOn(BlockedUsers.prototype, 'refresh').mockResolvedValue(false);
  // Begins another visit now that the answers are prepared, so that it starts with the one unread
  // message of the team.
  await signIn();
  await start();
  // Read through the current visit, as a screen would do it. A count put into a store of the
  // shell's own would not be seen here.
  expect(ChatUnreadStore.of(AccountVisit.current.value).hasAny.value).toBe(true);
  stop();
  await vi.advanceTimersByTimeAsync(60_000);
  // Both were asked once at the start, and a whole minute after the end of the shell adds nothing.
  expect([unread.mock.calls.length, blocked.mock.calls.length]).toEqual([1, 1]);
});
