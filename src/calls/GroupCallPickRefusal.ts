import { t } from '../ui/texts/PttLocalizations.ts';

/** Why somebody can't be picked for a group call. */
export type GroupCallPickRefusal = 'none' | 'self' | 'blocked';

export const GroupCallPickRefusal = {
  warning: (refusal: GroupCallPickRefusal): string | null =>
    refusal === 'none' ? null : t(`call.refused.${refusal}`),
};

/** Those of the picked who are still offered. */
export function pruneGroupCallSelection(picked: Iterable<number>, offered: Iterable<number>): Set<number> {
  const stillOffered = new Set(offered);
  return new Set([...picked].filter((id) => stillOffered.has(id)));
}
