import { BehaviorSubject, merge, Subject, switchMap } from 'rxjs';
import type { AccountEvent } from '../account/profile/AccountEvent.ts';
import { CustomerProfileService } from '../account/profile/CustomerProfileService.ts';
import { OwnProfileSignal } from '../account/profile/OwnProfileSignal.ts';
import type { AccountVisit } from '../account/visit/AccountVisit.ts';
import { perVisit } from '../account/visit/perVisit.ts';
import { prefs } from '../storage/SharedPrefsStorageService.ts';
import { WhatHappenedStore } from './store/WhatHappenedStore.ts';

/** What happened to an account: at first as it was kept, then as the server says, for its page and the news mark. */
export class AccountEvents {
  static readonly of = perVisit((visit) => new AccountEvents(visit));

  readonly latest: BehaviorSubject<readonly AccountEvent[]>;
  readonly hasUnseen: BehaviorSubject<boolean>;
  private readonly store: WhatHappenedStore;
  private readonly asked = new Subject<void>();

  private constructor({ scopeId }: AccountVisit) {
    this.store = new WhatHappenedStore(prefs(), scopeId);
    this.latest = new BehaviorSubject<readonly AccountEvent[]>(this.store.kept);
    this.hasUnseen = new BehaviorSubject(this.store.hasUnseen);
  }

  /** Asks now, and whenever something about the account has changed. */
  start(during: AccountVisit): void {
    const service = new CustomerProfileService(prefs());
    const answers = merge(OwnProfileSignal.revision, this.asked).pipe(switchMap(() => service.myRecord()));
    during.add(answers.subscribe((events) => void this.take(events)));
  }

  refresh(): void {
    this.asked.next();
  }

  /** The person has them before their eyes. */
  async noteSeen(): Promise<void> {
    const newest = Math.max(0, ...this.latest.value.map(({ id }) => id));
    await this.store.noteSeen(newest);
    this.hasUnseen.next(this.store.hasUnseen);
  }

  private async take(events: readonly AccountEvent[]): Promise<void> {
    // A failure reads as an empty answer.
    if (events.length === 0) return;
    await this.store.keep(events);
    this.hasUnseen.next(this.store.hasUnseen);
    this.latest.next(events);
  }
}
