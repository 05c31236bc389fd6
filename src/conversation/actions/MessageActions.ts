/*
 * Opens the menu for one message and carries out what was picked there. `openMenu` turns the pick
 * into either an action, which goes through the switch in `doWithMessage`, or a reaction mark,
 * which goes to the one `Reacting` kept for this thread. Most of the work is passed on to the
 * thread's own parts or to helper functions, while forwarding and pinning are finished here.
 * System conversations are turned away both at the menu and at the switch.
 */
import Pin from '~icons/material-symbols/keep-outline-rounded';
import type { ChatMessage } from '../../messages/ChatMessage.ts';
import { isSystemThread } from '../../messages/ConversationId.ts';
import { replacePhoto } from '../attach/replacePhoto.ts';
import type { ChatThread } from '../thread/ChatThread.ts';
import { copyWords } from './copyWords.ts';
import { deleteMessages } from './deleteMessages.ts';
import { askWhereToForward } from './forward/askWhereToForward.tsx';
import { forwardOne } from './forward/forwarding.ts';
import type { MessageAction } from './MessageAction.ts';
import { showMessageMenu } from './menu/showMessageMenu.tsx';
import { Reacting } from './Reacting.ts';
import { readAloud } from './readAloud.ts';
import { saveMedia } from './saveMedia.ts';
import { sayNotDone } from './sayNotDone.ts';
import { shareMessage } from './shareMessage.ts';
import { showMessageInfo } from './sheets/showMessageInfo.tsx';
import { showWhoReacted } from './sheets/showWhoReacted.tsx';

/**
 * Typed as `unknown[]` so that `includes` also accepts the null of a menu without an action, while
 * `satisfies` still has the compiler check the three names.
 */
const leadToTheComposer: readonly unknown[] = ['reply', 'quote', 'edit'] satisfies MessageAction[];

/** What can be done with one message. */
export class MessageActions {
  private readonly thread: ChatThread;
  private readonly reacting: Reacting;

  constructor(thread: ChatThread) {
    this.thread = thread;
    this.reacting = new Reacting(thread);
  }

  /** `canShowInChat` is for a message that is shown somewhere else than in the conversation's list. */
  async openMenu(message: ChatMessage, at: DOMRect, { canShowInChat = false } = {}): Promise<void> {
    const { thread } = this;
    if (message.deleted || isSystemThread(thread.inputs.conversation)) return;
    const choice = await showMessageMenu(thread, message, at, canShowInChat);
    // The conversation may have been left while the menu was open, and then the pick is dropped.
    if (thread.isClosed) return;
    const action = choice && 'action' in choice ? choice.action : null;
    // A dismissed menu and a picked mark both give null here, which is not in the list, so they
    // are treated like `copy` or `pin`: the keyboard stays away. Only reply, quote and edit skip
    // this.
    if (!leadToTheComposer.includes(action)) thread.scrolling.keepTheKeyboardAway();
    if (action) await this.doWithMessage(message, action);
    if (choice && 'mark' in choice) await this.react(message, choice.mark);
  }

  /**
   * Can be called without the menu, as the tests do, so it checks for a system conversation
   * itself. It does not look at `message.deleted`; that check is in `openMenu` only.
   */
  async doWithMessage(message: ChatMessage, action: MessageAction): Promise<void> {
    const { thread } = this;
    if (isSystemThread(thread.inputs.conversation)) return;
    switch (action) {
      case 'reply':
        return thread.writing.startReply(message);
      case 'quote':
        return thread.writing.startQuote(message);
      case 'edit':
        // To edit a picture is to replace it.
        return message.hasImage ? replacePhoto(thread, message) : thread.writing.startEdit(message);
      case 'copy':
        return void (await copyWords(message.body));
      case 'forward':
        return this.forward(message);
      case 'delete':
        return deleteMessages(thread, [message]);
      case 'choose':
        return thread.choosing.start([message]);
      case 'whoReacted':
        return this.showWhoReacted(message);
      case 'pin':
      case 'unpin':
        return this.pin(message, action === 'pin');
      case 'save':
        return saveMedia(thread, message);
      case 'share':
        return shareMessage(thread.visit, message);
      case 'speak':
        return readAloud(thread.inputs.conversation.scope, message);
      case 'info':
        return showMessageInfo(thread, message);
      case 'showInChat':
        return thread.scrolling.showQuoted(message.id);
      default:
        // Fails to compile when a new `MessageAction` has no case above.
        return action satisfies never;
    }
  }

  /** The empty text takes the own reaction off. */
  react(message: ChatMessage, mark: string): Promise<void> {
    return this.reacting.react(message, mark);
  }

  showWhoReacted(message: ChatMessage): void {
    void showWhoReacted(this.thread, message);
  }

  private async forward(message: ChatMessage): Promise<void> {
    // The 1 is the number of messages being passed on. Without a target nothing is sent.
    const target = await askWhereToForward(this.thread, 1);
    if (target) await forwardOne(this.thread, message, target);
  }

  private async pin({ id }: ChatMessage, pinned: boolean): Promise<void> {
    // There is no `isClosed` check after the wait, so a refusal is told even to somebody who has
    // left the conversation by then.
    const result = await this.thread.chat.pin(id, pinned);
    if (result.kind === 'ok') return this.thread.loading.refresh();
    sayNotDone(result, `That could not be ${pinned ? 'pinned' : 'unpinned'}.`, Pin);
  }
}
