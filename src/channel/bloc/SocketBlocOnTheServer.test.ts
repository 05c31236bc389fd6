/*
 * Runs the bloc on a session of its own against a practice server in the same process, and checks
 * what a person would see and what the service keeps. Each test gets its app from `appOf`, which
 * hands it over only once it stands on channel 11. The test then acts through the bloc and waits
 * on its subjects, since most answers come over the socket. An expectation without a wait claims
 * that something holds at once. The server is shared, so the tests leave the channel and dispose
 * of their sessions, and what they change there outlasts them.
 */
import { NEVER } from 'rxjs';
import { afterAll, beforeAll, expect, it, onTestFinished, vi } from 'vitest';
import { noSessionHooks } from '../session/noSessionHooks.fixture.ts';
import '../../ui/texts/homeTexts.ts';
import { AppInTest } from '../../../server/account/AppInTest.fixture.ts';
import { personCalled } from '../../../server/organisation/people.ts';
import { PracticeServer } from '../../../server/PracticeServer.ts';
import { MemberInTest } from '../../../server/voice/MemberInTest.fixture.ts';
import { RtcAdmissionResponseModel } from '../../account/contract/RtcAdmissionResponseModel.ts';
import { pause } from '../../network/pause.ts';
import { memoryPrefs } from '../../storage/memoryBackends.fixture.ts';
import { SilentChannel } from '../session/SessionInTest.fixture.ts';
import { signalingSockets } from '../session/SignalingSocket.ts';
import { microphoneInTest } from '../sound/VoiceInTest.fixture.ts';
import { ParticipantsBloc } from './ParticipantsBloc.ts';
import { SocketBloc } from './SocketBloc.ts';

/**
 * One for all tests, so changes to its people stay. The first test takes the right to talk from
 * amara for good, and no later one signs in as amara.
 */
let server: PracticeServer;

microphoneInTest();

beforeAll(async () => {
  vi.spyOn(console, 'debug').mockReturnValue();
  // Port 0 lets the system pick a free one.
  server = await PracticeServer.start({ port: 0 });
});
afterAll(() => server.stop());

/** Somebody with the app, who has chosen a channel of the practice server. */
async function appOf(handle: string, { clockIsFastBy = 0 } = {}) {
  const app = new AppInTest(server);
  await app.signIn(handle);
  const store = await memoryPrefs();
  await store.setStringValue('active_server_id', 'local_mock');
  await store.setStringValue('display_name', handle);
  // The same room and name go to `goTo` below, which therefore finds both already stored and
  // writes neither again.
  await store.setStringValue('active_channel_id', '11');
  const permissions = { can_listen: true, can_speak: true, can_send_sos: true };
  const channels = [{ channel_id: '11', name: 'Harbour', permissions }];
  await store.setStringValue('customer_channel_cache', JSON.stringify({ policy_revision: 1, channels }));
  const remote = {
    async requestRtcAdmission(channel_id: string) {
      const requested_scope = { channel_id, operation: 'push_to_talk', media_intent: 'push_to_talk' };
      const { data } = await app.ask('/rtc/admission', { requested_scope });
      // The server lives in this process and shares its clock, so the admission's time is moved in its place.
      const expires_at = new Date(Date.parse(data.expires_at) - clockIsFastBy).toISOString();
      // With a clock an hour fast, an admission that ends at 12:05 by the server reaches the app
      // as ending at 11:05. At 12:00 it thus looks 55 minutes out of date, as it would on such a
      // device.
      return RtcAdmissionResponseModel.fromJson({ ...data, expires_at });
    },
    reportConnectAction: async () => {},
  };
  const openSocket = signalingSockets({ agent: server.agent as never });
  // `NEVER` emits nothing, so no change of network gets in between. The breaks below are brought
  // about at the server's end.
  const session = new SilentChannel(store, remote, {
    hooks: noSessionHooks,
    openSocket,
    connectivity: NEVER,
  });
  const bloc = new SocketBloc(session, store);
  const people = new ParticipantsBloc(session);
  // Returns at once and throws nothing when the join fails: the bloc puts that into its state. A
  // refusal therefore shows up here as a wait that runs out after 20 seconds.
  bloc.goTo('11', handle);
  await vi.waitFor(() => expect(bloc.channelLink.value).toBe('onTheChannel'), 20_000);
  return { session, bloc, people };
}

it('joins, talks, is cut in on, loses the right to talk, and leaves', async () => {
  const amara = personCalled(server.organisation, 'amara');
  // Set before either of them joins. With rank 6 against 5, jonas is granted the floor further
  // down while amara still holds it.
  Object.assign(amara, { rank: 5, team: null });
  Object.assign(personCalled(server.organisation, 'jonas'), { rank: 6, team: null });
  const jonas = await MemberInTest.join(server, 'jonas');
  const { bloc, session } = await appOf('amara');
  // Compares only the fields that are named, so each step states just what matters to it.
  const floorIs = (floor: object) => vi.waitFor(() => expect(bloc.floor.value).toMatchObject(floor), 9000);

  bloc.startRecord('ui');
  await floorIs({ status: 'granted', local: true });
  expect(await jonas.hears('user-pushed-ptt-button')).toMatchObject({ name: 'amara' });
  bloc.stopRecord('ui');
  await jonas.hears('user-released-ptt-button');

  bloc.startRecord('ui');
  await floorIs({ status: 'granted', local: true });
  // The id belongs to this one press, and the release below names it again.
  expect(await jonas.ask('user-pushed-ptt-button', { request_id: 'j1' })).toMatchObject({
    status: 'granted',
  });
  await floorIs({ status: 'granted', local: false, name: 'jonas' });
  // This release belongs to the press that was cut off. The next press comes while jonas is
  // talking, and the check after it doesn't wait: a press must not show as granted before the
  // service has agreed.
  bloc.stopRecord('ui');
  bloc.startRecord('ui');
  expect(bloc.floor.value).toMatchObject({ local: false, name: 'jonas' });
  await jonas.ask('user-released-ptt-button', { request_id: 'j1' });
  await floorIs({ status: 'released' });

  bloc.startRecord('ui');
  await floorIs({ status: 'granted', local: true });
  // Taken away in the middle of a talk, with the button still held. Jonas must hear the end of it
  // before `stopRecord` is called, so it can't be the release that ended it.
  amara.permissions.ptt = false;
  server.signaling.tellWhatChanged();
  await floorIs({ status: 'denied', reasonCode: 'ptt_not_allowed' });
  await jonas.hears('user-released-ptt-button');
  bloc.stopRecord('ui');

  bloc.leave();
  expect(await jonas.hears('peer-disconnected')).toMatchObject({ name: 'amara' });
  expect(bloc.state.value.kind).toBe('LeaveState');
  session.dispose();
});

it('frees the channel when the server has failed to act on a release', async () => {
  const { bloc, session } = await appOf('diego');
  const talk = () => server.signaling.rooms.get('11')?.talk;
  bloc.startRecord('ui');
  await vi.waitFor(() => expect(bloc.floor.value.status).toBe('granted'), 9000);
  // The app may give it back again by itself at any moment.
  const heal = server.disturb('user-released-ptt-button', { code: 'service_unavailable', times: Infinity });
  // From here on the two sides disagree: the app lets go of the floor, while the service, which
  // refuses each release, still has the talk.
  bloc.stopRecord('ui');
  await vi.waitFor(() => expect(bloc.floor.value.status).not.toBe('granted'), 9000);
  expect(talk()).toBeTruthy();
  heal();
  // Every round looks after the session again until the service has let go. A room that is gone
  // would give undefined, not null, so this also shows that the channel still stands.
  await vi.waitFor(async () => {
    await session.ensureChannelSession();
    expect(talk()).toBeNull();
  }, 15_000);
  bloc.leave();
  session.dispose();
});

it('is heard again after a break while they call for help, and not after its end', async () => {
  const kofi = await MemberInTest.join(server, 'kofi');
  const { bloc, session } = await appOf('mei');
  void bloc.userSosStart();
  const isHeard = () => vi.waitFor(() => expect(session.sos.takesTheMicrophone).toBe(true), 9000);
  await isHeard();
  // Kept to tell the old connection from what follows. The wait below ends once this id is gone,
  // and the two after it show that sound and floor are back.
  const { socketId } = session;
  server.signaling.hangUp(personCalled(server.organisation, 'mei'));
  await kofi.hears('peer-disconnected');
  await vi.waitFor(() => expect(session.socketId).not.toBe(socketId), 9000);
  await isHeard();
  await vi.waitFor(() => expect(bloc.floor.value).toMatchObject({ status: 'granted', local: true }), 9000);
  expect(bloc.sosCalls.value).toHaveLength(1);

  bloc.userSosEnd();
  // The microphone closes at once, without waiting for the service. The list of calls empties only
  // after that.
  expect(session.isHeard).toBe(false);
  await vi.waitFor(() => expect(bloc.sosCalls.value).toEqual([]), 9000);

  // The service keeps one that its caller only left behind, until they say that it is over.
  void bloc.userSosStart();
  await vi.waitFor(() => expect(bloc.ownSos.value.kind).toBe('live'), 9000);
  bloc.leave();
  bloc.goTo('11', 'mei');
  await vi.waitFor(() => expect(bloc.channelLink.value).toBe('onTheChannel'), 20_000);
  const alerts = () => server.signaling.rooms.get('11')?.alerts.size;
  // Coming back doesn't take the call up again, yet the service still has its alert. Ending it
  // must work from `stopped` too.
  expect([bloc.ownSos.value.kind, alerts()]).toEqual(['stopped', 1]);
  bloc.userSosEnd();
  await vi.waitFor(() => expect(alerts()).toBe(0), 9000);
  bloc.leave();
  session.dispose();
});

it('is heard as long as they call for help, whoever else calls then or comes back from a break', async () => {
  const callers = [await appOf('mei'), await appOf('diego')];
  const areHeard = () =>
    vi.waitFor(() => {
      for (const { bloc, session } of callers) {
        // All three are compared in one go, so they must hold together: each caller is live, is
        // heard, and sees both calls.
        expect([bloc.ownSos.value.kind, session.isHeard, bloc.sosCalls.value.length]).toEqual([
          'live',
          true,
          2,
        ]);
      }
    }, 15_000);
  for (const { bloc } of callers) bloc.userSosStart();
  await areHeard();
  const lost = callers[0]?.session.socketId;
  server.signaling.hangUp(personCalled(server.organisation, 'mei'));
  await vi.waitFor(() => expect(callers[0]?.session.socketId).not.toBe(lost), 9000);
  await areHeard();
  for (const { bloc, session } of callers) {
    // Ended before leaving, because the service keeps a call that is only left behind. The next
    // test expects kofi's alone.
    bloc.userSosEnd();
    bloc.leave();
    session.dispose();
  }
});

it('keeps the alert of somebody whose phone has died, for a latecomer and over a break of theirs', async () => {
  const kofi = await MemberInTest.join(server, 'kofi');
  await kofi.ask('ptt-start-sos', { request_id: 'his' });
  kofi.socket.close();
  const { bloc, session } = await appOf('mei');
  const names = () => bloc.sosCalls.value.map(({ name }) => name);
  await vi.waitFor(() => expect(names()).toEqual(['kofi']), 9000);
  server.signaling.hangUp(personCalled(server.organisation, 'mei'));
  // The break has to be seen first. Otherwise the next wait could be met by the state from before
  // it.
  await vi.waitFor(() => expect(bloc.channelLink.value).toBe('reconnecting'), 9000);
  await vi.waitFor(() => expect(bloc.channelLink.value).toBe('onTheChannel'), 15_000);
  // That something stays as it is can't be waited for, so this lets time pass and then looks.
  await new Promise((resolve) => setTimeout(resolve, 6000));
  // He can't be heard, so nobody is kept from talking.
  expect([names(), bloc.floor.value.status]).toEqual([['kofi'], 'idle']);

  const again = await MemberInTest.join(server, 'kofi');
  await again.ask('ptt-end-sos');
  await vi.waitFor(() => expect(names()).toEqual([]), 9000);
  again.socket.close();
  bloc.leave();
  session.dispose();
});

it('joins and comes back on a device whose clock is an hour fast', async () => {
  const { bloc, session } = await appOf('diego', { clockIsFastBy: 3_600_000 });
  server.signaling.hangUp(personCalled(server.organisation, 'diego'));
  await vi.waitFor(() => expect(bloc.channelLink.value).toBe('reconnecting'), 9000);
  await vi.waitFor(() => expect(bloc.channelLink.value).toBe('onTheChannel'), 15_000);
  bloc.leave();
  session.dispose();
});

function setTheClock(hours: number): void {
  // Only `Date` is replaced, for the server as well; timeouts stay real. A second call counts from
  // the clock already set: with 1, a test that calls it twice ends up two hours ahead.
  vi.useFakeTimers({ now: Date.now() + hours * 3_600_000, toFake: ['Date'], shouldAdvanceTime: true });
  onTestFinished(() => void vi.useRealTimers());
}

it.each([1, -1])(
  'goes on with a talk when the clock is set by %i h, and with a call for help',
  async (hours) => {
    const { bloc, session } = await appOf('mei');
    const { socketId } = session;
    const isStillThere = async () => {
      // The answer proves that the connection still carries messages, and the unchanged id that it
      // wasn't made anew meanwhile.
      expect(await session.message(socketId ?? '', 'All clear')).toBe(true);
      expect([session.socketId, session.isHeard]).toEqual([socketId, true]);
    };
    bloc.startRecord('ui');
    await vi.waitFor(() => expect(bloc.floor.value).toMatchObject({ status: 'granted', local: true }), 9000);
    setTheClock(hours);
    await isStillThere();
    expect(bloc.floor.value).toMatchObject({ status: 'granted', local: true });
    bloc.stopRecord('ui');

    void bloc.userSosStart();
    await vi.waitFor(() => expect(bloc.ownSos.value.kind).toBe('live'), 9000);
    setTheClock(hours);
    await isStillThere();
    expect(bloc.ownSos.value.kind).toBe('live');
    bloc.userSosEnd();
    bloc.leave();
    session.dispose();
  },
);

it('gives up a connection over which nothing comes any more once the device has slept', async () => {
  const { bloc, session } = await appOf('mei');
  const atTheService = server.signaling.rooms.get('11')?.members.get(session.socketId ?? '')?.socket;
  // The socket stays open, but the service's end sends nothing more, so no close tells the app
  // about it.
  Object.assign(atTheService?.conn ?? {}, { sendPacket() {} });
  // What was on its way arrives before the device sleeps.
  await pause(100);
  setTheClock(1);
  // Not awaited, since the answer is among what no longer comes.
  void session.message(session.socketId ?? '', 'All clear');
  await vi.waitFor(() => expect(bloc.channelLink.value).toBe('reconnecting'), 9000);
  bloc.leave();
  session.dispose();
});

it('takes a message that the service refuses as not sent', async () => {
  const { bloc, session } = await appOf('diego');
  const write = () => session.message(session.socketId ?? '', 'All clear');
  // Only the first message is refused. The second shows that the refusal has cost neither the
  // connection nor the channel.
  server.disturb('ptt-message', { code: 'service_unavailable', times: 1 });
  expect(await write()).toBe(false);
  expect(await write()).toBe(true);
  bloc.leave();
  session.dispose();
});

it('lets a raised hand go with whoever leaves, and keeps it up for all when the sound is made anew', async () => {
  const [one, other] = [await appOf('diego'), await appOf('mei')];
  const handsAre = (...ids: (string | null)[]) =>
    vi.waitFor(() => {
      for (const { people } of [one, other]) {
        // Keeps the ids whose hand is up: of `a` up and `b` down, only `a` is left. Both apps must
        // agree.
        expect([...people.state.value.handStatus].flatMap(([id, isUp]) => (isUp ? id : []))).toEqual(ids);
      }
    }, 9000);
  one.bloc.sendHandStatus(true);
  await handsAre(one.session.socketId);
  one.bloc.leave();
  // Their own list is empty at once; the other app learns of it from the service.
  expect(one.people.state.value.participants).toEqual([]);
  await handsAre();

  one.bloc.goTo('11', 'diego');
  await vi.waitFor(() => expect(one.bloc.channelLink.value).toBe('onTheChannel'), 20_000);
  one.bloc.sendHandStatus(true);
  await handsAre(one.session.socketId);
  const member = server.signaling.rooms.get('11')?.members.get(one.session.socketId ?? '');
  const told: boolean[] = [];
  other.session.handStatusEvents.subscribe(({ message }) => told.push(message.status));
  // Makes the app join again while its hand is up. Exactly one `true` may reach the other app: a
  // `false` before it would show the hand going down for a moment.
  member?.socket.emit('ptt-error', { code: 'sound_lost', rejoin_required: true });
  await vi.waitFor(() => expect(told).toEqual([true]), 9000);
  await handsAre(one.session.socketId);

  other.bloc.goTo('12', 'mei');
  expect(other.people.state.value.participants).toEqual([]);
  for (const { bloc, session } of [one, other]) {
    bloc.leave();
    session.dispose();
  }
});
