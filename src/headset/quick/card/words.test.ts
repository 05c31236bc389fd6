/*
 * Checks the sentences of the quick test card against their full English wording, from the map of
 * a headset to the state of the upload. Records come from the shared fixture and pass through the
 * real word functions, so a changed text or a changed order of branches shows up here. The first
 * import binds no name and is there for its side effect alone. In the two tables the expected text
 * is also the name of the case.
 */
import '../../../ui/texts/homeTexts.ts';
import { expect, it } from 'vitest';
import { type RowCounts, RowsDelivery } from '../../../diagnostics/RowsDelivery.ts';
import { HeadsetGestureMap } from '../records/HeadsetGestureMap.ts';
import type { QuickStep } from '../records/QuickStep.ts';
import { learned, resultOf, stepOf, tryOf, usualMap } from './aQuickTest.fixture.ts';
import { checkLines } from './checkLines.ts';
import { mapWords } from './gestureWords.ts';
import { missedLine } from './missedLine.ts';
import { settledWords } from './settledWords.ts';
import { uploadLine } from './uploadLine.ts';

/**
 * One tap arrives as MEDIA_NEXT, which means SOS. The double tap arrives as single presses 2000 ms
 * apart, which means talk. The map looks for SOS at two first, but that is already talk, so it
 * ends at one.
 */
const theOtherWayRound = new HeadsetGestureMap([learned('one', 'nextTrack'), learned('two', 'tap')], null);
/**
 * Both gestures mean a single control. The first of them, one tap, becomes talk, and the other
 * cannot raise SOS.
 */
const onlyTalk = new HeadsetGestureMap([learned('one', 'tap'), learned('two', 'tap')], null);
const nothing = new HeadsetGestureMap([learned('one', 'nothing')], null);

it('says what the gestures of a headset do', () => {
  expect([usualMap, theOtherWayRound, onlyTalk, nothing].map(mapWords)).toEqual([
    'On this headset: one tap to talk, a double tap for SOS.',
    'On this headset: a double tap to talk, one tap for SOS.',
    'On this headset: one tap to talk. Nothing that reached this app raises SOS.',
    'Nothing from this headset reached this app in a way it can use to talk.',
  ]);
});

// Steps are number 1 unless the case says otherwise. A second try that worked is told without its
// outcome, while any other names outcome and key. The word "new" has no text, so its key is shown
// in its place.
it.each<[string, QuickStep]>([
  ['Step 1, tap once: nothing', stepOf('tap', 'missed', 'nothing')],
  [
    'Step 1, a double tap: Talk refused by the channel (HEADSETHOOK)',
    stepOf('tap', 'wrong', 'refused', { gesture: 'two' }),
  ],
  [
    'Step 7, a 2 second hold for SOS: HEADSETHOOK, but nothing happened. Second try: worked',
    stepOf('double_tap', 'missed', 'heard_only', {
      step: 7,
      gesture: 'hold',
      retry: tryOf('worked', 'sos_raised'),
    }),
  ],
  [
    'Step 1, double-tap: nothing. Second try: Talk started (HEADSETHOOK)',
    stepOf('double_tap', 'missed', 'nothing', { retry: tryOf('wrong', 'talk_started') }),
  ],
  [
    'Step 1, tap to cancel: nothing. Practice: an SOS would have been sent here',
    stepOf('cancel', 'missed', 'nothing', {
      practiceWouldSend: true,
      retry: tryOf('worked', 'sos_cancelled'),
    }),
  ],
  [
    'Step 1, a double tap to cancel: livedebug.o.new (HEADSETHOOK)',
    stepOf('cancel', 'wrong', 'new', { gesture: 'two' }),
  ],
])('says "%s"', (line, step) => expect(missedLine(step)).toBe(line));

it('says how a step went, and before all else that an SOS would have been sent', () => {
  // All three conditions hold at once here: the countdown ran out, the test cancelled, and the
  // step worked. Only the order of the checks decides.
  const ranOut = stepOf('cancel', 'worked', 'sos_cancelled', { practiceWouldSend: true, safetyCancel: true });
  expect(settledWords(ranOut)).toBe('Practice: an SOS would have been sent here');
  expect(settledWords(stepOf('tap', 'wrong', 'sos_raised'))).toBe('Something else happened: SOS raised');
  // What was received does not matter for a missed step: a key that was not acted on also reads as
  // not heard.
  expect(settledWords(stepOf('tap', 'missed', 'not_acted'))).toBe('Not heard');
});

/**
 * The state is not given but follows from these values: 4 waiting rows read as waiting, and with a
 * reason such as "http 503" as a failed upload. The counts need not add up to the total.
 */
const delivered = (
  counts: Partial<RowCounts>,
  uploading = false,
  code: string | null = '11',
  why: string | null = null,
) =>
  new RowsDelivery(
    { total: 9, stored: 0, waiting: 0, lost: 0, localOnly: 0, unknown: 0, ...counts },
    uploading,
    code,
    why,
  );

// Each row holds the start of the text, whether it is a problem, the delivery, the finished
// session and why a session did not start. With no code from either side the text shows a dash.
it.each<[string, boolean, RowsDelivery | null, string | null, string | null]>([
  ['Saved on this phone.', false, null, null, null],
  ['Saved on this phone and in live session 22,', false, null, '22', null],
  ['The live session did not start (http 500).', false, null, null, 'http 500'],
  ['Received by the server in live session 11.', false, delivered({ stored: 9 }), '22', null],
  ['Uploading to live session 22...', false, delivered({ waiting: 9 }, true, null), '22', null],
  [
    'Saved on this phone. 4 rows waiting to upload to live session -.',
    false,
    delivered({ waiting: 4 }, false, null),
    null,
    null,
  ],
  [
    'Upload failed, trying again (http 503). 4 rows',
    true,
    delivered({ waiting: 4 }, false, '11', 'http 503'),
    null,
    null,
  ],
  [
    'Report incomplete: 3 rows did not reach',
    true,
    delivered({ lost: 1, unknown: 2, localOnly: 5 }),
    null,
    null,
  ],
  ['Report incomplete: 5 rows did not reach', true, delivered({ stored: 4, localOnly: 5 }), null, null],
  ['Saved on this phone only. No live session was running', true, delivered({ localOnly: 9 }), null, null],
  ['The live session did not start (offline).', true, delivered({ total: 0 }), null, 'offline'],
])('says "%s" of the upload', (text, isProblem, delivery, finishedSession, sessionWhy) => {
  const line = uploadLine({ delivery, finishedSession, sessionWhy, isSaved: true });
  // Only the beginning is compared, as long as the expected text, so the rest of a sentence is not
  // checked here.
  expect([line.text.slice(0, text.length), line.isProblem]).toEqual([text, isProblem]);

  // On a device without room, no word says that it is there.
  const unsaved = uploadLine({ delivery, finishedSession, sessionWhy, isSaved: false });
  // The same cases run again unsaved. Where the phone has the only copy, the whole sentence is
  // replaced; the others must not mention the phone in the first place.
  expect(unsaved.text).not.toMatch(/Saved|on this phone/);
});

// Each line gets a sign: plus for good, minus for bad, a space for a remark. The remark has to be
// tested first, since its string is truthy and would otherwise count as good.
it('counts in the words of the headset, and says what could not be tried', () => {
  const textsOf = (more: Parameters<typeof resultOf>[0]) =>
    checkLines(resultOf(more)).map(({ text, ok }) => `${ok === 'remark' ? ' ' : ok ? '+' : '-'} ${text}`);
  // A talk that never stopped fails only its own line; the 6 of 6 recognised gestures stay good.
  expect(textsOf({ gestureMap: theOtherWayRound, talkStopped: 0 })).toEqual([
    '+ Talk with a double tap recognised: 6 of 6',
    '- Talk started 3 times, stopped 0 times',
    '+ SOS with one tap recognised: 2 of 2 (practice)',
    '+ SOS cancelled: 2 of 2 (practice)',
    '+ Presses not received: 0',
    '+ Press to talk start (median): 184 ms',
  ]);
  // The skipped cancel gives a remark although cancelOf is 0, and it does not add to the presses
  // not received, which stay at the one missed tap.
  const stepRows = [stepOf('tap', 'missed', 'nothing'), stepOf('cancel', 'skipped')];
  expect(
    textsOf({ gestureMap: null, singleOf: 1, doubleOf: 0, cancelOf: 0, stepRows, pressToTalkMs: null }),
  ).toEqual([
    '- Single taps recognised: 0 of 1',
    '+ Talk started 3 times, stopped 3 times',
    '  SOS steps not tried: nothing from the headset reached this app to raise SOS.',
    '  Cancel steps not tried (no SOS started): 1',
    '- Presses not received: 1',
    '- Press to talk start (median): not measured',
  ]);

  // A test that was stopped while it learned the headset has reached no step.
  const noSteps = { stepRows: [], singleOf: 0, doubleOf: 0, cancelOf: 0, pressToTalkMs: null };
  // With no steps, only the two unconditional lines remain. The SOS remark is absent too, because
  // singleOf is 0.
  expect(textsOf({ ...noSteps, end: 'stopped_by_person' })).toEqual([
    '+ Presses not received: 0',
    '- Press to talk start (median): not measured',
  ]);
});
