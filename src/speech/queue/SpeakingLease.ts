import { filter, firstValueFrom, interval, merge, type Observable, type Subscription, timer } from 'rxjs';
import { ago } from '../../host/ago.ts';
import { readObject } from '../../host/readers.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';

const leaseKey = 'speech_visitor_lease';
const heldFor = 5000;
const renewedEvery = 1000;
const answeredWithin = 120;
/** A page that was closed in the middle of a sentence never says that it is silent. */
const silentWithin = 1200;

/** Who speaks: the app while it runs, else the one page in the background that holds the lease. */
export class SpeakingLease {
  private readonly me = `copy-${crypto.randomUUID()}`;
  private readonly store: SharedPrefsStorageService;

  constructor(store: SharedPrefsStorageService) {
    this.store = store;
  }

  /** The page in the background that speaks, if any. */
  get holder(): string | null {
    const [, name = null, at] = /^(.+)\|(\d+)$/.exec(this.store.getStringValue(leaseKey) ?? '') ?? [];
    return ago(Number(at)) < heldFor ? name : null;
  }

  /**
   * For the app: until the subscription is ended, it says that it is here, now and to each page that asks. Messages
   * reach a page in the background at once, while its timers may run only once a minute.
   */
  speakAsTheApp(): Subscription {
    const answering = this.heard('whoSpeaks').subscribe(() => this.tell('theApp'));
    this.tell('theApp');
    return answering;
  }

  /** A page that speaks has heard of the app, and needs a moment to fall silent. */
  async untilFree(): Promise<void> {
    if (!this.holder) return;
    const freed = this.store.changedElsewhere.pipe(filter(() => !this.holder));
    await firstValueFrom(merge(freed, timer(silentWithin)));
  }

  /** Null when another page speaks. The lease is held until the subscription is ended. */
  async take(whenTheAppIsHere: () => void): Promise<Subscription | null> {
    await this.store.reload();
    if ((this.holder ?? this.me) !== this.me) return null;
    const held = this.heard('theApp').subscribe(whenTheAppIsHere);
    await this.write();
    this.tell('whoSpeaks');
    // Of two that wrote in the same moment, the one whose name has stayed goes on.
    await firstValueFrom(timer(answeredWithin));
    await this.store.reload();
    if (this.holder !== this.me) {
      held.unsubscribe();
      return null;
    }
    held.add(interval(renewedEvery).subscribe(() => void this.write()));
    held.add(() => void this.store.removeKey(leaseKey));
    return held;
  }

  private heard(word: 'whoSpeaks' | 'theApp'): Observable<unknown> {
    return this.store.toldByOthers.pipe(filter((told) => readObject(told)?.speech === word));
  }

  private tell(word: 'whoSpeaks' | 'theApp'): void {
    this.store.tellOthers({ speech: word });
  }

  private write(): Promise<void> {
    return this.store.setStringValue(leaseKey, `${this.me}|${Date.now()}`);
  }
}
