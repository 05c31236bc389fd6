/*
 * Tests how a log of headset rows is summed up and shown press by press. The first test records
 * through the real LiveDebug and VoiceTrace under a clock moved by hand, and reads the kept rows
 * once the capture has ended. The others pass hand-made rows to count copies and releases. The
 * rows of one press share its `corr`.
 */
import { NEVER } from 'rxjs';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { LiveDebug } from '../../diagnostics/LiveDebug.ts';
import type { LiveDebugEvent } from '../../diagnostics/LiveDebugEvent.ts';
import '../../ui/texts/homeTexts.ts';
import { VoiceTrace } from '../../voice/VoiceTrace.ts';
import { PressLine, PressOutcomeWord } from './PressLine.ts';
import { PressSummary } from './PressSummary.ts';

// NEVER emits nothing, so no change of network can add rows to the log.
vi.mock('../../network/Connectivity.ts', () => ({ Connectivity: { changes: NEVER } }));

/**
 * `data` is spread last, so a case can change the edge or add a time of its own.
 */
const ingress = (t: number, data: object, corr: string | null = null): LiveDebugEvent => ({
  seq: t,
  t,
  cat: 'headset',
  name: 'ingress',
  lvl: 'info',
  corr,
  data: { key: 'KEYCODE_HEADSETHOOK', edge: 'DOWN', ...data },
});

beforeEach(() => {
  // The faked date stands still until a test moves it, which makes the medians below exact.
  vi.useFakeTimers({ now: 100_000 });
  vi.spyOn(console, 'debug').mockImplementation(() => {});
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

it('sums up what the log holds of a test, and shows each press', () => {
  const debug = new LiveDebug();
  const pass = (ms: number) => vi.setSystemTime(Date.now() + ms);
  debug.beginLocalCapture();
  // The delay passes twice, before and after the decision. Presses a, b and c thus take 10, 20 and
  // 40 ms for each part, and both medians come to 20.
  function press(corr: string, decision: object, delay = 0): void {
    debug.record('headset', 'ingress', { edge: 'DOWN', down_time: Date.now() }, { corr });
    pass(delay);
    debug.record('headset', 'decision', { reason: 'single_tap', sent: 'sent', ...decision }, { corr });
    pass(delay);
  }
  // Receipt and action fall on the same moment, and 30 ms pass before the caller's trace event.
  // That is the 30 in median_to_talk_ms and in the press lines.
  function acts(corr: string, action: string): void {
    debug.pressReceived(action, corr, true);
    debug.pressActing(action);
    pass(30);
  }

  press('a', { intent: 'toggle' }, 10);
  acts('a', 'pttToggle');
  VoiceTrace.event('bloc.toggle_received', { becomes: 'start' });
  VoiceTrace.event('transmit.start');
  VoiceTrace.event('floor.press_refused');
  press('b', { intent: 'toggle' }, 20);
  acts('b', 'pttToggle');
  VoiceTrace.event('bloc.toggle_received', { becomes: 'stop' });
  // Decided but not sent at first. The deferred row names the intent again under the same `corr`,
  // which is why `intents` has sos twice for one press.
  press('c', { intent: 'sos', sent: '-' }, 40);
  debug.record('headset', 'deferred_sent', { intent: 'sos', sent: 'sent' }, { corr: 'c' });
  acts('c', 'headsetSos');
  VoiceTrace.event('sos.headset_raised');
  // Ignored off the channel: it counts as arrived, but not among the 3 decided.
  press('d', { intent: 'none', reason: 'not_on_a_channel' });
  // After 5 seconds this start belongs to no press. It raises talk_started to 2, while the
  // outcomes keep 1.
  pass(5000);
  VoiceTrace.event('transmit.start');
  // The person counted 5 presses and 4 arrived, so 1 is lost.
  debug.record('marker', 'pressed_count', { count: 5 });
  debug.endLocalCapture();

  const summary = PressSummary.of(debug.kept);
  expect(PressSummary.toJson(summary)).toEqual({
    marked: 5,
    arrived: 4,
    copies: 0,
    decided: 3,
    dravel_received: 3,
    acted: 3,
    intents: { toggle: 2, sos: 2 },
    reasons: { single_tap: 3, not_on_a_channel: 1 },
    talk_started: 2,
    floor_refused: 1,
    sos_raised: 1,
    talk_stopped: 1,
    sos_cancelled: 0,
    outcomes: { talk_started: 1, refused: 1, talk_stopped: 1, sos_raised: 1, ignored_off_channel: 1 },
    not_on_a_channel: 1,
    lost: 1,
    not_acted: 0,
    median_decide_ms: 20,
    median_to_dravel_ms: 20,
    median_to_talk_ms: 30,
  });
  expect([PressSummary.talksStarted(summary), PressSummary.talksStopped(summary)]).toEqual([1, 1]);
  expect(PressSummary.fromJson(JSON.parse(JSON.stringify(PressSummary.toJson(summary))))).toEqual(summary);

  // Press 1 has two lines, as its talk started and was then refused.
  expect(PressLine.of(debug.kept).map(({ n, word, ms }) => [n, PressOutcomeWord.label(word), ms])).toEqual([
    [1, 'Talk started', 30],
    [1, 'Talk refused by the channel', 0],
    [2, 'Talk stopped', 30],
    [3, 'SOS raised', 30],
    [4, 'Ignored: not on a channel', 0],
  ]);
});

// Where both rows carry a down_time, it outranks the gap: the same time 9 seconds apart is still a
// copy, and two times only 19 ms apart are two presses.
it.each<[string, LiveDebugEvent[], { arrived: number; copies: number }]>([
  ['149 ms apart', [ingress(1, {}), ingress(150, {})], { arrived: 1, copies: 1 }],
  ['150 ms apart', [ingress(1, {}), ingress(151, {})], { arrived: 2, copies: 0 }],
  [
    'with one time of their own',
    [ingress(1, { down_time: 7 }), ingress(9000, { down_time: 7 })],
    { arrived: 1, copies: 1 },
  ],
  [
    'with two times of their own',
    [ingress(1, { down_time: 7 }), ingress(20, { down_time: 8 })],
    { arrived: 2, copies: 0 },
  ],
  ['that only end', [ingress(1, { edge: 'UP' }), ingress(900, { edge: 'UP' })], { arrived: 0, copies: 0 }],
])('counts presses %s', (_what, rows, counts) => {
  expect(PressSummary.of(rows)).toMatchObject(counts);
});

it('goes by the decision where a headset reports only the release, or the phone knows a copy', () => {
  const decided = (t: number, corr: string, reason: string): LiveDebugEvent => ({
    ...ingress(t, {}, corr),
    name: 'decision',
    data: { reason },
  });
  // Press a has only its release, but its decision makes it count as arrived. Press b is a full
  // down edge that its decision calls a copy. Neither counts as decided, so there is no median.
  const rows = [
    ingress(1, { edge: 'UP' }, 'a'),
    decided(2, 'a', 'tap_from_release'),
    ingress(1000, {}, 'b'),
    decided(1001, 'b', 'copy_of_down'),
  ];
  expect(PressSummary.of(rows)).toMatchObject({ arrived: 1, copies: 1, decided: 0, medianDecideMs: null });
});
