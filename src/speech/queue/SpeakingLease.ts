import { firstValueFrom, interval, type Subscription, timer } from 'rxjs';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';

const aliveKey = 'speech_app_alive_at';
const leaseKey = 'speech_visitor_lease';
const aliveFor = 15_000;
const heldFor = 5000;
const renewedEvery = 1000;
const checkedAfter = 120;

/** Who speaks: the app while it is alive, else the one page in the background that holds the lease. */
export class SpeakingLease {
  private readonly me = `copy-${crypto.randomUUID()}`;
  private readonly store: SharedPrefsStorageService;
  private readonly now: () => number;

  constructor(store: SharedPrefsStorageService, now: () => number) {
    this.store = store;
    this.now = now;
  }

  /** Null while no page holds it. */
  get holder(): string | null {
    const [, name = null, at] = /^(.+)\|(\d+)$/.exec(this.store.getStringValue(leaseKey) ?? '') ?? [];
    return Math.abs(this.now() - Number(at)) < heldFor ? name : null;
  }

  async sayTheAppIsAlive(): Promise<void> {
    await this.store.setIntValue(aliveKey, this.now()).catch(() => {});
  }

  /** Reads the whole store anew for it. */
  async isTheAppAlive(): Promise<boolean> {
    await this.store.reload().catch(() => {});
    const at = this.store.getIntValue(aliveKey);
    return at >= 1 && Math.abs(this.now() - at) < aliveFor;
  }

  /** Null when another speaks. The lease is held until the subscription is ended. */
  async take(whenTheAppComes: () => void): Promise<Subscription | null> {
    if ((await this.isTheAppAlive()) || (this.holder ?? this.me) !== this.me) return null;
    await this.write();
    // Of two that wrote in the same moment, the one whose name has stayed goes on.
    await firstValueFrom(timer(checkedAfter));
    if ((await this.isTheAppAlive()) || this.holder !== this.me) return null;

    const held: Subscription = interval(renewedEvery).subscribe(async () => {
      const isAlive = await this.isTheAppAlive();
      if (held.closed) return;
      if (isAlive) whenTheAppComes();
      else await this.write();
    });
    held.add(() => void this.store.removeKey(leaseKey).catch(() => {}));
    return held;
  }

  private write(): Promise<void> {
    return this.store.setStringValue(leaseKey, `${this.me}|${this.now()}`).catch(() => {});
  }
}
