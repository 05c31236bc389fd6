import { textForm } from '../network/contractReaders.ts';

/** Why somebody may cut in: their team ranks higher, or they do within the same rank of team. */
export type RankReason = 'team' | 'person' | 'neither';

export function readRankReason(value: unknown): RankReason {
  const word = textForm(value).trim();
  return word === 'team' || word === 'person' ? word : 'neither';
}

/** Everybody ranks from 1 to 10, and so does every team. */
export const Rank = {
  /** Whoever has no rank has the lowest. */
  of: (value: unknown): number =>
    typeof value === 'number' && !Number.isNaN(value) ? Math.min(Math.max(Math.trunc(value), 1), 10) : 1,

  /** Why the holder of the floor outranks me, if they do. */
  why(myTeam: number, me: number, holdersTeam: number, holder: number): RankReason {
    if (Rank.of(holdersTeam) > Rank.of(myTeam)) return 'team';
    if (Rank.of(holdersTeam) < Rank.of(myTeam)) return 'neither';
    return Rank.of(holder) > Rank.of(me) ? 'person' : 'neither';
  },
};
