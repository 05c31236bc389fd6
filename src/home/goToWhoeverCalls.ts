import type { AccountVisit } from '../account/visit/AccountVisit.ts';
import { EmergenciesToSee } from '../alerts/centre/EmergenciesToSee.ts';
import { sosIsOver } from '../alerts/wake/sosIsOver.ts';
import { turnOf } from '../calls/interruptions/turnOf.ts';
import { pendingChannelJoin } from '../calls/invites/pendingChannelJoin.ts';
import { joinedChannelId } from '../channel/joinedChannelId.ts';
import { joinedChannel, storedChannel } from '../channel/list/joinedChannelRights.ts';
import { atMost } from '../host/atMost.ts';
import type { NoticeRoute } from '../notifications/NoticeRoute.ts';
import { prefs } from '../storage/SharedPrefsStorageService.ts';
import { channelQuestions } from '../talk/channelQuestions.tsx';
import { t } from '../ui/texts/PttLocalizations.ts';

const asksFor = 2_000;

/**
 * For a press on the notification of an SOS: only on the caller's channel can they be heard and helped. Somebody who is on
 * it already is told by the channel itself.
 */
export async function goToWhoeverCalls(visit: AccountVisit, route: NoticeRoute): Promise<void> {
  const isHere = () => route.channel !== null && route.channel === joinedChannelId(prefs());
  if (isHere()) return;
  // While the app is closed, its notification may stand long after the end.
  const isOver = await atMost(asksFor, sosIsOver(route.alert, prefs()), false);
  if (isOver || visit.isOver || isHere()) return;
  EmergenciesToSee.of(visit).wasPressed(route);

  const theirs = storedChannel(prefs(), route.channel);
  if (!theirs || turnOf('otherAccount') !== 'now') return;
  const current = joinedChannel(prefs())?.name ?? t('ptt.thisChannel');
  const mayGo = joinedChannelId(prefs())
    ? channelQuestions.leaveTheChannel(current, theirs.name)
    : channelQuestions.switchTo(theirs.name);
  if ((await mayGo) && !visit.isOver) pendingChannelJoin.next({ id: theirs.channelId });
}
