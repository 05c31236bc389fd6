import { interval, Subscription, skip } from 'rxjs';
import { liveDebugChannel } from '../host/channels/liveDebugChannel.ts';
import { readList, readObject } from '../host/readers.ts';
import { Connectivity } from '../network/Connectivity.ts';
import { type JsonObject, textForm } from '../network/contractReaders.ts';
import { VoiceTrace } from '../voice/VoiceTrace.ts';
import type { WriteRow } from './LiveDebugEvent.ts';
import type { RowLog } from './RowLog.ts';

const ticksEvery = 500;
const uploadsEvery = 700;
/** A longer gap between two ticks means that the app was frozen or asleep. */
const pausedAfter = 5_000;

interface Takers {
  record: WriteRow;
  voiceTrace(what: string, fields: JsonObject): void;
  upload(): void;
}

/** What feeds the log, and runs only while somebody wants its rows: the voice trace, the host, the network. */
export class Capture {
  private readonly log: RowLog;
  private readonly takers: Takers;
  private running = Subscription.EMPTY;
  private lastTickAt = 0;
  /** The question to the host that has yet to be answered. */
  private asking: Promise<void> | null = null;

  constructor(log: RowLog, takers: Takers) {
    this.log = log;
    this.takers = takers;
  }

  get isRunning(): boolean {
    return !this.running.closed;
  }

  async start(): Promise<void> {
    const { record, voiceTrace, upload } = this.takers;
    VoiceTrace.handOnTo(voiceTrace);
    const running = new Subscription(() => {
      VoiceTrace.handOnTo(null);
      void liveDebugChannel.stop();
    });
    this.running = running;
    await liveDebugChannel.start();
    if (running.closed) return;
    this.lastTickAt = Date.now();
    running.add(interval(ticksEvery).subscribe(() => this.tick()));
    running.add(interval(uploadsEvery).subscribe(upload));
    running.add(
      Connectivity.changes
        .pipe(skip(1))
        .subscribe({ next: (type) => record('network', 'changed', { type }), error() {} }),
    );
  }

  stop(): void {
    this.running.unsubscribe();
  }

  /** Takes over all rows that the host has by now. */
  async drain(): Promise<void> {
    // An answer that is on its way may lack the latest.
    await this.asking;
    this.asking ??= this.takeTheHostsRows().finally(() => {
      this.asking = null;
    });
    await this.asking;
  }

  /** They get their seqs only now, so they may be older than rows before them. */
  private async takeTheHostsRows(): Promise<void> {
    const { record } = this.takers;
    const { events, dropped } = await liveDebugChannel.drain();
    for (const row of readList(events).map(readObject)) {
      if (!row) continue;
      record(textForm(row.cat ?? 'app'), textForm(row.name ?? 'unknown'), readObject(row.data) ?? {}, {
        corr: textForm(row.corr) || null,
        lvl: textForm(row.lvl ?? 'info'),
        t: typeof row.t === 'number' ? Math.trunc(row.t) : null,
      });
    }
    if (typeof dropped !== 'number' || dropped < 1) return;
    this.log.dropped += Math.trunc(dropped);
    this.warn('buffer_dropped', { where: 'native', count: Math.trunc(dropped) });
  }

  private tick(): void {
    const from = this.lastTickAt;
    this.lastTickAt = Date.now();
    const ms = this.lastTickAt - from;
    if (ms > pausedAfter) this.warn('paused', { ms, from });
    const count = this.log.takeOverflow();
    if (count > 0) this.warn('buffer_dropped', { where: 'outbox', count });
    if (!this.asking) void this.drain();
  }

  private warn(name: string, data: JsonObject): void {
    this.takers.record('session', name, data, { lvl: 'warn' });
  }
}
