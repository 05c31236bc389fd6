import { merge, type Subscription, switchMap, timer } from 'rxjs';
import type { SosModel } from '../../channel/records/SosModel.ts';
import type { SocketRepository } from '../../channel/SocketRepository.ts';
import { AppAlert } from '../../messages/alerts/AppAlert.ts';
import { needsHelp, notice } from '../../messages/alerts/phrasings.ts';
import { callerOf, namesOfCallers } from '../../messages/callerOf.ts';
import { DirectoryNames } from '../../messages/DirectoryNames.ts';
import type { NoticeRoute } from '../../notifications/NoticeRoute.ts';
import { SystemNotices } from '../../notifications/SystemNotices.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import type { AlertCentre } from './AlertCentre.ts';
import { cardKeyOf } from './alertCard.ts';

const wakeIdStart = 'channel-sos:';
const goneCardOf = (name: string) => `sos-gone:${name}`;

/** By then, whoever came onto a channel has been told of the calls that run there. */
const toldOfAllWithin = 5_500;

/**
 * Raises each colleague's SOS on the person's channel once, and takes back what was said when it ends. The notification
 * that all share names everybody who still needs help. It may have been left by an earlier run. Whoever leaves the
 * channel hears of no end any more.
 */
export function alertOfSosOnTheChannel(
  channel: Pick<
    SocketRepository,
    'sosStarted' | 'sosEnded' | 'closed' | 'callerLost' | 'joinedRoom' | 'colleaguesSos' | 'participants'
  >,
  centre: AlertCentre,
): Subscription {
  let running: AppAlert[] = [];
  const runs = (wakeId: string) => running.some((one) => one.wakeId === wakeId);
  const settleTheNotification = () =>
    SystemNotices.instance.clearEmergency((wakeId) => wakeId.startsWith(wakeIdStart), running.at(-1));
  const following = merge(channel.sosStarted, channel.sosEnded, channel.closed).subscribe(() => {
    const before = running;
    const calls = channel.colleaguesSos;
    const sharedTitle = needsHelp(namesOfCallers(calls));
    running = calls.map((call) => ({ ...alertFor(call), sharedTitle }));
    const ended = before.filter(({ wakeId }) => !runs(wakeId));
    for (const { wakeId } of ended) {
      centre.forgetRaised(wakeId);
      AppNotifications.instance.takeBack(cardKeyOf(wakeId));
    }
    for (const alert of running) centre.raise(alert);
    // Their line was broken too, and the channel shows their call again.
    for (const call of calls) AppNotifications.instance.takeBack(goneCardOf(callerOf(call).name));
    if (ended.length > 0) void settleTheNotification();
  });
  following.add(channel.callerLost.subscribe((call) => sayThatTheyMayNeedHelp(callerOf(call).name)));
  const isHere = ({ alert, person }: NoticeRoute) =>
    channel.participants.some(
      ({ socketId, userId }) => alert === wakeIdStart + socketId || (person !== null && userId === person),
    );
  following.add(
    channel.joinedRoom.pipe(switchMap(() => timer(toldOfAllWithin))).subscribe(async () => {
      const left = await settleTheNotification();
      // No end was heard. Some services leave it to the callers' apps to tell who comes, and theirs may have no line.
      if (left && running.length === 0 && !isHere(left)) {
        sayThatTheyMayNeedHelp(DirectoryNames.instance.nameOr('', left.person));
      }
    }),
  );
  return following;
}

function sayThatTheyMayNeedHelp(name: string): void {
  AppNotifications.instance.warning(t('sos.goneInABreak', { name: name || t('ptt.someone') }), {
    duration: 20_000,
    whenLocked: true,
    waitsForThem: true,
    dedupeKey: goneCardOf(name),
  });
}

function alertFor(call: SosModel): AppAlert {
  const { userId, name } = callerOf(call);
  return AppAlert.of({
    kind: 'emergency',
    title: needsHelp(name),
    body: notice('sos.onChannel'),
    wakeId: wakeIdStart + call.socketId,
    channelId: call.room,
    actorUserId: userId,
  });
}
