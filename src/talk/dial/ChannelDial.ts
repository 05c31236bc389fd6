import { BehaviorSubject } from 'rxjs';

/** Calls `at` with how far it is, from 0 to 1, and `end` when it is over. Gives what stops it early. */
export type Glide = (ms: number, at: (share: number) => void, end: () => void) => () => void;

export interface ChannelDialHooks {
  /** The wheel came to rest on another channel. False when the person stays where they are. */
  readonly onSwitchTo: (index: number) => Promise<boolean>;
  /** Another channel passes under the needle while somebody turns the wheel. */
  readonly onTick: () => void;
  readonly glide: Glide;
}

export interface DialState {
  /** The item under the needle. The wheel has no ends, so the number goes on beyond the last channel. */
  readonly item: number;
  /** Somebody is being asked whether they really want to switch. */
  readonly isSwitching: boolean;
}

const alignMs = 320;
/** How far a wheel that is let go of runs on, in milliseconds at its speed. */
const runsOnFor = 220;

/** The wheel of the channel tuner: it turns, comes to rest on a channel, and swings back where that is refused. */
export class ChannelDial {
  /** In channels; between two of them it is a fraction. */
  readonly position: BehaviorSubject<number>;
  readonly state: BehaviorSubject<DialState>;

  private readonly hooks: ChannelDialHooks;
  private count: number;
  /** The channel that the dial stands for. */
  private tuned: number;
  private isAligning = false;
  private stopGliding = () => {};

  constructor(hooks: ChannelDialHooks, count: number, tuned: number) {
    this.hooks = hooks;
    this.count = count;
    this.tuned = tuned;
    this.position = new BehaviorSubject(tuned);
    this.state = new BehaviorSubject<DialState>({ item: tuned, isSwitching: false });
  }

  /** The channels are others now, or another one was chosen elsewhere. A question that is open goes first. */
  follow(count: number, tuned: number): void {
    if (this.state.value.isSwitching || (count === this.count && tuned === this.tuned)) return;
    const isSameRing = count === this.count;
    this.count = count;
    this.tuned = tuned;
    this.alignTo(tuned, isSameRing ? alignMs : 0);
  }

  grab(): void {
    this.stopGliding();
    this.isAligning = false;
  }

  turn(by: number): void {
    this.turnTo(this.position.value + by);
  }

  /** `speed` in channels a millisecond. */
  letGo(speed = 0): void {
    const farthest = this.count / 2;
    const runsOn = Math.min(Math.max(speed * runsOnFor, -farthest), farthest);
    const goal = Math.round(this.position.value + runsOn);
    const distance = Math.abs(goal - this.position.value);
    this.glideTo(goal, Math.min(160 + distance * 90, 700), () => void this.rest());
  }

  dispose(): void {
    this.stopGliding();
  }

  private async rest(): Promise<void> {
    const index = channelAt(this.state.value.item, this.count);
    if (this.state.value.isSwitching || index === this.tuned) return;
    this.change({ isSwitching: true });
    const isSwitched = await this.hooks.onSwitchTo(index);
    if (isSwitched) this.tuned = index;
    else this.alignTo(this.tuned);
    this.change({ isSwitching: false });
  }

  private alignTo(index: number, ms = alignMs): void {
    const { item } = this.state.value;
    this.isAligning = true;
    this.glideTo(item + shortestDelta(channelAt(item, this.count), index, this.count), ms, () => {
      this.isAligning = false;
    });
  }

  private glideTo(goal: number, ms: number, end: () => void): void {
    this.stopGliding();
    const from = this.position.value;
    const at = (share: number) => this.turnTo(from + (goal - from) * (1 - (1 - share) ** 3));
    this.stopGliding = this.hooks.glide(ms, at, end);
  }

  private turnTo(position: number): void {
    this.position.next(position);
    const item = Math.round(position);
    if (item === this.state.value.item) return;
    this.change({ item });
    if (!this.isAligning) this.hooks.onTick();
  }

  private change(change: Partial<DialState>): void {
    this.state.next({ ...this.state.value, ...change });
  }
}

/** Which of so many channels an item of the wheel stands for. */
export const channelAt = (item: number, count: number): number =>
  count === 0 ? 0 : ((item % count) + count) % count;

/** Half a ring is as far one way as the other; then it goes the way that the numbers say. */
export function shortestDelta(from: number, to: number, count: number): number {
  const delta = to - from;
  if (count <= 1) return delta;
  if (delta > count / 2) return delta - count;
  return delta < -count / 2 ? delta + count : delta;
}
