import type { ChatMessage } from '../../messages/ChatMessage.ts';
import { notBuiltYet } from '../../notBuiltYet.ts';
import type { ChatThread } from '../thread/ChatThread.ts';

/** What can be done with one message. */
export class MessageActions {
  readonly thread: ChatThread;

  constructor(thread: ChatThread) {
    this.thread = thread;
  }

  openMenu(_message: ChatMessage, _at: DOMRect): void {
    notBuiltYet('chat');
  }

  /** The empty text takes the own reaction off. */
  async react(_message: ChatMessage, _mark: string): Promise<void> {
    notBuiltYet('chat');
  }

  showWhoReacted(_message: ChatMessage): void {
    notBuiltYet('chat');
  }
}
