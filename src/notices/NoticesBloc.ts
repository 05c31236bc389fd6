import { BehaviorSubject } from 'rxjs';
import { ServerClock } from '../account/requests/ServerClock.ts';
import type { AccountVisit } from '../account/visit/AccountVisit.ts';
import { perVisit } from '../account/visit/perVisit.ts';
import { ago } from '../host/ago.ts';
import { appLifecycle } from '../host/appLifecycle.ts';
import { bareNoticeId } from '../messages/bareNoticeId.ts';
import { quietly } from '../network/quietly.ts';
import { SystemNotices } from '../notifications/SystemNotices.ts';
import { UpdateClient } from '../reporting/updates/UpdateClient.ts';
import { getIt } from '../services.ts';
import { LocalStore } from '../storage/database/LocalStore.ts';
import { prefs } from '../storage/SharedPrefsStorageService.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';
import { ANoticeThatWasStopped } from './ANoticeThatWasStopped.ts';
import type { NoticeItemEntity } from './NoticeItemEntity.ts';
import { NoticeShowRule, noticesDueNow } from './NoticeShowRule.ts';
import { ShownInThisRun } from './ShownInThisRun.ts';
import { NoticesLocalDataSource } from './store/NoticesLocalDataSource.ts';
import { NoticesRemoteDataSource, type WhyNoNotices } from './store/NoticesRemoteDataSource.ts';

/** One that an alert has only just told of may not be listed yet. */
export const isListedWithin = 10_000;
const wasListed = Number.NEGATIVE_INFINITY;
/** An alert's card says the title at once, and its notice comes up as soon as the server has been asked. */
const isBeingToldFor = 5_000;
type Told = readonly [id: string, since: number];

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
  private asked = 0;
  /** Which question's answer is stored. */
  private stored = 0;
  /** The notices that this device tells of, by their bare ids: since when, for those that no list has held yet. */
  private readonly told = new Map<string, number>();
  /** The one that an alert told of last, by its bare id. */
  private latest = { id: '', at: Number.NEGATIVE_INFINITY };
  /** Of those that must stay, the one whose words are on screen. */
  private unfolded: string | null = null;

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

  /** Where there is little room, the title of one that must stay is all that stays in sight of it. */
  isFolded(id: string): boolean {
    return this.standing.some(
      ({ uniqueId }) => bareNoticeId(uniqueId) === bareNoticeId(id) && uniqueId !== this.unfolded,
    );
  }

  unfolds(id: string | null): void {
    this.unfolded = id;
    AppNotifications.instance.lookAgain();
  }

  /** Gives what is stored at once, and then what the server says. A failed fetch changes nothing. */
  async fetchAndStore(): Promise<void> {
    if (this.visit.isOver) return;
    if (this.lastAnswer.value !== 'told') this.lastAnswer.next(null);
    await this.ask();
  }

  /** Its alert has only just made its sound, and its card is being read to whoever uses a screen reader. */
  isBeingTold({ uniqueId }: NoticeItemEntity): boolean {
    return this.latest.id === bareNoticeId(uniqueId) && ago(this.latest.at) < isBeingToldFor;
  }

  /** An alert tells of one: that is newer than the list. */
  hasCome(id: string): void {
    this.latest = { id: bareNoticeId(id), at: Date.now() };
    if (id && !ANoticeThatWasStopped.isTooLateFor(id)) {
      ANoticeThatWasStopped.areBack([id]);
      this.told.set(bareNoticeId(id), Date.now());
    }
    void this.fetchAndStore();
  }

  /**
   * The server's list may still lack a notice that this device tells of, or no answer came. Whoever takes the phone out of
   * their pocket has the server asked anyway.
   */
  get hasToAskAgain(): boolean {
    const last = this.lastAnswer.value;
    const mayBeLate = [...this.told.values()].some(Number.isFinite);
    if (last === 'noAnswer') return mayBeLate || appLifecycle.value === 'resumed';
    return last === 'told' && mayBeLate;
  }

  /** Leaves `lastAnswer` as it is until there is another. */
  async ask(): Promise<void> {
    const question = ++this.asked;
    const over = ANoticeThatWasStopped.all;
    // First the phone: what it shows from now on may be newer than the answer.
    const [shown] = await Promise.all([SystemNotices.instance.shownNotices(), this.read()]);
    if (this.visit.isOver) return;
    for (const { uniqueId } of this.notices.value ?? []) this.tellsOf(uniqueId, wasListed);
    for (const id of shown) this.tellsOf(id, Date.now());
    const told = [...this.told].filter(([, since]) => ago(since) >= isListedWithin);

    const answer = await this.remote.getNotices();
    if (this.visit.isOver) return;
    const isLatest = () => question === this.asked;
    if (typeof answer === 'string') {
      if (isLatest()) this.lastAnswer.next(answer);
      return;
    }
    if (question < this.stored) return;
    this.stored = question;
    this.compare(answer, told, over);
    await this.change(() => this.local.syncNotices(notStopped(answer)), answer);
    if (isLatest()) this.lastAnswer.next('told');
  }

  markRead(id: string): Promise<void> {
    void SystemNotices.instance.clearNotices([id]);
    return this.change(() => this.local.markAsRead(id));
  }

  markAllRead(): Promise<void> {
    void SystemNotices.instance.clearNotices();
    return this.change(() => this.local.markAllAsRead());
  }

  clear(ids: readonly string[]): Promise<void> {
    void SystemNotices.instance.clearNotices(ids);
    return this.change(() => this.local.clearForThisPerson(ids));
  }

  wereShown(ids: readonly string[]): Promise<void> {
    ShownInThisRun.remember(this.visit.scopeId, ids);
    AppNotifications.instance.lookAgain();
    return this.change(() => this.local.countAShowing(ids));
  }

  private hasComeUp({ uniqueId }: NoticeItemEntity): boolean {
    return ShownInThisRun.has(this.visit.scopeId, uniqueId);
  }

  private tellsOf(uniqueId: string, since: number): void {
    const id = bareNoticeId(uniqueId);
    if (!this.told.has(id)) this.told.set(id, since);
  }

  /** A notice told of before the question and not in the answer is over. One that was over and is in it has come back. */
  private compare(answer: readonly NoticeItemEntity[], told: readonly Told[], over: readonly string[]): void {
    const now = ServerClock.at();
    const running = answer.filter((notice) => !NoticeShowRule.hasRunOut(notice, now));
    const listed = new Set(running.map(({ uniqueId }) => bareNoticeId(uniqueId)));
    ANoticeThatWasStopped.areBack(over.filter((id) => listed.has(id)));
    for (const id of listed) this.told.set(id, wasListed);
    for (const [id, since] of told) {
      // An alert may have come meanwhile.
      if (listed.has(id) || this.told.get(id) !== since) continue;
      this.told.delete(id);
      ANoticeThatWasStopped.heard(id, 'list');
    }
  }

  /** It leaves the screen at once, whatever the database does. */
  private forget(id: string): void {
    if (this.notices.value) this.notices.next(notStopped(this.notices.value));
    void this.change(() => this.local.forgetOne(id));
  }

  /** `known` has to do where the database doesn't open. */
  private async change(write: () => Promise<void>, known?: readonly NoticeItemEntity[]): Promise<void> {
    // An account that has gone may have been removed, and must get no new rows.
    if (this.visit.isOver) return;
    await quietly(write);
    await this.read(known);
  }

  private async read(known = this.notices.value ?? []): Promise<void> {
    const stored = await this.local.getAllNotices().catch(() => known);
    if (!this.visit.isOver) this.notices.next(notStopped(stored));
  }
}

const notStopped = (notices: readonly NoticeItemEntity[]) =>
  notices.filter(({ uniqueId }) => !ANoticeThatWasStopped.wasStopped(uniqueId));
