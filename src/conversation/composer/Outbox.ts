import { Subject } from 'rxjs';
import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { perVisit } from '../../account/visit/perVisit.ts';
import { ChatDrafts } from '../../chat/ChatDrafts.ts';
import {
  type ChatFailure,
  type ChatResult,
  isPassingFailure,
  mayHaveArrived,
} from '../../chat/ChatResult.ts';
import { CustomerChatService } from '../../chat/CustomerChatService.ts';
import { WaitingToSend } from '../../chat/WaitingToSend.ts';
import { ago } from '../../host/ago.ts';
import { type ChatMessage, optimisticMessage } from '../../messages/ChatMessage.ts';
import { type ConversationId, keyOf } from '../../messages/ConversationId.ts';
import { clientKeyFor } from '../../messages/clientKeyFor.ts';
import { pause } from '../../network/pause.ts';
import type { Echo } from '../thread/ThreadState.ts';
import { sendingToasts, waitAskedBy } from './sendingWords.ts';
import type { Unsent, UnsentEdit, UnsentText } from './Unsent.ts';
import { UnsentStore } from './UnsentStore.ts';

export interface Reply {
  readonly to: ChatMessage;
  /** Empty where nothing is quoted. */
  readonly quote: string;
}

interface Written extends Pick<UnsentText, 'text' | 'isPrepared' | 'writtenAfter'> {
  readonly reply: Reply | null;
}

export interface TextOnItsWay extends UnsentText {
  readonly echo: Echo;
  /** The message it answers; null after a reload. */
  readonly answered: ChatMessage | null;
  /** It waits for the network. */
  isHeld: boolean;
  /** It may have arrived. */
  answerGotLost: boolean;
}

export type OutboxNews =
  | { readonly kind: 'written' | 'sent'; readonly unsent: TextOnItsWay }
  | { readonly kind: 'refused'; readonly unsent: TextOnItsWay; readonly failure: ChatFailure }
  | { readonly kind: 'editHeld'; readonly id: number; readonly text: string }
  | { readonly kind: 'editSettled'; readonly id: number };

/** What the queue is told when the account is going, or has no session just now. */
const waitsForItsAccount = { kind: 'offline' } as const;

/** In milliseconds. Later, the same words are a new message: the server would drop it under the first one's key. */
const isInDoubtFor = 600_000;

/** In seconds, between two texts to a group: everybody there gets time to read. */
export const pauseInGroups = 3;

/** In seconds. Whoever has to wait for longer is told so, and has their words back. */
const longestPause = 30;

const outboxesOf = perVisit((visit) => ({ visit, all: new Map<string, Outbox>() }));

/**
 * The texts and edits of one conversation that the server has not taken yet. It belongs to the account and not to a
 * screen, and is stored, so that neither leaving the conversation nor a reload loses any of them. Texts go one after
 * the other, to arrive in their order.
 */
export class Outbox {
  static of(during: AccountVisit, conversation: ConversationId): Outbox {
    const { visit, all } = outboxesOf(during);
    const outbox = all.get(keyOf(conversation)) ?? new Outbox(visit, conversation);
    all.set(keyOf(conversation), outbox);
    return outbox;
  }

  /** Heard where the conversation is open. */
  readonly news = new Subject<OutboxNews>();
  /** The oldest first. */
  texts: readonly TextOnItsWay[] = [];
  readonly heldEdits = new Map<number, UnsentEdit>();

  private readonly visit: AccountVisit;
  private readonly conversation: ConversationId;
  private readonly chat: CustomerChatService;
  private readonly store: UnsentStore;
  private count = 0;
  private turn = Promise.resolve();
  private sentAt = Number.NEGATIVE_INFINITY;
  /** The latest were written while others were on their way. Nobody waits at the composer for one of them. */
  private areSeveral = false;
  /** What the server failed over last: a typed text, a prepared one, or both. */
  private inDoubt: readonly UnsentText[] = [];
  /** The refused texts that were last put in front of the draft. */
  private returned = '';

  private constructor(visit: AccountVisit, conversation: ConversationId) {
    this.visit = visit;
    this.conversation = conversation;
    this.chat = new CustomerChatService(visit);
    this.store = UnsentStore.of(visit);
  }

  /** Done when the text is sent, refused or held. */
  send({ text, reply, isPrepared, writtenAfter }: Written): Promise<void> {
    const again = this.takeFromDoubt(text, isPrepared);
    const written: UnsentText = {
      kind: 'text',
      clientKey: again?.clientKey ?? clientKeyFor(text, this.count),
      conversation: this.conversation,
      text,
      writtenAt: this.store.nextTime(),
      replyToId: reply?.to.id ?? null,
      quotedText: reply?.quote ?? null,
      isPrepared,
      writtenAfter: again?.writtenAfter ?? writtenAfter,
      isInDoubt: false,
    };
    this.returned = '';
    // Before its first try: a bad connection can take a long time to fail.
    const isKept = this.store.keep(written);
    // With it, or a page that closes now would offer the same words as a draft.
    ChatDrafts.of(this.visit).saveNow();
    this.areSeveral = this.texts.length > 0;
    const unsent = this.add(written, reply?.to ?? null);
    this.turn = this.turn.then(() => this.leaveTimeToRead()).then(() => this.tryFirst(unsent, isKept));
    return this.turn;
  }

  /** `offline` says that it is held. */
  async edit(id: number, text: string): Promise<ChatResult> {
    const edit: UnsentEdit = {
      kind: 'edit',
      clientKey: clientKeyFor(text, id),
      conversation: this.conversation,
      text,
      writtenAt: this.store.nextTime(),
      messageId: id,
    };
    const isKept = this.store.keep(edit);
    // Past an older edit that still waits, it would be overwritten by that one.
    const isBehind = this.heldEdits.has(id);
    const result: ChatResult = isBehind ? { kind: 'offline' } : await this.chat.editForOutcome(id, text);
    // In the store, it waits for the account to come back.
    if (this.visit.isOver && result.kind !== 'ok') return result;
    if (result.kind === 'offline') {
      this.holdEdit(edit);
      void isKept.then((outlastsThePage) => outlastsThePage || sendingToasts.waitsInThisPageOnly());
      if (isBehind) void this.waiting.flush();
      return result;
    }
    void this.store.drop(edit);
    if (result.kind === 'ok') this.news.next({ kind: 'editSettled', id });
    return result;
  }

  /** Holds what was found in the store. */
  resume(unsent: Unsent): void {
    if (unsent.kind === 'edit') this.holdEdit(unsent);
    else if (unsent.isInDoubt) this.putInDoubt(unsent);
    else this.hold(this.add(unsent, null));
  }

  private get waiting(): WaitingToSend {
    return WaitingToSend.of(this.visit);
  }

  /** Sent again under its first key, a text that was in doubt can't arrive twice. */
  private takeFromDoubt(text: string, isPrepared: boolean): UnsentText | null {
    const again = this.inDoubt.find((one) => one.text === text);
    // A prepared message that goes in between leaves the draft alone, and what was given back there.
    this.isNoLongerInDoubt((one) => one === again || one.isPrepared === isPrepared);
    return again && ago(again.writtenAt) < isInDoubtFor ? again : null;
  }

  private add(written: UnsentText, answered: ChatMessage | null): TextOnItsWay {
    const { text, writtenAt, writtenAfter } = written;
    const echo = { ...optimisticMessage(text, -++this.count), at: new Date(writtenAt), writtenAfter };
    const unsent = { ...written, echo, answered, isHeld: false, answerGotLost: false };
    this.texts = [...this.texts, unsent];
    this.news.next({ kind: 'written', unsent });
    return unsent;
  }

  private async leaveTimeToRead(): Promise<void> {
    const left = this.conversation.scope === 'private' ? 0 : pauseInGroups * 1000 - ago(this.sentAt);
    if (left > 0) await pause(left, this.visit.signal);
  }

  private async tryFirst(unsent: TextOnItsWay, isKept: Promise<boolean>): Promise<void> {
    if (this.texts.some(({ isHeld }) => isHeld)) {
      this.hold(unsent);
      void this.waiting.flush().then(() => this.sayItWaits(unsent, isKept));
    } else if ((await this.post(unsent)).kind === 'offline') {
      this.hold(unsent);
      void this.sayItWaits(unsent, isKept);
    }
  }

  /** One try, which settles the text unless it has to wait. */
  private async post(unsent: TextOnItsWay): Promise<ChatResult> {
    const result = await this.chat.send(this.conversation, unsent);
    unsent.answerGotLost ||= mayHaveArrived(result);
    if (result.kind === 'dropped' || this.visit.isOver) return waitsForItsAccount;
    if (unsent.isHeld ? isPassingFailure(result) : result.kind === 'offline') return result;
    const wait = waitAskedBy(result);
    if (this.areSeveral && wait > 0 && wait <= longestPause) {
      await pause(wait * 1000, this.visit.signal);
      return this.post(unsent);
    }
    this.settle(unsent, result);
    return result;
  }

  private hold(unsent: TextOnItsWay): void {
    unsent.isHeld = true;
    this.waiting.hold(`send:${unsent.clientKey}`, () => this.post(unsent));
  }

  private async sayItWaits(unsent: TextOnItsWay, isKept: Promise<boolean>): Promise<void> {
    const outlastsThePage = await isKept;
    if (this.visit.isOver || !this.texts.includes(unsent)) return;
    if (!outlastsThePage) sendingToasts.waitsInThisPageOnly();
    else if (this.texts.some(({ answerGotLost }) => answerGotLost)) sendingToasts.waitsForAnAnswer();
    else sendingToasts.waitsForTheNetwork();
  }

  private settle(unsent: TextOnItsWay, result: ChatResult): void {
    this.texts = this.texts.filter((other) => other !== unsent);
    if (result.kind === 'ok') {
      this.sentAt = Date.now();
      void this.store.drop(unsent);
      this.news.next({ kind: 'sent', unsent });
      return;
    }
    const isNotTheirs = result.kind === 'refused' && result.why === 'notTheirs';
    if (!unsent.isPrepared || isNotTheirs) this.putInFrontOfTheDraft(unsent.text);
    if (result.kind === 'unavailable') {
      const { echo, answered, isHeld, answerGotLost, ...written } = unsent;
      const inDoubt = { ...written, isInDoubt: true };
      void this.store.keep(inDoubt);
      this.putInDoubt(inDoubt);
    } else void this.store.drop(unsent);
    if (isNotTheirs) sendingToasts.writtenForAnother(this.conversation);
    else if (!this.news.observed) sendingToasts.refusedAfterLeaving(unsent, result);
    // Beside other words in the draft, it would go out as a new text.
    const draft = ChatDrafts.of(this.visit).read(this.conversation);
    const comesOnce = result.kind === 'unavailable' && (unsent.isPrepared || draft === unsent.text);
    this.news.next({ kind: 'refused', unsent, failure: comesOnce ? { ...result, comesOnce } : result });
  }

  /** In the place of the one before, which must not stay stored for good. */
  private putInDoubt(text: UnsentText): void {
    this.isNoLongerInDoubt(({ isPrepared }) => isPrepared === text.isPrepared);
    this.inDoubt = [...this.inDoubt, text];
  }

  private isNoLongerInDoubt(isMeant: (text: UnsentText) => boolean): void {
    for (const one of this.inDoubt.filter(isMeant)) void this.store.drop(one);
    this.inDoubt = this.inDoubt.filter((one) => !isMeant(one));
  }

  /** But behind those that were refused just before, so that they keep their order. */
  private putInFrontOfTheDraft(text: string): void {
    const drafts = ChatDrafts.of(this.visit);
    const draft = drafts.read(this.conversation);
    const earlier = `${draft}\n`.startsWith(`${this.returned}\n`) ? this.returned : '';
    const rest = earlier ? draft.slice(earlier.length + 1) : draft;
    this.returned = earlier ? `${earlier}\n${text}` : text;
    drafts.write(this.conversation, rest ? `${this.returned}\n${rest}` : this.returned);
    drafts.saveNow();
  }

  private holdEdit(edit: UnsentEdit): void {
    const { messageId: id, text } = edit;
    const older = this.heldEdits.get(id);
    if (older) void this.store.drop(older);
    this.heldEdits.set(id, edit);
    this.news.next({ kind: 'editHeld', id, text });
    this.waiting.hold(`edit:${id}`, () => this.editAgain(edit));
  }

  private async editAgain(edit: UnsentEdit): Promise<ChatResult> {
    const { messageId: id, text } = edit;
    const result = await this.chat.editForOutcome(id, text);
    if (result.kind === 'dropped' || this.visit.isOver) return waitsForItsAccount;
    if (isPassingFailure(result)) return result;
    void this.store.drop(edit);
    const isOvertaken = this.heldEdits.get(id) !== edit;
    if (isOvertaken) return result;
    this.heldEdits.delete(id);
    if (result.kind !== 'ok') sendingToasts.editFailed(result);
    this.news.next({ kind: 'editSettled', id });
    return result;
  }
}
