/*
 * Turns what was picked into sends: items that may not be sent or are too many are left out, the
 * pictures go to the visit's shared PicturesInFlight as one card, and the videos are then uploaded
 * one by one through the thread. The cards here are a view of that shared list, narrowed to this
 * conversation, so `start` must run before a card can be seen or sent again. When pictures land,
 * the card is held until their messages are loaded and their thumbnails have been asked for.
 */
import { BehaviorSubject, filter } from 'rxjs';
import Picture from '~icons/material-symbols/image-outline-rounded';
import type { SentThing } from '../../account/visit/sayIfCutOff.ts';
import { Unfinished } from '../../account/visit/Unfinished.ts';
import { ChatMediaStore } from '../../media/fetching/ChatMediaStore.ts';
import { keyOf } from '../../messages/ConversationId.ts';
import { clientKeyFor } from '../../messages/clientKeyFor.ts';
import { mayBeKept } from '../../messages/mediaOf.ts';
import { newSendKey } from '../../messages/newSendKey.ts';
import { quietly } from '../../network/quietly.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import type { ChatThread } from '../thread/ChatThread.ts';
import { whyItMayNotBeSent } from './AttachmentOptions.ts';
import { type GalleryPick, mostInOneSend, type PickedFromGallery } from './gallery/GalleryPick.ts';
import { type PhotoSendOptions, withoutATimer } from './PhotoSendOptions.ts';
import { PicturesInFlight, type PicturesLanded } from './PicturesInFlight.ts';
import { type SendOnItsWay, standsInFor } from './SendOnItsWay.ts';

const longestWarmUp = 3000;

const toasts = AppNotifications.instance;
/**
 * A reason when the item may not be sent, otherwise something falsy: `send` uses it both as the
 * text of the error and as the filter.
 */
const whyNot = ({ isVideo }: PickedFromGallery) => whyItMayNotBeSent(isVideo ? 'video' : 'image');

/** Sends pictures and videos as one album: the pictures all at once, then the videos in turn. */
export class SendingTogether {
  /** This conversation's, also those that began before it was last left. */
  readonly cards = new BehaviorSubject<readonly SendOnItsWay[]>([]);
  private readonly thread: ChatThread;

  constructor(thread: ChatThread) {
    this.thread = thread;
  }

  start(): void {
    const { thread, pictures } = this;
    const { conversation } = thread.inputs;
    // The shared subject replays its latest value, so the cards of sends that are still going
    // appear as soon as this subscribes.
    thread.add(pictures.cards.subscribe(() => this.cards.next(pictures.inConversation(conversation))));
    // Landings are matched by `keyOf`, but cards by `addressKeyOf`, so a card can be listed here
    // without its landing being handled here.
    const here = pictures.landed.pipe(filter(({ send }) => keyOf(send.conversation) === keyOf(conversation)));
    // `waitFor` has to be called within this callback: the sender collects the promises right
    // after it emits, and would not wait for one that is added later.
    thread.add(here.subscribe((landed) => landed.waitFor(this.showThem(landed))));
  }

  async send({ items, caption }: GalleryPick, options: PhotoSendOptions): Promise<void> {
    const { writing, scrolling, attaching, inputs, visit } = this.thread;
    // Shows the first reason found, or clears an older error. The items that are allowed still go.
    writing.update({ error: items.map(whyNot).find(Boolean) ?? null });
    const allowed = items.filter((item) => !whyNot(item));
    if (allowed.length === 0) return;
    if (allowed.length > mostInOneSend) {
      toasts.info(`Up to ${mostInOneSend} pictures in one send. The rest were left out.`, {
        dedupeKey: 'chat-too-many-pictures',
      });
    }
    // Cut only after the refused ones are out, so they take up no room: of 12 items with 1
    // refused, 11 are allowed and the first 10 go.
    const going = allowed.slice(0, mostInOneSend);
    // Pictures and videos count together: one picture and one video share a key, while a single
    // item gets an empty one.
    const groupKey = going.length > 1 ? newSendKey() : '';
    const pictures = going
      .filter(({ isVideo }) => !isVideo)
      .map(({ file, clientKey, mayHaveArrived = false }, place) => ({
        file,
        mayHaveArrived,
        clientKey: clientKey ?? clientKeyFor(file.name, place),
        place,
        progress: 'waiting' as const,
      }));
    const videos = going
      .filter(({ isVideo }) => isVideo)
      .map(({ file }) => ({ file, id: crypto.randomUUID() }));
    const unfinished = Unfinished.of(visit);
    const video: SentThing = { thing: 'video' };
    // Noted before the pictures begin, because a video may wait a long time for its turn and the
    // visit can end meanwhile.
    for (const { id } of videos) void unfinished.keep('unfinished_sending', id, video);

    scrolling.goToTheFoot();
    if (pictures.length > 0) {
      // Resolves only when each picture has arrived or been refused and what arrived is shown, so
      // no video starts before that.
      await this.pictures.begin({
        conversation: inputs.conversation,
        pictures,
        caption,
        groupKey,
        options: groupKey ? withoutATimer(options) : options,
      });
    }
    for (const [place, { file, id }] of videos.entries()) {
      // Whoever has gone reads of the rest when they are back.
      if (visit.isOver) return;
      // The caption goes out once: with the first picture if there is one, otherwise with the
      // first video.
      const body = place === 0 && pictures.length === 0 ? caption : '';
      const uploading = attaching.upload({ kind: 'video', file, name: file.name, body, groupKey });
      // From here on, its upload is kept.
      void unfinished.drop('unfinished_sending', id);
      // Waiting here is what keeps the videos in turn.
      await uploading;
    }
  }

  /** As a send of their own: they don't join the album of those that arrived. */
  async sendTheRestAgain(card: SendOnItsWay): Promise<void> {
    // A card is replaced by a new object whenever its progress changes, and is gone once
    // forgotten. A second press, or one on an outdated card, therefore ends here.
    if (!this.cards.value.includes(card)) return;
    const error = whyItMayNotBeSent('image');
    this.thread.writing.update({ error });
    // They may get the right back.
    if (error) return;
    // Must come before the new send, which makes a card of its own and notes the same client keys
    // as unfinished again.
    this.forget(card);
    toasts.takeBack('chat-photo-error');
    // The client key and the doubt about an earlier try go along, but places are counted anew:
    // refused pictures 2 and 5 become 0 and 1. The card's caption is already empty if it went out
    // with picture 0.
    const items = card.pictures.map((picture) => ({ ...picture, isVideo: false }));
    await this.send({ items, caption: card.caption }, card.options);
  }

  forget(card: SendOnItsWay): void {
    this.pictures.forget(card);
  }

  private get pictures(): PicturesInFlight {
    // Looked up by visit and not owned by the thread, so the pictures go on when the conversation
    // is left.
    return PicturesInFlight.of(this.thread.visit);
  }

  /** What arrived gives way to its messages. */
  private async showThem({ send, allArrived }: PicturesLanded): Promise<void> {
    const { attaching, inputs } = this.thread;
    // Without the right to read, no message will show that they arrived. If some were refused, an
    // error toast has already been raised.
    if (!inputs.mayRead && allArrived) {
      toasts.success(send.pictures.length > 1 ? 'Pictures sent' : 'Picture sent', { icon: Picture });
    }
    // Comes first, because `warmUp` looks for the new messages among those that the thread has
    // loaded.
    await attaching.showWhatArrived();
    await this.warmUp(send);
  }

  /** So that the album takes the card's place with its small pictures there. */
  private async warmUp(send: SendOnItsWay): Promise<void> {
    const store = ChatMediaStore.of(this.thread.visit);
    // `send` is the copy made when its pictures set off, all still marked as going, so
    // `standsInFor` doesn't take it for one that has ended.
    const sent = this.thread.state.value.messages.filter((message) => standsInFor(send, message));
    const reads = sent.map(({ media }) => media && mayBeKept(media) && store.read(media, 'thumb'));
    // The landing waits for this too, so the card stays up until it settles.
    await quietly(() => Promise.all(reads), longestWarmUp);
  }
}
