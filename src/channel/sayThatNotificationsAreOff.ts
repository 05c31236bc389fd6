import { combineLatest, distinctUntilChanged, map, type Subscription } from 'rxjs';
import { PlatformPermissions } from '../account/permissions/PlatformPermissions.ts';
import { t } from '../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';
import { PttSessionServiceController } from '../voice/PttSessionServiceController.ts';
import type { SocketBloc } from './bloc/SocketBloc.ts';

const dedupeKey = 'notifications-are-off';

/** Without them, a phone keeps no channel in a pocket, and whoever puts it away must know that before. */
export const sayThatNotificationsAreOff = ({
  channelLink,
  ownSos,
}: Pick<SocketBloc, 'channelLink' | 'ownSos'>): Subscription =>
  combineLatest([PttSessionServiceController.instance.lacksNotices, channelLink, ownSos])
    .pipe(
      // The page of their SOS says so, and nobody in distress is led out of the app.
      map(([lacks, link, sos]) => lacks && link !== 'notOnAChannel' && sos.kind === 'none'),
      // Each break of the line asks the phone again.
      distinctUntilChanged(),
    )
    .subscribe((mayLoseIt) => {
      const toasts = AppNotifications.instance;
      if (!mayLoseIt) return toasts.takeBack(dedupeKey);
      toasts.warning(t('ptt.notificationsAreOff'), {
        dedupeKey,
        actionLabel: t('action.openSettings'),
        onAction: () => void PlatformPermissions.openSettings('notifications'),
      });
    });
