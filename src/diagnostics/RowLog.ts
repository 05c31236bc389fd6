import { ago } from '../host/ago.ts';
import type { LiveDebugEvent } from './LiveDebugEvent.ts';
import type { RowCounts } from './RowsDelivery.ts';

const most = { kept: 3_000, waiting: 2_000, remembered: 20_000, beforeSession: 500 };
const beforeSessionFor = 600_000;

/** The last rows, those that wait for the server, and what became of the others. Nothing of it is stored. */
export class RowLog {
  lastSeq = 0;
  /** Rows of this session that will not reach the server. */
  dropped = 0;
  readonly kept: LiveDebugEvent[] = [];
  outbox: LiveDebugEvent[] = [];

  private lastQueuedSeq = 0;
  private overflow = 0;
  private readonly storedSeqs = new Set<number>();
  private readonly lostSeqs = new Set<number>();
  /** From a row's own seq to the one that it was sent under. */
  private readonly renumbered = new Map<number, number>();

  keep(row: LiveDebugEvent): void {
    this.kept.push(row);
    if (this.kept.length > most.kept) this.kept.shift();
  }

  queue(row: LiveDebugEvent): void {
    this.lastQueuedSeq = row.seq;
    this.outbox.push(row);
    const excess = this.outbox.splice(0, Math.max(0, this.outbox.length - most.waiting));
    for (const { seq } of excess) remember(this.lostSeqs, seq);
    this.dropped += excess.length;
    this.overflow += excess.length;
  }

  /** How many rows a full outbox has pushed out since this was last asked. */
  takeOverflow(): number {
    const { overflow } = this;
    this.overflow = 0;
    return overflow;
  }

  /** They wait no longer: the server has them, but for the lost ones. */
  settle(rows: readonly LiveDebugEvent[], lost: readonly LiveDebugEvent[]): void {
    const settled = new Set(rows);
    const isLost = new Set(lost);
    for (const row of rows) remember(isLost.has(row) ? this.lostSeqs : this.storedSeqs, row.seq);
    this.outbox = this.outbox.filter((row) => !settled.has(row));
  }

  giveUp(rows: readonly LiveDebugEvent[]): void {
    this.dropped += rows.length;
    this.settle(rows, rows);
  }

  /** Queues the recent rows that no session has had, for one whose server holds rows up to `after`. */
  beginSession(after: number): { copies: number; leftOut: number } {
    const candidates = this.kept.filter(({ seq }) => seq > this.lastQueuedSeq);
    const recent = candidates.filter(({ t }) => ago(t) <= beforeSessionFor).slice(-most.beforeSession);
    const wouldCollide = recent.some(({ seq }) => seq <= after);
    this.lastSeq = Math.max(this.lastSeq, after);
    for (const row of recent) {
      const seq = wouldCollide ? ++this.lastSeq : row.seq;
      if (wouldCollide) this.renumbered.set(row.seq, seq);
      this.outbox.push({ ...row, seq, data: { ...row.data, before_session: true } });
    }
    this.lastQueuedSeq = this.lastSeq;
    this.dropped = 0;
    return { copies: recent.length, leftOut: candidates.length - recent.length };
  }

  /** Of the rows that are still kept, both ends included. */
  count(from: number, to: number): RowCounts {
    const counts = { total: 0, stored: 0, waiting: 0, lost: 0, localOnly: 0, unknown: 0 };
    const waiting = new Set(this.outbox.map(({ seq }) => seq));
    for (const { seq } of this.kept) {
      if (seq < from || seq > to) continue;
      const sentAs = this.renumbered.get(seq) ?? seq;
      counts.total += 1;
      if (this.storedSeqs.has(sentAs)) counts.stored += 1;
      else if (this.lostSeqs.has(sentAs)) counts.lost += 1;
      else if (waiting.has(sentAs)) counts.waiting += 1;
      else if (seq > this.lastQueuedSeq) counts.localOnly += 1;
      else counts.unknown += 1;
    }
    return counts;
  }
}

function remember(seqs: Set<number>, seq: number): void {
  seqs.add(seq);
  if (seqs.size > most.remembered) seqs.delete(seqs.values().next().value ?? seq);
}
