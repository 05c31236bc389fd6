import { BehaviorSubject, type Subscription } from 'rxjs';
import type { NoticeItemEntity } from '../NoticeItemEntity.ts';
import type { NoticesBloc } from '../NoticesBloc.ts';

export interface NoticePage {
  readonly notice: NoticeItemEntity;
  readonly action: 'Next' | 'Mark as read' | 'Mark all as read';
}

/** The way through the notices that are due, one to a page. */
export class NoticePages {
  /** Null while there are none. */
  readonly page = new BehaviorSubject<NoticePage | null>(null);
  private readonly bloc: NoticesBloc;
  private notices: readonly NoticeItemEntity[] = [];
  private index = 0;

  constructor(bloc: NoticesBloc) {
    this.bloc = bloc;
  }

  /** After those that are being read. */
  add(due: readonly NoticeItemEntity[]): void {
    this.notices = [...this.notices, ...due];
    this.show();
  }

  /** Takes out what is stopped or no longer listed. */
  follow(): Subscription {
    return this.bloc.notices.subscribe((stored) => {
      const shownId = this.page.value?.notice.uniqueId;
      const left = this.notices.flatMap(
        ({ uniqueId }) => stored?.find((one) => one.uniqueId === uniqueId) ?? [],
      );
      if (left.length === this.notices.length && left.every((one, at) => one === this.notices[at])) return;
      // The page that is being read stays, also when one before it goes.
      const at = left.findIndex(({ uniqueId }) => uniqueId === shownId);
      this.index = at >= 0 ? at : Math.min(this.index, left.length - 1);
      this.notices = left;
      this.show();
    });
  }

  /** Does what the page's button says. */
  act(): void {
    const page = this.page.value;
    if (!page) return;
    if (page.action === 'Next') {
      this.index++;
      this.show();
    } else this.close();
    if (page.action === 'Mark all as read') void this.bloc.markAllRead();
    else void this.bloc.markRead(page.notice.uniqueId);
  }

  close(): void {
    this.notices = [];
    this.index = 0;
    this.show();
  }

  private show(): void {
    const notice = this.notices[this.index];
    const toEnd = this.notices.length === 1 ? 'Mark as read' : 'Mark all as read';
    const isLast = this.index === this.notices.length - 1;
    this.page.next(notice ? { notice, action: isLast ? toEnd : 'Next' } : null);
  }
}
