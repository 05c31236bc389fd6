import { BehaviorSubject } from 'rxjs';
import { perVisit } from '../../account/visit/perVisit.ts';
import type { NoticeItemEntity } from '../NoticeItemEntity.ts';
import { NoticesBloc } from '../NoticesBloc.ts';

export interface NoticePage {
  readonly notice: NoticeItemEntity;
  readonly action: 'Next' | 'Mark as read' | 'Mark all as read';
}

/** The way through the notices that are due, one to a page. What is stopped or no longer listed has none. */
export class NoticePages {
  static readonly of = perVisit((visit) => new NoticePages(NoticesBloc.of(visit)));

  /** Null while there are none. */
  readonly page = new BehaviorSubject<NoticePage | null>(null);
  private readonly bloc: NoticesBloc;
  private ids: readonly string[] = [];
  private readonly passed = new Set<string>();

  constructor(bloc: NoticesBloc) {
    this.bloc = bloc;
    bloc.notices.subscribe(() => this.show());
  }

  /** After those that are being read. */
  add(due: readonly NoticeItemEntity[]): void {
    this.ids = [...this.ids, ...due.map(({ uniqueId }) => uniqueId)];
    this.show();
  }

  /** Does what the page's button says. */
  act(): void {
    const page = this.page.value;
    if (!page) return;
    const { uniqueId } = page.notice;
    if (page.action === 'Next') {
      this.passed.add(uniqueId);
      this.show();
    } else this.close();
    if (page.action === 'Mark all as read') void this.bloc.markAllRead();
    else void this.bloc.markRead(uniqueId);
  }

  close(): void {
    this.ids = [];
    this.passed.clear();
    this.show();
  }

  private show(): void {
    const listed = this.bloc.notices.value ?? [];
    const notices = this.ids.flatMap((id) => listed.find(({ uniqueId }) => uniqueId === id) ?? []);
    // Where the last one goes while it is read, the one before it is shown again.
    const notice = notices.find(({ uniqueId }) => !this.passed.has(uniqueId)) ?? notices.at(-1);
    const toEnd = notices.length === 1 ? 'Mark as read' : 'Mark all as read';
    const action = notice === notices.at(-1) ? toEnd : 'Next';
    this.page.next(notice ? { notice, action } : null);
  }
}
