import { BehaviorSubject } from 'rxjs';
import type { AccountVisit } from '../account/visit/AccountVisit.ts';
import { perVisit } from '../account/visit/perVisit.ts';
import { quietly } from '../network/quietly.ts';
import { UpdateClient } from '../reporting/updates/UpdateClient.ts';
import { getIt } from '../services.ts';
import { LocalStore } from '../storage/database/LocalStore.ts';
import { prefs } from '../storage/SharedPrefsStorageService.ts';
import { ANoticeThatWasStopped } from './ANoticeThatWasStopped.ts';
import type { NoticeItemEntity } from './NoticeItemEntity.ts';
import { NoticeShowRule, noticesDueNow } from './NoticeShowRule.ts';
import { ShownInThisRun } from './ShownInThisRun.ts';
import { NoticesLocalDataSource } from './store/NoticesLocalDataSource.ts';
import { NoticesRemoteDataSource, type WhyNoNotices } from './store/NoticesRemoteDataSource.ts';

/** An account's notices, for the dialog, the page and the news mark alike. Nothing here throws. */
export class NoticesBloc {
  static readonly of = perVisit(
    (visit) =>
      new NoticesBloc(
        visit,
        new NoticesLocalDataSource(getIt.get(LocalStore), visit),
        new NoticesRemoteDataSource(getIt.get(UpdateClient), prefs()),
      ),
  );

  /** Null until they have been read from the device. */
  readonly notices = new BehaviorSubject<readonly NoticeItemEntity[] | null>(null);
  /** What came of asking the server for them last. Null while nobody knows. */
  readonly lastAnswer = new BehaviorSubject<'told' | WhyNoNotices | null>(null);
  private readonly visit: AccountVisit;
  private readonly local: NoticesLocalDataSource;
  private readonly remote: NoticesRemoteDataSource;
  /** An answer or a reading that was under way still holds these. */
  private readonly stoppedSinceAsking = new Set<string>();
  private fetches = 0;

  constructor(visit: AccountVisit, local: NoticesLocalDataSource, remote: NoticesRemoteDataSource) {
    this.visit = visit;
    this.local = local;
    this.remote = remote;
    visit.add(ANoticeThatWasStopped.latest.subscribe((id) => this.forget(id)));
  }

  /** Whatever their rules say, none comes up twice in one run of the app. */
  get due(): NoticeItemEntity[] {
    return noticesDueNow(this.notices.value ?? []).filter((notice) => !this.hasComeUp(notice));
  }

  /** Those that came up and must stay until their end. */
  get standing(): NoticeItemEntity[] {
    return noticesDueNow(this.notices.value ?? []).filter(
      (notice) => !NoticeShowRule.canBeClosed(notice) && this.hasComeUp(notice),
    );
  }

  /** Gives what is stored at once, and then what the server says. A failed fetch changes nothing. */
  async fetchAndStore(): Promise<void> {
    if (this.visit.isOver) return;
    const fetch = ++this.fetches;
    this.stoppedSinceAsking.clear();
    if (this.lastAnswer.value !== 'told') this.lastAnswer.next(null);
    const [fetched] = await Promise.all([this.remote.getNotices(), this.read()]);
    if (fetch !== this.fetches) return;
    if (typeof fetched === 'string') return this.lastAnswer.next(fetched);
    await this.change(() => this.local.syncNotices(this.notStopped(fetched)));
    this.lastAnswer.next('told');
  }

  markRead(id: string): Promise<void> {
    return this.change(() => this.local.markAsRead(id));
  }

  markAllRead(): Promise<void> {
    return this.change(() => this.local.markAllAsRead());
  }

  clear(ids: readonly string[]): Promise<void> {
    return this.change(() => this.local.clearForThisPerson(ids));
  }

  wereShown(ids: readonly string[]): Promise<void> {
    ShownInThisRun.remember(this.visit.scopeId, ids);
    return this.change(() => this.local.countAShowing(ids));
  }

  private hasComeUp({ uniqueId }: NoticeItemEntity): boolean {
    return ShownInThisRun.has(this.visit.scopeId, uniqueId);
  }

  /** It leaves the screen at once, whatever the database does. */
  private forget(id: string): void {
    this.stoppedSinceAsking.add(id);
    if (this.notices.value) this.notices.next(this.notStopped(this.notices.value));
    void this.change(() => this.local.forgetOne(id));
  }

  private async change(write: () => Promise<void>): Promise<void> {
    // An account that has gone may have been removed, and must get no new rows.
    if (this.visit.isOver) return;
    await quietly(write);
    await this.read();
  }

  private async read(): Promise<void> {
    const stored = await this.local.getAllNotices().catch(() => this.notices.value ?? []);
    if (!this.visit.isOver) this.notices.next(this.notStopped(stored));
  }

  private notStopped(notices: readonly NoticeItemEntity[]): NoticeItemEntity[] {
    return notices.filter(({ uniqueId }) => !this.stoppedSinceAsking.has(uniqueId));
  }
}
