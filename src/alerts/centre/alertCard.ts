import Campaign from '~icons/material-symbols/campaign-rounded';
import EmergencyShare from '~icons/material-symbols/emergency-share-rounded';
import Forum from '~icons/material-symbols/forum-rounded';
import FrontHand from '~icons/material-symbols/front-hand-rounded';
import SystemUpdate from '~icons/material-symbols/system-update-rounded';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { joinedChannelId } from '../../channel/joinedChannelId.ts';
import { storedChannel } from '../../channel/list/joinedChannelRights.ts';
import { SocketRepository } from '../../channel/SocketRepository.ts';
import { ChatCache } from '../../chat/ChatCache.ts';
import { GroupChats } from '../../chat/GroupChats.ts';
import { AppAlert } from '../../messages/alerts/AppAlert.ts';
import { needsHelp, notice } from '../../messages/alerts/phrasings.ts';
import { callerOf } from '../../messages/callerOf.ts';
import { DirectoryNames } from '../../messages/DirectoryNames.ts';
import { isGoingOn } from '../../messages/EmergencyAlertMark.ts';
import { clockTime } from '../../messages/whenItWasSent.ts';
import { channelOnScreen } from '../../navigation/channelOnScreen.ts';
import { isOnScreen } from '../../navigation/chatOnScreen.ts';
import { parseInteger } from '../../network/contractReaders.ts';
import { NoticesBloc } from '../../notices/NoticesBloc.ts';
import { NoticeRoute } from '../../notifications/NoticeRoute.ts';
import { getIt } from '../../services.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { openModals } from '../../ui/layout/modals.ts';
import { AudioPlayerHelper } from '../../ui/sounds/AudioPlayerHelper.ts';
import { NoticeWords } from '../../ui/texts/NoticeWords.ts';
import { AppNotifications, type ToastOptions } from '../../ui/toasts/AppNotifications.ts';
import { LeftToAToast } from './LeftToAToast.ts';

const looks = {
  // A group's, a work alert, or one of a channel that they are not on: no other has a card.
  message: { icon: Forum, priority: 'low' },
  broadcast: { icon: Campaign, priority: 'urgent', type: 'warning' },
  update: { icon: SystemUpdate, priority: 'high' },
  channel: { icon: FrontHand, priority: 'high' },
} as const satisfies Record<string, ToastOptions>;
const onlyThatItCame = {
  message: 'wake.message',
  broadcast: 'wake.notice',
  update: 'wake.update',
  channel: 'wake.channel',
} as const;

export const cardKeyOf = (wakeId: string) => `alert:${wakeId}`;

/** The wake ids of the calls for help whose cards are on screen, or wait for their turn there. */
export const callsWithACard = (): string[] =>
  AppNotifications.instance.cards
    .filter(({ key, priority }) => priority === 'critical' && key.startsWith(cardKeyOf('')))
    .map(({ key }) => key.slice(cardKeyOf('').length));

/** As far as it is known by now. Nobody has to be told of their own channel. */
export function whoCallsAndWhere(alert: AppAlert): string {
  const { kind, caller, title, wakeId, channelId, actorUserId } = alert;
  // One without a wake id may be another account's, where the caller's id is somebody else's.
  const mayBeNamed = caller || (wakeId && title === needsHelp(''));
  const who = mayBeNamed ? needsHelp(DirectoryNames.instance.nameOr(caller, actorUserId)) : title;
  const isElsewhere = kind === 'emergency' && channelId !== joinedChannelId(prefs());
  return NoticeWords.join(who, isElsewhere ? nameOfTheChannel(channelId) : '');
}

const nameOfTheChannel = (channelId: string | null) => storedChannel(prefs(), channelId)?.name ?? '';

/** `since`: when it came, if it has waited for somebody to look. */
export function showCardOf(alert: AppAlert, since?: Date): void {
  const { kind, body, wakeId, emergencyAlert, scope, groupId, channelId, actorUserId } = alert;
  const toasts = AppNotifications.instance;
  const began = since ? notice('sos.since', { time: clockTime(since) }) : '';
  // Whoever reads a card has the app open.
  const more = body === notice('wake.sosText') ? '' : body;
  const text = [more, began].reduce(NoticeWords.join, whoCallsAndWhere(alert));
  const dedupeKey = cardKeyOf(wakeId || alert.title);
  const open = {
    actionLabel: 'Open',
    onAction: () => NoticeRoute.pending.next(NoticeRoute.forAlert(alert)),
  };
  // A call for help says where. Whoever moves on and calls again has several cards.
  const from = actorUserId ? `${actorUserId}` : undefined;
  const ofTheMessage = NoticeRoute.leadsToAMessage(alert) && open;
  // On their own channel somebody calls now. A call without a wake id may be days old.
  const emergencyNumber = wakeId ? (parseInteger(wakeId) ?? Number.MAX_SAFE_INTEGER) : 0;
  if (emergencyAlert) {
    const news = { isKnown: () => wasWithdrawn(alert) };
    toasts.critical(text, `emergency-alert:${emergencyAlert.id}`, {
      emergencyNumber,
      icon: Campaign,
      news,
      ...ofTheMessage,
    });
  } else if (kind === 'emergency') {
    // One that has waited says more than the banner: since when.
    const news = since ? undefined : { isKnown: () => isOnTheBanner(alert) };
    toasts.critical(text, dedupeKey, { emergencyNumber, icon: EmergencyShare, from, news, ...ofTheMessage });
  } else if (kind !== 'call') {
    const left = LeftToAToast.of(AccountVisit.current.value);
    const group = groupId ? GroupChats.of(AccountVisit.current.value).withId(groupId) : null;
    toasts.show(text, {
      title: scope === 'channel' ? nameOfTheChannel(channelId) : group?.name,
      // There is more to read than in other cards that can wait.
      ...(scope === 'group' && { duration: 6000 }),
      ...looks[kind],
      whenLocked: notice(onlyThatItCame[kind]),
      dedupeKey,
      // Without a name, a system's many alerts would push out what colleagues write.
      from: kind === 'message' ? (from ?? 'system') : undefined,
      news: {
        isKnown: () => isKnown(alert),
        wasSeen: () => left.wasSeen(alert),
      },
      ...open,
    });
  }
}

/** An alarm of the branch that is over. */
export const wasWithdrawn = ({ emergencyAlert, messageId }: AppAlert): boolean =>
  emergencyAlert !== null &&
  (!isGoingOn(emergencyAlert) || ChatCache.of(AccountVisit.current.value).knowsTakenBack(messageId));

/** The talk tab stands before them and names this caller. An alarm that came with a message is not there. */
function isOnTheBanner({ messageId, actorUserId, channelId }: AppAlert): boolean {
  if (messageId > 0 || !channelOnScreen.value || openModals.value.length > 0) return false;
  return getIt.get(SocketRepository).colleaguesSos.some((call) => {
    const { userId } = callerOf(call);
    return userId === actorUserId && (userId !== null || call.room === channelId);
  });
}

/**
 * Its card would tell them nothing: they are reading it, have seen it, or it is over. Of a notice that is folded, only
 * the title is in sight, and the card says more.
 */
export function isKnown(alert: AppAlert): boolean {
  const visit = AccountVisit.current.value;
  const isInAChat = alert.kind === 'message' && !AppAlert.isInNoChat(alert);
  const conversation = isInAChat ? AppAlert.conversationOf(alert) : null;
  const isBeingRead = conversation !== null && isOnScreen(conversation);
  const isSettled = LeftToAToast.of(visit).isSettled(alert);
  return isBeingRead || (isSettled && !NoticesBloc.of(visit).isFolded(alert.noticeId));
}

export function playCueOf({ kind, scope, emergencyAlert }: AppAlert): void {
  // It has a tone of its own.
  if (emergencyAlert) return;
  if (kind === 'emergency') void AudioPlayerHelper.playAlert();
  // Groups follow the branch.
  if (kind === 'message')
    void AudioPlayerHelper[scope === 'channel' ? 'playChannelMessage' : 'playBranchMessage']();
  if (kind === 'broadcast') void AudioPlayerHelper.playBroadcast();
  if (kind === 'channel') void AudioPlayerHelper.playHandRaised();
}
