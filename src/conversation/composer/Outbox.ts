import { Subject } from 'rxjs';
import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { perVisit } from '../../account/visit/perVisit.ts';
import { ChatDrafts } from '../../chat/ChatDrafts.ts';
import { type ChatFailure, type ChatResult, isPassingFailure } from '../../chat/ChatResult.ts';
import { CustomerChatService } from '../../chat/CustomerChatService.ts';
import { WaitingToSend } from '../../chat/WaitingToSend.ts';
import { type ChatMessage, optimisticMessage } from '../../messages/ChatMessage.ts';
import { type ConversationId, keyOf } from '../../messages/ConversationId.ts';
import { clientKeyFor } from './clientKeyFor.ts';
import { sendingToasts } from './sendingWords.ts';

export interface Reply {
  readonly to: ChatMessage;
  /** Empty where nothing is quoted. */
  readonly quote: string;
}

export interface Written {
  readonly text: string;
  readonly reply: Reply | null;
  /** Tapped and not typed: it never goes into the draft. */
  readonly isPrepared: boolean;
}

export interface UnsentText extends Written {
  readonly clientKey: string;
  readonly echo: ChatMessage;
  /** It waits for the network. */
  isHeld: boolean;
}

export type OutboxNews =
  | { readonly kind: 'written' | 'sent'; readonly unsent: UnsentText }
  | { readonly kind: 'refused'; readonly unsent: UnsentText; readonly failure: ChatFailure }
  | { readonly kind: 'editHeld'; readonly id: number; readonly text: string }
  | { readonly kind: 'editSettled'; readonly id: number };

const outboxesOf = perVisit(() => new Map<string, Outbox>());

/**
 * The texts and edits of one conversation that the server has not taken yet. It belongs to the account and not to a
 * screen, so that leaving the conversation loses none of them. Texts go one after the other, to arrive in their order.
 */
export class Outbox {
  static of(visit: AccountVisit, conversation: ConversationId): Outbox {
    const all = outboxesOf(visit);
    const outbox = all.get(keyOf(conversation)) ?? new Outbox(visit, conversation);
    all.set(keyOf(conversation), outbox);
    return outbox;
  }

  /** Heard where the conversation is open. */
  readonly news = new Subject<OutboxNews>();
  /** The oldest first. */
  texts: readonly UnsentText[] = [];
  readonly heldEdits = new Map<number, string>();

  private readonly visit: AccountVisit;
  private readonly conversation: ConversationId;
  private readonly chat: CustomerChatService;
  private count = 0;
  private turn = Promise.resolve();
  /** It failed in a way that leaves open whether the server took it. */
  private doubtful: UnsentText | null = null;
  /** The refused texts that were last put in front of the draft. */
  private returned = '';

  private constructor(visit: AccountVisit, conversation: ConversationId) {
    this.visit = visit;
    this.conversation = conversation;
    this.chat = new CustomerChatService(visit);
  }

  /** Done when the text is sent, refused or held. */
  send(written: Written): Promise<void> {
    // Sent again under its first key, a doubtful text can't arrive twice.
    const again = this.doubtful?.text === written.text ? this.doubtful : null;
    const clientKey = again?.clientKey ?? clientKeyFor(written.text, this.count);
    const unsent = {
      ...written,
      clientKey,
      echo: optimisticMessage(written.text, -++this.count),
      isHeld: false,
    };
    this.doubtful = null;
    this.returned = '';
    this.texts = [...this.texts, unsent];
    this.news.next({ kind: 'written', unsent });
    this.turn = this.turn.then(() => this.tryFirst(unsent));
    return this.turn;
  }

  /** `offline` says that it is held. */
  async edit(id: number, text: string): Promise<ChatResult> {
    // Past an older edit that still waits, it would be overwritten by that one.
    const isBehind = this.heldEdits.has(id);
    const result: ChatResult = isBehind ? { kind: 'offline' } : await this.chat.editForOutcome(id, text);
    if (result.kind === 'ok') this.news.next({ kind: 'editSettled', id });
    if (result.kind !== 'offline') return result;
    this.heldEdits.set(id, text);
    this.news.next({ kind: 'editHeld', id, text });
    this.waiting.hold(`edit:${id}`, () => this.editAgain(id, text));
    if (isBehind) void this.waiting.flush();
    return result;
  }

  private get waiting(): WaitingToSend {
    return WaitingToSend.of(this.visit);
  }

  private async tryFirst(unsent: UnsentText): Promise<void> {
    if (this.texts.some(({ isHeld }) => isHeld)) {
      this.hold(unsent);
      void this.waiting.flush().then(() => this.sayItWaits(unsent));
      return;
    }
    const result = await this.post(unsent);
    if (result.kind === 'offline') {
      this.hold(unsent);
      this.sayItWaits(unsent);
    } else this.settle(unsent, result);
  }

  private post({ text, clientKey, reply }: UnsentText): Promise<ChatResult> {
    const answered = { replyToId: reply?.to.id ?? null, quotedText: reply?.quote ?? null };
    return this.chat.send(this.conversation, { text, clientKey, ...answered });
  }

  private hold(unsent: UnsentText): void {
    unsent.isHeld = true;
    this.waiting.hold(`send:${unsent.clientKey}`, async () => {
      const result = await this.post(unsent);
      if (!isPassingFailure(result)) this.settle(unsent, result);
      return result;
    });
  }

  private sayItWaits(unsent: UnsentText): void {
    if (!this.visit.isOver && this.texts.includes(unsent)) sendingToasts.waitsForTheNetwork();
  }

  private settle(unsent: UnsentText, result: ChatResult): void {
    if (this.visit.isOver) return;
    this.texts = this.texts.filter((other) => other !== unsent);
    if (result.kind === 'ok') {
      this.news.next({ kind: 'sent', unsent });
      return;
    }
    if (result.kind === 'unavailable') this.doubtful = unsent;
    if (!unsent.isPrepared) this.putInFrontOfTheDraft(unsent.text);
    if (!this.news.observed) sendingToasts.refusedAfterLeaving(unsent);
    this.news.next({ kind: 'refused', unsent, failure: result });
  }

  /** But behind those that were refused just before, so that they keep their order. */
  private putInFrontOfTheDraft(text: string): void {
    const drafts = ChatDrafts.of(this.visit);
    const draft = drafts.read(this.conversation);
    const earlier = `${draft}\n`.startsWith(`${this.returned}\n`) ? this.returned : '';
    const rest = earlier ? draft.slice(earlier.length + 1) : draft;
    this.returned = earlier ? `${earlier}\n${text}` : text;
    drafts.write(this.conversation, rest ? `${this.returned}\n${rest}` : this.returned);
  }

  private async editAgain(id: number, text: string): Promise<ChatResult> {
    const result = await this.chat.editForOutcome(id, text);
    const isOvertaken = this.heldEdits.get(id) !== text;
    if (isPassingFailure(result) || isOvertaken || this.visit.isOver) return result;
    this.heldEdits.delete(id);
    if (result.kind !== 'ok') sendingToasts.editRefused();
    this.news.next({ kind: 'editSettled', id });
    return result;
  }
}
