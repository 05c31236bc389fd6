import { merge, type Subscription } from 'rxjs';
import type { SosModel } from '../../channel/records/SosModel.ts';
import type { SocketRepository } from '../../channel/SocketRepository.ts';
import { AppAlert } from '../../messages/alerts/AppAlert.ts';
import { needsHelp, notice } from '../../messages/alerts/phrasings.ts';
import { SystemNotices } from '../../notifications/SystemNotices.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import type { AlertCentre } from './AlertCentre.ts';
import { cardKeyOf } from './alertCard.ts';

const wakeIdStart = 'channel-sos:';

/** Raises each colleague's SOS on the person's channel once, and takes back what was said when it ends. */
export function alertOfSosOnTheChannel(
  channel: Pick<SocketRepository, 'sosStarted' | 'sosEnded' | 'colleaguesSos'>,
  centre: AlertCentre,
): Subscription {
  let running: AppAlert[] = [];
  return merge(channel.sosStarted, channel.sosEnded).subscribe(() => {
    const before = running;
    running = channel.colleaguesSos.map(alertFor);
    const ended = before.filter(({ wakeId }) => !running.some((one) => one.wakeId === wakeId));
    for (const { wakeId } of ended) {
      centre.forgetRaised(wakeId);
      AppNotifications.instance.takeBack(cardKeyOf(wakeId));
    }
    for (const alert of running) centre.raise(alert);
    if (ended.length > 0 && running.length === 0) {
      void SystemNotices.instance.clearEmergency((wakeId) => wakeId.startsWith(wakeIdStart));
    }
  });
}

const alertFor = ({ name, socketId, room }: SosModel) =>
  AppAlert.of({
    kind: 'emergency',
    title: needsHelp(name.trim()),
    body: notice('sos.onChannel'),
    wakeId: wakeIdStart + socketId,
    channelId: room,
  });
