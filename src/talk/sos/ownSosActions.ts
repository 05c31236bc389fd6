import { SocketBloc } from '../../channel/bloc/SocketBloc.ts';
import { SosCountdownStore } from '../../channel/sos/SosCountdownStore.ts';
import { SosFromTheHeadset } from '../../channel/sos/SosFromTheHeadset.ts';
import { quietly } from '../../network/quietly.ts';
import { getIt } from '../../services.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';

/** In force at once, whatever becomes of the disk. */
const clearTheCountdown = () => void quietly(() => SosCountdownStore.clear(prefs()));

export function cancelTheCountdown(): void {
  SosFromTheHeadset.instance.cancelledOnTheScreen();
  clearTheCountdown();
}

export function sendOwnSos(): void {
  clearTheCountdown();
  void getIt.get(SocketBloc).userSosStart();
}

export function endOwnSos(): void {
  const channel = getIt.get(SocketBloc);
  // The others keep the alert until the connection is back.
  if (channel.channelLink.value === 'reconnecting' && channel.ownSos.value.kind === 'unconfirmed') {
    AppNotifications.instance.warning(t('sos.endedWithoutConnection'), { whenLocked: true });
  }
  SosFromTheHeadset.instance.endedOnTheScreen();
  channel.userSosEnd();
}
