/*
 * Runs the longer headset tests against the real log and audio controller, with a store in memory,
 * while the dialogs are answered by mocks. The cases follow a test from its start to its stored
 * run, and through the ways it can be cut short: a closed page, a store that fails, a quick test
 * that begins. What they guard is that a test ends once, leaves nothing running and gives the
 * microphone back.
 */
import '../../ui/texts/homeTexts.ts';
import { firstValueFrom, Subject } from 'rxjs';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { LiveDebug } from '../../diagnostics/LiveDebug.ts';
import { memoryPrefs } from '../../storage/memoryBackends.fixture.ts';
import { askQuestion } from '../../ui/elements/askQuestion.tsx';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { AudioRouteController } from '../../voice/AudioRouteController.ts';
import { showHeadsetMicCheck } from '../micCheck/showHeadsetMicCheck.tsx';
import { HeadsetTest } from '../runs/HeadsetTest.ts';
import { TheTestResults } from '../runs/TheTestResults.ts';
import { HeadsetMicForATest } from './HeadsetMicForATest.ts';
import { HowManyDialog } from './HowManyDialog.tsx';
import { LongerTests } from './LongerTests.ts';

vi.mock('../../ui/elements/askQuestion.tsx');
vi.mock('../micCheck/showHeadsetMicCheck.tsx');

const debug = LiveDebug.instance;
const audio = AudioRouteController.instance;
/**
 * Bound before anything spies on it, so a mock can call the real method without calling itself or
 * adding to the counted calls.
 */
const setMic = audio.setHeadsetMicForBluetooth.bind(audio);
const tenTaps = HeadsetTest.byId('single10');
const realSos = HeadsetTest.byId('double3');
const headsetMic = HeadsetTest.byId('headsetMic5');
const free = HeadsetTest.byId('free');

let results: TheTestResults;
let tests: LongerTests;
const quickTestIsBusy = vi.fn(() => false);

const press = () => debug.record('headset', 'ingress', { key: 'K', edge: 'DOWN', down_time: debug.lastSeq });
const dataOf = (name: string) => debug.kept.filter((row) => row.name === name).map(({ data }) => data);
const expectNothingRuns = () =>
  expect([tests.running, debug.capturing, debug.outcomes.test]).toEqual([null, false, null]);

// By default the person counts ten presses, and the connected headset has passed its check, so the
// microphone test starts without showing that check.
beforeEach(async () => {
  audio.store = await memoryPrefs();
  results = new TheTestResults(audio.store);
  tests = new LongerTests(results, quickTestIsBusy);
  vi.spyOn(HowManyDialog, 'ask').mockResolvedValue(10);
  vi.spyOn(audio, 'connectedBluetoothHeadset').mockResolvedValue('Ridge 200');
  vi.spyOn(audio, 'headsetMicCheckedFor').mockReturnValue(true);
});
// Some cases leave a test running. Closing ends it without a question, before the log is emptied.
afterEach(async () => {
  await tests.close();
  debug.forget();
  vi.restoreAllMocks();
});

it('stores one run for two taps on Finish, with what the person counted', async () => {
  await tests.start(tenTaps);
  press();
  // Both outcomes bear the number 1, so they belong to one press: one arrived of the ten told,
  // hence the verdict that some were lost.
  debug.record('headset', 'press_outcome', { n: 1, outcome: 'talk_started' });
  debug.record('headset', 'press_outcome', { n: 1, outcome: 'refused' });
  await Promise.all([tests.finish(), tests.finish()]);
  expect(HowManyDialog.ask).toHaveBeenCalledExactlyOnceWith(tenTaps, 1);
  expect(results.all()).toMatchObject([{ test: 'single10', summary: { marked: 10, arrived: 1 } }]);
  expect([tests.lastRun, tests.next?.id]).toEqual([results.all()[0], 'double3']);
  expect(dataOf('summary')).toMatchObject([{ title: 'Ten single taps', told: 10, verdict: 'someLost' }]);
  expectNothingRuns();
});

it('goes on when the person would rather keep testing, and begins no other test', async () => {
  vi.mocked(HowManyDialog.ask).mockResolvedValue(null);
  await tests.start(tenTaps);
  // Starting another test first asks to finish the one that runs. The null answer keeps that one,
  // so the new one is given up.
  await tests.start(free);
  expect([tests.running, debug.outcomes.test, results.all()]).toEqual([tenTaps, 'single10', []]);
  expect(dataOf('pressed_count')).toEqual([]);
});

it('ends once when the page goes while it asks, whatever is answered then', async () => {
  const answer = new Subject<number>();
  vi.mocked(HowManyDialog.ask).mockReturnValue(firstValueFrom(answer));
  debug.beginLocalCapture();
  await tests.start(tenTaps);
  const finishing = tests.finish();
  // Finishing drains the log before it asks. The page must not go until the question is open, or
  // the late answer would not be put to the test.
  await vi.waitFor(() => expect(HowManyDialog.ask).toHaveBeenCalled());
  await tests.close();
  answer.next(7);
  await finishing;
  // No count was recorded before the page went, so nothing is told, and the 7 that comes later
  // changes nothing.
  expect(dataOf('summary')).toMatchObject([{ title: 'single10', told: 0 }]);
  expect(results.all()).toHaveLength(1);
  // Somebody else still captures.
  expect(debug.capturing).toBe(true);
  debug.endLocalCapture();
  expectNothingRuns();
});

it('is over also when its run cannot be stored, and leaves the mark of another test alone', async () => {
  const saysSo = vi.spyOn(AppNotifications.instance, 'error');
  vi.spyOn(audio.store ?? expect.fail(), 'isKept').mockReturnValueOnce(false);
  await tests.start(free);
  // Stands for another test that has put its own mark there since. Ending this one may clear only
  // its own.
  debug.outcomes.test = 'quick';
  await tests.finish();
  expect([tests.lastRun?.test, tests.isLastRunSaved]).toEqual(['free', false]);
  expect(saysSo).toHaveBeenCalledOnce();
  expect([tests.running, debug.capturing, debug.outcomes.test]).toEqual([null, false, 'quick']);
  debug.outcomes.test = null;
  await tests.start(free);
  await tests.finish();
  // Two, as the run that could not be kept is still among the results.
  expect([results.all().length, tests.isLastRunSaved]).toEqual([2, true]);
});

it('warns before an SOS that may be real', async () => {
  vi.mocked(askQuestion).mockResolvedValueOnce(false);
  await tests.start(realSos);
  expectNothingRuns();
  vi.mocked(askQuestion).mockResolvedValueOnce(true);
  await tests.start(realSos);
  expect(tests.running).toBe(realSos);
});

// Each case turns the microphone on and then leaves in another way. The spy is set before the case
// runs, as two of them replace its next call.
it.each<[string, () => unknown]>([
  ['the test is finished', () => tests.start(headsetMic).then(() => tests.finish())],
  ['the page goes during the test', () => tests.start(headsetMic).then(() => tests.close())],
  [
    'the page goes while the microphone is turned on',
    () => {
      vi.mocked(audio.setHeadsetMicForBluetooth).mockImplementationOnce(async (isWanted) => {
        await setMic(isWanted);
        await tests.close();
      });
      return tests.start(headsetMic);
    },
  ],
  [
    'the quick test begins meanwhile',
    () => {
      // The busy answer is queued only once the microphone is on, so the earlier checks pass and
      // the last one, just before the test would begin, stops it.
      vi.mocked(audio.setHeadsetMicForBluetooth).mockImplementationOnce(async (isWanted) => {
        await setMic(isWanted);
        quickTestIsBusy.mockReturnValueOnce(true);
      });
      return tests.start(headsetMic);
    },
  ],
])("gives the person's microphone back when %s", async (_when, leave) => {
  const set = vi.spyOn(audio, 'setHeadsetMicForBluetooth');
  await leave();
  // Exactly one call each way: giving back removes the mark in the store, so a second attempt
  // finds nothing to do.
  expect(set.mock.calls).toEqual([[true], [false]]);
  expect(audio.headsetMicForBluetooth).toBe(false);
  expectNothingRuns();
});

it('gives it back at the next start when the app was closed during the test', async () => {
  await tests.start(headsetMic);
  expect(audio.headsetMicForBluetooth).toBe(true);
  // Called directly, as after a restart: it goes by the mark in the store and needs no running
  // test.
  await HeadsetMicForATest.putBack();
  expect(audio.headsetMicForBluetooth).toBe(false);
});

it('leaves a headset microphone on that the person uses anyway, and never one on that fails its check', async () => {
  // The microphone is on already, so the test leaves no mark, and its end has nothing to put back.
  await setMic(true);
  await tests.start(headsetMic);
  await tests.finish();
  expect(audio.headsetMicForBluetooth).toBe(true);

  await setMic(false);
  vi.mocked(audio.headsetMicCheckedFor).mockReturnValue(false);
  // The check closes without a result, which counts as failed, so the microphone is never turned
  // on.
  vi.mocked(showHeadsetMicCheck).mockResolvedValue(null);
  await tests.start(headsetMic);
  expect(audio.headsetMicForBluetooth).toBe(false);
  expectNothingRuns();
});
