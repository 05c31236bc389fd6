import { CallWatchService } from '../calls/CallWatchService.ts';
import { AlertCentre } from './centre/AlertCentre.ts';

const saidEvery = 6_000;

/** Says again and again that somebody looks at the app: an app that was killed can't say that nobody does. */
export class OnScreen {
  private timer: ReturnType<typeof setInterval> | undefined;

  keepSaying(): void {
    this.stop();
    say();
    this.timer = setInterval(say, saidEvery);
  }

  /** Nobody looks at it any more. */
  stopSaying(): void {
    this.stop();
    void CallWatchService.setForeground(false);
  }

  stop(): void {
    clearInterval(this.timer);
  }
}

function say(): void {
  void CallWatchService.setForeground(true);
  AlertCentre.instance.setOnScreen(true);
}
