import { SaidOnce } from '../../alerts/SaidOnce.ts';
import { ChatOpenedUpTo } from '../../chat/ChatOpenedUpTo.ts';
import { ChatUnreadStore } from '../../chat/ChatUnreadStore.ts';
import { NewMessageDivider } from '../../chat/NewMessageDivider.ts';
import type { ChatMessage } from '../../messages/ChatMessage.ts';
import { SystemNotices } from '../../notifications/SystemNotices.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import type { ChatThread } from './ChatThread.ts';

const idsOf = (messages: readonly ChatMessage[]) => messages.map(({ id }) => id);

/** How far the person had read when the conversation opened, and how far they have now. */
export class ReadMarks {
  private readonly thread: ChatThread;
  private openedUpTo: number | null = null;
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

  sayItWasRead(messages: readonly ChatMessage[]): void {
    const { visit, inputs } = this.thread;
    const newest = Math.max(0, ...idsOf(messages));
    if (this.newestRead !== null && newest <= this.newestRead) return;
    // What waited at the opening is taken off the count once: it holds other conversations' messages too.
    const waiting = this.newestRead === null ? (inputs.waitingCount ?? 0) : 0;
    this.newestRead = newest;

    void ChatOpenedUpTo.write(visit, inputs.conversation, newest);
    if (inputs.conversation.scope === 'private') ChatUnreadStore.of(visit).read(waiting);
    else ChatUnreadStore.of(visit).readAll(inputs.conversation);
    void new SaidOnce(prefs()).upTo(inputs.conversation, newest);
    void SystemNotices.instance.clearConversation(inputs.conversation);
  }
}
