import { BehaviorSubject } from 'rxjs';
import type { ChatMessage } from '../../messages/ChatMessage.ts';
import { notBuiltYet } from '../../notBuiltYet.ts';
import type { ChatThread } from '../thread/ChatThread.ts';

/** Choosing several messages to copy, forward or delete them together. */
export class Choosing {
  /** Choosing is on while this is not empty. */
  readonly chosen = new BehaviorSubject<ReadonlySet<number>>(new Set());
  readonly thread: ChatThread;

  constructor(thread: ChatThread) {
    this.thread = thread;
  }

  start(_messages: readonly ChatMessage[]): void {
    notBuiltYet('chat');
  }

  toggle(_messages: readonly ChatMessage[]): void {
    notBuiltYet('chat');
  }

  stop(): void {
    notBuiltYet('chat');
  }
}
