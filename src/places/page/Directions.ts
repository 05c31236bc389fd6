import { BehaviorSubject } from 'rxjs';
import type { PositionFix } from '../../host/PositionFix.ts';
import { readPosition } from '../../host/readPosition.ts';
import { CurrentPlace } from '../CurrentPlace.ts';

export interface DirectionsState {
  readonly isOn: boolean;
  readonly myPlace: PositionFix | null;
  /** Why they did not start. */
  readonly message: string;
}

const off: DirectionsState = { isOn: false, myPlace: null, message: '' };
const refreshEvery = 4000;

const whyNot = {
  refused: 'This app has not been allowed to know where you are.',
  refusedForGood:
    'This app has been refused your location for good. Turn it back on in the app settings to be shown the way there.',
  off: 'Turn location on to be shown the way there.',
  failed: 'This device would not say where it is just now.',
};

/** Where the person is, kept current while they are shown the way to a place. */
export class Directions {
  readonly state = new BehaviorSubject(off);

  /** Each start and stop is a new turn. What was read for an earlier one is dropped. */
  private turn = 0;
  private timer: ReturnType<typeof setInterval> | undefined;

  /** Gives the first position, unless there is none or it is no longer wanted. */
  async start(): Promise<PositionFix | null> {
    this.stop();
    const { turn } = this;
    this.state.next({ ...off, isOn: true });
    const place = await CurrentPlace.read();
    if (turn !== this.turn) return null;
    if (place.outcome !== 'ok') {
      this.state.next({ ...off, message: whyNot[place.outcome] });
      return null;
    }
    this.state.next({ isOn: true, myPlace: place.fix, message: '' });
    this.timer = setInterval(() => void this.refresh(turn), refreshEvery);
    return place.fix;
  }

  stop(): void {
    this.turn++;
    clearInterval(this.timer);
    this.state.next(off);
  }

  private async refresh(turn: number): Promise<void> {
    const { fix } = await readPosition({ accuracy: 'high' });
    if (turn !== this.turn || !fix) return;
    this.state.next({ isOn: true, myPlace: fix, message: '' });
  }
}
