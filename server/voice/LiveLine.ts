import { randomUUID } from 'node:crypto';
import type { LiveEventName } from '../../src/account/contract/LiveEvent.ts';

/** What an account is told wherever it is connected. */
export interface News {
  name: LiveEventName;
  channelId?: string | undefined;
  data: Record<string, unknown>;
}

/**
 * Counts each account's events, also those that nobody was connected to hear: so the app knows what it missed. A
 * server that starts again counts on above what it told before.
 */
export class LiveLine {
  private readonly begin = Date.now();
  private readonly counts = new Map<number, number>();

  number(personId: number, { name, channelId, data }: News) {
    // Alerts go by their wake ids. The app doesn't count them, and would take each for a missed event.
    const sequence = (this.counts.get(personId) ?? this.begin) + (name === 'live:alert' ? 0 : 1);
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
