import { BootstrapRouteGuard } from '../../account/BootstrapRouteGuard.ts';
import { isSignedIn } from '../../account/session/isSignedIn.ts';
import { CallWatchService } from '../../calls/CallWatchService.ts';
import { CustomerCallService } from '../../calls/CustomerCallService.ts';
import { CallNotifications } from '../../calls/notices/CallNotifications.ts';
import { hasARingOutlivedItsCall, lastRingId, ringsHere } from '../../calls/notices/writtenRing.ts';
import { ago } from '../../host/ago.ts';
import { traceOnDevice } from '../../host/traceOnDevice.ts';
import { quietly } from '../../network/quietly.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { ringUnlessItRings } from './ringUnlessItRings.ts';

const usualWait = 5_000;
const longestWait = 60_000;
const saysAwayEvery = 300_000;

const trace = (text: string) => traceOnDevice('CorvaneWatch', text);

/** What the watch sees to in the app's place, besides calls. */
export interface WatchErrands {
  renewTrust(): Promise<unknown>;
  sayWhatWasLeftBehind(): Promise<unknown>;
  sendComingAndGoing(): Promise<unknown>;
  sayAway(): Promise<unknown>;
  hearWhatTheyMay(): Promise<unknown>;
  announceWhatWasMissed(): Promise<unknown>;
  withdrawAnSosThatIsOver(): Promise<unknown>;
}

/** Keeps the phone reachable while the app is not on screen. It shares nothing with the app but what is stored. */
export class CallWatch {
  /** Before the next pass. */
  wait = usualWait;

  private readonly store: SharedPrefsStorageService;
  private readonly errands: WatchErrands;
  private lastAway = Number.NEGATIVE_INFINITY;

  constructor(store: SharedPrefsStorageService, errands: WatchErrands) {
    this.store = store;
    this.errands = errands;
  }

  /** Never fails. */
  async pass(): Promise<void> {
    try {
      await this.look();
    } catch (error) {
      trace(`the pass failed: ${error}`);
      this.backOff();
    }
  }

  private async look(): Promise<void> {
    if (await this.isTheAppOnScreen()) {
      this.lastAway = Number.NEGATIVE_INFINITY;
      this.wait = usualWait;
      return;
    }
    const isSigningOut = BootstrapRouteGuard.whoIsSigningOut(this.store) !== null;
    if (!isSigningOut) void this.errands.sayWhatWasLeftBehind();
    if (isSigningOut || !(await isSignedIn(this.store))) {
      this.wait = usualWait;
      return;
    }
    // Otherwise nothing could be asked after some weeks in which nobody opens the app.
    void this.errands.renewTrust();
    // A server may be slow, and reading aloud takes its time: neither a call nor the next catch-up waits for that.
    void quietly(() => this.errands.sendComingAndGoing());
    if (ago(this.lastAway) > saysAwayEvery) {
      this.lastAway = Date.now();
      void quietly(() => this.errands.sayAway());
      void quietly(() => this.errands.hearWhatTheyMay());
    }
    this.errands.announceWhatWasMissed().catch((error) => trace(`could not catch up: ${error}`));
    void quietly(() => this.errands.withdrawAnSosThatIsOver());
    await this.lookForACall();
  }

  private async lookForACall(): Promise<void> {
    const { store } = this;
    const rangBefore = lastRingId(store);
    const { call, reachable, error } = await new CustomerCallService({ store }).incoming();
    if (reachable) this.wait = usualWait;
    if (await this.isTheAppOnScreen()) return;
    if (!reachable) return this.couldNotAsk(error);

    // A ring that was raised or taken down meanwhile is newer than this answer.
    if (lastRingId(store) !== rangBefore) return;
    if (call && ringsHere(store, call)) await ringUnlessItRings(call, store);
    else if (rangBefore) await CallNotifications.instance.takeDownRingAndSayIfNobodyGotToIt(store);
  }

  private async couldNotAsk(why: string): Promise<void> {
    if (hasARingOutlivedItsCall(this.store)) {
      trace(`could not ask (${why}); the ring had outlived a call`);
      await CallNotifications.instance.takeDownRingAndSayIfNobodyGotToIt(this.store);
    } else {
      trace(`could not ask (${why}); left the ring alone`);
      this.backOff();
    }
  }

  private async isTheAppOnScreen(): Promise<boolean> {
    await this.store.reload();
    return CallWatchService.isTheAppOnScreen(this.store);
  }

  private backOff(): void {
    this.wait = Math.min(this.wait * 2, longestWait);
  }
}
