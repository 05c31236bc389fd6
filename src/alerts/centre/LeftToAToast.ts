import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { perVisit } from '../../account/visit/perVisit.ts';
import { ChatOpenedUpTo } from '../../chat/ChatOpenedUpTo.ts';
import { whatWasRead } from '../../chat/whatWasRead.ts';
import { AppAlert } from '../../messages/alerts/AppAlert.ts';
import { ANoticeThatWasStopped } from '../../notices/ANoticeThatWasStopped.ts';
import { ShownInThisRun } from '../../notices/ShownInThisRun.ts';
import { NoticeRoute } from '../../notifications/NoticeRoute.ts';
import { idForAlert, isOneOfMany } from '../../notifications/noticeIds.ts';
import { SystemNotices } from '../../notifications/SystemNotices.ts';
import { whatHasNoRoom } from '../../notifications/whatHasNoRoom.ts';
import type { SpeechItem } from '../../speech/SpeechItem.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { isKnownOrTakenBack } from '../isKnownOrTakenBack.ts';
import { speechOfThisCopy } from '../missed/speechOfThisCopy.ts';
import { SaidOnce } from '../SaidOnce.ts';
import { AnsweredOnce } from '../wake/AnsweredOnce.ts';

/** What came while somebody looked, and was left to a toast: until they know of it, or put the app away before. */
export class LeftToAToast {
  static readonly of = perVisit((visit) => new LeftToAToast(visit));

  private readonly visit: AccountVisit;
  private alerts: readonly AppAlert[] = [];

  private constructor(visit: AccountVisit) {
    this.visit = visit;
  }

  /** In the order of their coming. */
  get untold(): readonly AppAlert[] {
    return this.alerts.filter((alert) => !this.isSettled(alert));
  }

  /** No more of them than would have a notification each. Work alerts take the place of no message. */
  add(alert: AppAlert): void {
    const all = [...this.untold, alert];
    const isLikeIt = (one: AppAlert) =>
      isOneOfMany(idForAlert(one)) && AppAlert.isInNoChat(one) === AppAlert.isInNoChat(alert);
    const gone = whatHasNoRoom(all.filter(isLikeIt), NoticeRoute.forAlert);
    this.keep(all.filter((one) => !gone.includes(one)));
  }

  /** They know of it, or it is no news any more. */
  isSettled({ noticeId, ...message }: AppAlert): boolean {
    return (
      isKnownOrTakenBack(AppAlert.conversationOf(message), message.messageId) ||
      // A notice without an id may have come up, too.
      (noticeId !== '' && ShownInThisRun.has(this.visit.scopeId, noticeId)) ||
      ANoticeThatWasStopped.wasStopped(noticeId)
    );
  }

  wasSeen(alert: AppAlert): void {
    this.keep(this.alerts.filter((one) => one !== alert));
    void new SaidOnce(prefs()).mark(alert);
  }

  /** For whoever tells of it in another way from now on. */
  take(): readonly AppAlert[] {
    const { untold } = this;
    this.keep([]);
    return untold;
  }

  /** The person has read something, maybe on another device. What the server doesn't say counts as unread. */
  async somethingWasRead(): Promise<void> {
    const { untold } = this;
    const speech = speechOfThisCopy(prefs());
    const unsaid = speech.unsaidPrivateOnes;
    const shown = await SystemNotices.instance.showing().catch(() => []);
    if (untold.length + shown.length + unsaid.length === 0) return;
    const isRead = await whatWasRead(this.visit);
    if (this.visit.isOver) return;
    for (const alert of untold) {
      const conversation = AppAlert.isInNoChat(alert) ? null : AppAlert.conversationOf(alert);
      if (conversation && isRead(conversation)) this.wasSeen(alert);
    }
    AppNotifications.instance.lookAgain();
    // Whoever has a chat open on this device may still be listening to it.
    const isReadElsewhere = ({ from, messageId }: SpeechItem) => {
      const conversation = { scope: 'private', peer: Number(from) } as const;
      return isRead(conversation) && messageId > ChatOpenedUpTo.read(this.visit, conversation);
    };
    void speech.leaveOut(unsaid.filter(isReadElsewhere));
    await SystemNotices.instance.clearRead(shown, isRead);
  }

  /** Also in the store, since the app may be killed. */
  private keep(alerts: readonly AppAlert[]): void {
    if (this.alerts.length + alerts.length === 0) return;
    this.alerts = alerts;
    void new AnsweredOnce(prefs()).leaveToToasts(alerts);
  }
}
