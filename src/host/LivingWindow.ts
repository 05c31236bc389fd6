import {
  BehaviorSubject,
  EMPTY,
  filter,
  firstValueFrom,
  fromEvent,
  map,
  Subject,
  takeUntil,
  timeout,
  timer,
} from 'rxjs';
import { ago } from './ago.ts';
import { appLifecycle } from './appLifecycle.ts';
import { inAndroidHost } from './inAndroidHost.ts';
import type { LivingLock, LivingMarkHoldsFor } from './notifications/workerWords.ts';
import { onceQuietFor } from './onceQuietFor.ts';

const name: LivingLock = 'corvane_living_window';
const answersWithin = 2_000;
/** On a slow network a page runs on for some seconds before it is loaded again. */
const leavesWithin = 10_000;
/** A page that has just closed may hold the lock for another moment. */
const closingTakes = 200;
/** On a slow network, a page that is loaded again may need so long for `beforeTheApp.js`, which keeps its place. */
const reloadTakes = 5_000;
const looksEvery = 200;
/** One step in the history may be followed by others. */
const stepsTake = 200;
const markHoldsFor: LivingMarkHoldsFor = 30_000;
/** Whoever comes back later has got help, or gone about other things, and may not expect to be heard. */
const goesOnWithin = 10 * 60_000;

/** What can't be taken away from the window that it runs in. */
export type Unmovable = 'call' | 'sos';

/** What windows tell each other. A living one that is frozen answers nothing. */
type Word = 'whatRunsThere' | 'leave' | 'left' | { runs: Unmovable | null };

/** `asking`: not known yet; a text says what keeps the app where it is, and null that it may come here. */
export type WhereTheAppLives = 'asking' | 'here' | { elsewhere: Unmovable | null };

/**
 * The app runs in one window of a browser at a time: whoever has the lock is it. The others show that it is open
 * elsewhere, and run nothing. On a phone the host has only one window.
 */
export class LivingWindow {
  static readonly instance = new LivingWindow();

  readonly where = new BehaviorSubject<WhereTheAppLives>('asking');
  /** The app goes on in another window, so this one ends without a goodbye to the server. */
  goesOnElsewhere = false;
  /** What runs here that must not be cut off. `app/start.ts` fills it in. */
  runs: () => Unmovable | null = () => null;

  private windows: BroadcastChannel | undefined;
  private readonly taken = new Subject<void>();
  private lock: object | null = null;
  /** When the page before this one was left, if that was living. */
  private leftAt = 0;

  /**
   * The app ran in this window a moment ago: whoever uses it has only loaded the page again, and is where they were. They
   * may have to wait until they are let in, and no microphone opens by itself after that.
   */
  get isLoadedAgain(): boolean {
    return ago(this.leftAt) < goesOnWithin;
  }

  /** Done when the app may run here. */
  async open(): Promise<void> {
    if (!inAndroidHost && navigator.locks) {
      this.windows = new BroadcastChannel(name);
      // `beforeTheApp.js` has kept the place until now, and lets go of it during the first question.
      window.dispatchEvent(new Event(name));
      let isFree = (await this.isFree()) || (await this.isFree());
      if (!isFree) {
        await firstValueFrom(timer(closingTakes));
        isFree = await this.isFree();
      }
      const leftAt = leftLivingAt();
      const isOurs = isFree || (ago(leftAt) < markHoldsFor && (await this.takeOver()));
      if (isOurs) this.leftAt = leftAt;
      // Not earlier: the page may be loaded again before it is back.
      sessionMarks()?.removeItem(name);
      if (!isOurs) await this.wait();
      this.live();
    }
    this.where.next('here');
  }

  async bringItHere(): Promise<void> {
    if (this.goesOnElsewhere) location.reload();
    else if (await this.takeOver()) this.taken.next();
  }

  /** Until the living window closes, or the person takes the app from it. */
  private async wait(): Promise<void> {
    const looking = timer(0, answersWithin).subscribe(async () => {
      const answer = await this.ask('whatRunsThere');
      if (this.where.value !== 'here') this.where.next({ elsewhere: runsIn(answer) });
    });
    await Promise.race([firstValueFrom(this.taken), this.inherit()]);
    looking.unsubscribe();
  }

  /** Without an `AbortSignal`: where that fires before the browser has noted the request, Chromium waits for ever. */
  private isFree(): Promise<boolean> {
    return this.request({ ifAvailable: true });
  }

  /** Waits until the living window has gone for good. */
  private async inherit(): Promise<void> {
    do {
      // Another window may take it in that moment.
      await navigator.locks.request(name, () => {}).catch(() => {});
    } while (!(await this.staysFree()) || !(await this.isFree()));
  }

  /** A page that is only loaded again comes back for its place. */
  private async staysFree(): Promise<boolean> {
    const since = Date.now();
    while (ago(since) < reloadTakes) {
      await firstValueFrom(timer(looksEvery));
      const { held = [] } = await navigator.locks.query();
      if (held.some((lock) => lock.name === name)) return false;
    }
    return true;
  }

  /** False while something runs there that must not be cut off. A frozen window has no say. */
  private async takeOver(): Promise<boolean> {
    const answer = await this.ask('leave');
    const elsewhere = runsIn(answer);
    if (elsewhere) this.where.next({ elsewhere });
    else this.lock = null;
    return !elsewhere && this.request({ steal: true });
  }

  private request(options: LockOptions): Promise<boolean> {
    const mine = {};
    return new Promise((resolve) => {
      const keep = (lock: Lock | null) => {
        if (lock) this.lock = mine;
        resolve(lock !== null);
        return lock && new Promise<never>(() => {});
      };
      // Once it is ours, it only ends because another window takes it.
      navigator.locks.request(name, options, keep).catch((error: Error) => {
        // A browser that keeps no data refuses every lock, which says nothing of other windows.
        resolve(error.name === 'SecurityError');
        if (this.lock !== mine) return;
        this.lock = null;
        if (this.where.value === 'here') this.leave();
      });
    });
  }

  private live(): void {
    this.heard.subscribe((word) => {
      if (this.goesOnElsewhere || (word !== 'whatRunsThere' && word !== 'leave')) return;
      const runs = this.runs();
      this.say({ runs });
      if (word === 'leave' && !runs) this.leave();
    });
    window.addEventListener('pagehide', () => {
      // Everything that listens before has begun to save by now.
      if (this.goesOnElsewhere) this.say('left');
      else sessionMarks()?.setItem(name, String(Date.now()));
    });
    // Presses on notifications come to this window.
    void navigator.serviceWorker?.ready.then(({ active }) => active?.postMessage(name));
  }

  /** What ends a closed page ends everything here too. Loaded again, it shows where the app is. */
  private leave(): void {
    if (this.goesOnElsewhere) return;
    this.goesOnElsewhere = true;
    // What was just written is saved while its screens are there. The reload may take long, and nothing may begin here.
    appLifecycle.next('detached');
    this.where.next({ elsewhere: null });
    location.reload();
    // A page that closes just then steps back in the history, which puts an end to that.
    fromEvent(navigation, 'currententrychange')
      .pipe(takeUntil(timer(leavesWithin)), onceQuietFor(stepsTake))
      .subscribe(() => location.reload());
  }

  private get heard() {
    if (!this.windows) return EMPTY;
    return fromEvent<MessageEvent<Word>>(this.windows, 'message').pipe(map(({ data }) => data));
  }

  private say(word: Word): void {
    this.windows?.postMessage(word);
  }

  /** Null when nothing answers. */
  private ask(question: 'whatRunsThere' | 'leave'): Promise<Word | null> {
    const answer = this.heard.pipe(
      filter((word) => word === 'left' || typeof word === 'object'),
      timeout({ first: answersWithin, each: leavesWithin }),
      // A page with nothing to keep it answers at once, but has gone only when it says `left`.
      filter((word) => question !== 'leave' || word === 'left' || word.runs !== null),
    );
    const heard = firstValueFrom(answer).catch(() => null);
    this.say(question);
    return heard;
  }
}

const runsIn = (answer: Word | null): Unmovable | null =>
  answer !== null && typeof answer === 'object' ? answer.runs : null;

/** A page that was living when it was left has its place back. A copy of its tab has no mark: it was still open. */
const leftLivingAt = () => Number(sessionMarks()?.getItem(name));

/** A browser may refuse `sessionStorage` and store everything else. */
function sessionMarks(): Storage | null {
  try {
    return sessionStorage;
  } catch {
    return null;
  }
}
