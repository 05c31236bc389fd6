/*
 * Checks the report's text line by line, once for a result with nearly everything in it and then
 * for headers that lack most parts. The helpers build steps through GestureStep and QuickStep, so
 * the parsing of presses and rows is exercised along with the wording.
 */
import { expect, it } from 'vitest';
import type { JsonObject } from '../../network/contractReaders.ts';
import { HeadsetReport } from './HeadsetReport.ts';
import { rowsOf } from './HeadsetRows.fixture.ts';
import type { Gesture } from './records/Gesture.ts';
import { GestureStep } from './records/GestureStep.ts';
import { HeadsetGestureMap } from './records/HeadsetGestureMap.ts';
import { QuickStep } from './records/QuickStep.ts';
import type { QuickTestResult } from './records/QuickTestResult.ts';

/**
 * The base that the tests spread or use as it is. It asks for six single taps and has no step
 * rows, so its counts read 0 of 6 while its verdict is still good.
 */
const clean: QuickTestResult = {
  gestureMap: null,
  singleOf: 6,
  doubleOf: 0,
  cancelOf: 0,
  sosPractice: false,
  practiceWouldSend: 0,
  talkStarted: 1,
  talkStopped: 1,
  pressToTalkMs: null,
  pressToTalkFrom: null,
  session: null,
  stepRows: [],
  end: 'finished',
  safetyCancels: 0,
  sosRanOut: false,
  talkMayBeOn: false,
  ms: 0,
};

/**
 * The presses come from a story in the form that rowsOf reads. An empty story gives no rows, which
 * stands for a gesture that never arrived.
 */
function learned(gesture: Gesture, asked: number, edges: string): GestureStep {
  const step = new GestureStep(gesture, asked);
  step.presses = GestureStep.pressesOf(rowsOf(edges));
  return step;
}

/**
 * A row that fromJson gives nothing for is dropped without an error, so a mistyped row shows up
 * only as a line missing from the report.
 */
function steps(...rows: JsonObject[]): QuickStep[] {
  return rows.flatMap((row) => QuickStep.fromJson(row) ?? []);
}

it('tells support of the phone, the headset and every step that failed', () => {
  // The Bluetooth name here must not appear, as the gesture map brings its own, 'Buds 3'.
  const header = {
    app: {
      version_name: '4.2.0',
      version_code: 420,
      installer: 'com.android.vending',
      audio_settings: {
        headset_mic_for_bluetooth: false,
        listens_over_media: true,
        bluetooth_headset: 'not this one',
        last_decision: { reason: 'over_media' },
      },
    },
    device: { manufacturer: 'Fairline', model: 'F5' },
    os: { android_release: 14, sdk: 34, skin: 'OwnSkin', skin_version: 6, build_display: 'UP1A' },
  };
  // Presses 300 ms apart form one run and the press at 2000 another, so the two quick taps read as
  // 'HEADSETHOOK+HEADSETHOOK or HEADSETHOOK (2 of 2)'.
  const gestureMap = new HeadsetGestureMap(
    [
      learned('one', 3, 'HEADSETHOOK:D@0 HEADSETHOOK:D@2000 HEADSETHOOK:D@4000'),
      learned('two', 2, 'HEADSETHOOK:D@0 HEADSETHOOK:D@300 HEADSETHOOK:D@2000'),
      learned('hold', 1, ''),
    ],
    'Buds 3',
  );
  // The device 'none' must leave no 'pinned' part, while two Bluetooth devices are enough to be
  // mentioned.
  const audio = {
    audio_mode: 3,
    sco_on: false,
    a2dp_listed: true,
    comm_device: 'none',
    bt_devices: 2,
    ble_listed: true,
    players: ['music', 'video'],
  };
  const retry = { got: 'sos_raised', key: 'HEADSETHOOK', result: 'worked' };
  // Step 1 worked, so it is counted but not listed. Step 7 is still listed although its second try
  // worked, and it is the one step counted as not received.
  const stepRows = steps(
    { step: 1, kind: 'tap', got: 'talk_started', result: 'worked' },
    { step: 2, kind: 'tap', got: 'not_acted', key: 'MEDIA_PLAY', result: 'missed' },
    { step: 7, kind: 'double_tap', got: 'nothing', result: 'missed', audio, retry },
    { step: 8, kind: 'cancel', got: 'talk_started', result: 'wrong' },
  );
  // The totals come from the result and the successes from the rows, hence 1 of 6 with only two
  // tap rows.
  const result: QuickTestResult = {
    ...clean,
    gestureMap,
    stepRows,
    doubleOf: 2,
    cancelOf: 2,
    sosPractice: true,
    practiceWouldSend: 1,
    pressToTalkMs: 180,
    session: 'K7P2',
    end: 'stopped_by_person',
  };
  expect(HeadsetReport.text(result, header).split('\n')).toEqual([
    'Corvane headset report',
    'App: 4.2.0 (420), from Google Play',
    'Phone: Fairline F5, Android 14 (SDK 34), OwnSkin 6, build UP1A',
    'Headset: Buds 3',
    'Heard over: media link (over_media)',
    'Headset microphone setting: off',
    'Live session: K7P2',
    'Reached this app: one tap: HEADSETHOOK (3 of 3); two quick taps: HEADSETHOOK+HEADSETHOOK or HEADSETHOOK (2 of 2); a 2 second hold: nothing',
    'Talk with: one tap. SOS with: two quick taps.',
    'Result: some steps did not work (stopped: stopped_by_person)',
    'Single 1 of 6, double 0 of 2, cancel 0 of 2, not received 1, press to talk 180 ms',
    'Steps that did not work:',
    ' Step 2, one tap: reached this app as MEDIA_PLAY, nothing happened',
    ' Step 7, two quick taps for SOS: nothing reached this app (mode 3, voice link closed, media link listed, 2 Bluetooth devices, LE Audio listed, playing music+video), again: did sos_raised (HEADSETHOOK)',
    ' Step 8, one tap to cancel: did talk_started',
    'SOS was practice only: nothing was sent.',
    'Note: "nothing reached this app" does not mean the headset sent nothing. Android does not pass every headset command to an app.',
    'Practice SOS that would have been sent: 1',
  ]);
});

const goodResult = ['Result: everything worked', 'Single 0 of 6, not received 0, press to talk not measured'];

// In the last case 'true' is a string and no boolean, so the link line goes. The installer
// 'unknown' is not named, and the empty skin takes its version 6 with it.
it.each<[string, JsonObject, string[]]>([
  ['nothing', {}, []],
  ['damaged parts', { app: 7, device: [], os: null }, []],
  [
    'little',
    {
      app: { version_name: '4', installer: 'unknown', audio_settings: { listens_over_media: 'true' } },
      os: { android_release: 14, skin: '', skin_version: 6 },
    },
    ['App: 4 (?)', 'Phone: Android 14 (SDK ?)'],
  ],
])('leaves out what a header that holds %s lacks', (_what, header, lines) => {
  const expected = ['Corvane headset report', ...lines, ...goodResult];
  expect(HeadsetReport.text(clean, header).split('\n')).toEqual(expected);
});
