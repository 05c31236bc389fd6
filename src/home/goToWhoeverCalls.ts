import { filter, firstValueFrom } from 'rxjs';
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

const asksFor = 2_000;

/**
 * For a press on the notification of an SOS: only on the caller's channel can they be heard and helped. Somebody who is on
 * it already is told by the channel itself. Of several who call, it leads to the newest.
 */
export async function goToWhoeverCalls(visit: AccountVisit, pressed: NoticeRoute): Promise<void> {
  const isHere = ({ channel }: NoticeRoute) => channel !== null && channel === joinedChannelId(prefs());
  // While the app is closed, its notification may stand long after the end.
  const isOver = async (call: NoticeRoute) =>
    !isHere(call) && (await atMost(asksFor, sosIsOver(call.alert, prefs()), false));
  // Whoever has asked in a chat is answered there.
  const calls = [pressed, ...pressed.others.toReversed()].filter(({ target }) => target === 'talkScreen');
  const list = getIt.get(ChannelListBloc).state.pipe(filter(isRead));
  const [areOver] = await Promise.all([
    Promise.all(calls.map(isOver)),
    // The press may have changed the account, whose channels are still on their way.
    quietly(() => firstValueFrom(list), asksFor),
  ]);
  if (visit.isOver) return;
  const running = calls.filter((_call, at) => !areOver[at]);
  for (const call of running) if (!isHere(call)) EmergenciesToSee.of(visit).wasPressed(call);

  const [newest] = running;
  // The press has opened the app as usual, which would leave them in doubt. Another SOS may be on, also their own.
  if (!newest) calls.forEach(sayThatItIsOver);
  if (!newest || isHere(newest)) return;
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
