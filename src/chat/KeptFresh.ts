import type { LiveStateAction } from '../account/LiveStateChange.ts';
import { SessionState } from '../account/SessionState.ts';
import type { AccountVisit } from '../account/visit/AccountVisit.ts';
import { LiveStateService } from '../channel/live/LiveStateService.ts';
import { ago } from '../host/ago.ts';
import type { JsonObject } from '../network/contractReaders.ts';
import { InFlight } from '../network/InFlight.ts';
import { quietly } from '../network/quietly.ts';
import { getIt } from '../services.ts';
import { isPassingFailure } from './ChatResult.ts';
import { readFromChat } from './requests/askTheChat.ts';
import { WaitingToSend } from './WaitingToSend.ts';

interface Source {
  readonly path: string;
  /** For how many milliseconds an answer is good enough for a screen that opens. */
  readonly freshFor: number;
  readonly changesWith: readonly LiveStateAction[];
  /** Takes an answer over. */
  readonly take: (data: JsonObject) => Promise<void>;
}

/**
 * Fetches a list of an account again whenever it may have changed. A failure leaves everything as it was, and one that
 * passes is followed by another try.
 */
export class KeptFresh {
  private readonly visit: AccountVisit;
  private readonly source: Source;
  private readonly refreshing = new InFlight<void>();
  private fetchedAt = Number.NEGATIVE_INFINITY;
  /** The last one found no server that could answer. */
  needsAnotherTry = false;

  constructor(visit: AccountVisit, source: Source) {
    this.visit = visit;
    this.source = source;
  }

  start(during: AccountVisit): void {
    void this.refresh();
    during.add(SessionState.instance.subscribe(() => void this.refresh()));
    during.add(
      WaitingToSend.of(this.visit).nextTry.subscribe(() => void (this.needsAnotherTry && this.refresh())),
    );
    if (!getIt.has(LiveStateService)) return;
    during.add(
      getIt.get(LiveStateService).changes.subscribe(({ action }) => {
        // A refill stands in for events that were missed.
        if (action === 'refillNeeded' || this.source.changesWith.includes(action)) void this.refresh();
      }),
    );
  }

  refresh(): Promise<void> {
    return this.refreshing.share('list', async () => {
      const result = await readFromChat(this.visit, this.source.path, { method: 'GET' }, (data) => data);
      this.needsAnotherTry = isPassingFailure(result);
      if (result.kind !== 'ok') return;
      this.fetchedAt = Date.now();
      await quietly(() => this.source.take(result.value));
    });
  }

  async ensureFresh(): Promise<void> {
    if (ago(this.fetchedAt) >= this.source.freshFor) await this.refresh();
  }
}
