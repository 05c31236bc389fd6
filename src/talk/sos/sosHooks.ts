/*
 * Builds the callbacks through which headset code reads, starts and ends the person's SOS and
 * handles its system notice. Services are looked up when a callback runs, not when the object is
 * built.
 */
import { SocketRepository } from '../../channel/SocketRepository.ts';
import type { SosHooks } from '../../channel/sos/SosFromTheHeadset.ts';
import { appLifecycle } from '../../host/appLifecycle.ts';
import { SystemNotices } from '../../notifications/SystemNotices.ts';
import { getIt } from '../../services.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { endOwnSos } from './ownSosActions.ts';

/** How a headset reaches the person's call for help. */
export function sosHooks(): SosHooks {
  return {
    isInFront: () => appLifecycle.value === 'resumed',
    ownSos: () => getIt.get(SocketRepository).ownSos,
    // The seconds come from the headset's side here, whereas openSOS reads the chosen length from
    // the store.
    openCountdown: (seconds) => getIt.get(SocketRepository).sos.countDown(seconds),
    endSosAndLeave: endOwnSos,
    showOwnSosNotice: () =>
      void SystemNotices.instance.showOwnSos(t('sos.headsetNoticeBody'), t('sos.headsetNoticeTitle')),
    clearOwnSosNotice: () => void SystemNotices.instance.clearOwnSos(),
  };
}
