import { BehaviorSubject } from 'rxjs';
import { notBuiltYet } from '../../notBuiltYet.ts';
import type { ChatThread } from '../thread/ChatThread.ts';

/** Searches the shown messages, and asks the server for hits further back. */
export class ThreadSearch {
  /** The words to mark in the bubbles, and the message of the present hit. */
  readonly marked = new BehaviorSubject<{ readonly text: string; readonly at: number | null }>({
    text: '',
    at: null,
  });
  readonly thread: ChatThread;

  constructor(thread: ChatThread) {
    this.thread = thread;
  }

  start(): void {
    notBuiltYet('chat');
  }

  /** What the page's search field holds now. */
  lookFor(_text: string): void {
    notBuiltYet('chat');
  }
}
