/*
 * Lets a test run one call against a played server, with sounds and voice reduced to notes of what
 * is on. `callsInTest` starts the account, fakes the clock, replaces the api's answers and the
 * methods of the player and the voice session, and hands back one object to steer and read it all.
 * Each answer reads `here.call` anew, so a test moves the call on by assigning another one. When
 * the test finishes, the shared instances are put back, since they outlive it.
 */
import { expect, onTestFinished, vi } from 'vitest';
import '../../ui/texts/homeTexts.ts';
import { AccountInTest, answerWith } from '../../account/AccountInTest.fixture.ts';
import { aQuietChannel } from '../../channel/bloc/aQuietChannel.fixture.ts';
import { appLifecycle } from '../../host/appLifecycle.ts';
import { shadeInTest } from '../../host/notifications/shadeInTest.fixture.ts';
import { dismissPushedPages } from '../../ui/pages/openPages.ts';
import { AudioPlayerHelper } from '../../ui/sounds/AudioPlayerHelper.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { ActiveCallGuard } from '../ActiveCallGuard.ts';
import { CallFlow } from '../CallFlow.ts';
import { OneVoicePath } from '../OneVoicePath.ts';
import { OngoingCall } from '../OngoingCall.ts';
import { CallState } from '../records/CallState.ts';
import { CallVoiceSession } from '../voice/CallVoiceSession.ts';
import { CallPage } from './CallPage.tsx';

/**
 * `more` is spread last, so it can also override the fields above it.
 */
export const wireCall = (status: string, more: object = {}) => ({
  call_id: '7',
  rtc_room: 'call-7',
  peer_id: 3,
  peer_name: 'Mei',
  status,
  ...more,
});

/** Mei's call to a group, as a server tells of it that gives everybody the call's own status: others are on it already. */
export const groupsCall = (own: object) =>
  wireCall('answered', {
    is_group: true,
    participants: [
      { user_id: 3, state: 'joined', is_host: true },
      { user_id: 4, state: 'joined' },
      { user_id: 1, ...own },
    ],
  });

/** For tests: a server with one call, and a device that notes what is open, sounds and shows. Time stands still. */
export async function callsInTest() {
  vi.spyOn(console, 'log').mockReturnValue();
  const api = await AccountInTest.start();
  aQuietChannel(api.store);
  // Promises are not faked and still settle by themselves; timers and both clocks move just with
  // `pass`.
  vi.useFakeTimers({
    toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date', 'performance'],
  });
  const sounding = new Set<string>();
  const voice = CallVoiceSession.instance;
  const here = {
    api,
    shade: shadeInTest(),
    call: wireCall('ringing'),
    /** All that must not outlast a call. */
    held: () => [...sounding, ...(voice.room ? ['microphone'] : []), ActiveCallGuard.instance.busy.value],
    told: () => AppNotifications.instance.showing.value.map(({ message }) => message),
    // The slash belongs to the match: without it, `end` would also count a path that ends in
    // `/send`.
    asked: (action: string) => api.asked.filter(({ path }) => path.endsWith(`/${action}`)).length,
    // Runs the promises between the timers too. `pass(0)` lets through what is due already.
    pass: (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds),
    /** The call and its page. */
    open(incoming: boolean): CallFlow {
      // A wire call that `fromJson` gives nothing for fails the test here, before any page opens.
      const flow = CallFlow.begin(CallState.fromJson(here.call) ?? expect.unreachable(), { incoming });
      CallPage.open(flow);
      return flow;
    },
  };
  // A path ending in `/incoming` gets the call wrapped in an object, every other path gets it
  // bare.
  api.answer = (path) => answerWith(path.endsWith('/incoming') ? { call: here.call } : here.call);

  const sounds = [
    ['ringtone', 'playCallRingtone', 'stopCallRingtone'],
    ['ringback', 'playCallRingback', 'stopCallRingback'],
  ] as const;
  // A set holds each name once, so a sound started twice is gone after one stop.
  for (const [name, play, stop] of sounds) {
    vi.spyOn(AudioPlayerHelper, play).mockImplementation(() => void sounding.add(name));
    vi.spyOn(AudioPlayerHelper, stop).mockImplementation(() => void sounding.delete(name));
  }
  vi.spyOn(voice, 'prepare').mockResolvedValue(true);
  // Joins nothing. Setting `room` is what makes `held` report the microphone.
  vi.spyOn(voice, 'start').mockImplementation(async (room) => {
    voice.room = room;
    return true;
  });
  const toastHostLeaves = AppNotifications.instance.hostIsPresent();

  // The order counts. What is still due runs before the real timers return, and the call is ended
  // while the sounds and the voice are still mocked; with the mocks restored earlier, ending it
  // could reach the real ones.
  onTestFinished(async () => {
    api.visit.end();
    dismissPushedPages();
    await here.pass(0);
    OneVoicePath.instance.hooks = null;
    OneVoicePath.instance.forgetTheChannelLeft();
    await OngoingCall.instance.flow?.step('end');
    appLifecycle.next('resumed');
    toastHostLeaves();
    AppNotifications.instance.clear();
    vi.useRealTimers();
    vi.restoreAllMocks();
  });
  return here;
}
