import { onTestFinished, vi } from 'vitest';
import '../../ui/texts/homeTexts.ts';
import { sessionInTest } from '../../channel/session/SessionInTest.fixture.ts';
import { SosFromTheHeadset } from '../../channel/sos/SosFromTheHeadset.ts';
import { hooksToTheSos } from '../../channel/sos/SosInTest.fixture.ts';
import { LiveDebug } from '../../diagnostics/LiveDebug.ts';
import type { LiveDebugEvent } from '../../diagnostics/LiveDebugEvent.ts';
import { liveDebugChannel } from '../../host/channels/liveDebugChannel.ts';
import { getIt } from '../../services.ts';
import { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { VoiceTrace } from '../../voice/VoiceTrace.ts';
import { rowsOf } from './HeadsetRows.fixture.ts';
import { LearnTheHeadset } from './LearnTheHeadset.ts';
import { QuickHeadsetTest, type QuickTestParts } from './QuickHeadsetTest.ts';
import type { Gesture } from './records/Gesture.ts';
import type { QuickStep } from './records/QuickStep.ts';
import type { QuickTestResult } from './records/QuickTestResult.ts';

/** What a gesture sends: the second tap comes 300 ms after the first. */
const tap = 'HEADSETHOOK:D@0 HEADSETHOOK:U@80';
const twoTaps = `${tap} HEADSETHOOK:D@300 HEADSETHOOK:U@380`;
const usualHeadset: Record<Gesture, string> = { one: tap, two: twoTaps, hold: '' };

interface Circumstances extends Partial<QuickTestParts> {
  headset?: Record<Gesture, string>;
  /** The phone leaves the headset's buttons alone while the test learns them. */
  canListenOnly?: boolean;
}

/**
 * For tests: a quick test, and a person with a headset. Log and SOS are the real ones. The phone reports the edges of a
 * press only when the log asks for them, so up to half a second late.
 */
export async function headsetInTest({
  headset = usualHeadset,
  canListenOnly = true,
  ...more
}: Circumstances = {}) {
  vi.useFakeTimers();
  vi.spyOn(console, 'debug').mockReturnValue();
  const channel = await sessionInTest();
  await getIt.builtNow(SharedPrefsStorageService, async () => channel.store);

  const log = new LiveDebug();
  const sos = new SosFromTheHeadset();
  const callsForHelp: number[] = [];
  const results: QuickTestResult[] = [];
  const hostRows: LiveDebugEvent[] = [];
  let listensOnly = false;
  let isTalking = false;
  let presses = 0;
  const practice = more.practice ?? true;
  if (practice) sos.beginPractice(300);
  channel.session.sos.takeUp('ada');
  sos.hooks = hooksToTheSos(channel);
  channel.events.ownSos.subscribe(({ kind }) => {
    if (kind === 'sending') callsForHelp.push(Date.now());
  });
  vi.spyOn(liveDebugChannel, 'drain').mockImplementation(async () => ({ events: hostRows.splice(0) }));

  const {
    record = (name, data) => log.record('headset', name, data),
    audioNow = async () => ({ sco_on: false }),
  } = more;
  const learner = new LearnTheHeadset({
    record,
    audioNow,
    listenOnly: async (on) => {
      listensOnly = on && canListenOnly;
    },
  });
  const test = new QuickHeadsetTest({
    audioNow,
    learner,
    practice,
    sessionCode: () => 'K7P2',
    record,
    cancelSos: () => sos.cancelIfCounting(),
    onDone: (result) => results.push(result),
    ...more,
  });

  async function act(action: 'pttToggle' | 'headsetSos', corr: string): Promise<void> {
    log.pressReceived(action, corr, true);
    log.pressActing(action);
    if (action === 'headsetSos') {
      isTalking = false;
      await sos.raise();
    } else if (await sos.cancelIfCounting()) VoiceTrace.event('sos.headset_cancelled');
    else {
      isTalking = !isTalking;
      VoiceTrace.event('bloc.toggle_received', { becomes: isTalking ? 'start' : 'stop' });
      if (isTalking) VoiceTrace.event('transmit.start');
    }
  }

  const here = {
    test,
    sos,
    results,
    callsForHelp,
    pass: (ms: number) => vi.advanceTimersByTimeAsync(ms),
    /** Of the test itself. */
    rows: (row: string) => log.kept.filter(({ data }) => data.row === row).map(({ data }) => data),

    /** The person does it once, and the app acts on it. */
    does(gesture: Gesture): void {
      const now = Date.now();
      const corr = `press-${++presses}`;
      const edges = rowsOf(headset[gesture]);
      for (const row of edges) {
        // The app is told of the first edge.
        const about = { t: now + row.t, corr: row.t === 0 ? corr : null };
        setTimeout(() => hostRows.push({ ...row, ...about }), row.t);
      }
      const taps = edges.filter(({ data }) => data.edge === 'DOWN').length;
      if (taps === 0 || listensOnly) return;
      // After a first tap the phone waits whether there is a second.
      setTimeout(() => void act(taps === 1 ? 'pttToggle' : 'headsetSos', corr), 350);
    },

    /** Rows that reach the log late, or at once. Their times count from the opening of the latest try. */
    sends(story: string, late = 0): void {
      const from = test.current?.latest?.windowFrom ?? 0;
      for (const { t, cat, name, data } of rowsOf(story)) {
        setTimeout(() => log.record(cat, name, data, { t: from + t }), from + t + late - Date.now());
      }
    },

    /** The person does what is asked for, about once a second, until the test or this story is over. */
    async follows(isOver = (_step: QuickStep | null) => false): Promise<void> {
      while (test.phase === 'running' && !isOver(test.current)) {
        const { current, learning, settling, heard } = test;
        const { step, betweenSteps } = learner;
        if (learning && step && !betweenSteps && step.runs.length < step.asked) here.does(step.gesture);
        else if (current && !settling && !heard) here.does(current.gesture);
        await here.pass(1_130);
      }
    },
  };

  log.beginLocalCapture();
  const watching = log.rows.subscribe((row) => test.see(row));
  await here.pass(0);
  test.start();
  await here.pass(0);

  onTestFinished(async () => {
    await test.stop();
    watching.unsubscribe();
    log.endLocalCapture();
    channel.session.sos.accountLeft();
    getIt.clear();
    vi.useRealTimers();
    vi.restoreAllMocks();
  });
  return here;
}
