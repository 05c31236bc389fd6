import type { ChatMessage } from '../../messages/ChatMessage.ts';
import { notBuiltYet } from '../../notBuiltYet.ts';
import type { ChatThread } from '../thread/ChatThread.ts';

/** What the person writes: draft, reply, edit, sending, cooldown. */
export class Writing {
  readonly thread: ChatThread;

  constructor(thread: ChatThread) {
    this.thread = thread;
  }

  start(): void {
    notBuiltYet('chat');
  }

  startReply(_message: ChatMessage): void {
    notBuiltYet('chat');
  }

  startQuote(_message: ChatMessage): void {
    notBuiltYet('chat');
  }

  startEdit(_message: ChatMessage): void {
    notBuiltYet('chat');
  }

  /** Closes the panel under the composer and takes the focus off it. */
  putTheKeyboardAway(): void {
    notBuiltYet('chat');
  }
}
