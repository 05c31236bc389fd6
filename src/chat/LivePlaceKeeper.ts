import { CustomerAccountScope } from '../account/CustomerAccountScope.ts';
import type { AccountVisit } from '../account/visit/AccountVisit.ts';
import { perVisit } from '../account/visit/perVisit.ts';
import { Counter } from '../Counter.ts';
import { readInt, readObject, readText } from '../host/readers.ts';
import type { ChatMessage } from '../messages/ChatMessage.ts';
import { type ConversationId, keyOf } from '../messages/ConversationId.ts';
import { CurrentPlace } from '../places/CurrentPlace.ts';
import { prefs } from '../storage/SharedPrefsStorageService.ts';
import { type ChatResult, isPassingFailure } from './ChatResult.ts';
import { CustomerChatService } from './CustomerChatService.ts';
import { storedJson } from './storedJson.ts';

interface Share {
  readonly conversationKey: string;
  /** In milliseconds. */
  readonly until: number;
}

const reportedEvery = 10_000;
const minute = 60_000;

const keyFor = (scopeId: string) => CustomerAccountScope.scopedKey('chat_live_places', scopeId);

/**
 * Reports the device's position for each live place that was shared from it, whichever screen is open and also after a
 * reload. Colleagues trust a place that is shared, so only the person or the server ends that.
 */
export class LivePlaceKeeper {
  static readonly of = perVisit((visit) => new LivePlaceKeeper(visit));

  /** Counts up when a share has begun or ended. */
  readonly changes = new Counter();
  private readonly visit: AccountVisit;
  private readonly service: CustomerChatService;
  /** By the id of their message. */
  private readonly shares: Map<number, Share>;
  /** One that the server took without naming its message. */
  private unnamed: Share | null = null;

  private constructor(visit: AccountVisit) {
    this.visit = visit;
    this.service = new CustomerChatService(visit);
    // It goes on with what was shared when the app was last left.
    this.shares = readShares(storedJson(keyFor(visit.scopeId)));
    // A search for the position that takes long doesn't hold back the next.
    const timer = setInterval(() => void this.report(), reportedEvery);
    visit.add(() => clearInterval(timer));
  }

  /** The message of each share that runs, and until when. */
  get running(): { messageId: number; until: number }[] {
    return [...this.shares].map(([messageId, { until }]) => ({ messageId, until }));
  }

  /** A conversation shows the person's shares from all their devices. One that it doesn't list goes on. */
  follow(conversation: ConversationId, messages: readonly ChatMessage[]): void {
    for (const { id, mine, liveLocation } of messages) {
      if (!mine || !liveLocation) continue;
      if (!liveLocation.sharing) this.hasEnded(id);
      else if (this.isTheUnnamed(shareFor(conversation, liveLocation.secondsLeft))) {
        this.keep(conversation, id, liveLocation.secondsLeft);
      }
    }
  }

  /** The person has begun to share on this device. `messageId` is 0 where the server named none. */
  keep(conversation: ConversationId, messageId: number, secondsLeft: number): void {
    if (this.visit.isOver) return;
    const share = shareFor(conversation, secondsLeft);
    this.unnamed = messageId > 0 ? null : share;
    if (messageId <= 0 || this.shares.has(messageId)) return;
    this.shares.set(messageId, share);
    this.save();
  }

  /** Ends them for everybody. One that can't be stopped keeps none of the others going. */
  async stop(messageIds: readonly number[]): Promise<ChatResult> {
    const results = await Promise.all(messageIds.map((messageId) => this.stopOne(messageId)));
    const failed = results.filter(({ kind }) => kind !== 'ok');
    return failed.find(isPassingFailure) ?? failed[0] ?? { kind: 'ok', value: undefined };
  }

  /** All of the account, or those in one conversation. */
  stopAll(conversation?: ConversationId): Promise<ChatResult> {
    const shares = [...this.shares].filter(
      ([, { conversationKey }]) => !conversation || conversationKey === keyOf(conversation),
    );
    return this.stop(shares.map(([messageId]) => messageId));
  }

  /** Known by where it is, and when it ends. */
  private isTheUnnamed({ conversationKey, until }: Share): boolean {
    const { unnamed } = this;
    return conversationKey === unnamed?.conversationKey && Math.abs(until - unnamed.until) < minute;
  }

  private async stopOne(messageId: number): Promise<ChatResult> {
    const result = await this.service.stopSharing(messageId);
    if (result.kind === 'ok') this.hasEnded(messageId);
    return result;
  }

  private hasEnded(messageId: number): void {
    if (this.shares.delete(messageId)) this.save();
  }

  private save(): void {
    this.changes.countUp();
    if (this.visit.isOver) return;
    const json = JSON.stringify(Object.fromEntries(this.shares));
    void prefs().setStringValue(keyFor(this.visit.scopeId), json);
  }

  private async report(): Promise<void> {
    if (this.shares.size === 0) return;
    const place = await CurrentPlace.read();
    for (const [messageId, { until }] of this.shares) {
      void this.goesOn(messageId, place).then((goesOn) => {
        // Far from any network, the position is not searched for all day.
        if (!(goesOn ?? Date.now() < until)) this.hasEnded(messageId);
      });
    }
  }

  /** What the server says; null where it can't be asked. */
  private async goesOn(messageId: number, place: CurrentPlace): Promise<boolean | null> {
    if (place.outcome !== 'ok') return null;
    const result = await this.service.stillSharing(messageId, place.latitude, place.longitude);
    if (result.kind === 'ok') return result.value;
    return result.kind === 'refused' ? false : null;
  }
}

const shareFor = (conversation: ConversationId, secondsLeft: number): Share => ({
  conversationKey: keyOf(conversation),
  until: Date.now() + secondsLeft * 1000,
});

function readShares(stored: unknown): Map<number, Share> {
  const shares = Object.entries(readObject(stored) ?? {}).flatMap<[number, Share]>(([messageId, value]) => {
    const json = readObject(value);
    const conversationKey = readText(json?.conversationKey);
    return conversationKey
      ? [[Number(messageId), { conversationKey, until: readInt(json?.until) ?? 0 }]]
      : [];
  });
  return new Map(shares);
}
