/*
 * Finds out whether a Bluetooth headset gives exactly one press per tap while its microphone link
 * is open. open starts the check on the phone and then a poll; each look compares the phone's
 * running press count with a baseline and moves the stage on: opening, quiet, then tapping and
 * settling for up to three taps. The first stage that goes wrong, or the third good tap, leads to
 * finish, which stops the check, judges it, stores the verdict and publishes it. The subscription
 * `running` doubles as the sign that the run is over, so it is looked at after an await.
 */
import { BehaviorSubject, Subscription } from 'rxjs';
import { LiveDebug } from '../../diagnostics/LiveDebug.ts';
import { SteadyPoll } from '../../network/SteadyPoll.ts';
import { AudioRouteController } from '../../voice/AudioRouteController.ts';
import { HeadsetMicCheckResult } from '../../voice/HeadsetMicCheckResult.ts';
import { TheHeadsetMicCheck } from '../../voice/TheHeadsetMicCheck.ts';

const obstacles = ['no_headset', 'busy', 'not_android', 'error'] as const;

type RunningStage = 'opening' | 'quiet' | 'tapping' | 'settling';

export type MicCheckProgress =
  /** `taps`: how many presses the phone saw for each tap that was asked for. */
  | { readonly stage: RunningStage; readonly taps: readonly number[] }
  | { readonly stage: 'done'; readonly verdict: HeadsetMicCheckResult }
  | { readonly stage: 'cannot'; readonly reason: (typeof obstacles)[number] };

type Audio = Pick<AudioRouteController, 'connectedBluetoothHeadset' | 'rememberHeadsetMicCheck'>;
type Check = Pick<TheHeadsetMicCheck, 'start' | 'state' | 'stop'>;

export const tapsAsked = 3;
const tickEvery = 250;
/**
 * In milliseconds. `opening` and `tapping` are limits, cut short by the link or by a press;
 * `quiet` and `settling` run their full time, so that a stray or second press still gets counted.
 */
const lasts: Record<RunningStage, number> = { opening: 8000, quiet: 3000, tapping: 10_000, settling: 1500 };

/** One check of a headset: its microphone opens, the person keeps still, and then taps three times. */
export class HeadsetMicCheckRun {
  readonly progress = new BehaviorSubject<MicCheckProgress>({ stage: 'opening', taps: [] });

  private readonly check: Check;
  private readonly audio: Audio;
  private readonly running = new Subscription();
  private headset = '';
  private stage: RunningStage = 'opening';
  private stageFrom = 0;
  private taps: readonly number[] = [];
  private pressesWhileStill = 0;
  /** The presses that were seen before this tap was asked for. */
  private baseline = 0;

  constructor(check: Check = TheHeadsetMicCheck.instance, audio: Audio = AudioRouteController.instance) {
    this.check = check;
    this.audio = audio;
  }

  async open(): Promise<void> {
    const headset = await this.audio.connectedBluetoothHeadset();
    if (this.running.closed) return;
    if (headset === null) return this.cannotStart('no_headset');
    this.headset = headset;
    const answer = await this.check.start();
    if (this.running.closed) return;
    if (answer !== 'ready') return this.cannotStart(answer);
    this.enter('opening');
    new SteadyPoll({ every: tickEvery, round: () => this.look(), atStart: false }).startFor(this.running);
  }

  /** No check is left running on the phone. */
  async close(): Promise<void> {
    this.running.unsubscribe();
    await this.check.stop();
  }

  /**
   * The log gets the answer as it came, while the progress shows one that isn't among `obstacles`
   * as `error`.
   */
  private cannotStart(why: string): void {
    this.running.unsubscribe();
    LiveDebug.instance.record('headset', 'mic_check_not_started', { why });
    this.progress.next({ stage: 'cannot', reason: obstacles.find((one) => one === why) ?? 'error' });
  }

  private enter(stage: RunningStage): void {
    this.stage = stage;
    this.stageFrom = performance.now();
    this.progress.next({ stage, taps: this.taps });
  }

  private async look(): Promise<void> {
    const state = await this.check.state();
    if (this.running.closed) return;
    // Without a state there is nothing to judge: the run ends as `busy` and no verdict is stored,
    // so an interrupted check doesn't count against the headset.
    if (!state) return this.cannotStart('busy');
    const { linkUp, seen } = state;
    const presses = seen - this.baseline;
    if (this.stage === 'opening' && linkUp) this.enter('quiet');
    else if (this.stage === 'tapping' && presses > 0) this.enter('settling');
    else if (performance.now() - this.stageFrom >= lasts[this.stage]) this.endTheStage(presses);
  }

  private endTheStage(presses: number): void {
    const { stage } = this;
    if (stage === 'quiet') this.pressesWhileStill = presses;
    else if (stage !== 'opening') this.taps = [...this.taps, Math.max(0, presses)];
    // In `settling` the count still runs from before the tap, so it holds the press that ended
    // `tapping` and any that followed. With baseline 1 and seen 3, presses is 2: the tap is
    // recorded as 2 and the check ends. A `tapping` stage that times out records 0 and ends it
    // too.
    const wentWell = stage === 'quiet' ? presses === 0 : stage === 'settling' && presses === 1;
    // Brings the baseline level with `seen`, so that the next tap counts from zero.
    this.baseline += presses;
    if (wentWell && this.taps.length < tapsAsked) this.enter('tapping');
    else void this.finish();
  }

  private async finish(): Promise<void> {
    // Ends the poll before the fields are read, so that no later look can change what is judged.
    await this.close();
    const { headset, stage, taps, pressesWhileStill } = this;
    const verdict = TheHeadsetMicCheck.judge(new Date(), stage !== 'opening', taps, pressesWhileStill);
    LiveDebug.instance.record('headset', 'mic_check_result', {
      headset,
      ...HeadsetMicCheckResult.toJson(verdict),
    });
    await this.audio.rememberHeadsetMicCheck(headset, verdict);
    this.progress.next({ stage: 'done', verdict });
  }
}
