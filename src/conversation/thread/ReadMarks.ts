import { playCueIn } from '../../alerts/live/announceMessage.ts';
import { SaidOnce } from '../../alerts/SaidOnce.ts';
import { ChatOpenedUpTo } from '../../chat/ChatOpenedUpTo.ts';
import { ChatUnreadStore } from '../../chat/ChatUnreadStore.ts';
import { NewMessageDivider } from '../../chat/NewMessageDivider.ts';
import { windowFocus } from '../../host/windowFocus.ts';
import type { ChatMessage } from '../../messages/ChatMessage.ts';
import { contentOf } from '../../messages/contentOf.ts';
import { isTold } from '../../messages/messageKinds.ts';
import { SystemNotices } from '../../notifications/SystemNotices.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import type { ChatThread } from './ChatThread.ts';

const idsOf = (messages: readonly ChatMessage[]) => messages.map(({ id }) => id);

/** How far the person had read when the conversation opened, and how far they have now. */
export class ReadMarks {
  private readonly thread: ChatThread;
  private openedUpTo: number | null = null;
  private newestShown: number | null = null;
  private newestRead: number | null = null;

  constructor(thread: ChatThread) {
    this.thread = thread;
  }

  /** The message above which the "New messages" line stands. */
  dividerIn(messages: readonly ChatMessage[]): number | null {
    const { visit, inputs, state } = this.thread;
    const own = idsOf(messages.filter(({ mine }) => mine));
    this.openedUpTo ??= Math.max(ChatOpenedUpTo.read(visit, inputs.conversation), ...own);
    const listed = idsOf(messages.filter(({ deleted }) => !deleted));
    return NewMessageDivider.settle(state.value.dividerAt, this.openedUpTo, listed, new Set(own));
  }

  /**
   * For the latest messages, once they are on screen: nothing else tells of them any more, whether somebody looks or not.
   * So they sound here for whoever works in another window.
   */
  areShown(messages: readonly ChatMessage[]): void {
    const { conversation } = this.thread.inputs;
    const newest = Math.max(0, ...idsOf(messages));
    const before = this.newestShown;
    if (before !== null && newest <= before) return;
    this.newestShown = newest;
    const said = new SaidOnce(prefs());
    const isNews = (message: ChatMessage) =>
      !message.mine &&
      !message.deleted &&
      isTold(contentOf(message).kind) &&
      !said.knows(conversation, message.id);
    if (before !== null && !windowFocus.value && messages.some(isNews)) playCueIn(conversation);
    void said.upTo(conversation, newest);
    void SystemNotices.instance.clearConversation(conversation);
  }

  /** And somebody is there to read them. */
  sayItWasRead(messages: readonly ChatMessage[]): void {
    const { visit, inputs } = this.thread;
    const newest = Math.max(0, ...idsOf(messages));
    const before = this.newestRead;
    if (before !== null && newest <= before) return;
    this.newestRead = newest;

    void ChatOpenedUpTo.write(visit, inputs.conversation, newest);
    // Nobody has to read what they wrote themselves.
    const isNews = messages.some(({ id, mine }) => !mine && id > (before ?? 0));
    if (before === null || isNews) void this.tellTheServer(before);
  }

  /**
   * To the server, whoever fetches messages without peeking has read them. So that is done once they are shown: an answer
   * may get lost, or find that the person has left.
   */
  private async tellTheServer(before: number | null): Promise<void> {
    const { visit, chat, inputs } = this.thread;
    const { conversation, waitingCount = 0 } = inputs;
    const isTold = (await chat.history(conversation)).kind === 'ok';
    if (visit.isOver) return;
    // The next load tries again.
    if (!isTold) this.newestRead = before;
    // What waited at the opening is taken off the count once: it holds other conversations' messages too.
    else if (conversation.scope === 'private')
      ChatUnreadStore.of(visit).read(before === null ? waitingCount : 0);
    else ChatUnreadStore.of(visit).readAll(conversation);
  }
}
