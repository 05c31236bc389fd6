import { readNumber, statisticsOf } from './statisticsOf.ts';

const counted = ['packetsSent', 'packetsReceived', 'packetsLost'] as const;
/** A second of voice. What became of fewer packets says nothing about a connection. */
const fewestPackets = 50;
const looksBackMs = 5000;

type Counts = ReadonlyMap<string, number>;

/**
 * A browser adds up packets for as long as a connection lives, and one hole would speak against it for hours. Here they
 * count for a few seconds, however often somebody asks.
 */
export class RecentPackets {
  private earlier: { at: number; counts: Counts }[] = [];

  /** The entries of a report, with the packets of the last seconds alone. */
  in(report: unknown): Record<string, unknown>[] {
    const now = performance.now();
    const counts = new Map<string, number>();
    const lastOld = this.earlier.findLastIndex(({ at }) => now - at >= looksBackMs);
    this.earlier = this.earlier.slice(Math.max(lastOld, 0));
    const before = lastOld < 0 ? undefined : this.earlier[0]?.counts;
    const entries = statisticsOf(report).map((entry) => {
      const recent = { ...entry };
      for (const key of counted) {
        const count = readNumber(entry[key]);
        if (count === null) continue;
        const name = `${entry.id} ${key}`;
        counts.set(name, count);
        const lately = count - (before?.get(name) ?? 0);
        recent[key] = key !== 'packetsLost' && lately < fewestPackets ? 0 : lately;
      }
      return recent;
    });
    this.earlier.push({ at: now, counts });
    return entries;
  }
}
