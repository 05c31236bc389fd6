import SosIcon from '~icons/material-symbols/sos-rounded';
import { CustomerFeaturePolicySnapshot } from '../../account/rights/CustomerFeaturePolicySnapshot.ts';
import { whyAFeatureIsRefused } from '../../account/rights/whyAFeatureIsRefused.ts';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { SocketBloc } from '../../channel/bloc/SocketBloc.ts';
import { joinedChannelId } from '../../channel/joinedChannelId.ts';
import { SocketRepository } from '../../channel/SocketRepository.ts';
import { OwnSos } from '../../channel/sos/OwnSos.ts';
import { SosCountdownStore } from '../../channel/sos/SosCountdownStore.ts';
import { sosDecision } from '../../channel/sos/sosDecision.ts';
import { GroupChats } from '../../chat/GroupChats.ts';
import { askForHelp } from '../../conversation/help/askForHelp.tsx';
import { groupChatCards } from '../../inbox/tab/groupChatCards.ts';
import { NoticeRoute } from '../../notifications/NoticeRoute.ts';
import { getIt } from '../../services.ts';
import { prefs, type SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { hasAWayToAChannel } from './hasAWayToAChannel.ts';
import { closeTheFailedSos, joinTheChannel, showOwnSos } from './ownSosActions.ts';

/**
 * For every button, key and gesture that calls for help: begins the countdown, or else turns to a chat. Whoever can
 * reach nobody from where they are is told at once what does work.
 */
export async function openSOS(): Promise<void> {
  AppNotifications.instance.takeBack('sos-refused');
  const { ownSos, mayComeOntoAChannel } = getIt.get(SocketBloc);
  if (OwnSos.isUnderWay(ownSos.value)) return void showOwnSos();
  const hasAChannel = mayComeOntoAChannel || joinedChannelId(prefs()) !== '';
  const refusal = hasAChannel ? whyNot(prefs()) : null;
  if (hasAChannel && refusal === null) {
    return getIt.get(SocketRepository).sos.countDown(SosCountdownStore.chosenSeconds(prefs()));
  }

  const conversation = openChat('branch') ?? openChat('channel');
  if (!conversation) {
    const instead = t(hasAChannel ? 'sos.speakInstead' : 'sos.joinFirst');
    // At once, whoever else calls for help: else the press would seem lost.
    const emergencyNumber = Number.POSITIVE_INFINITY;
    return AppNotifications.instance.critical(instead, 'sos-refused', { emergencyNumber, icon: SosIcon });
  }
  if (refusal && conversation.scope === 'branch') {
    AppNotifications.instance.warning(refusal, { icon: SosIcon, dedupeKey: 'sos-refused', whenLocked: true });
  }
  const open = () => NoticeRoute.pending.next(NoticeRoute.forConversation(conversation));
  // On a channel they stay where they can speak.
  await askForHelp(conversation, { whenSure: closeTheFailedSos, open: hasAChannel ? undefined : open });
}

/** After one that has failed. Who has no way to a channel still has a chat, and is asked about that first. */
export function callAgain(): void {
  if (hasAWayToAChannel()) getIt.get(SocketBloc).userSosStart({ join: joinTheChannel });
  else void openSOS();
}

export const mayAskInTheBranch = (): boolean => openChat('branch') !== undefined;

/** Beside an SOS that goes on. */
export function askInTheBranch(): void {
  const conversation = openChat('branch');
  if (conversation) void askForHelp(conversation);
}

function whyNot(store: SharedPrefsStorageService): string | null {
  const decision = CustomerFeaturePolicySnapshot.fromPrefs(store).forHelp.decision('sos');
  if (!decision.allowed) return whyAFeatureIsRefused('sos', decision);
  return sosDecision(store).allowed ? null : t('ptt.refused.sosOnChannel');
}

/** Guests have no branch chat, and a manager may have closed it. */
function openChat(scope: 'branch' | 'channel') {
  const visit = AccountVisit.current.value;
  const cards = visit ? groupChatCards(GroupChats.of(visit)) : [];
  return cards.find(({ conversation, mayRead }) => conversation.scope === scope && mayRead)?.conversation;
}
