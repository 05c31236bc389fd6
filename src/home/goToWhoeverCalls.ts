import { filter, firstValueFrom } from 'rxjs';
import { AppPermissions } from '../account/rights/AppPermissions.ts';
import type { AccountVisit } from '../account/visit/AccountVisit.ts';
import { EmergenciesToSee } from '../alerts/centre/EmergenciesToSee.ts';
import { sosIsOver } from '../alerts/wake/sosIsOver.ts';
import { turnOf } from '../calls/interruptions/turnOf.ts';
import { pendingChannelJoin } from '../calls/invites/pendingChannelJoin.ts';
import { ChannelListBloc, isRead } from '../channel/bloc/ChannelListBloc.ts';
import { joinedChannelId } from '../channel/joinedChannelId.ts';
import { joinedChannel, storedChannel } from '../channel/list/joinedChannelRights.ts';
import { atMost } from '../host/atMost.ts';
import { DirectoryNames } from '../messages/DirectoryNames.ts';
import { quietly } from '../network/quietly.ts';
import type { NoticeRoute } from '../notifications/NoticeRoute.ts';
import { getIt } from '../services.ts';
import { prefs } from '../storage/SharedPrefsStorageService.ts';
import { channelQuestions } from '../talk/channelQuestions.tsx';
import { t } from '../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';
import { tabIsOpenFor } from './HomeTabs.ts';

const asksFor = 2_000;

const isOnAChannel = ({ target }: NoticeRoute) => target === 'talkScreen';
const callerOf = ({ person, by }: NoticeRoute) => person ?? by;

/**
 * For a press on a notification: tells of all who still call for help on it, but for whoever has asked in the chat that the
 * press opens. Only on the caller's channel can they be heard and helped: on the way to the talk screen, it leads to the
 * newest there.
 */
export async function goToWhoeverCalls(visit: AccountVisit, pressed: NoticeRoute): Promise<void> {
  // Other news of a channel names nobody.
  const isACall = isOnAChannel(pressed) && (pressed.person || pressed.name);
  const calls = [...(isACall ? [pressed] : []), ...pressed.others.toReversed()];
  if (calls.length === 0) return;
  // While the app is closed, its notification may stand long after the end.
  const isOver = ({ alert }: NoticeRoute) => atMost(asksFor, sosIsOver(alert, prefs()), false);
  const list = getIt.get(ChannelListBloc).state.pipe(filter(isRead));
  const [areOver] = await Promise.all([
    Promise.all(calls.map(isOver)),
    // The press may have changed the account, whose channels are still on their way.
    quietly(() => firstValueFrom(list), asksFor),
  ]);
  if (visit.isOver) return;
  const running = calls.filter((_call, at) => !areOver[at]);
  for (const call of running) EmergenciesToSee.of(visit).tellAgain(call);
  // The press has opened the app as usual, which would leave them in doubt. Another SOS may be on, also their own.
  // Whoever has asked in a chat may still need help: that is no longer listed once it was read.
  const inAChat = [pressed, ...pressed.others].filter((call) => !isOnAChannel(call)).map(callerOf);
  const areSafe = calls.filter((call) => !inAChat.includes(callerOf(call)));
  if (running.length === 0) areSafe.forEach(sayThatItIsOver);

  const newest = running.find(isOnAChannel);
  if (!newest || newest.channel === joinedChannelId(prefs())) return;
  if (!isOnAChannel(pressed) || !tabIsOpenFor('talk', AppPermissions.of(prefs()))) return;
  const theirs = storedChannel(prefs(), newest.channel);
  if (!theirs?.permissions.canListen || turnOf('otherAccount') !== 'now') return;
  const current = joinedChannel(prefs())?.name ?? t('ptt.thisChannel');
  const mayGo = joinedChannelId(prefs())
    ? channelQuestions.leaveTheChannel(current, theirs.name)
    : channelQuestions.switchTo(theirs.name);
  if ((await mayGo) && !visit.isOver) pendingChannelJoin.next({ id: theirs.channelId });
}

function sayThatItIsOver({ name, person }: NoticeRoute): void {
  const caller = DirectoryNames.instance.nameOr(name, person) || t('ptt.someone');
  AppNotifications.instance.info(t('sos.theirsIsOver', { name: caller }));
}
