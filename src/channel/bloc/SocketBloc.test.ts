/*
 * Drives a real `SocketBloc` through joining, leaving, broken connections, refusals, talking and
 * calls for help, and checks the values that it publishes. `person` builds the bloc over a session
 * with an in-memory store, a fake voice service and a mocked admission request. A test then
 * changes how the service or the admission answers, lets time go by with `pass`, and compares the
 * bloc's state, link, floor and SOS values with what the fakes have recorded. The order matters:
 * an answer has to be changed before the call or the stretch of time that is meant to meet it. The
 * phone controller, the app lifecycle and `getIt` are shared by the tests, so what a test sets on
 * the last two is put back when it finishes.
 */
import { Subject } from 'rxjs';
import { describe, expect, it, onTestFinished, vi } from 'vitest';
import { fixAt } from '../../host/fixAt.fixture.ts';
import { noSessionHooks } from '../session/noSessionHooks.fixture.ts';
import { timeInTest } from '../session/timeInTest.fixture.ts';
import '../../ui/texts/homeTexts.ts';
import { AccountRepositoryException } from '../../account/contract/AccountRepositoryException.ts';
import { CustomerErrorClassification } from '../../account/contract/CustomerErrorClassification.ts';
import type { AppPermission } from '../../account/permissions/AppPermission.ts';
import { PlatformPermissions } from '../../account/permissions/PlatformPermissions.ts';
import { SessionRenewal } from '../../account/session/SessionRenewal.ts';
import { appLifecycle } from '../../host/appLifecycle.ts';
import { permissionsChannel } from '../../host/channels/permissionsChannel.ts';
import { pttSessionServiceChannel as talkService } from '../../host/channels/pttSessionServiceChannel.ts';
import type { ConnectivityKind } from '../../network/Connectivity.ts';
import { getIt } from '../../services.ts';
import { memoryPrefs, type StoredInTest, storeAll } from '../../storage/memoryBackends.fixture.ts';
import { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { AudioPlayerHelper } from '../../ui/sounds/AudioPlayerHelper.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { PttSessionServiceController } from '../../voice/PttSessionServiceController.ts';
import { leaveChannelThatWasTakenAway } from '../list/leaveChannelThatWasTakenAway.ts';
import { whyTheyAreOffIt } from '../list/whyTheyAreOffIt.ts';
import { PresenceHeartbeat } from '../live/PresenceHeartbeat.ts';
import { refuse } from '../session/Admission.ts';
import { FakeVoiceService, SilentChannel, silence } from '../session/SessionInTest.fixture.ts';
import { UnfinishedSos } from '../sos/UnfinishedSos.ts';
import { microphoneInTest } from '../sound/VoiceInTest.fixture.ts';
import { SocketBloc } from './SocketBloc.ts';

/**
 * The bloc is never handed this controller, so the tests reach its notices by spying on the shared
 * instance.
 */
const phone = PttSessionServiceController.instance;
/**
 * Taken off its class and called as a bare function further down, so it must not depend on `this`.
 */
const { fromCustomerApi } = CustomerErrorClassification;

/**
 * Its argument counts seconds: a timer of 20,000 ms further down has not fired after `pass(10)`
 * and has fired after another `pass(11)`.
 */
const pass = timeInTest();

/** Kim's app, with the channel "harbour" chosen and a voice service that lets everybody in. */
async function person(stored: StoredInTest = {}) {
  const store = await memoryPrefs();
  // `stored` is spread last, so a test's own keys win over these defaults. With `{ room_name:
  // 'harbour' }` Kim and the chosen channel stay as they are, and the page also begins with a
  // channel that was joined before.
  await storeAll(store, {
    active_server_id: 'local_mock',
    display_name: 'Kim',
    active_channel_id: 'harbour',
    active_channel_name: 'Harbour',
    ...stored,
  });
  // Grants whatever channel is asked for, for one hour from the moment of the call, so a later
  // request gets a later expiry. It is a mock so that a test can refuse once, refuse until further
  // notice, or put this granting answer back.
  const requestRtcAdmission = vi.fn(async (_channel: string) => ({
    decision: 'granted' as const,
    admissionToken: 'cvrtc_secret',
    expiresAt: new Date(Date.now() + 3_600_000),
    signalingUrl: 'wss://voice.example/rtc/signaling',
    denialCode: null,
  }));
  const remote = { requestRtcAdmission, reportConnectAction: async () => {} };
  const service = new FakeVoiceService();
  const connectivity = new Subject<ConnectivityKind>();
  // Wraps the hook that does nothing, so that a test can read which actions the session has
  // recorded.
  const recordAction = vi.fn(noSessionHooks.recordAction);
  const session = new SilentChannel(store, remote, {
    hooks: { ...noSessionHooks, recordAction },
    openSocket: service.openSocket,
    connectivity,
  });
  // Bloc and session work on the same store, and the tests write to it as well to change the
  // chosen channel or the person under both of them.
  const bloc = new SocketBloc(session, store);
  // Runs after a failed expectation too. It ties `person` to a running test: `onTestFinished`
  // cannot be called outside one.
  onTestFinished(() => bloc.close());
  // Subscribed before anything is done, so the first entry is the state that the bloc starts with.
  // A state that has a `joined` field is written as "joined true" or "joined false", and the
  // others by their kind, which lets a test compare a whole course as a list of words.
  const states: string[] = [];
  bloc.state.subscribe((state) => states.push('joined' in state ? `joined ${state.joined}` : state.kind));
  // Sets out and then waits two seconds, whatever comes of it. It resolves after a refusal or a
  // join that hangs as well, so a test has to look at the state to know whether the person is on
  // the channel.
  const join = async () => {
    bloc.goTo('harbour', 'Kim');
    await pass(2);
  };
  return { store, service, session, bloc, states, join, requestRtcAdmission, connectivity, recordAction };
}

/**
 * Stores a channel list in which "harbour" permits calls for help. The id has to equal the
 * `active_channel_id` that `person` stores. The tests call this before they start the SOS.
 */
async function allowCallsForHelp(store: SharedPrefsStorageService): Promise<void> {
  const permissions = { can_listen: true, can_speak: true, can_send_sos: true };
  const channels = [{ channel_id: 'harbour', name: 'Harbour', permissions }];
  await store.setStringValue('customer_channel_cache', JSON.stringify({ policy_revision: 1, channels }));
}

describe('joining', () => {
  it('goes step by step, and the phone keeps the channel alive', async () => {
    // The spy has no implementation of its own, so the real method still runs. Comparing the whole
    // list of calls at the end also proves that there was just one.
    const startSession = vi.spyOn(phone, 'startSession');
    const { bloc, states, join, store } = await person();
    await join();
    // The whole course is compared, so a state that is repeated, skipped or out of order fails
    // here.
    expect(states).toEqual(['SocketInitial', 'SocketConnecting', 'SocketJoining', 'joined true']);
    expect(bloc.channelLink.value).toBe('onTheChannel');
    expect(store.getStringValue('room_name')).toBe('harbour');
    expect(startSession.mock.calls).toEqual([['Harbour', "You're on the channel. Ready when you are."]]);
  });

  // The last number does two jobs: it is how often the phone's service must have started right
  // after the join, and whether a permission request is granted from the beginning. With 0 the
  // request made during the join is refused, so nothing may start until the permission is asked
  // for again.
  it.each<[[AppPermission, ...AppPermission[]], string, number]>([
    [['microphone'], 'as they join', 1],
    [['microphone', 'notifications'], 'as they join', 1],
    [['notifications'], 'after a refusal', 0],
  ])(
    'lets the phone keep it alive once %s may be used %s, until they leave',
    async (missing, _when, atOnce) => {
      // Stands for the phone's service: starting sets it, stopping clears it, and the reported
      // session state is read from it. The last expectation therefore sees whether a service was
      // left running.
      let running = false;
      Object.assign(talkService, { isThere: true });
      const starts = vi.spyOn(talkService, 'startSession').mockImplementation(async () => {
        running = true;
        return running;
      });
      vi.spyOn(talkService, 'getSessionState').mockImplementation(async () => {
        return { active: running, running, channelName: null, content: null, leaveRequested: false };
      });
      vi.spyOn(talkService, 'stopSession').mockImplementation(async () => {
        running = false;
      });
      // `status` looks into this set at the moment of the call, so a permission that `request`
      // takes out counts as granted from then on.
      const denied = new Set<string>(missing);
      let allows = atOnce > 0;
      const status = async (what: string) => (denied.has(what) ? 'denied' : 'granted');
      vi.spyOn(permissionsChannel, 'status').mockImplementation(status);
      vi.spyOn(permissionsChannel, 'request').mockImplementation((what) => {
        if (allows) denied.delete(what);
        return status(what);
      });
      const { bloc, join, store } = await person();
      // Registered for code that fetches its store from `getIt`. That registry and `isThere` are
      // shared, hence the clearing up below.
      getIt.lazySingleton(SharedPrefsStorageService, () => store);
      onTestFinished(() => {
        Object.assign(talkService, { isThere: false });
        getIt.clear();
      });

      await join();
      expect(starts).toHaveBeenCalledTimes(atOnce);
      // From here on a request is granted. In the "notifications" row the first `askAgain` turns
      // zero starts into one. In the microphone rows the service has started already, and asking
      // again must not add a second start.
      allows = true;
      const askAgain = async () => {
        await PlatformPermissions.request(missing[0]);
        await pass();
      };
      await askAgain();
      expect(starts.mock.calls).toMatchObject([[{ title: 'Harbour' }]]);
      // A permission granted after leaving must not bring the service back, which is why it is
      // asked for once more before `running` is read.
      bloc.leave();
      await askAgain();
      expect(running).toBe(false);
    },
  );

  it('says on the phone’s notice that somebody is still on the way, and where to', async () => {
    const { bloc, store, service, join } = await person();
    // Collects both ways of writing the notice in one list. `startSession` gets the name first and
    // `updateStatus` gets the status first, so the second spy turns its arguments round to give
    // the same pair. `push` returns the new length, so the first spy resolves to true.
    const notice: unknown[] = [];
    vi.spyOn(phone, 'startSession').mockImplementation(async (...shown) => notice.push(shown) > 0);
    vi.spyOn(phone, 'updateStatus').mockImplementation((status, name) => void notice.push([name, status]));
    await join();
    service.refuses = () => silence;
    // `goTo` is given the id "gate" and no display name, so the name for the notice has to be in
    // the store before the call.
    await store.setStringValue('active_channel_name', 'Gate');
    bloc.goTo('gate', 'Kim');
    const onTheWay = ['Gate', 'Reconnecting to your channel…'];
    // Looked at with no time in between, so the notice must change as soon as the person sets out.
    // The second look, ten seconds later, makes sure that nothing has written over it while the
    // service stays silent.
    expect(notice.at(-1)).toEqual(onTheWay);
    await pass(10);
    expect(notice.at(-1)).toEqual(onTheWay);
  });

  it('says there, too, who calls for help on a channel whose floor is free, and when that is over', async () => {
    const { bloc, service, session, join } = await person();
    const notice: string[] = [];
    vi.spyOn(phone, 'updateStatus').mockImplementation((status) => void notice.push(status));
    await join();
    session.voiceWay.next('open');
    const ada = { room: 'harbour', name: 'Ada', socket_id: 'ada' };
    service.tell('ptt-start-sos', ada);
    // Somebody else has spoken meanwhile.
    service.tell('user-released-ptt-button', { room: 'harbour', name: 'Ben', socket_id: 'ben' });
    // Ben's release would otherwise put the text for a free floor on the notice; a call for help
    // has to outlast it. The same is tried below with a release by Kofi, who is calling for help
    // himself.
    expect(notice.at(-1)).toBe('Ada needs help');
    const kofi = { ...ada, name: 'Kofi', socket_id: 'kofi' };
    service.tell('ptt-start-sos', kofi);
    service.tell('user-released-ptt-button', kofi);
    expect(notice.at(-1)).toBe('Kofi needs help');
    // The newest call stands first, and it is the one that the notice names.
    expect(bloc.sosCalls.value.map(({ name }) => name)).toEqual(['Kofi', 'Ada']);
    service.tell('ptt-end-sos', kofi);
    service.tell('ptt-end-sos', ada);
    expect(notice.at(-1)).toBe("You're on the channel. Ready when you are.");
  });

  it('renews a session that has ended, once, without a word', async () => {
    const renew = vi.spyOn(SessionRenewal, 'renew').mockResolvedValue('renewed');
    const { states, join, requestRtcAdmission, bloc } = await person();
    // Refuses one request only. The next one falls back to the granting answer, so the join
    // succeeds if the bloc renews the session and asks again.
    requestRtcAdmission.mockImplementationOnce(async () => refuse('customer_auth_invalid_token'));
    await join();
    expect(states.at(-1)).toBe('joined true');

    bloc.leave();
    renew.mockResolvedValue('refused');
    requestRtcAdmission.mockImplementation(async () => refuse('customer_auth_invalid_token'));
    await join();
    expect(bloc.state.value.kind).toBe('SocketError');
    // Counts both halves: one renewal that worked and one that was refused. A second try at
    // renewing within one join would make it three.
    expect(renew).toHaveBeenCalledTimes(2);
  });

  // In the second row the admission fails with an error that the app has no words for. Its own
  // text, "oops", must not reach the person.
  it.each([
    ['no channel is chosen', '', 'Customer policy did not allow this channel.'],
    ['nobody knows why', 'harbour', 'Voice connection is unavailable. Please try again.'],
  ])('says what went wrong when %s', async (_when, room, message) => {
    const { bloc, requestRtcAdmission } = await person();
    requestRtcAdmission.mockRejectedValue(new TypeError('oops'));
    bloc.goTo(room, 'Kim');
    // Set while the join is still under way; by the time that the join has failed it has to be
    // false again.
    phone.lacksNotices.next(true);
    await pass();
    expect(bloc.state.value).toEqual({ kind: 'SocketError', message });
    expect([bloc.channelLink.value, phone.lacksNotices.value]).toEqual(['notOnAChannel', false]);
  });

  it('goes on with somebody whom the app leads, until the channel is refused for good', async () => {
    const { bloc, session, store, requestRtcAdmission } = await person();
    // Three of the five attempts below add a reason: the one denied at once and the two in the
    // loop that are denied later. The attempt that stays "service_unavailable" adds none, nor does
    // the one with a call for help running.
    const reasons: string[] = [];
    session.onRejoinRefused = (refusal) => {
      // The reason is worked out from the store and must come before leaving, which changes what
      // is stored.
      reasons.push(whyTheyAreOffIt(store, refusal));
      leaveChannelThatWasTakenAway(store, () => bloc.leave());
    };
    // Answers with `code` for the first 20 seconds and with `until` for the next 40, and returns
    // the link after each stretch. Without a second code the same refusal lasts all along.
    // `isTheirWish: false` marks a join that the app has begun and not the person.
    const connect = async (code: string, until = code) => {
      requestRtcAdmission.mockImplementation(async () => refuse(code));
      bloc.goTo('harbour', 'Kim', { isTheirWish: false });
      await pass(20);
      const meanwhile = bloc.channelLink.value;
      requestRtcAdmission.mockImplementation(async () => refuse(until));
      await pass(40);
      return [meanwhile, bloc.channelLink.value];
    };
    expect(await connect('customer_channel_denied')).toEqual(['notOnAChannel', 'notOnAChannel']);
    expect(await connect('service_unavailable')).toEqual(['reconnecting', 'reconnecting']);
    for (const refusal of ['customer_channel_denied', 'customer_account_disabled']) {
      expect(await connect('service_unavailable', refusal)).toEqual(['reconnecting', 'notOnAChannel']);
    }
    // While a call for help is running, a denial must not take the person off the channel: the
    // link stays "reconnecting", and the session reports through `onSosKeptOut` instead of
    // `onRejoinRefused`.
    const keptOut = vi.fn();
    session.onSosKeptOut = keptOut;
    void session.sos.sosStart();
    expect(await connect('channel_denied')).toEqual(['reconnecting', 'reconnecting']);
    expect(keptOut).toHaveBeenCalled();
    // Nobody has taken them off it.
    expect(reasons).toEqual([
      expect.stringContaining('has not approved PTT access for this channel.'),
      expect.stringContaining('has not approved PTT access for this channel.'),
      'This account is switched off. Ask your manager to switch it back on.',
    ]);
  });

  it('finds the channel that somebody must get to once the service is well again', async () => {
    const { bloc, requestRtcAdmission, service } = await person();
    const { getMockImplementation } = requestRtcAdmission;
    // Fetches the granting answer before it is replaced, so that it can be put back later. The
    // method was taken off the mock, so the mock has to be passed as `this`. The result may be
    // undefined by its type, hence the `if` below.
    const grant = getMockImplementation.call(requestRtcAdmission);
    requestRtcAdmission.mockImplementation(async () => refuse('service_unavailable'));
    bloc.goTo('harbour', 'Kim', { isTheirWish: false });
    await pass(20);
    if (grant) requestRtcAdmission.mockImplementation(grant);
    await pass(40);
    // The list must hold exactly one join request: the tries without an admission may not have got
    // as far as asking to join.
    expect([bloc.channelLink.value, service.all('ptt-join-request')]).toMatchObject([
      'onTheChannel',
      [{ room: 'harbour', name: 'Kim' }],
    ]);
  });

  it('goes on over another network that comes meanwhile, and records no refusal', async () => {
    const { bloc, service, connectivity, recordAction } = await person();
    // Names the network that the person starts on, so that "mobile" later counts as a change.
    connectivity.next('wifi');
    service.refuses = () => silence;
    bloc.goTo('harbour', 'Kim');
    await pass();
    // The service has to answer again before the network changes, because it is the change that
    // sets off the new try.
    service.refuses = () => undefined;
    connectivity.next('mobile');
    await pass(5);
    expect(bloc.channelLink.value).toBe('onTheChannel');
    // One entry for the whole course: the try that hung on the old network is not recorded as a
    // failure of its own.
    expect(recordAction.mock.calls.map(([{ category }]) => category)).toEqual(['pttJoin']);
  });

  it('stops where the person has left meanwhile', async () => {
    const { bloc, service, session } = await person();
    bloc.goTo('harbour', 'Kim');
    // Comes in the same turn as `goTo`, before any awaited step of the join can go on. The join
    // has to notice this when it resumes: no socket may be opened, and `LeaveState` must stay the
    // last state.
    bloc.leave();
    await pass();
    expect(bloc.state.value.kind).toBe('LeaveState');
    expect(service.sockets).toEqual([]);
    expect(session.socketId).toBeNull();
  });
});

it('shows whoever comes next on this device the SOS of the one before as a colleague’s', async () => {
  const { session, service, store, join } = await person();
  await join();
  // Copied before `forget`, so that the event below carries the id of the earlier person's
  // connection.
  const { socketId } = session;
  await session.forget();
  // Takes away what the store still holds of the earlier person's channel before the next one
  // joins. Otherwise the old socket id could make Kim's call look like Ada's own.
  await store.removeKeys(['room_name', 'socket_id']);
  await storeAll(store, { display_name: 'Ada' });
  await join();
  service.tell('ptt-start-sos', { room: 'harbour', name: 'Kim', socket_id: socketId });
  expect(session.colleaguesSos.map(({ name }) => name)).toEqual(['Kim']);
});

it('calls for the next person without the place and the rank of the one before', async () => {
  const { session, service, store, join } = await person();
  await allowCallsForHelp(store);
  await join();
  // Gives the first person a rank and a place, two things that the session holds in memory. After
  // `forget` the rank has to be null, and the next person's call for help has to go out without a
  // `location`.
  service.tell('ptt-standing-changed', { my_priority: 9 });
  session.sendLocation(fixAt({ latitude: 51.5, longitude: -0.1 }));
  await session.forget();
  await storeAll(store, { display_name: 'Noor' });
  await store.removeKeys(['room_name', 'socket_id']);
  await join();
  expect(session.currentFloorState.myPriority).toBeNull();
  await session.sos.sosStart();
  expect(service.all('ptt-start-sos')).toEqual([
    expect.not.objectContaining({ location: expect.anything() }),
  ]);
});

it('shows a broken connection until the channel is back', async () => {
  const { bloc, service, join, states } = await person();
  await join();
  service.refuses = () => silence;
  service.breakConnection();
  // No time passes between the break and this line, so link and floor have to change at once and
  // not with the first new try.
  expect(bloc.channelLink.value).toBe('reconnecting');
  expect(bloc.floor.value.status).toBe('reconnecting');
  service.refuses = () => undefined;
  await pass(30);
  expect(states.slice(-2)).toEqual(['SocketReconnecting', 'joined true']);
  expect([bloc.channelLink.value, bloc.floor.value.status]).toEqual(['onTheChannel', 'idle']);
});

it.each([
  ['is behind a gateway that lets nobody through', fromCustomerApi('not_let_through')],
  ['has trouble', fromCustomerApi(null, { statusCode: 500 })],
  ['does not answer', fromCustomerApi(null, { timeout: true })],
])("finds the channel again while the organisation's server %s", async (_how, refusal) => {
  const { bloc, service, join, requestRtcAdmission } = await person();
  await join();
  // From now on no new admission can be had at all, and still the channel is back within five
  // seconds. The session therefore has to come back with the admission that it already holds.
  requestRtcAdmission.mockRejectedValue(AccountRepositoryException.fromCustomerError(refusal));
  service.breakConnection();
  await pass(5);
  expect(bloc.channelLink.value).toBe('onTheChannel');
});

it('is only reconnecting while the service takes no admission twice, and no other can be had', async () => {
  const { bloc, service, session, join, requestRtcAdmission } = await person();
  await join();
  const notices: string[] = [];
  session.guardrailNotice.subscribe(({ text }) => notices.push(text));
  const notNow = AccountRepositoryException.fromCustomerError(fromCustomerApi('not_let_through'));
  requestRtcAdmission.mockRejectedValueOnce(notNow).mockRejectedValueOnce(notNow);
  // The join is the first connection and the try after the break the second, which is turned away
  // because its admission was used before. The two requests for a new admission fail as well, and
  // the third is granted by the default answer.
  service.refuses = () => (service.connects.length === 2 ? new Error('rtc_token_replayed') : undefined);
  service.breakConnection();
  await pass(2);
  // Both ways are blocked at this point, but neither is a refusal of the person, so no notice may
  // be shown.
  expect([service.connects.length, bloc.floor.value.status, notices]).toEqual([2, 'reconnecting', []]);
  await pass(10);
  expect(bloc.channelLink.value).toBe('onTheChannel');
});

it('comes back to its own channel, whatever that is called and whichever is chosen by now', async () => {
  const startSession = vi.spyOn(phone, 'startSession');
  const { bloc, service, store, join, requestRtcAdmission } = await person();
  await join();
  // Another channel is chosen while the person is on "harbour". The way back has to follow
  // `room_name`, the channel that was joined, and not `active_channel_id`. The title on the phone
  // is read from the stored name and so becomes "Quay".
  await store.setStringValue('active_channel_id', 'gate');
  await store.setStringValue('active_channel_name', 'Quay');
  service.breakConnection();
  await pass(10);
  expect(bloc.channelLink.value).toBe('onTheChannel');
  expect(store.getStringValue('room_name')).toBe('harbour');
  expect(requestRtcAdmission).toHaveBeenLastCalledWith('harbour');
  expect(startSession.mock.lastCall?.[0]).toBe('Quay');
});

it('says at once why a channel is refused that was never reached', async () => {
  const { bloc, session, service, store, join, requestRtcAdmission } = await person();
  getIt.lazySingleton(SocketBloc, () => bloc);
  onTestFinished(() => getIt.clear());
  const reasons: string[] = [];
  session.onRejoinRefused = (refusal) => {
    const why = whyTheyAreOffIt(store, refusal);
    // `push` returns the new length, which is never zero here, so `&&` goes on to `leave`.
    leaveChannelThatWasTakenAway(store, () => reasons.push(why) && bloc.leave(), why);
  };
  // The connection stands but the join is never answered, so the person has an admission without
  // ever having been on the channel.
  service.answers['ptt-join-request'] = () => silence;
  await join();
  requestRtcAdmission.mockImplementation(async () => refuse('customer_channel_denied'));
  service.breakConnection();
  await pass(2);
  expect([bloc.channelLink.value, reasons]).toEqual(['notOnAChannel', [t('ptt.channelDenied')]]);
});

it('leaves nothing behind when the organisation takes the channel away', async () => {
  const { bloc, session, service, store, join, requestRtcAdmission } = await person();
  session.onRejoinRefused = (refusal) =>
    leaveChannelThatWasTakenAway(store, () => bloc.leave(), whyTheyAreOffIt(store, refusal));
  const stopSession = vi.spyOn(phone, 'stopSession');
  AppNotifications.instance.hostIsPresent();
  await join();
  // The heartbeat carries the display name, "Harbour", and not the id "harbour".
  expect(PresenceHeartbeat.instance.channelId).toBe('Harbour');
  // Hidden before the channel is taken away, so the message has to wait. The lifecycle is shared
  // with other tests and is set back to "resumed" even if this one fails.
  appLifecycle.next('hidden');
  onTestFinished(() => appLifecycle.next('resumed'));
  requestRtcAdmission.mockImplementation(async () => refuse('customer_channel_denied'));
  service.breakConnection();
  await pass(10);
  expect(bloc.state.value.kind).toBe('LeaveState');
  expect(bloc.channelLink.value).toBe('notOnAChannel');
  expect(store.getStringValue('room_name')).toBe('');
  expect(PresenceHeartbeat.instance.channelId).toBe('');
  expect(stopSession).toHaveBeenCalledOnce();
  // It waits until somebody looks.
  await pass(60);
  appLifecycle.next('resumed');
  // The whole list is compared: one message, still there although more than a minute has gone by
  // with the app hidden.
  const told = AppNotifications.instance.showing.value.map(({ message }) => message);
  expect(told).toEqual(['Your manager has taken you off the channel.']);
});

describe('a page that begins with a channel from before', () => {
  // `room_name` is the channel that was joined, in contrast to `active_channel_id`, which is
  // merely the chosen one.
  const before = { room_name: 'harbour' };

  it('takes it up when the phone has kept it', async () => {
    vi.spyOn(phone, 'restoreActiveSession').mockResolvedValue(true);
    const { bloc, states } = await person(before);
    await bloc.restoreJoinedSession();
    // `restoreJoinedSession` resolves before the channel is reached. Until then the bloc is in a
    // joined state with `joined: false`, and it does not go through `SocketConnecting`.
    expect(bloc.channelLink.value).toBe('connecting');
    await pass(10);
    expect(states).toEqual(['SocketInitial', 'joined false', 'joined true']);
  });

  it.each([
    ['nothing has kept it', false],
    ['the person left it by the notice on the phone', true],
  ])('has left it when %s', async (_when, hasAskedToLeave) => {
    // One flag feeds both answers. In the first row the phone has neither a session nor a request
    // to leave. In the second it has both, and the request to leave must win over the session that
    // is still running.
    vi.spyOn(phone, 'consumePendingLeaveRequest').mockResolvedValue(hasAskedToLeave);
    vi.spyOn(phone, 'restoreActiveSession').mockResolvedValue(hasAskedToLeave);
    const { bloc, store } = await person(before);
    await bloc.restoreJoinedSession();
    expect(bloc.state.value.kind).toBe('LeaveState');
    expect(store.getStringValue('room_name')).toBe('');
  });

  it('has left it when the browser has no WebRTC any more', async () => {
    // The phone says that it has kept the session, so the lack of WebRTC is the one thing that can
    // make the bloc leave.
    vi.spyOn(phone, 'restoreActiveSession').mockResolvedValue(true);
    vi.stubGlobal('RTCPeerConnection', undefined);
    onTestFinished(() => void vi.unstubAllGlobals());
    const { bloc } = await person(before);
    await bloc.restoreJoinedSession();
    expect(bloc.state.value.kind).toBe('LeaveState');
  });

  it('lets somebody join who has left it by the notice and sets out again at once', async () => {
    vi.spyOn(phone, 'consumePendingLeaveRequest').mockResolvedValue(true);
    const { bloc, states, join } = await person();
    // Not awaited, so that the new join overtakes the answer about the earlier request to leave.
    // That answer must not end the channel that the person has just chosen.
    void bloc.restoreJoinedSession();
    await join();
    expect(states.at(-1)).toBe('joined true');
    expect(states).not.toContain('LeaveState');
  });

  it('takes it up while the phone is late to say that they want to leave, and leaves it then', async () => {
    vi.spyOn(phone, 'restoreActiveSession').mockResolvedValue(true);
    vi.spyOn(phone, 'consumePendingLeaveRequest').mockReturnValue(
      new Promise((resolve) => setTimeout(resolve, 20_000, true)),
    );
    const { bloc, states } = await person(before);
    void bloc.restoreJoinedSession();
    // Ten seconds are enough to take the channel up, while the phone answers after 20. The next
    // eleven bring the clock to 21, past that answer, and the bloc must still act on it.
    await pass(10);
    expect(states.at(-1)).toBe('joined true');
    await pass(11);
    expect(states.at(-1)).toBe('LeaveState');
  });

  it('changes nothing where the page is on the channel by itself, or on none', async () => {
    const { bloc, states, join } = await person();
    // Nothing was joined before, so this call has nothing to take up or to leave. The second call
    // comes while the page is on the channel and must not disturb it.
    await bloc.restoreJoinedSession();
    await join();
    await bloc.restoreJoinedSession();
    expect(states.at(-1)).toBe('joined true');
    expect(states).not.toContain('LeaveState');
  });
});

describe('talking', () => {
  microphoneInTest();

  /** On the channel; `asked` tells what the voice service was asked about the floor, and the microphone's state. */
  async function onTheChannel() {
    const all = await person();
    await all.join();
    const { service, session } = all;
    // Keeps the events that begin with "user-" or end in "-sos", so join requests drop out. The
    // list covers the whole test so far, which is why later checks cut off its beginning with
    // `slice`.
    const asked = () => service.sent.map(([event]) => event).filter((event) => /^user-|-sos$/.test(event));
    return { ...all, asked, isOpen: () => session.isHeard };
  }
  const press = 'user-pushed-ptt-button';
  const release = 'user-released-ptt-button';

  it('opens the microphone for as long as the button is down', async () => {
    const { bloc, asked, isOpen } = await onTheChannel();
    bloc.startRecord('ui');
    // The floor is shown as requested before the service has answered; it becomes "granted" with
    // the answer.
    expect(bloc.floor.value).toMatchObject({ status: 'requesting', local: true });
    await pass();
    expect(bloc.floor.value).toMatchObject({ status: 'granted', local: true });
    expect(isOpen()).toBe(true);
    bloc.stopRecord('ui');
    // The microphone closes in the same turn as the release, without waiting for the service. The
    // floor is looked at after some time has passed.
    expect(isOpen()).toBe(false);
    await pass();
    expect(bloc.floor.value.status).toBe('released');
    expect(asked()).toEqual([press, release]);
  });

  it('gives back a floor that it is granted too late, whoever was named meanwhile', async () => {
    const { bloc, service, isOpen } = await onTheChannel();
    // Leaves the request for the floor open, so that its answer can be given by hand through
    // `held` after the button is up.
    service.answers[press] = () => silence;
    bloc.startRecord('ui');
    service.tell('ptt-floor-busy', { room: 'harbour', name: 'Ada', socket_id: 'ada' });
    bloc.stopRecord('ui');
    service.held[0]?.({ status: 'granted', floor_id: '7' });
    await pass();
    expect(isOpen()).toBe(false);
    // The grant belongs to a press that is over. It has to be given back under its own id, "7", or
    // the service would go on holding the floor for somebody who is not speaking.
    expect(service.all(release).at(-1)).toMatchObject({ floor_id: '7' });
  });

  it('ends when the right is taken away, whether the finger is up or not', async () => {
    const { bloc, service, isOpen } = await onTheChannel();
    bloc.startRecord('ui');
    await pass();
    service.tell('ptt-floor-denied', { room: 'harbour', name: 'Kim', reason_code: 'ptt_not_allowed' });
    expect(isOpen()).toBe(false);
    // The finger comes up after the right is gone. This must neither open the microphone again nor
    // leave a press behind in `pressedElsewhere`.
    bloc.stopRecord('ui');
    await pass();
    expect([isOpen(), bloc.pressedElsewhere.value]).toEqual([false, false]);
  });

  it('gives way to a call for help, and to no press after it', async () => {
    const { bloc, service, store, asked, isOpen } = await onTheChannel();
    await allowCallsForHelp(store);
    const playAlert = vi.spyOn(AudioPlayerHelper, 'playAlert');
    bloc.startRecord('ui');
    await pass();
    await bloc.userSosStart();
    await pass();
    // The order counts: the floor held by the press is given back before the call for help goes
    // out.
    expect(asked()).toEqual([press, release, 'ptt-start-sos']);
    expect(playAlert).toHaveBeenCalledOnce();
    expect(bloc.sosCalls.value).toEqual([expect.objectContaining({ name: 'Kim' })]);

    const pressOnce = () => {
      bloc.startRecord('hardware');
      bloc.stopRecord('hardware');
    };
    // Lifting the finger from the earlier press, or a whole new press on the hardware button, must
    // not close the microphone that the call for help holds open.
    bloc.stopRecord('ui');
    pressOnce();
    expect(isOpen()).toBe(true);

    service.answers['ptt-start-sos'] = () => silence;
    service.breakConnection();
    await pass(5);
    pressOnce();
    service.held.at(-1)?.({ status: 'granted' });
    // The first three events are those checked above. After the break the call is sent once more,
    // and the press made meanwhile sends nothing.
    expect(asked().slice(3)).toEqual(['ptt-start-sos']);
    await pass();
    expect(isOpen()).toBe(true);
    // Not again: it would go out over their open microphone, and they may be hiding.
    expect(playAlert).toHaveBeenCalledOnce();
    bloc.userSosEnd();
    await pass();
    expect(isOpen()).toBe(false);
    expect(asked().slice(4)).toEqual(['ptt-end-sos']);
    expect(bloc.sosCalls.value).toEqual([]);
  });
});

it('asks again for a call for help that was refused for good, when its channel is looked for anew', async () => {
  const { bloc, service, session, store, join, requestRtcAdmission } = await person();
  await allowCallsForHelp(store);
  await join();
  await bloc.userSosStart();
  await pass();
  expect(bloc.ownSos.value.kind).toBe('live');
  const grant = requestRtcAdmission.getMockImplementation();
  const refused = vi.fn();
  session.onRejoinRefused = refused;
  requestRtcAdmission.mockImplementation(async () => refuse('customer_channel_denied'));
  service.breakConnection();
  await pass(30);
  // Once in 30 seconds: after a refusal for good the session does not go on trying by itself. The
  // next try comes from `lookForTheChannel`.
  expect(refused).toHaveBeenCalledTimes(1);
  bloc.lookForTheChannel();
  await pass(30);
  // The second refusal shows that the channel was asked for again. The call is not given up: it
  // stands as "unconfirmed" and turns "live" again once the admission is granted.
  expect([refused.mock.calls.length, bloc.ownSos.value.kind]).toEqual([2, 'unconfirmed']);
  if (grant) requestRtcAdmission.mockImplementation(grant);
  bloc.lookForTheChannel();
  await pass(5);
  expect([bloc.channelLink.value, bloc.ownSos.value.kind]).toEqual(['onTheChannel', 'live']);
});

it('sends a call for help from a break as soon as that is over, and says so when it takes long', async () => {
  const { bloc, service, store, join } = await person();
  await allowCallsForHelp(store);
  await join();
  const stands: string[] = [];
  // Adds a kind only when it differs from the last one, so that several values of the same kind in
  // a row count as one step.
  bloc.ownSos.subscribe(({ kind }) => stands.at(-1) === kind || stands.push(kind));
  service.refuses = () => silence;
  service.breakConnection();
  // Not awaited, because the call cannot go out while the connection is broken and the test has to
  // let time go by.
  void bloc.userSosStart();
  await pass(20);
  expect(stands).toEqual(['none', 'sending', 'waiting']);
  service.refuses = () => undefined;
  await pass(60);
  expect(stands.slice(3)).toEqual(['live']);

  service.refuses = () => silence;
  await bloc.userSosEnd();
  service.breakConnection();
  void bloc.userSosStart();
  await pass(20);
  // Ended while it is still waiting. When the service answers again, the call must not turn "live"
  // after all, so the list ends with "none".
  bloc.userSosEnd();
  service.refuses = () => undefined;
  await pass(60);
  expect(stands.slice(4)).toEqual(['none', 'sending', 'waiting', 'none']);
});

// The number is how many seconds pass after a countdown of 5 has begun: after 8 the call is
// already being sent, after 2 it is still counting.
it.each<[string, number, (here: Awaited<ReturnType<typeof person>>) => unknown, object]>([
  ['goes out with the join', 8, ({ service }) => service.letIn('harbour'), { kind: 'live' }],
  ['fails in plain words with the join', 8, ({ bloc }) => bloc.leave(), { kind: 'notSent' }],
  ['fails with the join during its countdown', 2, ({ bloc }) => bloc.leave(), { kind: 'notSent' }],
])('a call for help while a join hangs %s', async (_what, after, then, becomes) => {
  const here = await person();
  const { bloc, service, session, store, join } = here;
  await allowCallsForHelp(store);
  service.answers['ptt-join-request'] = () => silence;
  await join();
  session.sos.countDown(5);
  await pass(after);
  expect(bloc.ownSos.value.kind).toBe(after > 5 ? 'sending' : 'counting');
  then(here);
  await pass();
  expect(bloc.ownSos.value).toMatchObject(becomes);
  if (bloc.ownSos.value.kind === 'notSent')
    expect(bloc.ownSos.value.why).toMatch(/^You are not on a channel/);
  // In the third row the countdown would have run out within these ten seconds. It must not send
  // the call after all, or change what the person was told.
  await pass(10);
  expect(bloc.ownSos.value).toMatchObject(becomes);
});

// What coming back to the channel does in the new call: it is over at once, or it never settles.
// Ending must work in both cases, so it may not wait for that promise.
it.each<[string, () => Promise<void>]>([
  ['was refused', async () => {}],
  ['still waits for the channel', () => new Promise(() => {})],
])('ends a call for help from before for the others too when the next try %s', async (_what, comeBack) => {
  const { bloc, service, session, store, join } = await person();
  const request = { room: 'harbour', requestId: 'sos-9', wasOut: true };
  // Leaves a call from before in the store, one that had gone out and was not confirmed. `takeUp`
  // has to be given the same key, "kim", to find it again.
  UnfinishedSos.keep(store, 'kim', { stands: { kind: 'unconfirmed' }, request, over: [] });
  session.sos.takeUp('kim');
  void bloc.userSosStart({ join: comeBack });
  await pass();
  bloc.userSosEnd();
  expect(bloc.ownSos.value.kind).toBe('none');
  await join();
  await pass(6);
  // One end goes out, for the old call "sos-9", as soon as there is a channel to send it on. The
  // new call never went out, so the others are told of neither its start nor its end.
  expect(service.all('ptt-end-sos')).toMatchObject([{ request_id: 'sos-9' }]);
  expect(service.all('ptt-start-sos')).toEqual([]);
});

it.each<[string, (session: SilentChannel) => unknown]>([
  ['its account goes', (session) => session.forget()],
  ['it is disconnected', (session) => session.disconnect()],
  ['it leaves by itself', (session) => session.leaveChannel()],
])('is off the channel for good when the session is closed because %s', async (_why, close) => {
  const { bloc, session, service, join } = await person();
  await join();
  await close(session);
  await pass(60);
  expect(bloc.channelLink.value).toBe('notOnAChannel');
  // The one request is that of the first join. A second within the minute would mean that the
  // session took its own closing for a broken connection.
  expect(service.all('ptt-join-request')).toHaveLength(1);
});

it.each<[string, (service: FakeVoiceService) => void]>([
  ['the service has lost it', (service) => service.tell('ptt-error', { rejoin_required: true })],
  ['it cannot be set up', (service) => service.letIn('harbour', { sendTransportOptions: null })],
])('is reconnecting until a join brings the sound back, when %s', async (_why, lose) => {
  const { bloc, service, join } = await person();
  await join();
  // Answers a new join without any details for the sound, so that it cannot bring the channel back
  // before `letIn` does.
  service.answers['ptt-join-request'] = () => ({ ok: true });
  lose(service);
  await pass();
  // A colleague's release would normally show the floor as free. Without sound it has to stay
  // "reconnecting", and the press that follows must not be sent to the service.
  service.tell('user-released-ptt-button', { socket_id: 'ada' });
  bloc.startRecord('hardware');
  expect([bloc.channelLink.value, bloc.floor.value.status]).toEqual(['reconnecting', 'reconnecting']);
  expect(service.all('user-pushed-ptt-button')).toEqual([]);
  service.letIn('harbour');
  await pass();
  expect([bloc.channelLink.value, bloc.floor.value.status]).toEqual(['onTheChannel', 'idle']);
});
