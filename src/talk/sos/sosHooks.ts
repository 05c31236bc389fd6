import type { Shell } from '../../account/visit/Shell.ts';
import type { SosHooks } from '../../channel/sos/SosFromTheHeadset.ts';
import { appLifecycle } from '../../host/appLifecycle.ts';
import { SystemNotices } from '../../notifications/SystemNotices.ts';
import { getIt } from '../../services.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';

const countdown = '/sos';
const live = '/sos_speak';

/** How the app shows and sends a call for help that began on a headset. */
export function sosHooks({ router }: Pick<Shell, 'router'>): SosHooks {
  const isOn = (...pages: string[]) => pages.includes(router.state.location.pathname);
  const leave = (page: string) => {
    if (!isOn(page)) return;
    // Where the app began with this page, there is nothing to go back to.
    if (window.history.state?.idx > 0) void router.navigate(-1);
    else void router.navigate('/ptt', { replace: true });
  };
  return {
    isInFront: () => appLifecycle.value === 'resumed',
    isOnAnSosScreen: () => isOn(countdown, live),
    openCountdown: () => void router.navigate(countdown, { state: 'sos-counting-from-headset' }),
    closeCountdown: () => leave(countdown),
    sendSos: () => getIt.get('SocketBloc').userSosStart(),
    openSosSpeak: () =>
      void router.navigate(live, { state: 'sos-sent-from-headset', replace: isOn(countdown) }),
    isOnSosSpeak: () => isOn(live),
    endSosAndLeave() {
      getIt.get('SocketBloc').userSosEnd();
      leave(live);
    },
    showOwnSosNotice: () =>
      SystemNotices.instance.showOwnSos(t('sos.headsetNoticeBody'), t('sos.headsetNoticeTitle')),
    clearOwnSosNotice: () => SystemNotices.instance.clearOwnSos(),
  };
}
