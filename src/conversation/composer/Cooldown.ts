import { BehaviorSubject } from 'rxjs';
import { ago } from '../../host/ago.ts';

/** The wait before the next text may be sent, in whole seconds. */
export class Cooldown {
  readonly state = new BehaviorSubject({ left: 0, length: 0 });
  /** It runs, and the server refuses whatever is sent before its end. */
  isTheServers = false;
  private timer: ReturnType<typeof setInterval> | undefined;

  get isRunning(): boolean {
    return this.state.value.left > 0;
  }

  start(seconds: number, { isTheServers }: { isTheServers: boolean }): void {
    if (seconds <= 0) return;
    this.isTheServers = isTheServers;
    clearInterval(this.timer);
    // By the clock, since the timers of a hidden page stand nearly still.
    const began = Date.now();
    this.state.next({ left: seconds, length: seconds });
    this.timer = setInterval(() => {
      const left = Math.round(seconds - ago(began) / 1000);
      if (left > 0) this.state.next({ left, length: seconds });
      else this.stop();
    }, 1000);
  }

  stop(): void {
    clearInterval(this.timer);
    this.isTheServers = false;
    this.state.next({ left: 0, length: 0 });
  }
}
