/*
 * Runs the whole quick test with a simulated headset, and judges it by the rows written, the
 * results handed over and the calls for help. A case lets the person follow the test up to a
 * certain moment with follows, then departs from it: sends plays a short story of log rows, pass
 * lets time go by without presses, or the test is stopped. Most of the numbers expected come from
 * the windows and the pause of a step, so changing those lengths changes these cases too.
 */
import { describe, expect, it, vi } from 'vitest';
import type { JsonObject } from '../../network/contractReaders.ts';
import { headsetInTest } from './headsetInTest.fixture.ts';
import type { QuickStep } from './records/QuickStep.ts';
import { QuickTestResult } from './records/QuickTestResult.ts';

const tap = 'HEADSETHOOK:D@0 HEADSETHOOK:U@80';
const isCancel = (step: QuickStep | null) => step?.kind === 'cancel';
const windowOf = ({ window_from, window_to }: JsonObject) => Number(window_to) - Number(window_from);

it('takes a person through everything, however late the phone reports the presses', async () => {
  const { test, results, callsForHelp, rows, follows } = await headsetInTest();
  await follows((step) => step?.step === 2);
  expect([test.shownNumber, test.shownTotal]).toEqual([2, 10]);
  await follows();
  expect(results.map(QuickTestResult.verdict)).toEqual(['good']);
  expect(rows('summary')).toMatchObject([
    { single_ok: 6, double_ok: 2, cancel_ok: 2, talk_started: 3, press_to_talk_ms: 350, session: 'K7P2' },
  ]);
  const talk = ['talk_started', 'talk_stopped'];
  const sos = ['sos_raised', 'sos_cancelled'];
  expect(rows('step').map(({ got }) => got)).toEqual([...talk, ...talk, ...talk, ...sos, ...sos]);
  expect(new Set(rows('step').map(({ ms }) => ms))).toEqual(new Set([350]));
  expect(callsForHelp).toEqual([]);
});

// Without a talk gesture the plan is empty and the test finishes with no step. With talk but no
// SOS gesture the plan is six taps, so the counts of double taps and cancels are 0.
it.each([
  ['nothing', { one: '', two: '', hold: '' }, 'no_talk_gesture', { steps: 0, single_of: 0 }],
  [
    'one tap',
    { one: tap, two: tap, hold: '' },
    'no_sos_gesture',
    { single_ok: 6, double_of: 0, cancel_of: 0 },
  ],
])('asks no more of a headset that can do %s', async (_what, headset, verdict, summary) => {
  const { rows, follows } = await headsetInTest({ headset });
  await follows();
  expect(rows('summary')).toMatchObject([{ end: 'finished', verdict, ...summary }]);
});

const edge = 'HEADSETHOOK:D';

// Each row gives the story, how late its rows arrive, the expected length of the first window, and
// fields of the first step. A silent try ends at 8,000 ms, and its first edge restarts the window
// for 4,000 ms, so a press at 3,000 closes it at 7,000. A press at 7,900 that arrives 400 ms late
// finds the try closed, and turns nothing into heard_only there, not in the retry. An edge up to
// 200 ms before the step still belongs to it: from -200 to 1,500 makes 1,700 ms.
it.each<[string, string, number, number, object]>([
  ['hears nothing', '', 0, 8_000, { got: 'nothing', audio: { sco_on: false }, retry: { got: 'nothing' } }],
  ['sees nothing come of a press', `${edge}@3000`, 0, 7_000, { got: 'heard_only', heard: 1 }],
  ['waits for what a last press does', `${edge}@7900 talk_started@9000`, 0, 9_000, { result: 'worked' }],
  ['learns late of a press', `${edge}@7900`, 400, 8_000, { got: 'heard_only', retry: { got: 'nothing' } }],
  ['hears a press a little early', `${edge}@-200 talk_started@1500`, 0, 1_500, { heard: 1, ms: 1_700 }],
  ['hears a press of the time before', `${edge}@-201 talk_started@1500`, 0, 1_500, { ms: null }],
  [
    'takes either end of talk, also a refused one',
    'refused@1500 talk_stopped@2000',
    0,
    2_000,
    { result: 'worked' },
  ],
  [
    'gives a second try',
    'not_acted@2000 talk_started@4000',
    0,
    2_000,
    { result: 'missed', retry: { result: 'worked' } },
  ],
  ['takes a press that was answered otherwise', 'answered@2000', 0, 2_000, { result: 'worked' }],
  ['gives no second try after another outcome', 'sos_raised@2000', 0, 2_000, { result: 'wrong' }],
])('%s', async (_what, story, late, ms, expected) => {
  const { follows, sends, pass, rows } = await headsetInTest();
  await follows((step) => step !== null);
  sends(story, late);
  await pass(20_000);
  const [step = {}] = rows('step');
  expect(windowOf(step)).toBe(ms);
  expect(step).toMatchObject(expected);
  expect('retry' in step).toBe('retry' in expected || step.result === 'missed');
});

it('keeps a press that comes in the pause for the next step, but not the end of the last one', async () => {
  const { follows, sends, pass, rows } = await headsetInTest();
  await follows((step) => step !== null);
  // The first step is judged at 1,300 and its pause lasts until 2,200. The release at 1,500
  // belongs to the press already taken and is dropped. The press at 1,800 and its outcome at 2,100
  // are kept, and replayed when the second step begins at 2,200: that step closes at once, with a
  // window of 0 and 2,100 - 1,800 = 300 ms.
  sends(`${edge}@1000 talk_started@1300 HEADSETHOOK:U@1500 ${edge}@1800 talk_stopped@2100`);
  // The third step starts at 3,100. Two silent tries of 8,000 ms and the pause of 900 end at
  // 20,000, when its row is written.
  await pass(20_000);
  const [, second, third] = rows('step');
  expect(second).toMatchObject({ got: 'talk_stopped', result: 'worked', ms: 300, heard: 1 });
  expect(third).toMatchObject({ got: 'nothing' });
  expect([second, third].map((step = {}) => windowOf(step))).toEqual([0, 8_000]);
});

it('asks for another tap where talk was left on', async () => {
  const { test, follows, pass, rows } = await headsetInTest({ headset: { one: tap, two: tap, hold: '' } });
  await follows((step) => step?.step === 3);
  // Nobody presses in either try of the third tap. The last three taps then turn talk on, off and
  // on again, so it is still on when the plan is used up, and one extra tap is asked for: 6 + 1 =
  // 7 steps.
  while (test.current?.step === 3) await pass(500);
  await follows();
  expect(rows('summary')).toMatchObject([{ single_ok: 5, extra_steps: 1, extra_ok: 1, steps: 7 }]);
  expect(rows('summary')[0]).not.toHaveProperty('talk_may_be_on');
});

it('sees a practice SOS run out that nobody cancels', async () => {
  const { test, follows, pass, rows, callsForHelp } = await headsetInTest();
  await follows(isCancel);
  while (isCancel(test.current)) await pass(500);
  await follows();
  // Index 7 is the first cancel, after six taps and a double tap. The test sets no timer to take
  // back a practice countdown, so it still runs when the first try closes, and a retry opens.
  expect(rows('step')[7]).toMatchObject({
    result: 'missed',
    practice_would_send: true,
    retry: { got: 'nothing' },
  });
  expect(rows('summary')).toMatchObject([
    { verdict: 'some_lost', practice_would_send: 1, safety_cancels: 0 },
  ]);
  expect(callsForHelp).toEqual([]);
});

describe('with an SOS in earnest', () => {
  const broken = () => {
    throw new Error('This never works.');
  };
  const neverAnswers = () => new Promise<never>(() => {});

  it('cancels in the place of a person who does not', async () => {
    const { test, follows, pass, rows, callsForHelp } = await headsetInTest({ practice: false });
    await follows(isCancel);
    while (isCancel(test.current)) await pass(500);
    await follows();
    expect(rows('step')[7]).toMatchObject({ kind: 'cancel', result: 'missed', safety_cancel: true });
    // The SOS watch marks the step when it takes the countdown back, and a step so marked gets no
    // second try.
    expect(rows('step')[7]).not.toHaveProperty('retry');
    expect(rows('summary')).toMatchObject([{ verdict: 'some_lost', safety_cancels: 1, cancel_ok: 1 }]);
    expect(callsForHelp).toEqual([]);
  });

  it.each<[string, Parameters<typeof headsetInTest>[0], number]>([
    ['the first attempt to cancel fails', {}, 1],
    ['no row can be written', { record: broken }, 0],
    ['neither sound nor session can be asked', { audioNow: broken, sessionCode: broken }, 0],
    ['the phone acts on the gestures that are learned', { canListenOnly: false }, 0],
    ['the practice has ended too soon', { practice: true }, 0],
  ])('calls for no help, and ends once, where %s', async (_what, circumstances, failures) => {
    // The circumstances come last, so that a row of the table can turn practice on again. Even
    // then the test sets its timer to take the SOS back, unless the row that reports the SOS says
    // practice too.
    const here = await headsetInTest({ practice: false, ...circumstances });
    // Another practice takes the place of the test's own, and is over.
    here.sos.beginPractice(0);
    await here.follows(() => here.sos.counting);
    const cancel = vi.spyOn(here.sos, 'cancelIfCounting');
    if (failures > 0) cancel.mockRejectedValueOnce(new Error('Not now.'));
    await here.pass(300_000);
    expect([here.callsForHelp, here.results.length, here.test.phase]).toEqual([[], 1, 'done']);
    expect(here.results[0]?.safetyCancels).toBe(1);
  });

  it.each([0, 2_000])('takes it back when it is stopped, and waits %i ms for that', async (ms) => {
    const more = ms > 0 ? { cancelSos: neverAnswers } : {};
    const { test, follows, pass, results, rows, sos } = await headsetInTest({ practice: false, ...more });
    await follows(isCancel);
    void test.stop('left_page');
    if (ms > 0) await pass(ms - 1);
    expect(results).toEqual([]);
    await pass(1);
    // This is the countdown of the phone: it still runs where the cancel was never answered, yet
    // the test ends after 2,000 ms.
    expect(sos.counting).toBe(ms > 0);
    expect(results).toMatchObject([{ end: 'left_page', safetyCancels: 1 }]);
    expect(rows('step').at(-1)).toMatchObject({ safety_cancel: true, reason: 'stopped', result: 'skipped' });
  });
});

describe('when it is stopped', () => {
  it('while it learns, takes back an SOS too', async () => {
    const { test, follows, pass, sos, callsForHelp } = await headsetInTest({
      practice: false,
      canListenOnly: false,
    });
    await follows(() => sos.counting);
    // Ends the learning first. The finish that follows takes back the countdown that the SOS watch
    // saw meanwhile.
    await test.stop();
    await pass(60_000);
    expect([test.learning, callsForHelp]).toEqual([false, []]);
  });

  it('in a try, marks the step, and ends once', async () => {
    const { test, follows, results, rows } = await headsetInTest();
    await follows((step) => step !== null);
    // With no SOS counting, the first call runs through to the end without waiting. The second
    // finds the test done, so its reason is not used.
    await Promise.all([test.stop('app_paused'), test.stop()]);
    expect(rows('step')).toMatchObject([{ got: 'nothing', reason: 'stopped', stopped: true }]);
    expect(results).toMatchObject([{ end: 'app_paused' }]);
  });

  it('in the pause, keeps what the step came to', async () => {
    const { test, follows, sends, pass, rows } = await headsetInTest();
    await follows((step) => step !== null);
    sends('talk_started@2000');
    await pass(2_000);
    expect(test.settling).toBe(true);
    await test.stop();
    expect(rows('step')).toMatchObject([{ result: 'worked' }]);
    expect(rows('step')[0]).not.toHaveProperty('stopped');
  });

  it('while it learns, keeps the gestures that it knows', async () => {
    const { test, follows, pass, rows, results } = await headsetInTest();
    await follows(() => test.learner.done.length === 1);
    await test.stop();
    await pass(300_000);
    // The test was stopped before it took over a map, so its plan still holds everything: 6 taps
    // and 2 double taps, though no step was begun.
    expect(rows('summary')).toMatchObject([
      { steps: 0, single_of: 6, double_of: 2, gestures: { talk: 'one' } },
    ]);
    expect([results.length, rows('gesture_map').length]).toEqual([1, 1]);
  });

  it('by its time limit, says so', async () => {
    const { pass, results } = await headsetInTest({ audioNow: () => new Promise(() => {}) });
    await pass(239_999);
    expect(results).toEqual([]);
    await pass(1);
    expect(results).toMatchObject([{ end: 'timed_out', ms: 240_000 }]);
  });

  it('by a person who has left the channel, says so', async () => {
    const { follows, sends, pass, rows } = await headsetInTest();
    await follows((step) => step !== null);
    sends('ignored_off_channel@2000');
    await pass(2_000);
    expect(rows('step')).toMatchObject([{ got: 'ignored_off_channel', result: 'wrong' }]);
    expect(rows('summary')).toMatchObject([{ end: 'not_on_a_channel' }]);
  });
});
