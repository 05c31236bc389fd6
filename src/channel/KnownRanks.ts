import { Counter } from '../Counter.ts';
import { Rank } from '../voice/Rank.ts';

interface Ranks {
  readonly rank: number;
  /** Null for somebody without a team. */
  readonly teamRank: number | null;
}

/** The ranks of the people whom the app has met, for the rings around their pictures. */
export class KnownRanks {
  static readonly instance = new KnownRanks();

  /** Counts the changes. */
  readonly changes = new Counter();
  private readonly known = new Map<number, Ranks>();

  /** A rank that the server left out, or 0, says nothing of the person. */
  remember(userId: number, rank: number | null, teamRank: number | null): void {
    if (userId <= 0 || !rank || rank < 0) return;
    const now = { rank: Rank.of(rank), teamRank: teamRank && teamRank > 0 ? Rank.of(teamRank) : null };
    const before = this.known.get(userId);
    if (before?.rank === now.rank && before.teamRank === now.teamRank) return;
    this.known.set(userId, now);
    this.changes.countUp();
  }

  rankOf(userId: number | null): number | null {
    return this.ranksOf(userId)?.rank ?? null;
  }

  teamRankOf(userId: number | null): number | null {
    return this.ranksOf(userId)?.teamRank ?? null;
  }

  clear(): void {
    if (this.known.size === 0) return;
    this.known.clear();
    this.changes.countUp();
  }

  private ranksOf(userId: number | null): Ranks | undefined {
    return userId === null ? undefined : this.known.get(userId);
  }
}
