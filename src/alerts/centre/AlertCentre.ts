import { CustomerAccountScope } from '../../account/CustomerAccountScope.ts';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { turnOf } from '../../calls/interruptions/turnOf.ts';
import { ago } from '../../host/ago.ts';
import { AppAlert } from '../../messages/alerts/AppAlert.ts';
import type { JsonObject } from '../../network/contractReaders.ts';
import { ANoticeThatWasStopped } from '../../notices/ANoticeThatWasStopped.ts';
import { aNoticeCame } from '../../notices/aNoticeCame.ts';
import { EmergencyAlertTone } from '../../notifications/EmergencyAlertTone.ts';
import { SystemNotices } from '../../notifications/SystemNotices.ts';
import { WhoseUpdate } from '../../reporting/updates/WhoseUpdate.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { isKnownOrTakenBack } from '../isKnownOrTakenBack.ts';
import { readOutWhenClosed } from '../missed/readOutWhenClosed.ts';
import { SaidOnce } from '../SaidOnce.ts';
import { AnsweredOnce } from '../wake/AnsweredOnce.ts';
import { showTheInvitation } from '../wake/showTheInvitation.ts';
import { TakenBack } from '../wake/TakenBack.ts';
import { wakeIdOf } from '../wake/wakeIdOf.ts';
import { cardKeyOf, isKnown, playCueOf, showCardOf } from './alertCard.ts';
import { EmergenciesToSee } from './EmergenciesToSee.ts';
import { LeftToAToast } from './LeftToAToast.ts';

const markLasts = 20_000;
const mostRecent = 200;

/** Decides what the person gets for an alert that reaches the running app: a cue, a card, a notification, speech. */
export class AlertCentre {
  static readonly instance = new AlertCentre();

  private onScreenSince: number | null = null;
  /** Each with its account's scope, since every server counts for itself. The oldest first. */
  private readonly recentWakeIds = new Set<string>();

  /** The mark lapses unless it is renewed: a page that is frozen can't say that it has left the screen. */
  get somebodyIsLooking(): boolean {
    return this.onScreenSince !== null && ago(this.onScreenSince) < markLasts;
  }

  setOnScreen(isOnScreen: boolean): void {
    this.onScreenSince = isOnScreen ? Date.now() : null;
    if (!isOnScreen) this.tellWhatNoToastHas();
  }

  /** For an event of the live line, which a push or a catch-up may have brought first. */
  async raiseUnlessAnswered(event: JsonObject): Promise<void> {
    const alert = TakenBack.applies(event) ? null : AppAlert.tryParse(event);
    const answered = new AnsweredOnce(prefs());
    const id = wakeIdOf(event);
    if (alert && (await answered.claim(id, event.kind))) await this.raise(alert);
  }

  /** What no notification shows while nobody looks is left for them to see. */
  async raise(alert: AppAlert): Promise<void> {
    const wakeId = alert.wakeId.trim();
    if (alert.kind === 'update' && !WhoseUpdate.worthSaying(alert)) return;
    if (!this.isFirstTime(wakeId)) return;
    const { noticeId, messageId } = alert;
    // A message to everybody is no notice.
    if (alert.kind === 'broadcast' && (noticeId || messageId < 1)) aNoticeCame.next(noticeId);
    const isLooking = this.somebodyIsLooking;
    const isEmergency = AppAlert.isEmergency(alert);
    if (isEmergency) showTheEmergency(alert);
    // It rings by itself.
    else if (alert.kind === 'call') return;
    else if (isKnownOrTakenBack(AppAlert.conversationOf(alert), messageId)) return;
    else if (ANoticeThatWasStopped.wasStopped(noticeId)) return;
    else if (isLooking) return tellSomebodyLooking(alert);

    const answered = new AnsweredOnce(prefs());
    if ((await tellOutsideTheApp(alert)) || isLooking) return;
    // The card of an emergency is there already, unless the app is closed before anybody looks.
    if (!isEmergency) this.forgetRaised(wakeId);
    await answered.leaveToSee(alert);
  }

  /** Should it come again, it is news. */
  forgetRaised(wakeId: string): void {
    EmergenciesToSee.of(AccountVisit.current.value).drop(wakeId);
    this.recentWakeIds.delete(ofThisAccount(wakeId));
  }

  /** Whether its toast was still to come, waited behind others or had just appeared. */
  private tellWhatNoToastHas(): void {
    for (const alert of LeftToAToast.of(AccountVisit.current.value).take()) {
      AppNotifications.instance.takeBack(cardKeyOf(alert.wakeId || alert.title));
      this.forgetRaised(alert.wakeId.trim());
      void this.raise(alert);
    }
  }

  private isFirstTime(wakeId: string): boolean {
    if (!wakeId) return true;
    const { recentWakeIds } = this;
    if (recentWakeIds.has(ofThisAccount(wakeId))) return false;
    recentWakeIds.add(ofThisAccount(wakeId));
    for (const old of [...recentWakeIds].slice(0, -mostRecent)) recentWakeIds.delete(old);
    return true;
  }
}

const ofThisAccount = (wakeId: string) => `${wakeId}::${CustomerAccountScope.databaseScopeId(prefs())}`;

/** Its card waits for somebody who is away, and tells of its message too. */
function showTheEmergency(alert: AppAlert): void {
  playCueOf(alert);
  EmergenciesToSee.of(AccountVisit.current.value).tell(alert);
  void new SaidOnce(prefs()).mark(alert);
}

function tellSomebodyLooking(alert: AppAlert): void {
  const hasACard = AppAlert.hasACard(alert) && !isKnown(alert);
  // Without a card, the message has its toast in the app's next look at its conversation.
  if (hasACard || alert.messageId > 0) LeftToAToast.of(AccountVisit.current.value).add(alert);
  if (hasACard) {
    playCueOf(alert);
    showCardOf(alert);
  }
  if (alert.kind === 'message' && (alert.actorUserId ?? 0) < 1) void readOutWhenClosed(alert, prefs());
}

/** By a notification and, as the settings are, aloud. Gives whether a notification shows it. */
async function tellOutsideTheApp(alert: AppAlert): Promise<boolean> {
  const answered = new AnsweredOnce(prefs());
  const isShown = await notify(alert).catch(() => false);
  if (!answered.isInForce) return isShown;
  if (isShown) {
    void new SaidOnce(prefs()).mark(alert);
    // Where no notification could sound, the tone is still to come before the words.
    await EmergencyAlertTone.afterTheNotice(prefs(), alert.emergencyAlert);
  }
  void readOutWhenClosed(alert, prefs());
  return isShown;
}

/** False where no notification shows it. */
async function notify(alert: AppAlert): Promise<boolean> {
  if (!alert.isInvite) return SystemNotices.instance.show(alert);
  // `InvitationWatch` shows it then.
  if (turnOf('invitation') === 'later') return true;
  await showTheInvitation(alert, prefs());
  // For as long as it stands, its page opens when they are back.
  return true;
}
