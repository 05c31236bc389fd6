/*
 * Drives a call from its start to its end against a fake voice service, fake microphones and a
 * server whose answer a test can swap. The tests begin a flow, let faked seconds go by with pass,
 * disturb the connection, the clock or the server, and then look at what the phone still holds.
 * OngoingCall, CallVoiceSession and OneVoicePath are single instances shared by the tests, so the
 * set-up and the clean-up around a test must bring them back to rest.
 */
import { NEVER } from 'rxjs';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { CustomerAuthRemoteDataSource } from '../account/session/CustomerAuthRemoteDataSource.ts';
import { VoicePlayback } from '../media/voice/playing/VoicePlayback.ts';
import '../ui/texts/homeTexts.ts';
import { AccountInTest, answerWith, noNetwork } from '../account/AccountInTest.fixture.ts';
import { aQuietChannel } from '../channel/bloc/aQuietChannel.fixture.ts';
import { noSessionHooks } from '../channel/session/noSessionHooks.fixture.ts';
import {
  type FakeVoiceService,
  SilentChannel,
  sessionInTest,
} from '../channel/session/SessionInTest.fixture.ts';
import { pass, voiceInTest } from '../channel/sound/VoiceInTest.fixture.ts';
import { appLifecycle } from '../host/appLifecycle.ts';
import { callServiceChannel } from '../host/channels/callServiceChannel.ts';
import { getIt } from '../services.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';
import { AudioRouteController } from '../voice/AudioRouteController.ts';
import { ActiveCallGuard } from './ActiveCallGuard.ts';
import { CallFlow } from './CallFlow.ts';
import { CustomerCallService } from './CustomerCallService.ts';
import { OneVoicePath } from './OneVoicePath.ts';
import { OngoingCall } from './OngoingCall.ts';
import { onTheValleyChannel } from './onTheValleyChannel.fixture.ts';
import { CallState } from './records/CallState.ts';
import { calls } from './start.ts';
import { CallVoiceSession } from './voice/CallVoiceSession.ts';
import { newCallClient } from './voice/newCallClient.ts';

// Hoisted above the imports, so the session under test gets the mocked factory too. It yields no
// usable client until beforeEach gives it an implementation.
vi.mock('./voice/newCallClient.ts');
const { microphones, openMicrophones } = voiceInTest();

const wire = { call_id: '7', rtc_room: 'call-7', status: 'answered', peer_name: 'Mei' };
/**
 * fromJson can give null. Failing here keeps the later tests from running on a call that could not
 * be read.
 */
const call = CallState.fromJson(wire) ?? expect.unreachable();
const granted = {
  decision: 'granted',
  admissionToken: 'call-token',
  signalingUrl: 'wss://voice.example/rtc/signaling',
};

let api: AccountInTest;
let service: FakeVoiceService;
let store: SharedPrefsStorageService;
let hasThePhonesSound: boolean;
const requestRtcAdmission = vi.fn(async () => granted);
const voice = CallVoiceSession.instance;
const ongoing = OngoingCall.instance;

/**
 * A muted microphone stays live with its track disabled, so both have to be checked. Counting open
 * microphones alone would not tell muted from heard.
 */
const isHeard = () => microphones.some(({ readyState, enabled }) => readyState === 'live' && enabled);
/**
 * Microphones, sockets, sound, call and guard, in the same order as the values in `nothing`, so
 * one comparison shows which of them was left behind.
 */
const whatIsHeld = () => [
  openMicrophones(),
  service.sockets.some(({ connected }) => connected),
  hasThePhonesSound,
  ongoing.callId,
  ActiveCallGuard.instance.busy.value,
];
const nothing = [0, false, false, null, 'free'];

beforeEach(async () => {
  vi.spyOn(console, 'log').mockReturnValue();
  api = await AccountInTest.start();
  // Until a test swaps it, the server reports the call as answered, so a flow that asks again
  // stays up.
  api.answer = () => answerWith(wire);
  ({ service, store } = await sessionInTest());
  aQuietChannel(api.store);
  await store.removeKey('display_name');
  // Brings back the function that grants and sets the count to zero. Refusals set by an earlier
  // test would otherwise last, and the tests that count admissions would be off.
  requestRtcAdmission.mockReset();
  const remote = { requestRtcAdmission } as never;
  getIt.lazySingleton(CustomerAuthRemoteDataSource, () => remote);
  const surroundings = { hooks: noSessionHooks, openSocket: service.openSocket, connectivity: NEVER };
  // A new client for a rebuilt voice, but on the same fake service, so `service` sees the sockets
  // and messages of them all.
  vi.mocked(newCallClient).mockImplementation(() => new SilentChannel(store, remote, surroundings) as never);
  hasThePhonesSound = false;
  // What the flag becomes after each of these calls. The last one made decides, so a late begin
  // after an end shows up as sound still held.
  const takes = { resetToCallDefault: true, beginVoiceCommunication: true, endVoiceCommunication: false };
  for (const [what, has] of Object.entries(takes)) {
    vi.spyOn(AudioRouteController.instance, what as keyof typeof takes).mockImplementation(async () => {
      hasThePhonesSound = has;
    });
  }
});
afterEach(async () => {
  // Goes before the end of the call, so that ending it here finds no channel hooks left by the
  // test.
  OneVoicePath.instance.hooks = null;
  await ongoing.flow?.step('end');
});

const begin = (as = call) => CallFlow.begin(as, { incoming: false });

async function beOnTheCall(): Promise<void> {
  begin();
  await pass(1);
  expect(isHeard()).toBe(true);
}

it('pauses a voice note when the call is up', async () => {
  const { state } = VoicePlayback.instance;
  // The playback is shared too, so only `playing` is changed. OngoingCall pauses it when a call is
  // first shown as up.
  state.next({ ...state.value, playing: true });
  await beOnTheCall();
  expect(state.value.playing).toBe(false);
});

it('gets ready while it rings, and opens nothing until it is answered', async () => {
  // Two at once must share one admission. The count further down is still 1 after the call has
  // begun as well.
  expect(await Promise.all([voice.prepare('call-7'), voice.prepare('call-7')])).toEqual([true, true]);
  await pass(1);
  expect([service.sent, microphones, hasThePhonesSound]).toEqual([[], [], false]);
  await beOnTheCall();
  // The set-up removed display_name from the store, and the join then goes out under the name
  // 'Caller'.
  expect(service.all('ptt-join-request')).toEqual([{ room: 'call-7', name: 'Caller' }]);
  expect([requestRtcAdmission.mock.calls.length, hasThePhonesSound]).toEqual([1, true]);
});

it('knows whether the voice of the other side is there', async () => {
  const clients = vi.mocked(newCallClient).mock.results;
  await beOnTheCall();
  // Being connected and heard is not enough: it turns true only with voiceArrived, and hanging up
  // takes it back.
  expect(voice.theirVoiceIsHere.value).toBe(false);
  clients.at(-1)?.value.voiceArrived.next();
  expect(voice.theirVoiceIsHere.value).toBe(true);
  await ongoing.hangUp();
  expect(voice.theirVoiceIsHere.value).toBe(false);
});

it.each<[string, () => unknown]>([
  ['a broken connection', () => service.breakConnection()],
  ['lost sound', () => service.tell('ptt-error', { rejoin_required: true })],
  ['a rebuild', () => voice.rebuild(call.rtcRoom)],
])('has the microphone as it was after %s', async (_what, disturb) => {
  await beOnTheCall();
  // The first round leaves the microphone on, the second mutes it. The same call goes through
  // both, so it is disturbed twice.
  for (const muted of [false, true]) {
    ongoing.setMuted(muted);
    await disturb();
    // Checked before any time passes, so the disturbance is known to have really stopped the
    // voice, and the next check to see a recovery.
    expect(voice.isCarrying).toBe(false);
    await pass(10);
    expect([voice.isCarrying, openMicrophones(), isHeard(), hasThePhonesSound]).toEqual([
      true,
      1,
      !muted,
      true,
    ]);
  }
  // Shows that the microphone reopened while muted was only disabled and can still be switched on.
  ongoing.setMuted(false);
  expect(isHeard()).toBe(true);
});

it.each(['expired_rtc_admission', 'rtc_token_replayed', 'invalid_rtc_admission', 'rtc_token_missing'])(
  "makes anew a voice refused with %s, and leaves the talk channel's admission alone",
  async (message) => {
    await beOnTheCall();
    service.refuses = () => ({ message });
    service.breakConnection();
    expect(voice.link.value).toEqual({ state: 'reconnecting', quality: 'poor' });
    // The service stops refusing only once a new admission is asked for. Trying again with the old
    // token would never be heard, so the count must reach 2: one for the start, one for the
    // repair.
    requestRtcAdmission.mockImplementation(async () => {
      service.refuses = () => undefined;
      return granted;
    });
    await pass(6);
    expect([isHeard(), requestRtcAdmission.mock.calls.length]).toEqual([true, 2]);
    // This stored token belongs to the talk channel. Dropping the call's refused admission must
    // not clear it.
    expect(await store.getSecureStringValue('rtc_admission_token')).toBeTruthy();
  },
);

it.each([
  ['without any network', () => noNetwork],
  ['on a line that swallows everything', () => new Promise<never>(() => {})],
])('ends after 45 seconds %s, having tried every six, and says so', async (_where, answer) => {
  const warning = vi.spyOn(AppNotifications.instance, 'warning');
  await beOnTheCall();
  // From here the server, the socket and the admission all fail, so nothing can bring the voice
  // back before the limit.
  api.answer = answer;
  service.refuses = () => new Error('websocket error');
  requestRtcAdmission.mockRejectedValue(new Error('No network'));
  service.breakConnection();
  await pass(44);
  // One second before the limit the call is still held. One of the five admissions is from the
  // start of the call, so four were asked for during the break.
  expect([ongoing.callId, hasThePhonesSound, requestRtcAdmission.mock.calls.length]).toEqual(['7', true, 5]);
  expect(warning).not.toHaveBeenCalled();
  // 44 + 4 = 48 seconds, past the 45, with room for the clean-up to finish.
  await pass(4);
  expect(whatIsHeld()).toEqual(nothing);
  expect(warning.mock.calls).toEqual([['Your call with Mei broke off.']]);
});

it.each([1, -1])('outlasts a clock that is set by %i h while its connection is broken', async (hours) => {
  await beOnTheCall();
  service.refuses = () => new Error('websocket error');
  service.breakConnection();
  await pass(10);
  // The break has lasted 10 seconds. Measured by the wall clock it would now seem to be 3,610
  // seconds or less than nothing, and the forward jump would end the call at once.
  vi.setSystemTime(Date.now() + hours * 3_600_000);
  await pass(4);
  expect([ongoing.callId, voice.link.value.state]).toEqual(['7', 'reconnecting']);
  service.refuses = () => undefined;
  // 10 + 4 + 20 = 34 seconds of break at most, still under the 45, so the call must recover.
  await pass(20);
  expect([ongoing.callId, isHeard()]).toEqual(['7', true]);
});

it('leaves nothing open, whenever it is hung up and though the server is slow to hear of it', async () => {
  api.answer = () => new Promise(() => {});
  // Counts in microtask turns, not time, so the hang-up lands between different awaits of the
  // start, where something opened late could be left behind.
  const moments = [0, 1, 2, 3, 5, 8, 13, 21, 34, 55, 89].map((turns) => async () => {
    for (let turn = 0; turn < turns; turn++) await Promise.resolve();
  });
  for (const wait of [...moments, () => pass(0.1), () => pass(1)]) {
    // Not awaited, so taking the sound is still under way when the call begins and may be hung up.
    void voice.takeTheAudioForRingback();
    begin();
    await wait();
    const hasHungUp = ongoing.hangUp();
    // Checked without waiting: the microphone must be silent the moment hangUp is called, although
    // the server never answers.
    expect(isHeard()).toBe(false);
    await pass(15);
    expect(whatIsHeld()).toEqual(nothing);
    // A sign-out waits for it.
    await hasHungUp;
  }
});

it('starts a voice that was refused at first, though no page shows the call', async () => {
  // Only the first request fails. The flow has to try again by itself within the four seconds.
  requestRtcAdmission.mockRejectedValueOnce(new Error('No network'));
  begin();
  await pass(4);
  expect(isHeard()).toBe(true);
});

it('gives back the sound of a call that nobody answered, also to somebody who only sets out for a channel', async () => {
  begin({ ...call, status: 'ringing' });
  await pass(1);
  // The sound is taken for the ringing already, before the call is up.
  expect(hasThePhonesSound).toBe(true);
  OneVoicePath.instance.hooks = onTheValleyChannel;
  await ongoing.hangUp();
  expect(whatIsHeld()).toEqual(nothing);
});

it('offers the channel back when the other side hangs up while no page shows the call', async () => {
  AppNotifications.instance.hostIsPresent();
  OneVoicePath.instance.hooks = onTheValleyChannel;
  // Leaves the channel before the call begins. That is what makes it one to offer back afterwards.
  await OneVoicePath.instance.takeTheVoiceForACall();
  await beOnTheCall();
  api.answer = () => answerWith({ ...wire, status: 'ended' });
  await pass(2);
  expect(whatIsHeld()).toEqual(nothing);
  expect(AppNotifications.instance.showing.value.map(({ message }) => message)).toEqual([
    'Go back to Valley?',
  ]);
});

it('ends soon after the other side has left its room, which does not pass for a break of their line', async () => {
  await beOnTheCall();
  service.tell('new-participant-joined', { socket_id: 'mei', name: 'Mei' });
  await pass(1);
  api.answer = () => answerWith({ ...wire, peer_reconnecting: true });
  service.tell('peer-disconnected', { socket_id: 'mei', name: 'Mei' });
  await pass(0.3);
  // The server's word that the line is being restored must not stand once the other side has left
  // the room.
  expect(ongoing.flow?.call.peerReconnecting).toBe(false);
  api.answer = () => answerWith({ ...wire, status: 'ended' });
  await pass(0.3);
  expect(whatIsHeld()).toEqual(nothing);
});

it('hangs up when the window is closed or loaded anew', async () => {
  const end = vi.spyOn(CustomerCallService.prototype, 'end').mockResolvedValue(null);
  ongoing.startListening();
  await beOnTheCall();
  appLifecycle.next('detached');
  // Only 'detached' ends the call. This puts the shared lifecycle back for what follows.
  appLifecycle.next('resumed');
  await pass(1);
  expect([whatIsHeld(), end.mock.calls]).toEqual([nothing, expect.arrayContaining([['7']])]);
  // The last test looks for the real request to end the call, so the prototype must not stay
  // replaced.
  end.mockRestore();
});

it('ends with the account', async () => {
  await beOnTheCall();
  await calls.forget?.({ wasInForce: true } as never, store);
  expect(whatIsHeld()).toEqual(nothing);
});

it("keeps the phone's notice up to date, and takes its presses", async () => {
  const onAction = vi.spyOn(callServiceChannel, 'onAction');
  const started = vi.spyOn(callServiceChannel, 'startCall');
  const updated = vi.spyOn(callServiceChannel, 'updateCall');
  const stopped = vi.spyOn(callServiceChannel, 'stopCall');
  vi.spyOn(callServiceChannel, 'consumePendingAction').mockResolvedValue('mute');
  const press = (action: string) => onAction.mock.lastCall?.[0](action);
  begin();
  // After begin, since a press kept from before is dropped when there is no flow, or when another
  // flow has begun while it was being fetched.
  ongoing.startListening();
  await pass(1);
  // 3,721 seconds are 1:02:01. With the second before and the three after, the notice reads
  // 1:02:05.
  vi.setSystemTime(Date.now() + 3_721_000);
  await pass(3);
  expect(started).toHaveBeenCalledOnce();
  expect(updated).toHaveBeenLastCalledWith({
    callId: '7',
    title: 'Mei',
    line: "1:02:05 · You're muted",
    muted: true,
  });
  // The last two presses come after the hang-up and must do nothing: opened stays at 1, and the
  // muting that ended with the call does not return.
  for (const action of ['openCall', 'hangUp', 'openCall', 'mute']) press(action);
  await pass(1);
  expect([ongoing.noticeOpened.value, ongoing.muted.value, api.asked.at(-1)?.path]).toEqual([
    1,
    false,
    '/calls/7/end',
  ]);
  expect(stopped).toHaveBeenCalledOnce();
});
