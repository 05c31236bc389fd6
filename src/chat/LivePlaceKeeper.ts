import { CustomerAccountScope } from '../account/CustomerAccountScope.ts';
import type { AccountVisit } from '../account/visit/AccountVisit.ts';
import { perVisit } from '../account/visit/perVisit.ts';
import { readObject } from '../host/readers.ts';
import type { ChatMessage } from '../messages/ChatMessage.ts';
import { type ConversationId, keyOf } from '../messages/ConversationId.ts';
import { quietly } from '../network/quietly.ts';
import { CurrentPlace } from '../places/CurrentPlace.ts';
import { prefs, type SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import type { ChatResult } from './ChatResult.ts';
import { CustomerChatService } from './CustomerChatService.ts';
import { storedJson } from './storedJson.ts';

interface Share {
  readonly conversationKey: string;
  readonly timer: ReturnType<typeof setInterval>;
}

const reportedEvery = 10_000;

const keyFor = (scopeId: string) => CustomerAccountScope.scopedKey('chat_live_places', scopeId);

/**
 * Reports the device's position for each live place that the person shares, whichever screen is open and also after a
 * reload. Colleagues trust a place that is shared, so only the person or the server ends that.
 */
export class LivePlaceKeeper {
  static readonly of = perVisit((visit) => new LivePlaceKeeper(visit));

  static forget(store: SharedPrefsStorageService, scopeId: string): Promise<void> {
    return store.removeKey(keyFor(scopeId));
  }

  private readonly visit: AccountVisit;
  private readonly service: CustomerChatService;
  /** By the id of their message. */
  private readonly shares = new Map<number, Share>();

  private constructor(visit: AccountVisit) {
    this.visit = visit;
    this.service = new CustomerChatService(visit);
    visit.add(() => {
      for (const { timer } of this.shares.values()) clearInterval(timer);
    });
  }

  /** Goes on with what was shared when the app was last left. */
  start(): void {
    const stored = Object.entries(readObject(storedJson(keyFor(this.visit.scopeId))) ?? {});
    for (const [messageId, conversationKey] of stored) this.run(Number(messageId), String(conversationKey));
  }

  /** What a conversation shows of the person's own shares. One that it doesn't list goes on. */
  follow(conversation: ConversationId, messages: readonly ChatMessage[]): void {
    for (const { id, mine, liveLocation } of messages) {
      if (!mine || !liveLocation) continue;
      if (liveLocation.sharing) this.keep(conversation, id);
      else this.hasEnded(id);
    }
  }

  keep(conversation: ConversationId, messageId: number): void {
    if (this.visit.isOver || messageId <= 0 || this.shares.has(messageId)) return;
    this.run(messageId, keyOf(conversation));
    this.save();
  }

  /** Ends them for everybody, up to the first that could not be stopped. */
  async stop(messageIds: readonly number[]): Promise<ChatResult> {
    for (const messageId of messageIds) {
      const result = await this.service.stopSharing(messageId);
      if (result.kind !== 'ok') return result;
      this.hasEnded(messageId);
    }
    return { kind: 'ok', value: undefined };
  }

  /** All of the account, or those in one conversation. */
  stopAll(conversation?: ConversationId): Promise<ChatResult> {
    const shares = [...this.shares].filter(
      ([, { conversationKey }]) => !conversation || conversationKey === keyOf(conversation),
    );
    return this.stop(shares.map(([messageId]) => messageId));
  }

  private run(messageId: number, conversationKey: string): void {
    // A search for the position that takes long doesn't hold back the next.
    const timer = setInterval(() => void this.report(messageId), reportedEvery);
    this.shares.set(messageId, { conversationKey, timer });
  }

  private hasEnded(messageId: number): void {
    clearInterval(this.shares.get(messageId)?.timer);
    if (this.shares.delete(messageId)) this.save();
  }

  private save(): void {
    if (this.visit.isOver) return;
    const shares = [...this.shares].map(([messageId, { conversationKey }]) => [messageId, conversationKey]);
    const json = JSON.stringify(Object.fromEntries(shares));
    void quietly(() => prefs().setStringValue(keyFor(this.visit.scopeId), json));
  }

  private async report(messageId: number): Promise<void> {
    const place = await CurrentPlace.read();
    if (place.outcome !== 'ok' || !this.shares.has(messageId)) return;
    const result = await this.service.stillSharing(messageId, place.latitude, place.longitude);
    // A gap in the network ends no share.
    if (result.kind === 'refused' || (result.kind === 'ok' && !result.value)) this.hasEnded(messageId);
  }
}
