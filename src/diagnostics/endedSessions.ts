/*
 * Keeps, per account scope, a short list of the ids of sessions that have ended, stored as JSON in
 * the preferences. Both has() and add() read it afresh, so no copy in memory can go stale.
 */
import { CustomerAccountScope } from '../account/CustomerAccountScope.ts';
import { AccountVisit } from '../account/visit/AccountVisit.ts';
import { readJson, readList } from '../host/readers.ts';
import { prefs } from '../storage/SharedPrefsStorageService.ts';
import type { LiveDebugSession } from './LiveDebugSession.ts';

const remembers = 20;

/**
 * Without a visit the scope is the text 'undefined'.
 */
const keyFor = (visit: AccountVisit | null) =>
  CustomerAccountScope.scopedKey('support_sessions_ended', String(visit?.scopeId));

const idsOf = (visit: AccountVisit | null): readonly unknown[] =>
  readList(readJson(prefs().getStringValue(keyFor(visit))));

/** They never begin again, also where the app starts anew before the server has heard of their end. */
export const endedSessions = {
  has: ({ id }: LiveDebugSession): boolean => idsOf(AccountVisit.current.value).includes(id),

  add({ id }: LiveDebugSession, visit = AccountVisit.current.value): void {
    // Newest first and without duplicates; a 21st id pushes out the oldest.
    const ids = [id, ...idsOf(visit).filter((one) => one !== id)].slice(0, remembers);
    void prefs().setStringValue(keyFor(visit), JSON.stringify(ids));
  },
};
