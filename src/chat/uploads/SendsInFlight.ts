import { BehaviorSubject, Subject } from 'rxjs';
import { AppPermissionsController } from '../../account/rights/AppPermissionsController.ts';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { perVisit } from '../../account/visit/perVisit.ts';
import type { SentThing } from '../../account/visit/sayIfCutOff.ts';
import { Unfinished } from '../../account/visit/Unfinished.ts';
import { somebodyLooks } from '../../host/somebodyLooks.ts';
import { ImageCompressor } from '../../media/preparing/ImageCompressor.ts';
import { type PreparedVideo, VideoForSending } from '../../media/preparing/VideoForSending.ts';
import { KeptVideos } from '../../media/videos/KeptVideos.ts';
import type { ChatAttachmentKind } from '../../messages/ChatAttachment.ts';
import { addressKeyOf, type ConversationId, keyOf } from '../../messages/ConversationId.ts';
import { CustomerChatService } from '../CustomerChatService.ts';
import { decidesNothing, leavesADoubt } from './AttachmentSendError.ts';
import { copyOnAndroid } from './copyOnAndroid.ts';
import { overTheSendingLimit } from './overTheSendingLimit.ts';
import { PendingAttachment } from './PendingAttachment.ts';
import { sayWhatStaysBehind } from './sayWhatStaysBehind.ts';
import type { AttachmentSendOutcome, OutgoingAttachment } from './sendAttachment.ts';
import { isReadable } from './upload.ts';
import { percentOf, stopAction, uploadNotice } from './uploadNotice.ts';
import { whyItMayNotGo } from './whyItMayNotGo.ts';

export interface SendLanded {
  readonly conversation: ConversationId;
  readonly kind: ChatAttachmentKind;
}

/** How long what has arrived waits for its message to be shown. */
const landedStays = 12_000;
/** A preparation that came less far than this, and made nothing, gives its stretch of the progress back. */
const preparationWorthShowing = 0.05;

/** One account's uploads. They go on without a screen, and end with the visit. */
export class SendsInFlight {
  static readonly of = perVisit((visit) => new SendsInFlight(visit));

  /** Whether the press was the "Stop" of an upload's notice. */
  static takePress(actionId: string | null): boolean {
    if (!actionId?.startsWith(stopAction)) return false;
    SendsInFlight.of(AccountVisit.current.value).stop(actionId.slice(stopAction.length));
    return true;
  }

  /** In the order in which they began. */
  readonly uploads = new BehaviorSubject<readonly PendingAttachment[]>([]);
  readonly landed = new Subject<SendLanded>();
  /** The ids of their messages. */
  readonly arrived = new Set<number>();

  private readonly visit: AccountVisit;
  private readonly unfinished: Unfinished;
  private readonly running = new Map<string, AbortController>();
  private readonly awaited = new Map<string, { messageId: number; timer: ReturnType<typeof setTimeout> }>();
  private preparations: Promise<unknown> = Promise.resolve();

  private constructor(visit: AccountVisit) {
    this.visit = visit;
    this.unfinished = Unfinished.of(visit);
    visit.add(() => {
      if (this.uploads.value.some((upload) => !upload.arrived && !isRefused(upload))) sayWhatStaysBehind();
      for (const { id } of this.uploads.value) this.stop(id);
    });
  }

  /** With what has failed and was meant for the team that the person was on before. */
  inConversation(conversation: ConversationId): readonly PendingAttachment[] {
    return this.uploads.value
      .filter((upload) => addressKeyOf(upload.conversation) === addressKeyOf(conversation))
      .map((upload) => {
        const isAnothers = upload.failure && keyOf(upload.conversation) !== keyOf(conversation);
        return isAnothers ? { ...upload, failure: { error: 'notTheirs' } } : upload;
      });
  }

  /** Goes after `before`. Resolves when it has ended: with the upload if that failed, otherwise with null. */
  async begin(outgoing: OutgoingAttachment, before?: Promise<unknown>): Promise<PendingAttachment | null> {
    if (this.visit.isOver) return null;
    // Never used again: the "Stop" of an old notice must not meet another upload.
    const upload = PendingAttachment.of(`send-${crypto.randomUUID()}`, outgoing);
    this.uploads.next([...this.uploads.value, upload]);
    void this.unfinished.keep('unfinished_sending', upload.id, nameOf(upload));
    return this.run(upload.id, before);
  }

  /** Like `begin`, for one that failed: to where it was pressed. A second press sends nothing twice. */
  async again(id: string, conversation: ConversationId): Promise<PendingAttachment | null> {
    if (!this.find(id)?.failure) return null;
    this.change(id, { failure: null, sentBytes: 0, conversation });
    return this.run(id);
  }

  /** Ends an upload, or dismisses one that failed. */
  stop(id: string): void {
    // Whoever has gone reads of it when they are back.
    if (!this.visit.isOver) void this.unfinished.drop('unfinished_sending', id);
    this.running.get(id)?.abort();
    clearTimeout(this.awaited.get(id)?.timer);
    this.awaited.delete(id);
    if (this.find(id)) this.uploads.next(this.uploads.value.filter((upload) => upload.id !== id));
    uploadNotice.remove(id);
  }

  /** A conversation now shows these messages, so their uploads need no longer stand in for them. */
  seen(messageIds: readonly number[]): void {
    for (const [id, { messageId }] of this.awaited) if (messageIds.includes(messageId)) this.stop(id);
  }

  private async run(id: string, before?: Promise<unknown>): Promise<PendingAttachment | null> {
    const stopping = new AbortController();
    this.running.set(id, stopping);
    const outcome = await this.prepareAndSend(id, stopping.signal, before);
    this.running.delete(id);
    const upload = this.find(id);
    if (!upload) return null;
    uploadNotice.remove(id);
    if (outcome?.ok) await this.land(upload, outcome.messageId);
    else if (!outcome || outcome.error === 'cancelled') this.stop(id);
    else {
      const { mayHaveArrived } = upload;
      const failure =
        mayHaveArrived && decidesNothing(outcome) ? ({ error: 'unanswered' } as const) : outcome;
      const failed = this.change(id, { failure, mayHaveArrived: mayHaveArrived || leavesADoubt(outcome) });
      // Whoever looks reads why, and nothing is left to be sent.
      if (failed && isRefused(failed) && somebodyLooks()) void this.unfinished.drop('unfinished_sending', id);
      return failed;
    }
    return null;
  }

  private async prepareAndSend(
    id: string,
    signal: AbortSignal,
    before?: Promise<unknown>,
  ): Promise<AttachmentSendOutcome | null> {
    const picked = this.find(id);
    if (picked?.kind === 'video') await this.prepareInTurn(id, signal);
    const canBeOpened = picked?.kind !== 'image' || (await this.shrink(picked));
    await before;
    const upload = this.find(id);
    if (!upload) return null;
    const whyNot = whyItMayNotGo(upload.kind, upload.file);
    if (whyNot) return { ok: false, ...whyNot };
    if (!canBeOpened) {
      return { ok: false, error: (await isReadable(upload.file)) ? 'unsupportedType' : 'sourceGone' };
    }
    uploadNotice.show(upload);
    // An album's pictures wait for a line, too.
    const onWait = upload.groupKey ? (waits: boolean) => void this.change(id, { waits }) : undefined;
    return whileItMayGo(upload, async (mayGo) => {
      const ending = AbortSignal.any([signal, mayGo]);
      const file = await copyOnAndroid(upload, ending);
      if (!file) return { ok: false, error: 'sourceGone' };
      // Further tries send the copy, too.
      this.change(id, { file });
      const onProgress = (sent: number) => this.advance(id, { sentBytes: Math.round(sent * file.size) });
      return new CustomerChatService(this.visit).sendAttachment(
        { ...upload, file },
        { signal: ending, onProgress, onWait },
      );
    });
  }

  /** A camera's picture is large, and says where it was taken. False for one that nobody could open. */
  private async shrink({ id, file }: PendingAttachment): Promise<boolean> {
    const smaller = await ImageCompressor.compressFile(file);
    if (smaller) this.change(id, { file: smaller });
    return smaller !== null;
  }

  /** One video at a time: an encoder takes all that a phone has. */
  private async prepareInTurn(id: string, signal: AbortSignal): Promise<void> {
    const waiting = this.change(id, { preparing: 0, willPrepare: true });
    if (!waiting) return;
    uploadNotice.show(waiting);
    const prepare = () =>
      VideoForSending.prepare(waiting.file, {
        signal,
        onFirstFacts: (video) => this.change(id, learntFrom(video, waiting)),
        onProgress: (preparing) => this.advance(id, { preparing }),
        isTooLarge: ({ size }) => overTheSendingLimit('video', size) !== null,
      });
    const turn = this.preparations.then(() => (signal.aborted ? null : prepare())).catch(() => null);
    this.preparations = turn;
    const video = await turn;
    const willPrepare = video?.shrunk || (this.find(id)?.preparing ?? 0) > preparationWorthShowing;
    this.change(id, { ...(video && learntFrom(video, waiting)), preparing: null, willPrepare });
  }

  private async land({ id, conversation, kind, file }: PendingAttachment, messageId: number): Promise<void> {
    void this.unfinished.drop('unfinished_sending', id);
    if (kind === 'video') await KeptVideos.of(this.visit).adopt(messageId, file);
    this.arrived.add(messageId);
    if (messageId > 0 && this.find(id)) {
      this.awaited.set(id, { messageId, timer: setTimeout(() => this.stop(id), landedStays) });
      this.change(id, { arrived: true, sentBytes: file.size });
    } else {
      this.stop(id);
    }
    this.landed.next({ conversation, kind });
  }

  /** An encoder reports every frame. The notice is shown anew only when its number changes. */
  private advance(id: string, progress: Partial<PendingAttachment>): void {
    const before = this.find(id);
    const after = this.change(id, progress);
    if (before && after && percentOf(after) !== percentOf(before)) uploadNotice.show(after);
  }

  private find(id: string): PendingAttachment | null {
    return this.uploads.value.find((upload) => upload.id === id) ?? null;
  }

  /** Null, and nothing changes, when it was stopped meanwhile. */
  private change(id: string, changes: Partial<PendingAttachment>): PendingAttachment | null {
    if (!this.find(id)) return null;
    this.uploads.next(this.uploads.value.map((one) => (one.id === id ? { ...one, ...changes } : one)));
    return this.find(id);
  }
}

/** For good: another try would end the same way. */
const isRefused = (upload: PendingAttachment): boolean =>
  upload.failure !== null && !PendingAttachment.canRetry(upload);

const nameOf = ({ kind, name }: PendingAttachment): SentThing => {
  if (kind === 'file') return { name };
  return { thing: kind === 'image' ? 'picture' : kind };
};

/** Ends it when a manager changes what may be sent: the server would take all of it, and then refuse it. */
async function whileItMayGo(
  { kind, file }: PendingAttachment,
  send: (mayGo: AbortSignal) => Promise<AttachmentSendOutcome>,
): Promise<AttachmentSendOutcome> {
  const ending = new AbortController();
  let whyNot = whyItMayNotGo(kind, file);
  const following = AppPermissionsController.instance.refreshes.subscribe(() => {
    whyNot ??= whyItMayNotGo(kind, file);
    if (whyNot) ending.abort();
  });
  const outcome = await send(ending.signal);
  following.unsubscribe();
  return whyNot && !outcome.ok ? { ok: false, ...whyNot } : outcome;
}

function learntFrom(
  video: PreparedVideo,
  { name, durationMs }: PendingAttachment,
): Partial<PendingAttachment> {
  const { file, poster, small, width, height } = video;
  return {
    ...{ file, poster, small, width, height },
    durationMs: video.durationMs || durationMs,
    // Whatever it was before, a shrunk copy is an MP4.
    name: video.shrunk ? name.replace(/\.\w+$/, '.mp4') : name,
  };
}
