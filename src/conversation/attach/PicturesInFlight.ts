import { BehaviorSubject, Subject } from 'rxjs';
import BrokenPicture from '~icons/material-symbols/broken-image-outline-rounded';
import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { perVisit } from '../../account/visit/perVisit.ts';
import type { SentThing } from '../../account/visit/sayIfCutOff.ts';
import { Unfinished } from '../../account/visit/Unfinished.ts';
import { ChatCache } from '../../chat/ChatCache.ts';
import { ChatOpenedUpTo } from '../../chat/ChatOpenedUpTo.ts';
import { CustomerChatService } from '../../chat/CustomerChatService.ts';
import { Outbox } from '../../chat/outbox/Outbox.ts';
import {
  ImageSendOutcome,
  pictureSendCanRetry,
  pictureSendErrorMessage,
} from '../../chat/uploads/ImageSendOutcome.ts';
import { sayWhatStaysBehind } from '../../chat/uploads/sayWhatStaysBehind.ts';
import { somebodyLooks } from '../../host/somebodyLooks.ts';
import { addressKeyOf, type ConversationId, keyOf } from '../../messages/ConversationId.ts';
import { pause } from '../../network/pause.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { markAt, onlyTheRefused, type PictureBeingSent, type SendOnItsWay } from './SendOnItsWay.ts';
import { shrinkAndSend } from './shrinkAndSend.ts';

export interface PicturesLanded {
  readonly send: SendOnItsWay;
  readonly allArrived: boolean;
  /** Keeps the send's card until the messages are shown: it stands in for them. */
  readonly waitFor: (shown: Promise<unknown>) => void;
}

const triesWhenTooFast = 3;
const usualWaitSeconds = 4;
const longestWaitSeconds = 20;

/**
 * One account's pictures on their way. They go on without a screen, and end with the visit. The pictures of a send go
 * all at once, after the lines that were written before them; those of the next one in that conversation wait until they
 * are out.
 */
export class PicturesInFlight {
  static readonly of = perVisit((visit) => new PicturesInFlight(visit));

  /** In the order in which they were sent. */
  readonly cards = new BehaviorSubject<readonly SendOnItsWay[]>([]);
  /** Some of a send have arrived, and nothing of it is going any more. */
  readonly landed = new Subject<PicturesLanded>();
  private readonly visit: AccountVisit;
  private readonly unfinished: Unfinished;
  private readonly chat: CustomerChatService;
  private readonly lastSends = new Map<string, Promise<unknown>>();
  /** The id of each conversation's latest picture. One that was left isn't loaded any more. */
  private readonly lastArrived = new Map<string, number>();
  private sends = 0;

  private constructor(visit: AccountVisit) {
    this.visit = visit;
    this.unfinished = Unfinished.of(visit);
    this.chat = new CustomerChatService(visit);
  }

  /** With what was meant for the team that the person was on before. */
  inConversation(conversation: ConversationId): readonly SendOnItsWay[] {
    return this.cards.value.filter((card) => addressKeyOf(card.conversation) === addressKeyOf(conversation));
  }

  /** Resolves when it has ended, and what arrived is shown. */
  async begin(send: Omit<SendOnItsWay, 'id' | 'sentAfter'>): Promise<void> {
    const card = { ...send, id: ++this.sends, sentAfter: Number.POSITIVE_INFINITY };
    this.cards.next([...this.cards.value, card]);
    const picture: SentThing = { thing: 'picture' };
    for (const { clientKey } of card.pictures)
      void this.unfinished.keep('unfinished_sending', clientKey, picture);
    const key = keyOf(send.conversation);
    const linesBefore = Outbox.of(this.visit, send.conversation).sendWhatWaits();
    const sent = Promise.all([this.lastSends.get(key), linesBefore]).then(() => this.sendAll(card));
    this.lastSends.set(
      key,
      sent.catch(() => {}),
    );
    await sent;
  }

  forget(card: SendOnItsWay): void {
    this.change(card, () => null);
    this.isKnown(card.pictures);
  }

  private isKnown(pictures: readonly PictureBeingSent[]): void {
    for (const { clientKey } of pictures) void this.unfinished.drop('unfinished_sending', clientKey);
  }

  private async sendAll(waiting: SendOnItsWay): Promise<void> {
    const pictures = waiting.pictures.map((one) => ({ ...one, progress: 'going' as const }));
    const send = { ...waiting, pictures, sentAfter: this.newestKnown(waiting.conversation) };
    this.change(send, () => send);
    const arrived = await Promise.all(pictures.map((picture) => this.sendOne(send, picture)));
    if (this.visit.isOver) {
      if (arrived.includes(false)) sayWhatStaysBehind();
    } else if (arrived.includes(true)) {
      const shown: Promise<unknown>[] = [];
      const waitFor = (one: Promise<unknown>) => void shown.push(one);
      this.landed.next({ send, allArrived: !arrived.includes(false), waitFor });
      await Promise.allSettled(shown);
    }
    this.change(send, onlyTheRefused);
  }

  private newestKnown(conversation: ConversationId): number {
    const listed = ChatCache.of(this.visit).read(conversation)?.at(-1)?.id ?? 0;
    const arrived = this.lastArrived.get(keyOf(conversation)) ?? 0;
    return Math.max(ChatOpenedUpTo.read(this.visit, conversation), listed, arrived);
  }

  /** Whether it arrived. */
  private async sendOne(send: SendOnItsWay, sent: PictureBeingSent): Promise<boolean> {
    const { file, place } = sent;
    const answer = await shrinkAndSend(file, (picture) => this.postPatiently(send, picture, sent));
    const outcome = sent.mayHaveArrived ? ImageSendOutcome.inDoubt(answer) : answer;
    const mayHaveArrived = sent.mayHaveArrived || (!outcome.ok && outcome.error === 'unanswered');
    this.change(send, (card) =>
      markAt(
        card,
        place,
        outcome.ok ? { progress: 'arrived' } : { progress: 'refused', failure: outcome, mayHaveArrived },
      ),
    );
    if (outcome.ok) {
      this.isKnown([sent]);
      const key = keyOf(send.conversation);
      this.lastArrived.set(key, Math.max(this.lastArrived.get(key) ?? 0, outcome.messageId ?? 0));
    } else if (!this.visit.isOver) {
      // Whoever looks reads why, and nothing is left to be sent.
      if (!pictureSendCanRetry(outcome) && somebodyLooks()) this.isKnown([sent]);
      const toast = { dedupeKey: 'chat-photo-error', icon: BrokenPicture };
      AppNotifications.instance.error(pictureSendErrorMessage(outcome), toast);
    }
    return outcome.ok;
  }

  private async postPatiently(
    send: SendOnItsWay,
    picture: Blob,
    { place, clientKey }: PictureBeingSent,
  ): Promise<ImageSendOutcome> {
    const { conversation, options, groupKey, caption } = send;
    const image = { ...options, picture, clientKey, groupKey, body: place === 0 ? caption : '' };
    const mark = (waits: boolean) =>
      this.change(send, (card) => markAt(card, place, { progress: waits ? 'waiting' : 'going' }));
    for (let tries = 1; ; tries++) {
      const outcome = await this.chat.sendImage(conversation, image, mark);
      if (outcome.ok || outcome.error !== 'tooFast' || tries === triesWhenTooFast) return outcome;
      mark(true);
      await pause(
        1000 * Math.min(outcome.waitFor > 0 ? outcome.waitFor : usualWaitSeconds, longestWaitSeconds),
      );
      mark(false);
    }
  }

  private change({ id }: SendOnItsWay, changed: (card: SendOnItsWay) => SendOnItsWay | null): void {
    this.cards.next(this.cards.value.flatMap((card) => (card.id === id ? (changed(card) ?? []) : card)));
  }
}
