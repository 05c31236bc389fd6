import { filter, Subscription } from 'rxjs';
import { Counter } from '../../Counter.ts';
import { turnOf } from '../../calls/interruptions/turnOf.ts';
import { OneVoicePath } from '../../calls/OneVoicePath.ts';
import { SocketBloc } from '../../channel/bloc/SocketBloc.ts';
import { SosFromTheHeadset } from '../../channel/sos/SosFromTheHeadset.ts';
import { LiveDebug } from '../../diagnostics/LiveDebug.ts';
import { appLifecycle } from '../../host/appLifecycle.ts';
import { liveDebugChannel } from '../../host/channels/liveDebugChannel.ts';
import { quietly } from '../../network/quietly.ts';
import { getIt } from '../../services.ts';
import { AudioRouteController } from '../../voice/AudioRouteController.ts';
import { sayWhatComesFirst } from '../openTheCheck.ts';
import { LearnTheHeadset } from '../quick/LearnTheHeadset.ts';
import { QuickHeadsetTest } from '../quick/QuickHeadsetTest.ts';
import { type QuickEnd, QuickTestResult } from '../quick/records/QuickTestResult.ts';
import type { HeadsetTest } from '../runs/HeadsetTest.ts';
import type { PressSummary } from '../runs/PressSummary.ts';
import { TestInTheLog } from '../runs/TestInTheLog.ts';
import type { TheTestResults } from '../runs/TheTestResults.ts';

const debug = LiveDebug.instance;

/** Of a live session, so that it doesn't end in the middle. */
const longestTest = 9 * 60_000;
/** The test does without the live session when the server keeps silent for so long. */
const longestWait = 15_000;
/** In seconds. */
const longestPractice = 300;
const theTest: HeadsetTest = { id: 'quick', target: 10, kind: 'free' };

export interface FinishedQuickTest {
  readonly result: QuickTestResult;
  /** The support code under which it was streamed. */
  readonly session: string | null;
  /** Of its rows in the log. */
  readonly from: number;
  readonly to: number;
  /** Why there was no live session. */
  readonly why: string | null;
  readonly isSaved: boolean;
}

/** The quick headset test of the check page. While it lasts, an SOS from the headset is practice and sends nothing. */
export class QuickTestRun {
  readonly changes = new Counter();
  test: QuickHeadsetTest | null = null;
  finished: FinishedQuickTest | null = null;

  private readonly results: TheTestResults;
  private readonly longerTestRuns: () => boolean;
  /** The preparation under way. */
  private preparing: symbol | null = null;

  constructor(results: TheTestResults, longerTestRuns: () => boolean) {
    this.results = results;
    this.longerTestRuns = longerTestRuns;
  }

  get isStarting(): boolean {
    return this.preparing !== null;
  }

  get isBusy(): boolean {
    return this.isStarting || this.test !== null;
  }

  /** Also ends the test when the app goes away. */
  async start(): Promise<void> {
    if (this.isBusy || !this.mayBegin()) return;
    const preparing = Symbol(theTest.id);
    this.preparing = preparing;
    this.finished = null;
    this.changes.countUp();
    let streams = false;
    const starting = debug
      .startFromApp({ atLeast: longestTest, isWanted: () => this.isBusy })
      .then((does) => {
        streams = does;
      });
    await quietly(() => starting, longestWait);
    if (this.preparing !== preparing) return;
    this.preparing = null;
    // Meanwhile the headset was still in earnest: a countdown that has begun is a call for help.
    if (this.mayBegin()) await this.run(streams ? null : (debug.why ?? 'unknown'));
    else this.changes.countUp();
  }

  async stop(end: QuickEnd = 'stopped_by_person'): Promise<void> {
    if (this.isStarting) {
      this.preparing = null;
      this.changes.countUp();
    }
    await this.test?.stop(end);
  }

  forgetTheResult(): void {
    this.finished = null;
    this.changes.countUp();
  }

  /** A tap would end a call for help that is out, and a practice would stand in the way of one that is to go out. */
  private mayBegin(): boolean {
    const { isOnAChannel } = OneVoicePath.instance;
    const isFree = turnOf('headsetTest') === 'now';
    if (isOnAChannel && !isFree) sayWhatComesFirst();
    return isOnAChannel && isFree && !this.longerTestRuns();
  }

  private async run(why: string | null): Promise<void> {
    const log = new TestInTheLog(theTest);
    const begunUnder = liveCode();
    try {
      const result = await this.untilItEnds(() => liveCode() ?? begunUnder);
      // Whoever has turned away does not see that they are still heard.
      const hasTurnedAway = result.end === 'left_page' || result.end === 'app_paused';
      if (hasTurnedAway && result.talkMayBeOn) getIt.get(SocketBloc).stopRecord('service');
      await debug.drain();
      const judge = (summary: PressSummary) => ({
        verdict: verdictOf(result, summary),
        ...(result.sosPractice && { sos_practice: true }),
      });
      const summary = log.sumUp(judge, { isPageGone: result.end === 'left_page' });
      // Also one that ended in the middle: support looks for the rows there.
      const session = liveCode() ?? begunUnder;
      const to = debug.lastSeq;
      const detail = QuickTestResult.toJson(result);
      const isSaved = await this.results.add({ test: theTest.id, at: new Date(), summary, session, detail });
      this.finished = { result, session, from: log.from, to, why, isSaved };
    } finally {
      log.capture.unsubscribe();
      this.test = null;
      this.changes.countUp();
    }
  }

  /** However it ends, the headset talks and calls for help again afterwards. */
  private async untilItEnds(sessionCode: () => string | null): Promise<QuickTestResult> {
    const sos = SosFromTheHeadset.instance;
    const practice = sos.beginPractice(longestPractice);
    const watching = new Subscription();
    void liveDebugChannel.keepScreenOn(true);
    try {
      return await new Promise<QuickTestResult>((onDone) => {
        const record = (name: string, data: Parameters<typeof debug.record>[2]) =>
          debug.record('headset', name, data);
        const { audioNow, headsetListenOnly: listenOnly } = liveDebugChannel;
        const learner = new LearnTheHeadset({ record, listenOnly, audioNow });
        void quietly(async () => {
          learner.headset = await AudioRouteController.instance.connectedBluetoothHeadset();
        });
        const test = new QuickHeadsetTest({
          audioNow,
          learner,
          practice: sos.practising,
          sessionCode,
          record,
          cancelSos: cancelHeadsetSos,
          onDone,
        });
        watching.add(debug.rows.subscribe((row) => test.see(row)));
        const leftAlone = appLifecycle.pipe(filter((state) => state === 'paused' || state === 'detached'));
        this.test = test;
        test.start();
        watching.add(leftAlone.subscribe(() => void test.stop('app_paused')));
        this.changes.countUp();
      });
    } finally {
      watching.unsubscribe();
      sos.endPractice(practice);
      void liveDebugChannel.keepScreenOn(false);
      void liveDebugChannel.headsetListenOnly(false);
    }
  }
}

const liveCode = (): string | null => debug.session?.code ?? null;

function verdictOf(result: QuickTestResult, summary: PressSummary): string {
  if (QuickTestResult.verdict(result) === 'good') return 'good';
  return summary.arrived > 0 ? 'some_lost' : 'none_arrived';
}

/** In the place of somebody who has not done it in time. */
async function cancelHeadsetSos(): Promise<boolean> {
  const cancelled = await SosFromTheHeadset.instance
    .cancelIfCounting({ byThePerson: false })
    .catch(() => false);
  debug.record('sos', 'sos.quick_test_cancelled', { cancelled });
  return cancelled;
}
