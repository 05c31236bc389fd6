import type { SosHooks } from '../../channel/sos/SosFromTheHeadset.ts';
import { appLifecycle } from '../../host/appLifecycle.ts';
import { SystemNotices } from '../../notifications/SystemNotices.ts';
import { getIt } from '../../services.ts';
import { Pages } from '../../ui/pages/Pages.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';

const countdown = '/sos';
const live = '/sos_speak';

/** How the app shows and sends a call for help that began on a headset. */
export function sosHooks(): SosHooks {
  const isOn = (...pages: string[]) => pages.includes(Pages.address);
  return {
    isInFront: () => appLifecycle.value === 'resumed',
    isOnAnSosScreen: () => isOn(countdown, live),
    openCountdown: () => void Pages.goTo(countdown, { state: 'sos-counting-from-headset' }),
    closeCountdown: () => void Pages.leave(countdown),
    sendSos: () => getIt.get('SocketBloc').userSosStart(),
    openSosSpeak: () => void Pages.goTo(live, { state: 'sos-sent-from-headset', replace: isOn(countdown) }),
    isOnSosSpeak: () => isOn(live),
    endSosAndLeave() {
      getIt.get('SocketBloc').userSosEnd();
      void Pages.leave(live);
    },
    showOwnSosNotice: () =>
      SystemNotices.instance.showOwnSos(t('sos.headsetNoticeBody'), t('sos.headsetNoticeTitle')),
    clearOwnSosNotice: () => SystemNotices.instance.clearOwnSos(),
  };
}
