import { BehaviorSubject, combineLatest, distinctUntilChanged, filter, map } from 'rxjs';
import Attach from '~icons/material-symbols/attach-file-rounded';
import { valueOrNull } from '../../chat/ChatResult.ts';
import { Outbox } from '../../chat/outbox/Outbox.ts';
import type { PendingAttachment } from '../../chat/uploads/PendingAttachment.ts';
import { SendsInFlight } from '../../chat/uploads/SendsInFlight.ts';
import type { OutgoingAttachment } from '../../chat/uploads/sendAttachment.ts';
import { ago } from '../../host/ago.ts';
import { inAndroidHost } from '../../host/inAndroidHost.ts';
import type { ChatAttachmentKind } from '../../messages/ChatAttachment.ts';
import type { ChatMessage } from '../../messages/ChatMessage.ts';
import { keyOf } from '../../messages/ConversationId.ts';
import { withoutStandIns } from '../../messages/standIns.ts';
import { AudioPlayerHelper } from '../../ui/sounds/AudioPlayerHelper.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import type { ChatThread } from '../thread/ChatThread.ts';
import { attachmentOptions, canAttachAnything, whyItMayNotBeSent } from './AttachmentOptions.ts';
import type { GalleryPick } from './gallery/GalleryPick.ts';
import { lookOfAKind } from './lookOfAKind.ts';
import { unprotected } from './PhotoSendOptions.ts';
import { SendingTogether } from './SendingTogether.ts';
import { standsInFor } from './SendOnItsWay.ts';
import { sayItWasNotSent } from './sayItWasNotSent.ts';
import { sendTheirCard, sendThePlace } from './sendPlacesAndCards.ts';
import type { AttachmentPicked } from './sheet/AttachmentPicked.ts';
import { askWhatToAttach } from './sheet/askWhatToAttach.tsx';
import { pickPhotoSendOptions } from './sheet/pickPhotoSendOptions.tsx';

type Upload = Omit<OutgoingAttachment, 'conversation'>;

const nothingMayBeAttached =
  'Your manager has turned off sending pictures, videos, files, places and cards from this account. You can still write messages.';
const warnsEvery = 4000;

/** Sends everything that is not a text, and follows it until its message is listed. */
export class Attaching {
  readonly together: SendingTogether;
  /** This conversation's, also those that began before it was last left. */
  readonly uploads = new BehaviorSubject<readonly PendingAttachment[]>([]);
  /** There is a card or an upload to show. */
  readonly isAnythingOnItsWay = new BehaviorSubject(false);

  private readonly thread: ChatThread;
  private warnedAt = Number.NEGATIVE_INFINITY;

  constructor(thread: ChatThread) {
    this.thread = thread;
    this.together = new SendingTogether(thread);
  }

  start(): void {
    const { thread, queue } = this;
    const { conversation } = thread.inputs;
    this.together.start();
    thread.add(queue.uploads.subscribe(() => this.uploads.next(queue.inConversation(conversation))));
    thread.add(thread.state.subscribe(() => this.sayWhatIsListed()));
    const landedHere = queue.landed.pipe(filter((one) => keyOf(one.conversation) === keyOf(conversation)));
    thread.add(landedHere.subscribe(({ kind }) => this.landed(kind)));
    const isAnything = combineLatest([this.together.cards, this.uploads]).pipe(
      map(([cards, uploads]) => cards.length + uploads.length > 0),
      distinctUntilChanged(),
    );
    thread.add(isAnything.subscribe((is) => this.isAnythingOnItsWay.next(is)));
  }

  /** Null when something may be. */
  whyNothingMayBeAttached(options = attachmentOptions()): string | null {
    if (!this.thread.mayWrite.value) return this.thread.writing.whyTheyCannotWrite();
    return canAttachAnything(options) ? null : nothingMayBeAttached;
  }

  /** Opens the attach sheet, where pictures that were pasted are chosen already, and sends what is picked there. */
  async attach(pasted: readonly File[] = []): Promise<void> {
    const { thread } = this;
    const { sending, edit } = thread.writing.state.value;
    const isPasted = pasted.length > 0;
    if (!isPasted && (sending || edit)) return;
    const whyNot = this.whyNothingMayBeAttached();
    if (whyNot) return this.warn(whyNot);
    // Whoever pastes writes on afterwards: without the focus, their next words would be written nowhere.
    if (!isPasted) thread.writing.putTheKeyboardAway();
    const people = async () => valueOrNull(await thread.chat.searchRecipients(''));
    const picked = await askWhatToAttach(thread, attachmentOptions(), people, pasted);
    if (picked && !thread.isClosed) await this.sendPicked(picked);
  }

  sendPicked(picked: AttachmentPicked): Promise<void> {
    switch (picked.kind) {
      case 'gallery':
        return this.sendFromTheGallery(picked.pick);
      case 'image':
      case 'file':
        return this.startUpload({ kind: picked.kind, file: picked.file, name: picked.file.name });
      case 'place':
        return sendThePlace(this.thread, picked.place);
      case 'card':
        return sendTheirCard(this.thread, picked.card);
    }
  }

  /** Pictures that were pasted, or that the keyboard inserted. */
  async sendPasted(files: readonly File[]): Promise<void> {
    const { mayWrite, writing } = this.thread;
    const pictures = files.filter(({ size }) => size > 0);
    if (!mayWrite.value || pictures.length === 0) return;
    // At a desk, nobody has seen what they had copied last.
    const isAtADesk = !inAndroidHost && globalThis.matchMedia?.('(pointer: fine)').matches;
    if (isAtADesk && attachmentOptions().pictures) return this.attach(pictures);
    // A keyboard leaves one behind for the picture.
    const text = withoutStandIns(writing.text.value);
    if (text !== writing.text.value) writing.text.set(text);
    const items = pictures.map((file) => ({ file, isVideo: false }));
    await this.together.send({ items, caption: '' }, unprotected);
  }

  /**
   * Checks the right to send its kind, and resolves when the upload has ended. Without that, a voice note is kept all
   * the same: nobody can say it again as it was.
   */
  async startUpload(upload: Upload): Promise<void> {
    const error = upload.kind === 'voice' ? null : whyItMayNotBeSent(upload.kind);
    this.thread.writing.update({ error });
    if (error) return;
    this.thread.scrolling.goToTheFoot();
    await this.upload(upload);
  }

  /** For one whose right has been checked. */
  async upload(upload: Upload): Promise<void> {
    const { conversation } = this.thread.inputs;
    const linesBefore = Outbox.of(this.thread.visit, conversation).sendWhatWaits();
    this.tellIfUnseen(await this.queue.begin({ ...upload, conversation }, linesBefore));
  }

  async tryAgain({ id }: PendingAttachment): Promise<void> {
    this.tellIfUnseen(await this.queue.again(id, this.thread.inputs.conversation));
  }

  /** Stops one that is going, or removes one that has failed. */
  drop({ id }: PendingAttachment): void {
    this.queue.stop(id);
  }

  /** A load can bring a picture while its card is still shown. It must not stand in the list twice. */
  isOnItsCard(message: ChatMessage): boolean {
    // A photo that was just taken goes by itself, and looks like one of a card.
    if (this.queue.arrived.has(message.id)) return false;
    return this.together.cards.value.some((card) => standsInFor(card, message));
  }

  showWhatArrived(): Promise<void> {
    AudioPlayerHelper.playSent();
    this.thread.inputs.afterSend?.();
    return this.thread.loading.refresh();
  }

  private get queue(): SendsInFlight {
    return SendsInFlight.of(this.thread.visit);
  }

  private async sendFromTheGallery(pick: GalleryPick): Promise<void> {
    const options = await pickPhotoSendOptions(this.thread, pick.items);
    if (options && !this.thread.isClosed) await this.together.send(pick, options);
  }

  private warn(why: string): void {
    if (ago(this.warnedAt) < warnsEvery) return;
    this.warnedAt = Date.now();
    AppNotifications.instance.warning(why, { icon: Attach });
  }

  private sayWhatIsListed(): void {
    if (this.uploads.value.length > 0) this.queue.seen(this.thread.state.value.messages.map(({ id }) => id));
  }

  private landed(kind: ChatAttachmentKind): void {
    const { word, icon } = lookOfAKind[kind];
    if (!this.thread.inputs.mayRead) AppNotifications.instance.success(`${word} sent`, { icon });
    // A load may have brought its message before the upload was answered.
    this.sayWhatIsListed();
    void this.showWhatArrived();
  }

  /** Its bubble says what went wrong, but only to somebody who has it before their eyes. */
  private tellIfUnseen(failed: PendingAttachment | null): void {
    const { isInSight, inputs } = this.thread;
    if (!failed || (isInSight && inputs.mayRead)) return;
    sayItWasNotSent(failed);
    if (!inputs.mayRead) this.drop(failed);
  }
}
