import { AccountVisit } from '../account/visit/AccountVisit.ts';
import { BlockedUsers } from '../chat/BlockedUsers.ts';
import { t } from '../ui/texts/PttLocalizations.ts';

/** Why somebody can't be picked for a group call. */
export type GroupCallPickRefusal = 'none' | 'self' | 'blocked';

export const GroupCallPickRefusal = {
  of(userId: number, ownUserId: number): GroupCallPickRefusal {
    if (userId === ownUserId) return 'self';
    return BlockedUsers.of(AccountVisit.current.value).isBlocked(userId) ? 'blocked' : 'none';
  },

  warning: (refusal: GroupCallPickRefusal): string | null =>
    refusal === 'none' ? null : t(`call.refused.${refusal}`),
};

/** Those of the picked who are still offered. */
export function pruneGroupCallSelection(picked: Iterable<number>, offered: Iterable<number>): Set<number> {
  const stillOffered = new Set(offered);
  return new Set([...picked].filter((id) => stillOffered.has(id)));
}
