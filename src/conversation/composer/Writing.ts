import { BehaviorSubject, distinctUntilChanged, filter, map, skip, startWith, take } from 'rxjs';
import { ActiveRestrictionStore } from '../../account/rights/ActiveRestriction.ts';
import { ChatDrafts, type DraftReply, type LeftDraft } from '../../chat/ChatDrafts.ts';
import { ChatOpenedUpTo } from '../../chat/ChatOpenedUpTo.ts';
import { notDone } from '../../chat/ChatResult.ts';
import { GroupChats } from '../../chat/GroupChats.ts';
import { Outbox, type OutboxNews, pauseInGroups } from '../../chat/outbox/Outbox.ts';
import {
  sendingToasts,
  tryAgainOrInParts,
  waitAskedBy,
  whileRestricted,
  whyItWasNotSent,
} from '../../chat/outbox/sendingWords.ts';
import { OperatorPreparedMessages } from '../../chat/prepared/OperatorPreparedMessages.ts';
import type { PreparedMessage } from '../../chat/prepared/PreparedMessage.ts';
import { blockedIds, isClosedByABlock } from '../../chat/requests/blockedIds.ts';
import { whileBlocked } from '../../chat/uploads/AttachmentSendError.ts';
import { ago } from '../../host/ago.ts';
import type { ChatMessage } from '../../messages/ChatMessage.ts';
import { isSystemThread, keyOf } from '../../messages/ConversationId.ts';
import { isOnTheServer } from '../../messages/isOnTheServer.ts';
import { isNothingButStandIns, withoutStandIns } from '../../messages/standIns.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import type { ChatThread } from '../thread/ChatThread.ts';
import { ComposerPanelController } from './ComposerPanelController.ts';
import { ComposerText } from './ComposerText.ts';
import { Cooldown } from './Cooldown.ts';
import { followTheOutbox } from './followTheOutbox.ts';

interface Reply {
  readonly to: ChatMessage;
  /** Empty where nothing is quoted. */
  readonly quote: string;
}

interface Edit {
  readonly id: number;
  readonly before: string;
}

interface WritingState {
  /** It outlasts an edit, during which it is not shown. */
  readonly reply: Reply | null;
  readonly edit: Edit | null;
  /** Something is under way that the composer waits for. A text is not: the next may be written at once. */
  readonly sending: boolean;
  /** Stays until the text changes. */
  readonly error: string | null;
}

const longestQuote = 500;
const warnsEvery = 4000;

function quoteOf({ body, deleted }: ChatMessage): string {
  const quote = deleted ? '' : body.trim().slice(0, longestQuote);
  // Without the half of an emoji that the cut may have left.
  return quote.replace(/\p{Surrogate}$/u, '');
}

const inTheDraft = ({ to, quote }: Reply): DraftReply => ({ id: to.id, quote });

/** What the person writes: draft, reply, edit, sending, cooldown. */
export class Writing {
  readonly state = new BehaviorSubject<WritingState>({
    reply: null,
    edit: null,
    sending: false,
    error: null,
  });
  readonly text = new ComposerText();
  readonly panels = new ComposerPanelController(this.text);
  readonly cooldown = new Cooldown();
  /** What was written for their last team or branch, and was not sent. */
  readonly left = new BehaviorSubject<readonly LeftDraft[]>([]);

  private readonly thread: ChatThread;
  private lastGroupText: string | null = null;
  private warnedAt = Number.NEGATIVE_INFINITY;

  constructor(thread: ChatThread) {
    this.thread = thread;
  }

  start(): void {
    const { thread } = this;
    thread.add(this.text.written.pipe(skip(1)).subscribe(() => this.textChanged()));
    // Also on coming back to the front: the same conversation may have been open on the page that covered it.
    thread.add(thread.inFront.pipe(filter(Boolean)).subscribe(() => this.comeBackToTheDraft()));
    this.showTheDraft();
    const replies = this.state.pipe(
      map(({ reply }) => reply),
      distinctUntilChanged(),
      skip(1),
    );
    thread.add(replies.subscribe((reply) => this.keepTheDraft(reply && inTheDraft(reply))));
    const listed = thread.state.pipe(
      map(({ messages }) => messages),
      distinctUntilChanged(),
    );
    // Under another page, the text here may be older than the draft.
    const seen = listed.pipe(filter(() => thread.inFront.value));
    thread.add(seen.subscribe(() => this.answerWhatTheDraftDoes()));
    const drafts = ChatDrafts.of(thread.visit);
    thread.add(drafts.notStored.pipe(take(1)).subscribe(() => sendingToasts.draftNotStored()));
    const { conversation } = thread.inputs;
    const ofOthers = drafts.changes.pipe(filter((changed) => keyOf(changed) !== keyOf(conversation)));
    thread.add(ofOthers.pipe(startWith(null)).subscribe(() => this.left.next(drafts.leftFor(conversation))));
    const restriction = ActiveRestrictionStore.instance.current.pipe(skip(1));
    thread.add(restriction.subscribe((is) => is ?? this.noLongerSay(whileRestricted)));
    const isBlocked = () => isClosedByABlock(thread.visit, conversation);
    thread.add(blockedIds(thread.visit).subscribe(() => isBlocked() || this.noLongerSay(whileBlocked)));
    followTheOutbox(thread, this.outbox);
    thread.add(this.outbox.news.subscribe((news) => this.heard(news)));
    thread.add(() => this.cooldown.stop());
    // The browser may drop what a page writes only as it closes.
    thread.add(() => ChatDrafts.of(thread.visit).saveNow());
    void OperatorPreparedMessages.of(thread.visit).ensureFresh();
  }

  update(change: Partial<WritingState>): void {
    this.state.next({ ...this.state.value, ...change });
  }

  /** What was written for another team goes to this one: it may only have been given a new name. */
  async sendLeft({ conversation, text }: LeftDraft): Promise<void> {
    if (!this.thread.mayWrite.value || this.state.value.edit || this.mustWait) return;
    ChatDrafts.of(this.thread.visit).write(conversation, '');
    await this.sendText(text, 'left');
  }

  removeLeft({ conversation }: LeftDraft): void {
    ChatDrafts.of(this.thread.visit).write(conversation, '');
  }

  /** Sends what the composer holds, or saves the edit. */
  async send(): Promise<void> {
    const { edit } = this.state.value;
    if (!edit && !this.thread.mayWrite.value) return;
    if (isNothingButStandIns(this.text.value)) this.text.set('');
    const text = withoutStandIns(this.text.value).trim();
    // Whoever writes line by line is not held up by the pause between two texts: the outbox keeps to it.
    if (!text || this.isBusy || this.cooldown.isTheServers) return;
    await (edit ? this.saveEdit(edit, text) : this.sendText(text, 'composer'));
  }

  /** Goes out like a typed text, and leaves what is being typed alone. */
  async sendPrepared({ text }: PreparedMessage): Promise<void> {
    if (this.thread.mayWrite.value && !this.state.value.edit && !this.mustWait)
      await this.sendText(text, 'prepared');
  }

  startReply(message: ChatMessage): void {
    this.replyTo(message, '');
  }

  startQuote(message: ChatMessage): void {
    this.replyTo(message, quoteOf(message));
  }

  cancelReply(): void {
    this.update({ reply: null });
  }

  startEdit(message: ChatMessage): void {
    if (!isOnTheServer(message)) return;
    const { id, body } = message;
    // First, or the message's text would become the draft.
    this.update({ edit: { id, before: body }, error: null });
    this.text.set(body);
    this.text.focus();
  }

  cancelEdit(): void {
    if (!this.state.value.edit) return;
    this.update({ edit: null, error: null });
    this.showTheDraft();
  }

  /** Escape: closes the emoji panel, or else ends the edit or the reply. False where there is none of them. */
  stepBack(): boolean {
    const { edit, reply } = this.state.value;
    if (this.panels.panel.value === 'emoji') this.panels.toggleEmoji('real');
    else if (edit) this.cancelEdit();
    else if (reply) this.cancelReply();
    else return false;
    return true;
  }

  /** Closes the panel under the composer and takes the focus off it. */
  putTheKeyboardAway(): void {
    this.panels.closeEverything();
  }

  whyTheyCannotWrite(): string {
    const { conversation } = this.thread.inputs;
    if (isSystemThread(conversation)) return 'Automatic messages arrive here. There is nobody to reply to.';
    const group =
      conversation.scope === 'group' ? GroupChats.of(this.thread.visit).withId(conversation.groupId) : null;
    return group?.mayWrite === false
      ? 'Your manager has stopped you writing in this group. You can still read everything said in it.'
      : t('chat.writingClosed');
  }

  sayTheyCannotWrite(): void {
    if (ago(this.warnedAt) < warnsEvery) return;
    this.warnedAt = Date.now();
    AppNotifications.instance.warning(this.whyTheyCannotWrite());
  }

  /** The newest message that was ever listed here, also while old ones or none are shown. */
  get newestListed(): number {
    const { visit, inputs, state, loading } = this.thread;
    const listed = state.value.messages.at(-1)?.id ?? 0;
    return Math.max(ChatOpenedUpTo.read(visit, inputs.conversation), loading.newest ?? 0, listed);
  }

  private get outbox(): Outbox {
    return Outbox.of(this.thread.visit, this.thread.inputs.conversation);
  }

  private get isGroupLike(): boolean {
    return this.thread.inputs.conversation.scope !== 'private';
  }

  private get isBusy(): boolean {
    return this.thread.isClosed || this.state.value.sending;
  }

  private get mustWait(): boolean {
    return this.isBusy || this.cooldown.isRunning;
  }

  private noLongerSay(why: string): void {
    if (this.state.value.error === why) this.update({ error: null });
  }

  private textChanged(): void {
    const { reply, error } = this.state.value;
    if (error) this.update({ error: null });
    this.keepTheDraft(reply ? inTheDraft(reply) : undefined);
  }

  private keepTheDraft(reply?: DraftReply | null): void {
    const { visit, inputs } = this.thread;
    if (!this.state.value.edit) ChatDrafts.of(visit).write(inputs.conversation, this.text.value, reply);
  }

  /** Shows what the draft answers once that is listed, and as it is by now: it may have been changed or taken back. */
  private answerWhatTheDraftDoes(): void {
    const { visit, inputs, state } = this.thread;
    const { reply, edit } = this.state.value;
    const inDraft = edit ? null : ChatDrafts.of(visit).replyIn(inputs.conversation);
    const answered = reply ? inTheDraft(reply) : inDraft;
    const to = answered && state.value.messages.find(({ id }) => id === answered.id);
    if (to && to !== reply?.to) this.update({ reply: { to, quote: answered.quote && quoteOf(to) } });
  }

  /** The stored draft is the one truth: it waits there during an edit, and a refused text goes back into it. */
  private showTheDraft(): void {
    const draft = ChatDrafts.of(this.thread.visit).read(this.thread.inputs.conversation);
    if (!this.state.value.edit && draft !== this.text.value) this.text.set(draft);
    this.answerWhatTheDraftDoes();
  }

  /** The draft may have been sent on the page that covered this one, or answer something else by now. */
  private comeBackToTheDraft(): void {
    const { visit, inputs } = this.thread;
    const { conversation } = inputs;
    const { reply, edit } = this.state.value;
    const drafts = ChatDrafts.of(visit);
    const [draft, answered] = [drafts.read(conversation), drafts.replyIn(conversation)];
    // A reply without words stands in no draft.
    const hasWords = (draft || this.text.value).trim() !== '';
    if (reply && !edit && hasWords && reply.to.id !== answered?.id) {
      this.text.set(draft);
      this.update({ reply: null });
      // These two changes have written the older reply into the draft.
      drafts.write(conversation, draft, answered);
    }
    this.showTheDraft();
  }

  private replyTo(message: ChatMessage, quote: string): void {
    const isSystems = isSystemThread(this.thread.inputs.conversation);
    if (!isOnTheServer(message) || message.deleted || isSystems) return;
    this.cancelEdit();
    this.update({ reply: { to: message, quote } });
    this.text.focus();
  }

  private async sendText(text: string, from: 'composer' | 'prepared' | 'left'): Promise<void> {
    // One that is still on its way counts too, or a double tap on a prepared message would send it twice.
    if (this.isGroupLike && text === (this.outbox.texts.at(-1)?.written.text ?? this.lastGroupText)) {
      sendingToasts.duplicate();
      return;
    }
    // What is being answered here has nothing to do with another team's text.
    const reply = from === 'left' ? null : this.state.value.reply;
    // Until that message is listed, only the draft knows what it answers.
    const { visit, inputs } = this.thread;
    const inDraft = from === 'composer' ? ChatDrafts.of(visit).replyIn(inputs.conversation) : null;
    this.update({ ...(from !== 'left' && { reply: null }), error: null });
    if (from === 'composer') this.text.set('');
    const isPrepared = from === 'prepared';
    await this.outbox.send({
      text,
      reply: reply ? inTheDraft(reply) : inDraft,
      answered: reply?.to ?? null,
      isPrepared,
      writtenAfter: this.newestListed,
    });
  }

  private async saveEdit(edit: Edit, text: string): Promise<void> {
    if (text === edit.before.trim()) return this.cancelEdit();
    this.update({ sending: true });
    const result = await this.outbox.edits.save(edit.id, text);
    if (this.thread.visit.isOver) return;
    this.update({ sending: false });
    const isUnderWay = !this.thread.isClosed && this.state.value.edit === edit;
    if (result.kind === 'ok' || result.kind === 'offline') {
      if (isUnderWay) this.cancelEdit();
      return;
    }
    const isDeleted = this.thread.state.value.messages.some(({ id, deleted }) => id === edit.id && deleted);
    const why = isDeleted
      ? 'That message has been deleted. Your change was not saved.'
      : tryAgainOrInParts(result, text, 'That change was not saved. Try again.');
    if (isUnderWay) this.update({ error: notDone(result, why) });
    if (!isUnderWay || !this.thread.isInSight) sendingToasts.editFailed(result);
  }

  private heard(news: OutboxNews): void {
    if (news.kind === 'sent' && this.isGroupLike) {
      this.lastGroupText = news.unsent.written.text;
      if (!news.unsent.isHeld) this.cooldown.start(pauseInGroups, { isTheServers: false });
    } else if (news.kind === 'refused') {
      // Before the error is set, which a change of the text takes away.
      this.showTheDraft();
      const { answered, written } = news.unsent;
      const reply = answered && { to: answered, quote: written.quotedText ?? '' };
      this.update({ reply: this.state.value.reply ?? reply });
      this.cooldown.start(waitAskedBy(news.failure), { isTheServers: true });
      // It waits in the draft, and the error would seem to be about the edit.
      const isOutOfSight = this.state.value.edit !== null || !this.thread.inFront.value;
      if (!this.state.value.edit) {
        // Above a long draft, too, it would seem to be about what is being written.
        this.text.showTheStart();
        this.update({ error: whyItWasNotSent(news.failure, written.text) });
      }
      if (isOutOfSight) sendingToasts.refusedAfterLeaving(written, news.failure);
    }
  }
}
