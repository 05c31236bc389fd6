import { CustomerAccountScope } from '../../account/CustomerAccountScope.ts';
import { ChannelInviteNotifications } from '../../calls/invites/ChannelInviteNotifications.ts';
import { AppAlert } from '../../messages/alerts/AppAlert.ts';
import { chatScopeOnScreen } from '../../navigation/chatOnScreen.ts';
import { type JsonObject, parseInteger } from '../../network/contractReaders.ts';
import { quietly } from '../../network/quietly.ts';
import { EmergencyAlertTone } from '../../notifications/EmergencyAlertTone.ts';
import { SystemNotices } from '../../notifications/SystemNotices.ts';
import { WhichBuildIsThis } from '../../reporting/updates/WhichBuildIsThis.ts';
import { WhoseUpdate } from '../../reporting/updates/WhoseUpdate.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { readOutWhenClosed } from '../missed/readOutWhenClosed.ts';
import { SaidOnce } from '../SaidOnce.ts';
import { AnsweredOnce } from '../wake/AnsweredOnce.ts';
import { settleTheInvitationNotice } from '../wake/settleTheInvitationNotice.ts';
import { wakeIdOf } from '../wake/wakeIdOf.ts';
import { playCueOf, showCardOf } from './alertCard.ts';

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
    return this.onScreenSince !== null && Math.abs(Date.now() - this.onScreenSince) < markLasts;
  }

  setOnScreen(isOnScreen: boolean): void {
    this.onScreenSince = isOnScreen ? Date.now() : null;
  }

  /** For an event of the live line, which a push or a catch-up may have brought first. */
  async raiseUnlessAnswered(event: JsonObject): Promise<void> {
    const alert = AppAlert.tryParse(event);
    if (alert && (await new AnsweredOnce(prefs()).claim(wakeIdOf(event)))) this.raise(alert);
  }

  raise(alert: AppAlert): void {
    if (alert.kind === 'update' && !isAnUpdateOfThisApp(alert)) return;
    if (!this.isFirstTime(alert.wakeId.trim())) return;
    if (alert.emergencyAlert) void soundTheAlarm(alert);
    else if (alert.kind !== 'call') this.announce(alert);
  }

  /** Should it come again, it is news. */
  forgetRaised(wakeId: string): void {
    this.recentWakeIds.delete(ofThisAccount(wakeId));
  }

  private announce(alert: AppAlert): void {
    const isLooking = this.somebodyIsLooking;
    const isEmergency = alert.kind === 'emergency';
    if (isEmergency || (isLooking && !isToldByOthers(alert))) {
      playCueOf(alert);
      showCardOf(alert);
    }
    if (isEmergency || !isLooking) {
      noteAsSaid(alert, alert.scope === 'private' ? (alert.actorUserId ?? 0) : 0);
      void quietly(() => notify(alert));
    } else if (alert.kind !== 'message' || (alert.actorUserId ?? 0) >= 1) return;
    void readOutWhenClosed(alert, prefs());
  }

  private isFirstTime(wakeId: string): boolean {
    if (!wakeId) return true;
    const { recentWakeIds } = this;
    if (recentWakeIds.has(ofThisAccount(wakeId))) return false;
    recentWakeIds.add(ofThisAccount(wakeId));
    for (const old of [...recentWakeIds].slice(0, -mostRecent)) recentWakeIds.delete(old);
    void new AnsweredOnce(prefs()).remember([parseInteger(wakeId) ?? 0]);
    return true;
  }
}

const ofThisAccount = (wakeId: string) => `${wakeId}::${CustomerAccountScope.databaseScopeId(prefs())}`;

const isAnUpdateOfThisApp = ({ platform, version }: AppAlert) =>
  WhoseUpdate.worthSaying(platform) && !WhichBuildIsThis.alreadyHere(version);

/** On screen an invitation has its own page, and a message its own announcement, unless it is a group's. */
function isToldByOthers({ kind, scope, isInvite }: AppAlert): boolean {
  return isInvite || (kind === 'message' && (scope !== 'group' || chatScopeOnScreen.value === 'group'));
}

async function soundTheAlarm(alert: AppAlert): Promise<void> {
  const answered = new AnsweredOnce(prefs());
  showCardOf(alert);
  noteAsSaid(alert, 0);
  // Where no notification could sound, the tone is still to come before the words.
  if (await notify(alert).catch(() => false))
    await EmergencyAlertTone.afterTheNotice(prefs(), alert.emergencyAlert);
  if (answered.isInForce) await readOutWhenClosed(alert, prefs());
}

function noteAsSaid({ scope, messageId }: AppAlert, who: number): void {
  if (scope) void quietly(() => new SaidOnce(prefs()).remember(scope, messageId, who));
}

/** Whether a notification shows. */
async function notify(alert: AppAlert): Promise<boolean> {
  const { kind, isInvite, invitationId, channelId, title, body } = alert;
  if (kind === 'call' || (kind === 'emergency' && !prefs().getBoolValue('sound_sos_alert', true)))
    return false;
  if (!isInvite) return SystemNotices.instance.show(alert);
  if (!invitationId || invitationId < 1) return (await settleTheInvitationNotice(prefs())).invite !== null;
  return ChannelInviteNotifications.instance.showAsked({
    invitationId,
    channelId: channelId ?? '',
    title,
    body,
  });
}
