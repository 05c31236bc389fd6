import { BehaviorSubject } from 'rxjs';
import type { ChatMessage } from '../../messages/ChatMessage.ts';
import { isOnTheServer } from '../../messages/isOnTheServer.ts';
import { rightsAcross } from '../../messages/MessageRights.ts';
import type { ChatThread } from '../thread/ChatThread.ts';
import { copyWords } from './copyWords.ts';
import { deleteMessages } from './deleteMessages.ts';
import { askWhereToForward } from './forward/askWhereToForward.tsx';
import { forwardChosen } from './forward/forwarding.ts';

/** Choosing several messages to copy, forward or delete them together. */
export class Choosing {
  /** Choosing is on while this is not empty. */
  readonly chosen = new BehaviorSubject<ReadonlySet<number>>(new Set());
  private readonly thread: ChatThread;

  constructor(thread: ChatThread) {
    this.thread = thread;
    thread.add(thread.state.subscribe(() => this.dropWhatHasGone()));
  }

  /** The chosen ones, the oldest first. */
  get messages(): readonly ChatMessage[] {
    const chosen = this.chosen.value;
    return this.thread.state.value.messages.filter(({ id, deleted }) => chosen.has(id) && !deleted);
  }

  /** What can be done with all of them; `only` is the one where just one is chosen. */
  get offers() {
    const { messages } = this;
    const rights = rightsAcross(messages.map((message) => message.rights));
    const only = messages.length === 1 ? messages[0] : undefined;
    return {
      only,
      copy: rights.copy,
      delete: rights.deleteForMe || rights.delete,
      forward: rights.forward,
      reply: only !== undefined && rights.reply && this.thread.mayWrite.value,
    };
  }

  /** `row` holds one message, or the pictures that were sent together. */
  start(row: readonly ChatMessage[]): void {
    const ids = row.filter(mayBeChosen).map(({ id }) => id);
    if (ids.length === 0) return;
    this.thread.writing.putTheKeyboardAway();
    this.change(ids);
  }

  toggle(row: readonly ChatMessage[]): void {
    const ids = row.filter(row.length > 1 ? mayBeChosen : isThere).map(({ id }) => id);
    const chosen = [...this.chosen.value];
    const areChosen = ids.every((id) => chosen.includes(id));
    this.change(areChosen ? chosen.filter((id) => !ids.includes(id)) : [...chosen, ...ids]);
  }

  stop(): void {
    this.change([]);
  }

  async copy(): Promise<void> {
    const words = this.messages.map(({ body }) => body).filter((body) => body.trim());
    if (words.length > 0 && (await copyWords(words.join('\n')))) this.stop();
  }

  async delete(): Promise<void> {
    if (this.offers.delete) await deleteMessages(this.thread, this.messages);
  }

  async forward(): Promise<void> {
    const { messages } = this;
    const target = messages.length > 0 && (await askWhereToForward(this.thread, messages.length));
    if (!target) return;
    // At once, so that a slow line does not invite a second press.
    this.stop();
    await forwardChosen(this.thread, messages, target);
  }

  /** Starting and ending change the bars around the list, which must not move under the finger. */
  private change(ids: readonly number[]): void {
    const before = this.chosen.value;
    const [first] = [...before, ...ids];
    if (first === undefined) return;
    const choose = () => this.chosen.next(new Set(ids));
    if (before.size > 0 && ids.length > 0) choose();
    else this.thread.scrolling.keepingStill(first, choose);
  }

  /** A message that somebody has removed meanwhile can't be unchosen by hand. */
  private dropWhatHasGone(): void {
    if (this.chosen.value.size === 0) return;
    const left = this.messages.map(({ id }) => id);
    if (left.length < this.chosen.value.size) this.chosen.next(new Set(left));
  }
}

const isThere = (message: ChatMessage) => isOnTheServer(message) && !message.deleted;
const mayBeChosen = (message: ChatMessage) => isThere(message) && message.rights.select;
