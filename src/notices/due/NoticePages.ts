import { BehaviorSubject, combineLatest, interval, type Subscription, startWith } from 'rxjs';
import type { NoticeItemEntity } from '../NoticeItemEntity.ts';
import { NoticeShowRule } from '../NoticeShowRule.ts';
import type { NoticesBloc } from '../NoticesBloc.ts';

export interface NoticePage {
  readonly notice: NoticeItemEntity;
  readonly canBeClosed: boolean;
  /** A notice that must stay has none on the last page. */
  readonly action: 'Next' | 'Mark as read' | 'Mark all as read' | null;
}

/** The way through the notices that were due together, one to a page. */
export class NoticePages {
  /** Null when it is over. */
  readonly page = new BehaviorSubject<NoticePage | null>(null);
  private readonly bloc: NoticesBloc;
  private notices: readonly NoticeItemEntity[];
  private index = 0;

  constructor(notices: readonly NoticeItemEntity[], bloc: NoticesBloc) {
    this.notices = notices;
    this.bloc = bloc;
    this.show();
  }

  /**
   * Takes out what is stopped, no longer listed, or must stay and has run out. It asks the clock again and again,
   * since one long timer would stand still while the phone sleeps.
   */
  follow(): Subscription {
    return combineLatest([this.bloc.notices, interval(1000).pipe(startWith(0))]).subscribe(([stored]) => {
      const now = Date.now();
      const shownId = this.page.value?.notice.uniqueId;
      const left = this.notices
        .flatMap(({ uniqueId }) => stored?.find((one) => one.uniqueId === uniqueId) ?? [])
        .filter((notice) => NoticeShowRule.canBeClosed(notice) || !NoticeShowRule.hasRunOut(notice, now));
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
    if (!page?.action) return;
    if (page.action === 'Mark all as read') void this.bloc.markAllRead();
    else void this.bloc.markRead(page.notice.uniqueId);
    if (page.action === 'Next') this.index++;
    else this.notices = [];
    this.show();
  }

  close(): void {
    this.notices = [];
    this.show();
  }

  private show(): void {
    const notice = this.notices[this.index];
    if (!notice) {
      this.page.next(null);
      return;
    }
    const canBeClosed = NoticeShowRule.canBeClosed(notice);
    const toEnd = this.notices.length === 1 ? 'Mark as read' : 'Mark all as read';
    const isLast = this.index === this.notices.length - 1;
    this.page.next({ notice, canBeClosed, action: isLast ? (canBeClosed ? toEnd : null) : 'Next' });
  }
}
