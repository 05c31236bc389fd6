import type { AccountVisit } from '../account/visit/AccountVisit.ts';
import { ago } from '../host/ago.ts';
import { readInt } from '../host/readers.ts';
import { timeUntil } from '../host/timeUntil.ts';
import type { JsonObject } from '../network/contractReaders.ts';
import { askAboutSessions } from './askAboutSessions.ts';
import { LiveDebugEvent, type WriteRow } from './LiveDebugEvent.ts';
import type { LiveDebugSession } from './LiveDebugSession.ts';
import type { RowLog } from './RowLog.ts';

const rowsInARound = 200;
const keepAliveAfter = 15_000;
const headerAgainAfter = 120_000;
const graceAfterTheEnd = 30_000;
const longestBackOff = 15_000;
const overForGood: readonly (number | null)[] = [401, 404, 409];

interface Owner {
  record: WriteRow;
  collectHeader(): Promise<JsonObject>;
  /** The words for the last failure; null when things work again. */
  failed(why: string | null): void;
  /** `forGood`: it is not to begin again, whatever the server says later. */
  over(forGood: boolean): void;
  notify(): void;
}

/** Sends the rows of one session, a round at a time. A batch stays in the outbox until the server has answered it. */
export class SessionUpload {
  readonly session: LiveDebugSession;
  /** Whose session it is: nothing of it goes out for the next account. */
  readonly visit: AccountVisit | null;
  sent = 0;
  lastRoundTripMs: number | null = null;
  /** The server's clock minus this device's. */
  clockOffsetMs: number | null = null;
  /** When the server last got the header. */
  headerAt = Number.NEGATIVE_INFINITY;
  round: Promise<void> | null = null;
  /** What happens after this is not for it: somebody has ended it. */
  until = Number.POSITIVE_INFINITY;
  /** A round that answers after this has no say about the session that came next. */
  isClosed = false;

  private readonly log: RowLog;
  private readonly owner: Owner;
  private lastRoundAt = Number.NEGATIVE_INFINITY;
  private failedAt = Number.NEGATIVE_INFINITY;
  private failures = 0;

  constructor(session: LiveDebugSession, visit: AccountVisit | null, log: RowLog, owner: Owner) {
    this.session = session;
    this.visit = visit;
    this.log = log;
    this.owner = owner;
  }

  /** In milliseconds, by the server's clock. Without limit as long as that is unknown: this device's may be wrong. */
  get left(): number {
    const { session, clockOffsetMs } = this;
    if (session.endsAt === null || clockOffsetMs === null) return Number.POSITIVE_INFINITY;
    return timeUntil(session.endsAt) - clockOffsetMs;
  }

  private get backOff(): number {
    return this.failures && Math.min(2 ** this.failures * 1000, longestBackOff);
  }

  async flush({ force = false } = {}): Promise<void> {
    if (this.left < -graceAfterTheEnd) return this.owner.over(true);
    if (this.round || (!force && ago(this.failedAt) < this.backOff)) return;
    const headerIsDue = ago(this.headerAt) > headerAgainAfter;
    if (this.log.outbox.length === 0 && !headerIsDue && ago(this.lastRoundAt) < keepAliveAfter) return;
    this.round = this.send(headerIsDue).finally(() => {
      this.round = null;
      this.owner.notify();
    });
    await this.round;
  }

  /** Sends what waits, for as long as that gets anywhere. */
  async finish(): Promise<void> {
    for (let rounds = 0; rounds < 20; rounds++) {
      await this.round;
      const waiting = this.log.outbox.length;
      if (this.isClosed || waiting === 0) return;
      await this.flush({ force: true });
      if (this.log.outbox.length >= waiting) return;
    }
  }

  private async send(withHeader: boolean): Promise<void> {
    const { log, owner } = this;
    const batch = log.outbox.slice(0, rowsInARound);
    const start = Date.now();
    const body = {
      dropped: log.dropped,
      sent_at: start,
      events: batch.map(LiveDebugEvent.toJson),
      ...(withHeader && { header: await owner.collectHeader() }),
    };
    const reply = await askAboutSessions([this.session.id, 'events'], { body, visit: this.visit });
    if (this.isClosed) return;
    if (!reply.ok) return this.refused(batch, reply.status, reply.why);

    const { server_now, last_seq, status, rejected } = reply.data;
    this.sent += batch.length;
    this.settle(batch, readInt(rejected) ?? 0);
    this.lastRoundAt = Date.now();
    if (withHeader) this.headerAt = this.lastRoundAt;
    this.lastRoundTripMs = this.lastRoundAt - start;
    if (typeof server_now === 'number') {
      this.clockOffsetMs = Math.trunc(server_now) - (start + Math.trunc(this.lastRoundTripMs / 2));
    }
    log.lastSeq = Math.max(log.lastSeq, readInt(last_seq) ?? 0);
    if ((status ?? 'active') !== 'active') return owner.over(false);
    this.failures = 0;
    owner.failed(null);
  }

  /** The server says only how many rows it refused. */
  private settle(batch: readonly LiveDebugEvent[], count: number): void {
    const invalid = count > 0 ? batch.filter((row) => !LiveDebugEvent.isValid(row)) : [];
    this.log.settle(batch, invalid);
    if (count < 1) return;
    this.log.dropped += count;
    this.owner.failed(`server refused ${count} rows`);
    const kinds = [...new Set(invalid.map(({ cat, name }) => `${cat}/${name}`))].slice(0, 10);
    const data = {
      count,
      from_seq: batch[0]?.seq,
      to_seq: batch.at(-1)?.seq,
      ...(kinds.length > 0 && { kinds }),
    };
    this.owner.record('session', 'rows_refused', data, { lvl: 'warn' });
  }

  private refused(batch: readonly LiveDebugEvent[], status: number | null, why: string): void {
    if (overForGood.includes(status)) {
      this.owner.over(true);
      return;
    }
    this.owner.failed(why);
    // These rows would be refused again; those behind them need not wait.
    if (status === 422) this.log.giveUp(batch);
    else {
      this.failures += 1;
      this.failedAt = Date.now();
    }
  }
}
