import { randomUUID } from 'node:crypto';
import type { LiveEventName } from '../../src/account/contract/LiveEvent.ts';
import type { Hardships } from './Hardships.ts';

/** What an account is told wherever it is connected. */
export interface News {
  name: LiveEventName;
  channelId?: string | undefined;
  data: Record<string, unknown>;
}

/**
 * Counts each account's events, also those that nobody was connected to hear: so the app knows what it missed. A
 * server that starts again counts on above what it told before, unless it is a hard one.
 */
export class LiveLine {
  private readonly counts = new Map<number, number>();
  private readonly begin: number;
  private readonly countsAlerts: boolean;

  constructor({ newsCountFromOne = false }: Hardships) {
    this.begin = newsCountFromOne ? 0 : Date.now();
    this.countsAlerts = newsCountFromOne;
  }

  number(personId: number, { name, channelId, data }: News) {
    // Alerts go by their wake ids.
    const isCounted = this.countsAlerts || name !== 'live:alert';
    const sequence = (this.counts.get(personId) ?? this.begin) + (isCounted ? 1 : 0);
    this.counts.set(personId, sequence);
    return {
      event_id: randomUUID(),
      sequence,
      account_id: String(personId),
      channel_id: channelId,
      occurred_at: new Date().toISOString(),
      data: { channel_id: channelId, ...data },
    };
  }
}
