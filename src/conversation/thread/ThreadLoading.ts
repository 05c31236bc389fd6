import { BehaviorSubject, combineLatest, distinctUntilChanged, filter, map, merge, skip } from 'rxjs';
import { sayWhatJustArrived } from '../../alerts/live/sayWhatJustArrived.ts';
import { ChatCache } from '../../chat/ChatCache.ts';
import type { ChatResult } from '../../chat/ChatResult.ts';
import { LivePlaceKeeper } from '../../chat/LivePlaceKeeper.ts';
import { loadOnChatEvents } from '../../chat/loadOnChatEvents.ts';
import { WaitingToSend } from '../../chat/WaitingToSend.ts';
import { appLifecycle } from '../../host/appLifecycle.ts';
import { windowFocus } from '../../host/windowFocus.ts';
import { KeptVideos } from '../../media/videos/KeptVideos.ts';
import { VoicePlayback } from '../../media/voice/playing/VoicePlayback.ts';
import type { ChatMessage } from '../../messages/ChatMessage.ts';
import { keyOf } from '../../messages/ConversationId.ts';
import { newestAskedFor } from '../../navigation/chatOnScreen.ts';
import { SteadyPoll } from '../../network/SteadyPoll.ts';
import { getIt } from '../../services.ts';
import { TtsService } from '../../speech/TtsService.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import type { ChatThread } from './ChatThread.ts';
import { mergeAnswer } from './mergeAnswer.ts';
import { ReadMarks } from './ReadMarks.ts';
import type { ThreadState } from './ThreadState.ts';

/** `closed`: this conversation, for this person. `menuClosed`: every one. */
export type LoadFailure = 'unreachable' | 'refused' | 'closed' | 'menuClosed';

type Page = Pick<ThreadState, 'messages' | 'anchor'>;

const pollEvery = 5000;
const pollEveryWhileReadAloud = 2000;

/** Keeps an open conversation fresh: cache, first load, poll, live events, read marks. */
export class ThreadLoading {
  /** Why the last load brought nothing. */
  readonly failure = new BehaviorSubject<LoadFailure | null>(null);
  /** The highest id among the latest messages, also while old ones are shown; null until they were loaded once. */
  newest: number | null = null;
  private readonly thread: ChatThread;
  private readonly marks: ReadMarks;
  /** No page covers the conversation, and the app is on screen. */
  private readonly watched = new BehaviorSubject(false);
  private loads = 0;
  private lastLoad = Promise.resolve();
  /** Set while old messages are on their way. A later jump takes over. */
  private jump: object | null = null;
  private wantedMessage: number;
  /** Messages of which nothing is kept on the device any more. */
  private readonly takenBack = new Set<number>();

  constructor(thread: ChatThread) {
    this.thread = thread;
    this.marks = new ReadMarks(thread);
    this.wantedMessage = thread.inputs.openAt ?? 0;
  }

  /** The latest messages were loaded once, be it that there are none. */
  get hasLoaded(): boolean {
    return this.newest !== null;
  }

  start(): void {
    const { thread, watched } = this;
    const { conversation, mayRead } = thread.inputs;
    const seen = combineLatest([thread.inFront, appLifecycle]).pipe(
      map(([inFront, lifecycle]) => inFront && lifecycle === 'resumed'),
      distinctUntilChanged(),
    );
    thread.add(seen.subscribe((isSeen) => watched.next(isSeen)));
    if (!mayRead) {
      thread.update({ loading: false });
      return;
    }

    this.showTheCached();
    thread.add(merge(thread.scrolling.isAtFoot, windowFocus).subscribe(() => this.readWhatIsInView()));
    thread.add(watched.pipe(skip(1), filter(Boolean)).subscribe(() => void this.refresh()));
    const isReadAloud = getIt.has(TtsService) && getIt.get(TtsService).settings.isReading(conversation.scope);
    const every = isReadAloud ? pollEveryWhileReadAloud : pollEvery;
    const round = () => this.refresh();
    const poll = new SteadyPoll({ every, round, onlyWhen: () => watched.value, atStart: true });
    poll.startFor(thread);
    thread.add(loadOnChatEvents(conversation, () => this.loadTheNews()));
    const askedForHere = newestAskedFor.pipe(filter((asked) => keyOf(asked) === keyOf(conversation)));
    thread.add(askedForHere.subscribe(() => thread.scrolling.goToTheFoot()));
  }

  /** A load that is under way was asked for too early, and its answer would be shared. */
  private async loadTheNews(): Promise<void> {
    await this.lastLoad;
    if (this.watched.value) await this.refresh();
  }

  /** One load. An answer that a later load has overtaken is dropped, and that one is waited for. */
  refresh(isSeen = this.watched.value): Promise<void> {
    if (this.thread.inputs.mayRead && !this.thread.isClosed) this.lastLoad = this.load(++this.loads, isSeen);
    return this.lastLoad;
  }

  /** For a page over the conversation that shows one of its messages. */
  refreshUnderneath(): Promise<void> {
    return this.refresh(appLifecycle.value === 'resumed');
  }

  /** Leaves old messages for the latest ones, also without a line: what is written next must not stand below the old. */
  async backToTheLatest(): Promise<void> {
    this.jump = null;
    this.wantedMessage = 0;
    if (this.thread.state.value.anchor === null) return;
    this.thread.update({ anchor: null });
    this.showTheCached();
    await this.refresh();
  }

  /** Shows the messages around one in place of the latest, or says why not. */
  async showAround(anchor: number): Promise<void> {
    const { thread } = this;
    if (!thread.inputs.mayRead) return;
    const jump = {};
    this.jump = jump;
    const result = await thread.chat.window(thread.inputs.conversation, anchor);
    if (thread.isClosed || jump !== this.jump || result.kind === 'dropped') return;
    this.jump = null;
    if (result.kind !== 'ok' || !result.value.foundAskedFor) {
      const why =
        result.kind === 'ok'
          ? 'That message is not one this conversation can show you.'
          : 'That conversation could not be reached just now.';
      AppNotifications.instance.show(why, { dedupeKey: 'chat-quote-missing' });
      return;
    }
    // An answer that is still on its way would undo the jump.
    this.loads++;
    this.lastLoad = Promise.resolve();
    const { messages, hasNewer } = result.value;
    const merged = mergeAnswer(thread.state.value, messages);
    thread.update({ ...merged, anchor: hasNewer ? anchor : null, loading: false });
  }

  private async load(number: number, isSeen: boolean): Promise<void> {
    // Fetching old messages marks them as read, and the way back to the front loads them anyway.
    const mayRead = isSeen && windowFocus.value;
    if (this.thread.state.value.anchor !== null && !mayRead) return;
    const result = await this.fetch();
    if (this.thread.isClosed || result.kind === 'dropped') return;
    if (number !== this.loads) return this.lastLoad;

    if (result.kind === 'ok') this.show(result.value);
    // An earlier refusal still holds.
    else if (result.kind !== 'refused') this.fail(this.failure.value ?? 'unreachable');
    else if (result.why === 'menuClosed') this.fail('menuClosed');
    else if (result.why === 'forbidden') this.close();
    else this.fail('refused');
  }

  private showTheCached(): void {
    const { thread } = this;
    const cached = ChatCache.of(thread.visit).read(thread.inputs.conversation);
    if (cached?.length) thread.update({ messages: cached, loading: false });
  }

  private async fetch(anchors = this.anchors()): Promise<ChatResult<Page>> {
    const { chat, inputs } = this.thread;
    const [anchor, ...others] = anchors;
    if (anchor === undefined) {
      const result = await chat.history(inputs.conversation, { peek: true });
      return result.kind === 'ok' ? { kind: 'ok', value: { messages: result.value, anchor: null } } : result;
    }
    const result = await chat.window(inputs.conversation, anchor);
    if (result.kind !== 'ok') return result;
    const { messages, hasNewer, foundAskedFor } = result.value;
    if (!foundAskedFor) return this.fetch(others);
    return { kind: 'ok', value: { messages, anchor: hasNewer ? anchor : null } };
  }

  /** The anchor, and a neighbour in case it has been deleted. */
  private anchors(): number[] {
    const { anchor, messages, leaving } = this.thread.state.value;
    if (anchor === null) return [];
    const listed = messages.map(({ id }) => id).filter((id) => !leaving.has(id));
    return listed.sort((one, other) => Math.abs(one - anchor) - Math.abs(other - anchor)).slice(0, 2);
  }

  private fail(why: LoadFailure): void {
    this.failure.next(why);
    if (this.thread.state.value.loading) this.thread.update({ loading: false });
  }

  /** Nothing of it is shown until the server gives it again. */
  private close(): void {
    const { thread } = this;
    this.fail('closed');
    thread.update({ messages: [], anchor: null });
    ChatCache.of(thread.visit).write(thread.inputs.conversation, []);
  }

  private show({ messages, anchor }: Page): void {
    const { thread } = this;
    const merged = mergeAnswer(thread.state.value, messages);
    const dividerAt = this.marks.dividerIn(merged.messages);
    const wasNearBottom = thread.scrolling.isAtFoot.value;
    if (anchor === null) this.sayWhatIsNew(merged.messages);
    this.failure.next(null);
    thread.update({ ...merged, dividerAt, anchor, loading: false });

    for (const { id, deleted } of merged.messages) if (deleted) this.forgetItsMedia(id);
    LivePlaceKeeper.of(thread.visit).follow(thread.inputs.conversation, merged.messages);
    // Old messages would pass for the latest later.
    if (anchor === null) ChatCache.of(thread.visit).write(thread.inputs.conversation, merged.messages);
    void WaitingToSend.of(thread.visit).flush();

    if (this.wantedMessage > 0 && this.watched.value) {
      void thread.scrolling.showQuoted(this.wantedMessage).then(() => this.readWhatIsInView());
      this.wantedMessage = 0;
      return;
    }
    if (wasNearBottom) thread.scrolling.jumpToBottom();
    this.readWhatIsInView();
  }

  /** Whoever is further up, or on the way to an old message, leaves the latest unseen. */
  private readWhatIsInView(): void {
    const { scrolling, state, isClosed } = this.thread;
    const { anchor, messages } = state.value;
    const isInView = this.watched.value && anchor === null && !this.jump && scrolling.isAtFoot.value;
    if (!isInView || !this.hasLoaded || isClosed) return;
    this.marks.areShown(messages);
    if (windowFocus.value) this.marks.sayItWasRead(messages);
  }

  private forgetItsMedia(messageId: number): void {
    if (this.takenBack.has(messageId)) return;
    this.takenBack.add(messageId);
    void KeptVideos.of(this.thread.visit).drop(messageId);
    VoicePlayback.instance.messageWasDeleted(messageId);
  }

  /** By id, since older messages come into the list too: after old ones were shown, or when newer ones were deleted. */
  private sayWhatIsNew(messages: readonly ChatMessage[]): void {
    const { newest } = this;
    this.newest = Math.max(newest ?? 0, ...messages.map(({ id }) => id));
    if (newest === null) return;
    const arrived = messages.filter(({ id }) => id > newest);
    sayWhatJustArrived(this.thread.inputs.conversation, arrived);
  }
}
