import { BehaviorSubject } from 'rxjs';
import { timeUntil } from '../../host/timeUntil.ts';

/** The wait before the next text may be sent, in whole seconds. */
export class Cooldown {
  readonly state = new BehaviorSubject({ left: 0, length: 0 });
  private timer: ReturnType<typeof setInterval> | undefined;

  get isRunning(): boolean {
    return this.state.value.left > 0;
  }

  start(seconds: number): void {
    if (seconds <= 0) return;
    clearInterval(this.timer);
    // By the clock, since the timers of a hidden page stand nearly still.
    const end = Date.now() + seconds * 1000;
    this.state.next({ left: seconds, length: seconds });
    this.timer = setInterval(() => {
      const left = Math.round(timeUntil(end) / 1000);
      if (left > 0) this.state.next({ left: Math.min(left, seconds), length: seconds });
      else this.stop();
    }, 1000);
  }

  stop(): void {
    clearInterval(this.timer);
    this.state.next({ left: 0, length: 0 });
  }
}
