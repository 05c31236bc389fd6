import { BehaviorSubject, fromEvent, merge, type Subscription, timer } from 'rxjs';
import { foldSendsTogether } from '../../messages/foldSendsTogether.ts';
import { isOnTheServer } from '../../messages/isOnTheServer.ts';
import { wantsLessMotion } from '../../ui/wantsLessMotion.ts';
import type { ChatThread } from './ChatThread.ts';
import { visibleMessages } from './ThreadState.ts';

const nearBottom = 40;
/** How far down the list a message stands that was brought into view. */
const restingPlace = 0.35;
const travelTime = 200;
/** Until the bars around the list have come or gone. */
const stillTime = 600;
const flashTime = 1000;

/**
 * Where the list stands: at its foot, at a message, or still while things around it change. The list reads from the
 * foot: `scrollTop` is 0 there and negative above, and the browser keeps it still while rows come and go.
 */
export class ThreadScrolling {
  /** Else what is newest stands below what the person sees. */
  readonly isAtFoot = new BehaviorSubject(true);
  /** The message that is lit because the person was taken to it. */
  readonly flashing = new BehaviorSubject<number | null>(null);
  private readonly thread: ChatThread;
  private list: HTMLElement | null = null;
  /** Set while the list is moved or held from here. A later move takes over. */
  private steering: object | null = null;
  private flashEnds: Subscription | undefined;

  constructor(thread: ChatThread) {
    this.thread = thread;
  }

  /** The `ref` of the element that scrolls. */
  readonly attach = (list: HTMLElement | null) => {
    if (!list) return;
    this.list = list;
    const listening = fromEvent(list, 'scrollend').subscribe(() => this.leaveOldMessagesAtTheirFoot());
    listening.add(
      fromEvent(list, 'scroll').subscribe(() => this.nowAtTheFoot(-list.scrollTop <= nearBottom)),
    );
    // A list that is drawn anew stands at its foot, and no scroll event says so.
    this.nowAtTheFoot(true);
    const byHand = merge(...['wheel', 'touchmove'].map((type) => fromEvent(list, type, { passive: true })));
    listening.add(byHand.subscribe(() => (this.steering = null)));
    listening.add(this.stayAtTheFootWhileShrinking(list));
    return () => {
      listening.unsubscribe();
      this.list = null;
      this.steering = null;
    };
  };

  /** To the newest message, also from old ones. */
  goToTheFoot(): void {
    void this.thread.loading.backToTheLatest();
    this.jumpToBottom();
  }

  jumpToBottom(): void {
    if (!this.list || this.steering || this.thread.choosing.chosen.value.size > 0) return;
    this.list.scrollTop = 0;
  }

  /** Scrolls to a message that is listed. */
  async bringIntoView(messageId: number): Promise<void> {
    const steering = this.takeOver();
    // What has just changed is drawn first.
    await new Promise((resolve) => setTimeout(resolve));
    const from = this.list?.scrollTop ?? 0;
    const time = wantsLessMotion() ? 0 : travelTime;
    await this.steer(steering, this.rowOf(messageId), time, (list, row, done) => {
      const room = Math.max(0, list.clientHeight - row.offsetHeight);
      const wantedTop = list.getBoundingClientRect().top + room * restingPlace;
      const to = list.scrollTop + row.getBoundingClientRect().top - wantedTop;
      list.scrollTop = from + (to - from) * (1 - (1 - done) ** 3);
    });
  }

  /** Goes to a message and lets it flash, fetching the messages around it where it is not listed. */
  async showQuoted(messageId: number): Promise<void> {
    if (!isOnTheServer({ id: messageId })) return;
    if (!this.isListed(messageId)) await this.thread.loading.showAround(messageId);
    if (this.thread.isClosed || !this.isListed(messageId)) return;
    await this.bringIntoView(messageId);
    this.flash(messageId);
  }

  /** Runs a change and keeps that message where it was. */
  keepingStill(messageId: number, change: () => void): void {
    const held = this.rowOf(messageId);
    const top = held?.getBoundingClientRect().top ?? 0;
    change();
    void this.steer(this.takeOver(), held, stillTime, (list, row) => {
      const drift = row.getBoundingClientRect().top - top;
      if (Math.abs(drift) >= 1) list.scrollTop += drift;
    });
  }

  /** Twice, since a menu that closes hands the focus back. */
  keepTheKeyboardAway(): void {
    const putAway = () => this.thread.writing.putTheKeyboardAway();
    putAway();
    if (this.list) requestAnimationFrame(putAway);
  }

  /** The keyboard or a panel takes room. Away from the very foot, the browser lets the list sink by as much. */
  private stayAtTheFootWhileShrinking(list: HTMLElement): () => void {
    let height = 0;
    const watch = new ResizeObserver(() => {
      const lost = height - list.clientHeight;
      height = list.clientHeight;
      if (lost > 0 && -list.scrollTop - lost <= nearBottom) this.jumpToBottom();
    });
    watch.observe(list);
    return () => watch.disconnect();
  }

  private nowAtTheFoot(isAtFoot: boolean): void {
    if (isAtFoot !== this.isAtFoot.value) this.isAtFoot.next(isAtFoot);
  }

  private leaveOldMessagesAtTheirFoot(): void {
    const isOld = this.thread.state.value.anchor !== null;
    if (isOld && !this.steering && this.isAtFoot.value) void this.thread.loading.backToTheLatest();
  }

  private flash(messageId: number): void {
    this.flashEnds?.unsubscribe();
    this.flashing.next(messageId);
    this.flashEnds = timer(flashTime).subscribe(() => this.flashing.next(null));
    this.thread.add(this.flashEnds);
  }

  private takeOver(): object {
    this.steering = {};
    return this.steering;
  }

  /** Takes a step in every frame, with the share of the time that is over. */
  private async steer(
    steering: object,
    row: HTMLElement | null,
    time: number,
    step: (list: HTMLElement, row: HTMLElement, done: number) => void,
  ): Promise<void> {
    const start = performance.now();
    let done = 0;
    while (row) {
      // Also after the last step: the end of that scroll must not pass for the person's own.
      await new Promise(requestAnimationFrame);
      if (done === 1 || this.steering !== steering || !this.list || !row.isConnected) break;
      done = time > 0 ? Math.min(1, (performance.now() - start) / time) : 1;
      step(this.list, row, done);
    }
    if (this.steering === steering) this.steering = null;
  }

  private isListed(messageId: number): boolean {
    return visibleMessages(this.thread.state.value).some(({ id }) => id === messageId);
  }

  private rowOf(messageId: number): HTMLElement | null {
    const entries = foldSendsTogether(visibleMessages(this.thread.state.value));
    const entry = entries.find(({ messages }) => messages.some(({ id }) => id === messageId));
    return (entry && this.list?.querySelector<HTMLElement>(`[data-row="${entry.messages[0].id}"]`)) ?? null;
  }
}
