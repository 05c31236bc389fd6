import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import '../ui/texts/homeTexts.ts';
import { ActiveCallGuard } from '../calls/ActiveCallGuard.ts';
import { IncomingCallWatch } from '../calls/notices/IncomingCallWatch.ts';
import { aQuietChannel } from '../channel/bloc/aQuietChannel.fixture.ts';
import type { SocketBloc } from '../channel/bloc/SocketBloc.ts';
import { noSocketRepository } from '../channel/noSocketRepository.fixture.ts';
import { PttFloorControlState } from '../channel/PttFloorControlState.ts';
import { speakCuesWith } from '../channel/sayOutLoud.ts';
import type { OwnSos } from '../channel/sos/OwnSos.ts';
import { SosFromTheHeadset } from '../channel/sos/SosFromTheHeadset.ts';
import { LiveDebug } from '../diagnostics/LiveDebug.ts';
import type { PttServiceAction } from '../host/channels/pttSessionServiceChannel.ts';
import { getIt } from '../services.ts';
import { memoryPrefs, storeAll } from '../storage/memoryBackends.fixture.ts';
import { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { AudioPlayerHelper } from '../ui/sounds/AudioPlayerHelper.ts';
import { OnTheAir } from '../voice/OnTheAir.ts';
import { handlePttServiceAction } from './handlePttServiceAction.ts';

let channel: SocketBloc;
let did: string[];
/** What a wearer has just heard counts for some seconds. */
let later = Date.now();

beforeEach(async () => {
  // A minute further on for each test, so that nothing that ended in the one before still counts
  // as just ended.
  later += 60_000;
  // Only the date is faked. `setImmediate` stays real, and the tests use it to let pending
  // promises run.
  vi.useFakeTimers({ toFake: ['Date'], now: later });
  for (const how of ['debug', 'log'] as const) vi.spyOn(console, how).mockReturnValue();
  const store = await memoryPrefs();
  await storeAll(store, { room_name: '11', display_name: 'Amara' });
  getIt.lazySingleton(SharedPrefsStorageService, () => store);
  channel = aQuietChannel(store);
  did = [];
  // It notes that a talk was asked for and grants nothing: a test that needs the floor calls
  // `floor` itself.
  vi.spyOn(noSocketRepository, 'push').mockImplementation(async () => void did.push('talks'));
  vi.spyOn(noSocketRepository, 'release').mockImplementation(async () => void did.push('has talked'));
  vi.spyOn(AudioPlayerHelper, 'playRelease').mockImplementation(() => void did.push('release sound'));
  // The new length is above zero, so each cue counts as heard. A test about an unheard one puts in
  // its own speaker.
  speakCuesWith(async (words) => did.push(words) > 0);
  SosFromTheHeadset.instance.hooks = {
    isInFront: () => true,
    ownSos: () => channel.ownSos,
    // The countdown is written to the channel, where the last test reads it back.
    openCountdown: () => channel.ownSos.next({ kind: 'counting' }),
    endSosAndLeave: () => channel.ownSos.next({ kind: 'none', endedAt: Date.now() }),
    showOwnSosNotice() {},
    clearOwnSosNotice() {},
  };
});
afterEach(() => {
  vi.useRealTimers();
  channel.close();
  channel.ownSos.next({ kind: 'none' });
  ActiveCallGuard.instance.reset();
  OnTheAir.instance.releaseEverythingFrom('');
  SosFromTheHeadset.instance.hooks = null;
  speakCuesWith(null);
  getIt.clear();
  vi.restoreAllMocks();
});

/**
 * It starts from idle each time and keeps nothing of the state before: `floor({})` means that
 * nobody talks.
 */
const floor = (news: Partial<PttFloorControlState>) =>
  noSocketRepository.floorControl.next({ ...PttFloorControlState.idle, ...news });
/**
 * Without a time the field is left out altogether, rather than set to undefined.
 */
const sos = (kind: Exclude<OwnSos['kind'], 'notSent'>, endedAt?: number) =>
  channel.ownSos.next({ kind, ...(endedAt && { endedAt }) });
/**
 * Asked for and then granted, as the service would do it.
 */
const talks = () => {
  channel.togglePtt('service');
  floor({ status: 'granted', local: true });
};

const activating = 'SOS, for cancel tap again.';
const cancelled = 'SOS cancelled.';
const mayNot = 'You do not have permission to talk right now.';

/** What comes of a tap, and of another one after it. */
it.each<[string, () => unknown, tap: string[], another: string[]]>([
  ['nothing', () => {}, ['talks'], ['has talked', 'release sound']],
  ['a talk', talks, ['has talked', 'release sound'], ['talks']],
  ["somebody else's talk", () => floor({ status: 'granted', name: 'Jonas' }), [mayNot], [mayNot]],
  [
    'a talk that the service has just ended',
    () => {
      talks();
      // The service ended it, not the wearer, so the first tap only tells them. Once told, they
      // begin a talk with the second.
      floor({ status: 'released', local: true, reasonCode: 'floor_time_limit' });
    },
    ['release sound'],
    ['talks'],
  ],
  [
    'a tapped talk that a phone call has ended',
    async () => {
      await handlePttServiceAction('pttToggle');
      floor({ status: 'granted', local: true });
      // This talk was tapped, not held, so `pttEnd` can't be a button that came up: it counts as
      // an end that came by itself, of which the next tap tells.
      await handlePttServiceAction('pttEnd');
    },
    ['release sound'],
    ['talks'],
  ],
  [
    'a talk on the screen that a phone call has ended',
    async () => {
      channel.startRecord('ui');
      floor({ status: 'granted', local: true });
      await handlePttServiceAction('pttEnd');
    },
    ['release sound'],
    ['talks'],
  ],
  [
    'a talk that broke off with the line, as they were told a while ago',
    async () => {
      talks();
      floor({ status: 'reconnecting' });
      floor({});
      await new Promise(setImmediate);
      // The cue about the lost line was heard, and 3,001 ms later that end is no longer news: the
      // tap begins a talk.
      vi.setSystemTime(Date.now() + 3_001);
    },
    ['talks'],
    ['has talked', 'release sound'],
  ],
  [
    'a talk that ended long ago, unheard',
    async () => {
      // This has to come before the talk breaks off, so that the cue about it fails. An end that
      // nobody heard of doesn't grow old: ten minutes later the tap still tells of it.
      speakCuesWith(async () => false);
      talks();
      floor({ status: 'reconnecting' });
      floor({});
      await new Promise(setImmediate);
      vi.setSystemTime(Date.now() + 600_000);
    },
    ['release sound'],
    ['talks'],
  ],
  [
    'a ring',
    () => {
      ActiveCallGuard.instance.ringing('7');
      vi.spyOn(IncomingCallWatch.prototype, 'caller', 'get').mockReturnValue('Jonas');
    },
    ['Jonas is calling'],
    ['Jonas is calling'],
  ],
  [
    'a talk while the phone rings',
    () => {
      // Talking stands above ringing in the table, so the first tap ends the talk, and only the
      // second is about the call.
      talks();
      ActiveCallGuard.instance.ringing('7');
      vi.spyOn(IncomingCallWatch.prototype, 'caller', 'get').mockReturnValue('Jonas');
    },
    ['has talked', 'release sound'],
    ['Jonas is calling'],
  ],
  [
    'a ring that has just ended',
    () => {
      ActiveCallGuard.instance.ringing('7');
      vi.setSystemTime(Date.now() + 9_000);
      ActiveCallGuard.instance.ended('7');
      // The clock stands still between the two taps, so both come 1,400 ms after the end and get
      // the same answer.
      vi.setSystemTime(Date.now() + 1_400);
    },
    ['release sound'],
    ['release sound'],
  ],
  [
    'a call that ended a while ago',
    () => {
      ActiveCallGuard.instance.connected('7');
      ActiveCallGuard.instance.ended('7');
      vi.setSystemTime(Date.now() + 1_600);
    },
    ['talks'],
    ['has talked', 'release sound'],
  ],
  [
    'a call that ended a while ago, as long as they are being told',
    () => {
      ActiveCallGuard.instance.connected('7');
      ActiveCallGuard.instance.ended('7');
      // This promise never settles, so the telling goes on. At 2,100 ms the end still counts,
      // though 1,600 ms were enough to forget it in the row above. The first tap makes it known,
      // and the second talks.
      void ActiveCallGuard.instance.isTold(new Promise(() => {}));
      vi.setSystemTime(Date.now() + 2_100);
    },
    ['release sound'],
    ['talks'],
  ],
  [
    "a colleague's SOS, and a call that ended a while ago, of which they are told after it",
    () => {
      ActiveCallGuard.instance.connected('7');
      ActiveCallGuard.instance.ended('7');
      void ActiveCallGuard.instance.isTold(new Promise(() => {}));
      vi.setSystemTime(Date.now() + 2_100);
      // With a colleague's SOS the telling no longer prolongs the end of the call. Only the 2,100
      // ms since the call count, and they are too many, so the tap answers the colleague.
      channel.sosCalls.next([{ room: '11', name: 'Diego', socketId: 'd', latitude: null, longitude: null }]);
    },
    ['talks'],
    ['has talked', 'release sound'],
  ],
  [
    'the last word about a call that ended a while ago',
    async () => {
      ActiveCallGuard.instance.connected('7');
      ActiveCallGuard.instance.ended('7');
      vi.setSystemTime(Date.now() + 2_500);
      await ActiveCallGuard.instance.isTold(Promise.resolve(true));
      // Time runs from the last word, not from the end of the call: 2,500 + 1,400 = 3,900 ms after
      // hanging up, both taps are still taken to be about it.
      vi.setSystemTime(Date.now() + 1_400);
    },
    ['release sound'],
    ['release sound'],
  ],
  ['their own countdown', () => SosFromTheHeadset.instance.raise(), [cancelled], []],
  ['their own SOS on its way', () => sos('waiting'), [cancelled], []],
  ['their own SOS', () => sos('live'), [cancelled], []],
  ['their own SOS that somebody else has just ended', () => sos('stopped', Date.now() - 900), [], []],
  [
    'one that stopped earlier',
    () => sos('stopped', Date.now() - 1_100),
    ['talks'],
    ['has talked', 'release sound'],
  ],
  ["a colleague's SOS", () => OnTheAir.instance.hold('a', 'sos'), ['talks'], ['has talked', 'release sound']],
  [
    "a colleague's SOS that left them no room to talk, and is over",
    async () => {
      OnTheAir.instance.hold('a', 'sos');
      channel.togglePtt('service');
      // The request is turned down, and 3,001 ms after the SOS is over that refusal no longer
      // stands in the way of a talk.
      floor({ status: 'busy', reasonCode: 'sos_priority_active' });
      await new Promise(setImmediate);
      OnTheAir.instance.hold('a', null);
      floor({});
      vi.setSystemTime(Date.now() + 3_001);
    },
    ['talks'],
    ['has talked', 'release sound'],
  ],
])('with %s, a tap on the headset does what its wearer means', async (_what, begin, tap, another) => {
  async function comesOfATap(): Promise<string[]> {
    // What the situation itself has set off may still be on its way. It has to arrive before the
    // list is emptied, or it would pass for the work of the tap.
    await new Promise(setImmediate);
    did.length = 0;
    await handlePttServiceAction('pttToggle');
    await new Promise(setImmediate);
    return [...did];
  }
  await begin();
  // The second tap begins only when the first has been dealt with, as the items are awaited from
  // left to right.
  expect([await comesOfATap(), await comesOfATap()]).toEqual([tap, another]);
});

it('opens no microphone for a press that is to make sure of a countdown taken back, until they heard that it is', async () => {
  // Now the timers are faked too, so a cue lasts as long as the test lets the clock run.
  vi.useFakeTimers({ now: later });
  let waits = 1_800;
  // `waits` is read when a cue begins, so each round sets how long its cues take. These cues don't
  // go into `did`.
  speakCuesWith(() => new Promise((said) => setTimeout(said, waits, true)));
  // A cue of 1,800 ms still holds back a press at 1,900 ms, but not at 2,200 ms. One of 20,000 ms
  // doesn't hold it back for as long as it lasts: at 2,900 ms nothing happens, at 3,100 ms a talk
  // begins.
  for (const [takes, stillUnsure, talksAfter] of [
    [1_800, 1_900, 300],
    [20_000, 2_900, 200],
  ] as const) {
    waits = takes;
    await SosFromTheHeadset.instance.raise();
    await handlePttServiceAction('pttToggle');
    await vi.advanceTimersByTimeAsync(stillUnsure);
    await handlePttServiceAction('pttToggle');
    expect(did).toEqual([]);
    await vi.advanceTimersByTimeAsync(talksAfter);
    await handlePttServiceAction('pttToggle');
    expect(did.splice(0)).toEqual(['talks']);
    // Ends the talk, so that the next round begins without one.
    await handlePttServiceAction('pttToggle');
    did.length = 0;
  }
});

it('says nothing of an unheard talk to whoever ends it by calling for help', async () => {
  vi.useFakeTimers({ now: later });
  await handlePttServiceAction('pttBegin');
  await vi.advanceTimersByTimeAsync(500);
  did.length = 0;
  await handlePttServiceAction('headsetSos');
  await vi.advanceTimersByTimeAsync(500);
  // The talk is stopped before the SOS is raised, hence this order. The floor was never granted,
  // yet no cue about that joins the list.
  expect(did).toEqual(['has talked', activating, 'release sound']);
});

it('tells support of a press that was answered without a talk, and not that nothing came of it', async () => {
  const debug = LiveDebug.instance;
  debug.beginLocalCapture();
  onTestFinished(() => debug.endLocalCapture());
  async function comesOfATap(corr: string): Promise<unknown> {
    // `corr` ties the press to its row among those kept, and so keeps the four taps apart.
    debug.pressReceived('pttToggle', corr, true);
    await handlePttServiceAction('pttToggle');
    return debug.kept.find((row) => row.name === 'press_outcome' && row.corr === corr)?.data.outcome;
  }
  // Here the tap does nothing at all, and still counts as answered, because `pressTheHeadset`
  // leaves a trace after whatever it did.
  sos('stopped', Date.now());
  const justEnded = await comesOfATap('a');
  sos('none');
  ActiveCallGuard.instance.ringing('7');
  const rings = await comesOfATap('b');
  ActiveCallGuard.instance.reset();
  expect([justEnded, rings, await comesOfATap('c'), await comesOfATap('d')]).toEqual([
    'answered',
    'answered',
    'talk_started',
    'talk_stopped',
  ]);
});

it('leaves the talk of a headset alone when the talk key is pressed in a pocket, which ends its own', async () => {
  const comesOf = async (...actions: PttServiceAction[]) => {
    did.length = 0;
    for (const action of actions) await handlePttServiceAction(action);
    return [...did];
  };
  // Once with a tapped talk and once with a held one: letting go of the talk key ends neither.
  for (const [begins, ends] of [
    ['pttToggle', 'pttToggle'],
    ['pttBegin', 'pttEnd'],
  ] as const) {
    expect(await comesOf(begins, 'hotkeyDown', 'hotkeyUp')).toEqual(['talks']);
    expect(await comesOf(ends)).toContain('has talked');
  }
  // Without a talk of the headset, the same two actions begin a talk and end it.
  expect(await comesOf('hotkeyDown', 'hotkeyUp')).toEqual(['talks', 'has talked']);
});

it('calls for help with two taps whatever goes on, and leaves a call for help that runs', async () => {
  ActiveCallGuard.instance.ringing('7');
  talks();
  await handlePttServiceAction('headsetSos');
  await handlePttServiceAction('headsetSos');
  // The first two taps end the talk and start the countdown. The second two find it running and
  // neither announce it again nor take it back.
  expect([did.includes('has talked'), did.filter((one) => one === activating)]).toEqual([true, [activating]]);
  expect(channel.ownSos.value.kind).toBe('counting');
});
