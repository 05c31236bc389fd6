import { BehaviorSubject, type Subscription } from 'rxjs';
import { ago } from '../../host/ago.ts';
import { appLifecycle } from '../../host/appLifecycle.ts';
import { SteadyPoll } from '../../network/SteadyPoll.ts';

const pause = 10_000;

/** Asks again and again whether somebody who waits has been let in, so that they need not. */
export class ApprovalWatch {
  readonly checking = new BehaviorSubject(false);
  readonly lastChecked = new BehaviorSubject<Date | null>(null);

  private readonly ask: () => Promise<boolean>;
  private readonly poll = new SteadyPoll({ every: pause, round: () => this.checkNow(), atStart: false });
  private returns: Subscription | undefined;

  /** Given what asks the server; it says whether there was an answer. */
  constructor(ask: () => Promise<boolean>) {
    this.ask = ask;
  }

  /** Somebody has just asked: the first check comes after a pause. */
  start(): void {
    this.stop();
    this.lastChecked.next(new Date());
    this.poll.start();
    // Timers hardly run while the page is hidden.
    this.returns = appLifecycle.subscribe((state) => {
      if (state === 'resumed' && this.isDue()) void this.checkNow();
    });
  }

  stop(): void {
    this.poll.stop();
    this.returns?.unsubscribe();
  }

  async checkNow(): Promise<void> {
    if (this.checking.value) return;
    this.checking.next(true);
    try {
      if (await this.ask()) this.lastChecked.next(new Date());
    } finally {
      this.checking.next(false);
    }
  }

  private isDue(): boolean {
    return ago(Number(this.lastChecked.value)) >= pause;
  }
}
