import { SocketBloc } from '../channel/bloc/SocketBloc.ts';
import { OwnSos } from '../channel/sos/OwnSos.ts';
import { getIt } from '../services.ts';
import { t } from '../ui/texts/PttLocalizations.ts';
import { ActiveCallGuard } from './ActiveCallGuard.ts';
import { OneVoicePath } from './OneVoicePath.ts';
import { OngoingCall } from './OngoingCall.ts';

/**
 * Nobody is in a call and on a channel at the same time. Gives what ends the call, for when the channel is certain, or
 * null when they would rather stay on it.
 */
export async function agreeToEndTheCall(
  channel: string,
  ask: (channel: string) => Promise<boolean>,
): Promise<(() => void) | null> {
  if (ActiveCallGuard.instance.canStartCall) return () => {};
  const { flow } = OngoingCall.instance;
  if (!(await ask(channel || t('ptt.aChannel')))) return null;
  return () => {
    const current = OngoingCall.instance.flow;
    // A newer call goes on: they are asked about it on the way to the channel. But nobody who calls for help waits for that.
    const isAskedAgain = current !== null && current !== flow;
    if (isAskedAgain && !OwnSos.isOn(getIt.get(SocketBloc).ownSos.value)) return;
    OneVoicePath.instance.forgetTheChannelLeft();
    // The server may take its time to hear of it. The voice is free at once.
    void OngoingCall.instance.hangUp();
  };
}
