import { BehaviorSubject } from 'rxjs';
import BrokenPicture from '~icons/material-symbols/broken-image-outline-rounded';
import Picture from '~icons/material-symbols/image-outline-rounded';
import { type ImageSendOutcome, pictureSendErrorMessage } from '../../chat/uploads/ImageSendOutcome.ts';
import { sayWhatStaysBehind } from '../../chat/uploads/sayWhatStaysBehind.ts';
import { ChatMediaStore } from '../../media/fetching/ChatMediaStore.ts';
import { clientKeyFor } from '../../messages/clientKeyFor.ts';
import { mayBeKept } from '../../messages/mediaOf.ts';
import { newSendKey } from '../../messages/newSendKey.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import type { ChatThread } from '../thread/ChatThread.ts';
import { whyItMayNotBeSent } from './AttachmentOptions.ts';
import { type GalleryPick, mostInOneSend, type PickedFromGallery } from './gallery/GalleryPick.ts';
import { type PhotoSendOptions, withoutATimer } from './PhotoSendOptions.ts';
import {
  markAt,
  onlyTheRefused,
  type PictureBeingSent,
  type SendOnItsWay,
  standsInFor,
} from './SendOnItsWay.ts';
import { shrinkAndSend } from './shrinkAndSend.ts';

const triesWhenTooFast = 3;
const usualWaitSeconds = 4;
const longestWaitSeconds = 20;
const longestWarmUp = 3000;

const toasts = AppNotifications.instance;
const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
const whyNot = ({ isVideo }: PickedFromGallery) => whyItMayNotBeSent(isVideo ? 'video' : 'image');

/**
 * Sends pictures and videos as one album: the pictures all at once, then the videos in turn. The pictures of the next
 * send wait until those before them are out. What was sent goes on when the conversation is left; only its card stays
 * behind.
 */
export class SendingTogether {
  /** In the order in which they were sent. */
  readonly cards = new BehaviorSubject<readonly SendOnItsWay[]>([]);
  private readonly thread: ChatThread;
  private sends = 0;
  private lastSend: Promise<unknown> = Promise.resolve();

  constructor(thread: ChatThread) {
    this.thread = thread;
  }

  async send({ items, caption }: GalleryPick, options: PhotoSendOptions): Promise<void> {
    const { writing, attaching } = this.thread;
    writing.update({ error: items.map(whyNot).find(Boolean) ?? null });
    const allowed = items.filter((item) => !whyNot(item));
    if (allowed.length === 0) return;
    if (allowed.length > mostInOneSend) {
      toasts.info(`Up to ${mostInOneSend} pictures in one send. The rest were left out.`, {
        dedupeKey: 'chat-too-many-pictures',
      });
    }
    const going = allowed.slice(0, mostInOneSend);
    const groupKey = going.length > 1 ? newSendKey() : '';
    const send: SendOnItsWay = {
      id: ++this.sends,
      pictures: going
        .filter(({ isVideo }) => !isVideo)
        .map(({ file, clientKey }, place) => ({
          file,
          clientKey: clientKey ?? clientKeyFor(file.name, place),
          place,
          progress: 'waiting',
        })),
      caption,
      groupKey,
      options: groupKey ? withoutATimer(options) : options,
      sentAfter: Number.POSITIVE_INFINITY,
      hasEnded: false,
    };

    attaching.goToTheFoot();
    if (send.pictures.length > 0) {
      this.cards.next([...this.cards.value, send]);
      const sent = this.lastSend.then(() => this.sendPictures(send));
      this.lastSend = sent.catch(() => {});
      await sent;
    }
    for (const [place, { file }] of going.filter(({ isVideo }) => isVideo).entries()) {
      const body = place === 0 && send.pictures.length === 0 ? caption : '';
      await attaching.upload({ kind: 'video', file, name: file.name, body, groupKey });
    }
  }

  /** As a send of their own: they don't join the album of those that arrived. */
  async sendTheRestAgain(card: SendOnItsWay): Promise<void> {
    if (!this.cards.value.includes(card)) return;
    this.forget(card);
    toasts.takeBack('chat-photo-error');
    const items = card.pictures.map(({ file, clientKey }) => ({ file, clientKey, isVideo: false }));
    await this.send({ items, caption: card.caption }, card.options);
  }

  forget(card: SendOnItsWay): void {
    this.change(card, () => null);
  }

  private async sendPictures(waiting: SendOnItsWay): Promise<void> {
    const { writing } = this.thread;
    const pictures = waiting.pictures.map((one) => ({ ...one, progress: 'going' as const }));
    const send = { ...waiting, pictures, sentAfter: writing.newestListed };
    this.change(send, () => send);
    writing.update({ sending: true });
    const arrived = await Promise.all(pictures.map((picture) => this.sendOne(send, picture)));
    writing.update({ sending: false });
    if (this.thread.visit.isOver && arrived.includes(false)) sayWhatStaysBehind();
    await this.settleTheCard(send, arrived);
  }

  /** Whether it arrived. */
  private async sendOne(send: SendOnItsWay, sent: PictureBeingSent): Promise<boolean> {
    const { file, place } = sent;
    const outcome = await shrinkAndSend(file, (picture) => this.postPatiently(send, picture, sent));
    this.change(send, (card) => markAt(card, place, outcome.ok ? 'arrived' : 'refused'));
    if (!outcome.ok && !this.thread.visit.isOver) {
      toasts.error(pictureSendErrorMessage(outcome), { dedupeKey: 'chat-photo-error', icon: BrokenPicture });
    }
    return outcome.ok;
  }

  private async postPatiently(
    send: SendOnItsWay,
    picture: Blob,
    { place, clientKey }: PictureBeingSent,
  ): Promise<ImageSendOutcome> {
    const { chat, inputs } = this.thread;
    const image = {
      ...send.options,
      picture,
      clientKey,
      groupKey: send.groupKey,
      body: place === 0 ? send.caption : '',
    };
    for (let tries = 1; ; tries++) {
      const outcome = await chat.sendImage(inputs.conversation, image);
      if (outcome.ok || outcome.error !== 'tooFast' || tries === triesWhenTooFast) return outcome;
      this.change(send, (card) => markAt(card, place, 'waiting'));
      await pause(
        1000 * Math.min(outcome.waitFor > 0 ? outcome.waitFor : usualWaitSeconds, longestWaitSeconds),
      );
      this.change(send, (card) => markAt(card, place, 'going'));
    }
  }

  /** What arrived gives way to its messages; what was refused stays. */
  private async settleTheCard(send: SendOnItsWay, arrived: readonly boolean[]): Promise<void> {
    const { attaching, inputs, visit } = this.thread;
    if (arrived.includes(true) && !visit.isOver) {
      if (!inputs.mayRead && !arrived.includes(false)) {
        toasts.success(arrived.length > 1 ? 'Pictures sent' : 'Picture sent', { icon: Picture });
      }
      await attaching.showWhatArrived();
      await this.warmUp(send);
    }
    this.change(send, onlyTheRefused);
  }

  /** So that the album takes the card's place with its small pictures there. */
  private async warmUp(send: SendOnItsWay): Promise<void> {
    const store = ChatMediaStore.of(this.thread.visit);
    const sent = this.thread.state.value.messages.filter((message) => standsInFor(send, message));
    const reads = sent.map(({ media }) => media && mayBeKept(media) && store.read(media, 'thumb'));
    await Promise.race([Promise.all(reads), pause(longestWarmUp)]);
  }

  private change({ id }: SendOnItsWay, changed: (card: SendOnItsWay) => SendOnItsWay | null): void {
    this.cards.next(this.cards.value.flatMap((card) => (card.id === id ? (changed(card) ?? []) : card)));
  }
}
