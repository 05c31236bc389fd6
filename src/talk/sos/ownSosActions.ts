import { filter, firstValueFrom, skip, takeUntil } from 'rxjs';
import { OneVoicePath } from '../../calls/OneVoicePath.ts';
import { ChannelListBloc, isRead } from '../../channel/bloc/ChannelListBloc.ts';
import { SocketBloc } from '../../channel/bloc/SocketBloc.ts';
import { OwnSos } from '../../channel/sos/OwnSos.ts';
import { SosCountdownStore } from '../../channel/sos/SosCountdownStore.ts';
import { goTo } from '../../navigation/goTo.ts';
import { getIt } from '../../services.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';

/** Brings the person to their call for help: its countdown, or how it stands. False where they have made none. */
export function showOwnSos(): boolean {
  const { kind } = getIt.get(SocketBloc).ownSos.value;
  if (kind === 'none') return false;
  void goTo(kind === 'counting' ? '/sos' : '/sos_speak');
  return true;
}

/** One that counts, or is out, goes on. */
export function countDownToSos(): void {
  getIt.get(SocketBloc).countDownToSos(SosCountdownStore.chosenSeconds(prefs()));
  showOwnSos();
}

/** After one that has failed. Whoever is on no channel any more comes back to theirs first. */
export function sendOwnSosAgain(): void {
  const channel = getIt.get(SocketBloc);
  const { value: failed } = channel.ownSos;
  const room = failed.kind === 'stopped' ? failed.room : undefined;
  channel.userSosStart({ join: () => joinTheChannel(room) });
}

/** Where their call was out, or else the one on the dial. The list may be long in coming: they can end it meanwhile. */
async function joinTheChannel(room: string | undefined): Promise<void> {
  const isOver = getIt.get(SocketBloc).ownSos.pipe(
    filter((sos) => !OwnSos.isOn(sos)),
    skip(1),
  );
  const list = getIt.get(ChannelListBloc).state.pipe(
    filter((one) => one.channels.length > 0 || (isRead(one) && !one.failure)),
    takeUntil(isOver),
  );
  const isWanted = (await firstValueFrom(list, { defaultValue: null })) !== null;
  if (isWanted) await OneVoicePath.instance.hooks?.joinTheChannel(room);
}

export function endOwnSos(): void {
  const channel = getIt.get(SocketBloc);
  // The others keep the alert until the connection is back.
  if (channel.channelLink.value === 'reconnecting' && channel.ownSos.value.kind === 'unconfirmed') {
    AppNotifications.instance.warning(t('sos.endedWithoutConnection'), { whenLocked: true });
  }
  channel.userSosEnd();
}
