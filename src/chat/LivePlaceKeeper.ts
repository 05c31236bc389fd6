import type { AccountVisit } from '../account/visit/AccountVisit.ts';
import { perVisit } from '../account/visit/perVisit.ts';
import { type ConversationId, keyOf } from '../messages/ConversationId.ts';
import { CurrentPlace } from '../places/CurrentPlace.ts';
import { isPassingFailure, valueOrNull } from './ChatResult.ts';
import { CustomerChatService } from './CustomerChatService.ts';

interface Share {
  readonly conversationKey: string;
  readonly timer: ReturnType<typeof setInterval>;
}

const reportedEvery = 10_000;

/** Reports the device's position for each live place that the person shares, whichever screen is open. */
export class LivePlaceKeeper {
  static readonly of = perVisit((visit) => new LivePlaceKeeper(visit));

  private readonly visit: AccountVisit;
  private readonly service: CustomerChatService;
  /** By the id of their message. */
  private readonly shares = new Map<number, Share>();

  private constructor(visit: AccountVisit) {
    this.visit = visit;
    this.service = new CustomerChatService(visit);
    visit.add(() => {
      for (const messageId of this.shares.keys()) this.stopKeeping(messageId);
    });
  }

  /** After a load: of this conversation exactly these run. The shares of other conversations go on. */
  keepOnly(conversation: ConversationId, messageIds: readonly number[]): void {
    for (const [messageId, { conversationKey }] of this.shares) {
      if (conversationKey === keyOf(conversation) && !messageIds.includes(messageId))
        this.stopKeeping(messageId);
    }
    for (const messageId of messageIds) this.keep(conversation, messageId);
  }

  keep(conversation: ConversationId, messageId: number): void {
    if (this.visit.isOver || messageId <= 0 || this.shares.has(messageId)) return;
    // A search for the position that takes long doesn't hold back the next.
    const timer = setInterval(() => void this.report(messageId), reportedEvery);
    this.shares.set(messageId, { conversationKey: keyOf(conversation), timer });
  }

  stopKeeping(messageId: number): void {
    clearInterval(this.shares.get(messageId)?.timer);
    this.shares.delete(messageId);
  }

  private async report(messageId: number): Promise<void> {
    const place = await CurrentPlace.read();
    if (place.outcome !== 'ok' || !this.shares.has(messageId)) return;
    const result = await this.service.stillSharing(messageId, place.latitude, place.longitude);
    // A gap in the network ends no share: colleagues would go on trusting a place that stands still.
    if (!valueOrNull(result) && !isPassingFailure(result)) this.stopKeeping(messageId);
  }
}
