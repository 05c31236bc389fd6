import { noticeReadOnceKey } from '../speech/noticeReadOnceKey.ts';

const byScope = new Map<string, ReadonlySet<string>>();

/** The notices that each account has been shown since the app started. It outlasts a switch and back. */
export const ShownInThisRun = {
  remember(scopeId: string, ids: readonly string[]): void {
    byScope.set(scopeId, new Set([...(byScope.get(scopeId) ?? []), ...ids.map(noticeReadOnceKey)]));
  },

  /** Alerts name a notice in a shorter way. */
  has: (scopeId: string, id: string): boolean => byScope.get(scopeId)?.has(noticeReadOnceKey(id)) ?? false,
};
