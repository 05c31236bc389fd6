import { turnOf } from '../calls/interruptions/turnOf.ts';
import { SocketBloc } from '../channel/bloc/SocketBloc.ts';
import { OwnSos } from '../channel/sos/OwnSos.ts';
import { SosFromTheHeadset } from '../channel/sos/SosFromTheHeadset.ts';
import { LiveDebug } from '../diagnostics/LiveDebug.ts';
import type { PttServiceAction } from '../host/channels/pttSessionServiceChannel.ts';
import { traceOnDevice } from '../host/traceOnDevice.ts';
import { goTo } from '../navigation/goTo.ts';
import { getIt } from '../services.ts';
import { openSOS } from '../talk/sos/openSOS.ts';
import { showOwnSos } from '../talk/sos/ownSosActions.ts';
import { framePath } from '../ui/pages/PageRoute.ts';
import { VoiceTrace } from '../voice/VoiceTrace.ts';

/** Does what was pressed on the phone's notice, on a key or on a headset while a channel is open. */
export async function handlePttServiceAction(action: PttServiceAction, mayTalk = true): Promise<void> {
  traceOnDevice('CorvanePtt', `acting on ${action}`);
  LiveDebug.instance.pressActing(action);
  const channel = getIt.get(SocketBloc);
  const sos = SosFromTheHeadset.instance;
  switch (action) {
    case 'openSession':
      await openTheTalkScreen();
      break;
    case 'leaveChannel':
      channel.stopRecord('notification');
      // Afterwards the others could not be told any more.
      if (OwnSos.isOn(channel.ownSos.value)) channel.userSosEnd();
      channel.leave();
      await openTheTalkScreen();
      break;
    case 'hotkeyDown':
      if (mayTalk) channel.startRecord('service');
      break;
    case 'pttBegin':
      if (mayTalk) channel.startRecord('service', 'headset');
      break;
    case 'hotkeyUp':
    case 'pttEnd':
      channel.stopRecord('service');
      break;
    case 'sosHotkey':
      await openSOS();
      break;
    case 'pttToggle':
      // Whoever has called for help by mistake has this one button to take it back.
      if (await sos.cancelIfCounting()) VoiceTrace.event('sos.headset_cancelled');
      else if (await sos.endIfInProgress()) VoiceTrace.event('sos.headset_ended');
      else if (mayTalk) channel.togglePtt('service');
      break;
    case 'headsetSos':
      channel.stopRecord('service');
      await sos.raise();
      break;
  }
}

/** An SOS comes first, also one that ends with the channel. Closing all pages would hang up on a phone that still rings. */
async function openTheTalkScreen(): Promise<void> {
  if (!showOwnSos() && turnOf('pressedNotice') === 'now') await goTo(framePath);
}
