import { SocketBloc } from '../../channel/bloc/SocketBloc.ts';
import { OwnSos } from '../../channel/sos/OwnSos.ts';
import { SosCountdownStore } from '../../channel/sos/SosCountdownStore.ts';
import type { SosHooks } from '../../channel/sos/SosFromTheHeadset.ts';
import { appLifecycle } from '../../host/appLifecycle.ts';
import { SystemNotices } from '../../notifications/SystemNotices.ts';
import { getIt } from '../../services.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { Pages } from '../../ui/pages/Pages.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { endOwnSos } from './ownSosActions.ts';

const countdown = '/sos';
const live = '/sos_speak';

/** How the app shows and sends a call for help that began on a headset. */
export function sosHooks(): SosHooks {
  const isOn = (...pages: string[]) => pages.includes(Pages.address);
  const isCounting = () => SosCountdownStore.readActive(prefs()) !== null;
  const ownSos = () => getIt.get(SocketBloc).ownSos.value;
  return {
    isInFront: () => appLifecycle.value === 'resumed',
    // Neither the news that a call has failed nor a countdown that was cancelled just now keeps anybody from calling.
    isOnAnSosScreen: () => (isOn(countdown) && isCounting()) || (isOn(live) && !OwnSos.hasFailed(ownSos())),
    openCountdown: () => void Pages.goTo(countdown, { replace: isOn(live) }),
    sendSos: () => getIt.get(SocketBloc).userSosStart(),
    openSosSpeak: () => void Pages.goTo(live, { replace: isOn(countdown) }),
    isOut: () => OwnSos.isOn(ownSos()),
    // Its page closes by itself.
    endSosAndLeave: endOwnSos,
    showOwnSosNotice: () =>
      SystemNotices.instance.showOwnSos(t('sos.headsetNoticeBody'), t('sos.headsetNoticeTitle')),
    clearOwnSosNotice: () => SystemNotices.instance.clearOwnSos(),
  };
}
