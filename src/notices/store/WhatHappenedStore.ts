/*
 * Keeps an account's events and the highest id seen as two stored values, each under a key scoped
 * to that account. Comparing the two tells whether anything is unseen.
 */
import { CustomerAccountScope } from '../../account/CustomerAccountScope.ts';
import { AccountEvent } from '../../account/profile/AccountEvent.ts';
import { readJson, readList, readObject } from '../../host/readers.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import type { PlainKey } from '../../storage/StoredKey.ts';

const keptAtMost = 120;

/** The latest of what happened to one account, so that the notices page has it at once and without a network. */
export class WhatHappenedStore {
  private readonly store: SharedPrefsStorageService;
  private readonly eventsKey: PlainKey;
  private readonly seenKey: PlainKey;

  constructor(store: SharedPrefsStorageService, scopeId: string) {
    this.store = store;
    this.eventsKey = CustomerAccountScope.scopedKey('kept_decisions', scopeId);
    this.seenKey = CustomerAccountScope.scopedKey('newest_seen_decision', scopeId);
  }

  /**
   * Read and parsed anew at each access. Elements that are not objects are skipped.
   */
  get kept(): AccountEvent[] {
    return readList(readJson(this.store.getStringValue(this.eventsKey)))
      .filter(readObject)
      .map(AccountEvent.fromJson);
  }

  get hasUnseen(): boolean {
    return this.kept.some(({ id }) => id > this.newestSeen);
  }

  /**
   * The first 120 are kept in the order given: of 130, the last ten are dropped.
   */
  keep(events: readonly AccountEvent[]): Promise<void> {
    return this.store.setStringValue(this.eventsKey, JSON.stringify(events.slice(0, keptAtMost)));
  }

  /**
   * The mark only rises: with 40 seen, noting 35 changes nothing.
   */
  async noteSeen(id: number): Promise<void> {
    if (id > this.newestSeen) await this.store.setIntValue(this.seenKey, id);
  }

  /**
   * A negative stored number counts as 0.
   */
  private get newestSeen(): number {
    return Math.max(this.store.getIntValue(this.seenKey), 0);
  }
}
