import { filter, firstValueFrom } from 'rxjs';
import { OneVoicePath } from '../../calls/OneVoicePath.ts';
import { ChannelListBloc } from '../../channel/bloc/ChannelListBloc.ts';
import { SocketBloc } from '../../channel/bloc/SocketBloc.ts';
import { OwnSos } from '../../channel/sos/OwnSos.ts';
import { SosCountdownState, SosCountdownStore } from '../../channel/sos/SosCountdownStore.ts';
import { SosFromTheHeadset } from '../../channel/sos/SosFromTheHeadset.ts';
import { UnfinishedSos } from '../../channel/sos/UnfinishedSos.ts';
import { goTo } from '../../navigation/goTo.ts';
import { quietly } from '../../network/quietly.ts';
import { getIt } from '../../services.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';

const ownSos = () => getIt.get(SocketBloc).ownSos.value;

/** In force at once, whatever becomes of the disk. */
const clearTheCountdown = () => void quietly(() => SosCountdownStore.clear(prefs()));

let runsOut: ReturnType<typeof setTimeout> | undefined;

/** Brings the person to their call for help: its countdown, or how it stands. False where they have made none. */
export function showOwnSos(): boolean {
  const isCounting = SosCountdownStore.readActive(prefs()) !== null;
  if (!isCounting && ownSos().kind === 'none') return false;
  void goTo(isCounting ? '/sos' : '/sos_speak');
  return true;
}

/** Begins the time in which a call for help can still be taken back. One that counts, or is out, goes on. */
export function countDownToSos(): void {
  const store = prefs();
  if (OwnSos.isOn(ownSos())) return void showOwnSos();
  void quietly(() => SosCountdownStore.ensureActive(store, SosCountdownStore.chosenSeconds(store)));
  followTheCountdown();
}

/**
 * Shows the countdown, if there is one, and sends the call when it is over, whatever page is open by then. One that
 * was begun before the app was closed is not lost either.
 */
export function followTheCountdown(): void {
  const countdown = SosCountdownStore.readActive(prefs());
  if (!countdown) return;
  // The headset's has a timer of its own.
  if (!SosFromTheHeadset.instance.willSend) {
    clearTimeout(runsOut);
    const remaining = SosCountdownState.remaining(countdown);
    if (remaining === 0) return void runOut();
    runsOut = setTimeout(runOut, remaining);
  }
  showOwnSos();
}

function runOut(): void {
  // It was cancelled or the account has gone, and what counts by now is the headset's.
  if (SosFromTheHeadset.instance.willSend || !SosCountdownStore.readActive(prefs())) return;
  clearTheCountdown();
  void getIt.get(SocketBloc).userSosStart();
  showOwnSos();
}

export function cancelTheCountdown(): void {
  SosFromTheHeadset.instance.cancelledOnTheScreen();
  clearTheCountdown();
}

/** After one that has failed. Whoever is on no channel any more comes back to theirs first. */
export function sendOwnSosAgain(): void {
  void getIt.get(SocketBloc).userSosStart({ join: joinTheChannel });
}

/** Where their call was out, or else the one on the dial, which waits for the list. */
async function joinTheChannel(): Promise<void> {
  await firstValueFrom(getIt.get(ChannelListBloc).state.pipe(filter(({ channels }) => channels.length > 0)));
  await OneVoicePath.instance.hooks?.joinTheChannel(UnfinishedSos.read(prefs())?.room);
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
