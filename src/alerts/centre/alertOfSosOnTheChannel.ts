import { merge, type Subscription, switchMap, timer } from 'rxjs';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { isTheSamePerson } from '../../channel/records/isTheSamePerson.ts';
import type { SosModel } from '../../channel/records/SosModel.ts';
import type { SocketRepository } from '../../channel/SocketRepository.ts';
import { AppAlert } from '../../messages/alerts/AppAlert.ts';
import { callForHelp, notice } from '../../messages/alerts/phrasings.ts';
import { type Caller, callerOf, isFromTheSame } from '../../messages/callerOf.ts';
import { DirectoryNames } from '../../messages/DirectoryNames.ts';
import type { NoticeRoute } from '../../notifications/NoticeRoute.ts';
import { SystemNotices } from '../../notifications/SystemNotices.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import type { AlertCentre } from './AlertCentre.ts';
import { cardKeyOf } from './alertCard.ts';
import { EmergenciesToSee } from './EmergenciesToSee.ts';

const wakeIdStart = 'channel-sos:';
/** The directory may name them otherwise by the time when they are back. */
const goneCardOf = ({ userId, name }: Caller) => `sos-gone:${userId ?? name}`;

/** Some services tell the end of a call whose line broke, and at once that it goes on over another connection. */
const goesOnWithin = 500;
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
  let calls: readonly SosModel[] = [];
  let running: AppAlert[] = [];
  const runs = (wakeId: string) => running.some((one) => one.wakeId === wakeId);
  /** Back over another connection it is the same call, and no alarm sounds over a caller whose line breaks. */
  const wakeIdOf = (call: SosModel, now: readonly SosModel[]) => {
    const isGone = ({ socketId }: SosModel) => !now.some((one) => one.socketId === socketId);
    const isEarlier = (one: SosModel) =>
      one.socketId === call.socketId || (isGone(one) && isFromTheSame(one, call));
    return running[calls.findIndex(isEarlier)]?.wakeId ?? wakeIdStart + call.socketId;
  };
  const takeOut = (isOver: (wakeId: string) => boolean) => SystemNotices.instance.clearCalls(isOver, running);
  /** A notification may stand for hours on a locked phone, and help would look for the wrong person. */
  const renewTheNames = () => {
    const renamed = new Set<string>();
    running = running.map((alert, at) => {
      const call = calls[at];
      const now = call ? { ...alertFor(call), wakeId: alert.wakeId } : alert;
      if (now.title === alert.title) return now;
      renamed.add(now.wakeId);
      EmergenciesToSee.of(AccountVisit.current.value).nameAnew(now);
      return now;
    });
    if (renamed.size > 0) void SystemNotices.instance.clearCalls((wakeId) => renamed.has(wakeId), running);
  };
  const ends = channel.sosEnded.pipe(switchMap(() => timer(goesOnWithin)));
  const following = merge(channel.sosStarted, ends, channel.closed).subscribe(() => {
    const before = running;
    const now = channel.colleaguesSos;
    running = now.map((call) => ({ ...alertFor(call), wakeId: wakeIdOf(call, now) }));
    calls = now;
    const ended = before.filter(({ wakeId }) => !runs(wakeId));
    for (const { wakeId } of ended) {
      centre.forgetRaised(wakeId);
      AppNotifications.instance.takeBack(cardKeyOf(wakeId));
    }
    // The centre would sound again for those that it has forgotten.
    const ranBefore = new Set(before.map(({ wakeId }) => wakeId));
    for (const alert of running) if (!ranBefore.has(alert.wakeId)) centre.raise(alert);
    // Their line was broken too, and the channel shows their call again.
    for (const call of calls) AppNotifications.instance.takeBack(goneCardOf(callerOf(call)));
    // Those of an earlier run may yet be told again.
    if (ended.length > 0) void takeOut((wakeId) => ended.some((one) => one.wakeId === wakeId));
  });
  following.add(DirectoryNames.instance.changes.subscribe(renewTheNames));
  following.add(channel.callerLost.subscribe((call) => sayThatTheyMayNeedHelp(callerOf(call))));
  const isHere = ({ alert, person }: NoticeRoute) =>
    channel.participants.some(
      ({ socketId, userId }) => alert === wakeIdStart + socketId || (person !== null && userId === person),
    );
  following.add(
    channel.joinedRoom.pipe(switchMap(() => timer(toldOfAllWithin))).subscribe(async () => {
      const left = await takeOut((wakeId) => wakeId.startsWith(wakeIdStart) && !runs(wakeId));
      // No end was heard. Some services leave it to the callers' apps to tell who comes, and theirs may have no line.
      for (const call of left) {
        const { caller, person: userId } = call;
        const gone = { userId, name: DirectoryNames.instance.nameOr(caller, userId) };
        const isShownAgain = calls.some((one) => isTheSamePerson(callerOf(one), gone));
        if (!isHere(call) && !isShownAgain) sayThatTheyMayNeedHelp(gone);
      }
    }),
  );
  return following;
}

function sayThatTheyMayNeedHelp(caller: Caller): void {
  AppNotifications.instance.warning(t('sos.goneInABreak', { name: caller.name || t('ptt.someone') }), {
    priority: 'urgent',
    duration: 15_000,
    whenLocked: true,
    dedupeKey: goneCardOf(caller),
  });
}

function alertFor(call: SosModel): AppAlert {
  const { userId, name } = callerOf(call);
  return AppAlert.of({
    kind: 'emergency',
    ...callForHelp(name, notice('sos.onChannel')),
    channelId: call.room,
    actorUserId: userId,
  });
}
