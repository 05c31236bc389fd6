import { BehaviorSubject } from 'rxjs';
import type { ChatMessage } from '../../messages/ChatMessage.ts';
import type { ChatThread } from '../thread/ChatThread.ts';
import { visibleMessages } from '../thread/ThreadState.ts';
import { FurtherBackSearch } from './FurtherBackSearch.ts';

/** Searches the shown messages, and asks the server for hits further back. */
export class ThreadSearch {
  /** The words to mark in the bubbles, and the message of the present hit. */
  readonly marked = new BehaviorSubject<{ readonly text: string; readonly at: number | null }>({
    text: '',
    at: null,
  });
  /** The ids of the shown messages that match, the oldest first. */
  readonly matches = new BehaviorSubject<readonly number[]>([]);
  readonly furtherBack: FurtherBackSearch;
  private readonly thread: ChatThread;

  constructor(thread: ChatThread) {
    this.thread = thread;
    this.furtherBack = new FurtherBackSearch(thread);
  }

  start(): void {
    const { thread } = this;
    thread.add(thread.state.subscribe(() => this.followTheMessages()));
    thread.add(thread.loading.failure.subscribe((failure) => failure ?? this.furtherBack.tryAgain()));
  }

  /** What the page's search field holds now. */
  lookFor(typed: string): void {
    const text = typed.trim();
    if (text === this.marked.value.text) return;
    this.goTo(text, this.findMatches(text).at(-1) ?? null);
    this.furtherBack.lookFor(text);
  }

  /** -1 goes to an older match, 1 to a newer one. */
  step(by: -1 | 1): void {
    const next = this.matches.value[this.cursor + by];
    if (next !== undefined) this.goTo(this.marked.value.text, next);
  }

  private get cursor(): number {
    const { at } = this.marked.value;
    return at === null ? -1 : this.matches.value.indexOf(at);
  }

  private goTo(text: string, at: number | null): void {
    this.marked.next({ text, at });
    if (at !== null) void this.thread.scrolling.bringIntoView(at);
  }

  /** The present hit stays while others come and go. When it goes itself, its neighbour takes its place. */
  private followTheMessages(): void {
    const { text, at } = this.marked.value;
    if (!text) return;
    const { cursor } = this;
    const matches = this.findMatches(text);
    const next = at !== null && matches.includes(at) ? at : (matches[cursor] ?? matches.at(-1) ?? null);
    if (next !== at) this.marked.next({ text, at: next });
  }

  private findMatches(text: string): readonly number[] {
    const wanted = text.toLowerCase();
    const isMatch = ({ body, sender }: ChatMessage) =>
      body.toLowerCase().includes(wanted) || sender.toLowerCase().includes(wanted);
    const found = text ? visibleMessages(this.thread.state.value).filter(isMatch) : [];
    this.matches.next(found.map(({ id }) => id));
    return this.matches.value;
  }
}
