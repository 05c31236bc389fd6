import { BehaviorSubject, filter, firstValueFrom, from, race, Subject, timer } from 'rxjs';
import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { perVisit } from '../../account/visit/perVisit.ts';
import { ago } from '../../host/ago.ts';
import { type ChatMessage, optimisticMessage } from '../../messages/ChatMessage.ts';
import { type ConversationId, keyOf } from '../../messages/ConversationId.ts';
import { clientKeyFor } from '../../messages/clientKeyFor.ts';
import { pause } from '../../network/pause.ts';
import { isWriting } from '../../ui/isWriting.ts';
import { ChatDrafts, type DraftReply } from '../ChatDrafts.ts';
import { type ChatFailure, type ChatResult, isPassingFailure, mayHaveArrived } from '../ChatResult.ts';
import { CustomerChatService } from '../CustomerChatService.ts';
import { isInReach } from '../requests/isInReach.ts';
import { WaitingToSend, waitsForItsAccount } from '../WaitingToSend.ts';
import { inFewMessages } from './inFewMessages.ts';
import { sendingToasts, waitAskedBy } from './sendingWords.ts';
import type { Unsent, UnsentText } from './Unsent.ts';
import { UnsentEdits } from './UnsentEdits.ts';
import { UnsentStore } from './UnsentStore.ts';

interface Written extends Pick<UnsentText, 'text' | 'isPrepared' | 'writtenAfter'> {
  readonly reply: DraftReply | null;
  /** The message that it answers, where that is listed. */
  readonly answered?: ChatMessage | null;
}

/** Stands in the list for a text on its way. */
export interface Echo extends ChatMessage {
  /** Only a message with a higher id can be the server's copy of it. */
  readonly writtenAfter: number;
}

export interface TextOnItsWay {
  written: UnsentText;
  readonly echo: Echo;
  /** The message it answers; null where it is not listed, as after a reload. */
  readonly answered: ChatMessage | null;
  /** Others were on their way beside it: nobody waits at the composer for it. */
  isOneOfSeveral: boolean;
  /** It waits for the network. */
  isHeld: boolean;
  /** An earlier try may have reached the server. */
  mayHaveArrived: boolean;
}

export type OutboxNews =
  | { readonly kind: 'written' | 'sent'; readonly unsent: TextOnItsWay }
  | { readonly kind: 'refused'; readonly unsent: TextOnItsWay; readonly failure: ChatFailure }
  | {
      readonly kind: 'joined';
      readonly lines: readonly TextOnItsWay[];
      readonly messages: readonly TextOnItsWay[];
    };

/** In milliseconds. Later, the same words are a new message: the server would drop it under the first one's key. */
const isInDoubtFor = 600_000;

/** In seconds, between two texts to a group: everybody there gets time to read. */
export const pauseInGroups = 3;

/** In seconds. Whoever has to wait for longer is told so, and has their words back. */
const longestPause = 30;

/** In milliseconds. What takes longer to arrive counts as waiting for the network. */
const longestOnTheWay = 5000;

const outboxesOf = perVisit((visit) => ({ visit, all: new Map<string, Outbox>() }));

/**
 * The texts of one conversation that the server has not taken yet, and its edits. It belongs to the account and not to a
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

  static allOf(during: AccountVisit | null): readonly Outbox[] {
    return [...outboxesOf(during).all.values()];
  }

  /** Heard where the conversation is open. */
  readonly news = new Subject<OutboxNews>();
  /** The oldest first. */
  texts: readonly TextOnItsWay[] = [];
  readonly edits: UnsentEdits;

  private readonly visit: AccountVisit;
  private readonly conversation: ConversationId;
  private readonly chat: CustomerChatService;
  private readonly store: UnsentStore;
  private count = 0;
  private turn = Promise.resolve();
  /** Those whose turn is yet to come. */
  private queue: readonly TextOnItsWay[] = [];
  private sentAt = Number.NEGATIVE_INFINITY;
  /** What was written by then goes without the pause for reading. */
  private readonly hurriesUpTo = new BehaviorSubject(0);
  /** The server has asked for a pause, and gets it. */
  private readonly isPutOff = new BehaviorSubject(false);
  /** The last typed text and the last prepared one that failed, and may have arrived all the same. */
  private inDoubt: readonly UnsentText[] = [];
  /** The refused texts that were last put in front of the draft. */
  private returned = '';

  private constructor(visit: AccountVisit, conversation: ConversationId) {
    this.visit = visit;
    this.conversation = conversation;
    this.chat = new CustomerChatService(visit);
    this.store = UnsentStore.of(visit);
    this.edits = new UnsentEdits(visit, conversation);
  }

  /** Done when the text is sent, refused or held. */
  send({ text, reply, answered = null, isPrepared, writtenAfter }: Written): Promise<void> {
    const again = this.takeFromDoubt(text, isPrepared);
    const written: UnsentText = {
      kind: 'text',
      clientKey: again?.clientKey ?? clientKeyFor(text, this.count),
      conversation: this.conversation,
      text,
      writtenAt: this.store.nextTime(),
      replyToId: reply?.id ?? null,
      quotedText: reply?.quote ?? null,
      isPrepared,
      writtenAfter: again?.writtenAfter ?? writtenAfter,
      isInDoubt: false,
    };
    this.returned = '';
    const unsent = this.add(written, { answered, mayHaveArrived: again !== null });
    this.queue = [...this.queue, unsent];
    // Before its first try: a bad connection can take a long time to fail.
    this.keepWhatWaits();
    // Together with the draft, or a page that closes now would offer the same words there.
    ChatDrafts.of(this.visit).saveNow();
    this.turn = this.turn.then(() => this.takeTurn(written.clientKey));
    return this.turn;
  }

  /**
   * Sends the queue without pauses and as one message: there may be no time for another one. Done when it has gone, or has
   * to wait for the network or the server.
   */
  async sendWhatWaits(): Promise<void> {
    // In private nobody is left time to read, and each goes as it was written.
    if (this.conversation.scope !== 'private') this.hurry();
    const isPutOff = this.isPutOff.pipe(filter(Boolean));
    await firstValueFrom(race(from(this.turn), isPutOff, timer(longestOnTheWay)));
  }

  /**
   * The same for a page or an account that is about to go, and hears no answer to what is under way. So that goes once
   * more, with the rest, in their order. Where they stay, what was not taken waits for its turn again.
   */
  async sendAtOnce(): Promise<void> {
    this.hurry();
    const messages = this.queue;
    if (!this.texts.some(({ isHeld }) => isHeld)) {
      this.queue = [];
      const inOrder = this.texts.toSorted((one, other) => one.written.writtenAt - other.written.writtenAt);
      const tries = inOrder.map((one) => (messages.includes(one) ? this.post(one) : this.sendOnceMore(one)));
      this.turn = Promise.all([this.turn, ...tries]).then(() => this.takeTurnsAgain(messages));
    }
    await Promise.all([this.turn, this.edits.sendAtOnce()]);
  }

  /** Holds what was found in the store. */
  resume(unsent: Unsent): void {
    if (unsent.kind === 'edit') this.edits.hold(unsent);
    else if (unsent.isInDoubt) this.putInDoubt(unsent);
    else this.hold(this.add(unsent, { answered: null, mayHaveArrived: true }));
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

  private add(written: UnsentText, more: Pick<TextOnItsWay, 'answered' | 'mayHaveArrived'>): TextOnItsWay {
    const { text, writtenAt, writtenAfter } = written;
    const echo = { ...optimisticMessage(text, -++this.count), at: new Date(writtenAt), writtenAfter };
    const unsent = { written, echo, ...more, isOneOfSeveral: this.texts.length > 0, isHeld: false };
    this.texts = [...this.texts, unsent];
    this.news.next({ kind: 'written', unsent });
    return unsent;
  }

  /** Does nothing for a text that has gone already, in one message with earlier ones. */
  private async takeTurn(clientKey: string): Promise<void> {
    const waits = () => this.queue.find(({ written }) => written.clientKey === clientKey);
    await this.leaveTimeToRead(waits());
    const unsent = waits();
    // In the store, it waits for the account to come back.
    if (!unsent || this.visit.isOver) return;
    const isKeptAlone = inFewMessages(this.queue).includes(unsent);
    this.queue = this.queue.filter((one) => one !== unsent);
    if (!isKeptAlone) this.keepApart(unsent);
    await this.tryFirst(unsent);
  }

  /**
   * Stored in few messages, as a page that closes now would send it. The browser may drop what such a page still writes,
   * and the next start would send the lines again.
   */
  private keepWhatWaits(): void {
    if (this.visit.isOver) return;
    const messages = inFewMessages(this.queue);
    const keys = new Set(messages.map(({ written }) => written.clientKey));
    for (const { written } of this.queue) if (!keys.has(written.clientKey)) void this.store.drop(written);
    for (const { written } of messages) void this.store.keep(written);
  }

  /**
   * The text goes alone, though it is stored as one message with others. So it gets a new key: should the page end before
   * this is stored, the server would take that message for one that has arrived, and the others were lost.
   */
  private keepApart(unsent: TextOnItsWay): void {
    void this.store.drop(unsent.written);
    const clientKey = clientKeyFor(unsent.written.text, -unsent.echo.id - 1);
    unsent.written = { ...unsent.written, clientKey };
    void this.store.keep(unsent.written);
    this.keepWhatWaits();
  }

  /** Under its key, it arrives once. Whatever is said to the first try, this one may have been taken. */
  private sendOnceMore(underWay: TextOnItsWay): void {
    underWay.mayHaveArrived = true;
    underWay.isOneOfSeveral = true;
    void this.chat.send(this.conversation, underWay.written);
  }

  private async takeTurnsAgain(messages: readonly TextOnItsWay[]): Promise<void> {
    const left = messages.filter((one) => this.texts.includes(one));
    this.queue = [...left, ...this.queue];
    this.keepWhatWaits();
    for (const { written } of left) await this.takeTurn(written.clientKey);
  }

  private async leaveTimeToRead(before: TextOnItsWay | undefined): Promise<void> {
    const left = pauseInGroups * 1000 - ago(this.sentAt);
    if (!before || this.conversation.scope === 'private' || left <= 0) return;
    const hurries = this.hurriesUpTo.pipe(filter((time) => time >= before.written.writtenAt));
    await firstValueFrom(race(hurries, from(pause(left, this.visit.signal))));
  }

  private async tryFirst(unsent: TextOnItsWay): Promise<void> {
    if (this.texts.some(({ isHeld }) => isHeld)) {
      this.hold(unsent);
      void this.waiting.flush().then(() => this.sayWhyItWaits(unsent, !isInReach(this.visit).value));
      return;
    }
    const result = await this.post(unsent);
    if (result.kind === 'offline') {
      this.hold(unsent);
      void this.sayWhyItWaits(unsent, true);
    } else if (this.texts.includes(unsent)) await this.waitForTheServer(unsent, waitAskedBy(result));
  }

  /** What is written meanwhile goes with it. */
  private async waitForTheServer(unsent: TextOnItsWay, seconds: number): Promise<void> {
    this.queue = [unsent, ...this.queue];
    this.keepWhatWaits();
    this.isPutOff.next(true);
    await pause(seconds * 1000, this.visit.signal);
    this.isPutOff.next(false);
    // In the store, it waits for the account to come back.
    if (this.visit.isOver) return;
    this.joinWhatWaits();
    await this.takeTurn(unsent.written.clientKey);
  }

  private hurry(): void {
    this.joinWhatWaits();
    this.hurriesUpTo.next(this.queue.at(-1)?.written.writtenAt ?? 0);
  }

  private joinWhatWaits(): void {
    const lines = this.queue;
    const messages = inFewMessages(lines);
    if (messages.length === lines.length) return;
    this.queue = messages;
    this.texts = [...this.texts.filter((one) => !lines.includes(one)), ...messages];
    this.news.next({ kind: 'joined', lines, messages });
  }

  /** One try, which settles the text unless it has to wait. */
  private async post(unsent: TextOnItsWay, hasFailedOften = false): Promise<ChatResult> {
    const answer = await this.chat.send(this.conversation, unsent.written);
    const isRefused = hasFailedOften && answer.kind === 'offline' && answer.mayBeANo;
    // That late, it would go out with whatever they are writing by now, and stop it, too.
    const isBlocked = isRefused && !isWriting.value;
    const result: ChatResult = isBlocked ? { kind: 'refused', why: 'firewall' } : answer;
    unsent.mayHaveArrived ||= mayHaveArrived(result);
    if (result.kind === 'dropped' || this.visit.isOver) return waitsForItsAccount;
    const isAwaited = this.texts.length === 1 && !unsent.isOneOfSeveral;
    const wait = waitAskedBy(result);
    const isPutOff = !isAwaited && wait > 0 && wait <= longestPause;
    const mustWait = unsent.isHeld ? isPassingFailure(result) : result.kind === 'offline' || isPutOff;
    if (!mustWait) this.settle(unsent, result);
    return result;
  }

  private hold(unsent: TextOnItsWay): void {
    unsent.isHeld = true;
    this.waiting.hold(`send:${unsent.written.clientKey}`, (hasFailedOften) =>
      this.post(unsent, hasFailedOften),
    );
  }

  private async sayWhyItWaits(unsent: TextOnItsWay, isOffline: boolean): Promise<void> {
    const isSettled = () => this.visit.isOver || !this.texts.includes(unsent);
    if (isSettled()) return;
    const outlastsThePage = await this.store.keep(unsent.written);
    if (isSettled()) return;
    if (!outlastsThePage) sendingToasts.waitsInThisPageOnly();
    else if (this.texts.some((one) => one.mayHaveArrived)) sendingToasts.waitsForAnAnswer();
    else if (isOffline) sendingToasts.waitsForTheNetwork();
  }

  private settle(unsent: TextOnItsWay, result: ChatResult): void {
    const { written } = unsent;
    this.texts = this.texts.filter((other) => other !== unsent);
    if (result.kind === 'ok') {
      this.sentAt = Date.now();
      void this.store.drop(written);
      this.news.next({ kind: 'sent', unsent });
      return;
    }
    const isNotTheirs = result.kind === 'refused' && result.why === 'notTheirs';
    if (!written.isPrepared || isNotTheirs) this.putInFrontOfTheDraft(written);
    // Also after a refusal, where an earlier try had no answer.
    if (unsent.mayHaveArrived && !isNotTheirs) {
      const inDoubt = { ...written, isInDoubt: true };
      void this.store.keep(inDoubt);
      this.putInDoubt(inDoubt);
    } else void this.store.drop(written);
    if (isNotTheirs) sendingToasts.writtenForAnother(this.conversation);
    else if (!this.news.observed) sendingToasts.refusedAfterLeaving(written, result);
    // Beside other words in the draft, it would go out as a new text.
    const draft = ChatDrafts.of(this.visit).read(this.conversation);
    const comesOnce = result.kind === 'unavailable' && (written.isPrepared || draft === written.text);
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
  private putInFrontOfTheDraft({ text, replyToId, quotedText }: UnsentText): void {
    const drafts = ChatDrafts.of(this.visit);
    const answered = replyToId ? { id: replyToId, quote: quotedText ?? '' } : null;
    const reply = drafts.replyIn(this.conversation) ?? answered;
    const draft = drafts.read(this.conversation);
    const earlier = `${draft}\n`.startsWith(`${this.returned}\n`) ? this.returned : '';
    const rest = earlier ? draft.slice(earlier.length + 1) : draft;
    this.returned = earlier ? `${earlier}\n${text}` : text;
    drafts.write(this.conversation, rest ? `${this.returned}\n${rest}` : this.returned, reply);
    drafts.saveNow();
  }
}
