import { turnOf } from '../calls/interruptions/turnOf.ts';
import { SocketBloc } from '../channel/bloc/SocketBloc.ts';
import { OwnSos } from '../channel/sos/OwnSos.ts';
import { LiveDebug } from '../diagnostics/LiveDebug.ts';
import type { PttServiceAction } from '../host/channels/pttSessionServiceChannel.ts';
import { traceOnDevice } from '../host/traceOnDevice.ts';
import { goTo } from '../navigation/goTo.ts';
import { getIt } from '../services.ts';
import { openSOS } from '../talk/sos/openSOS.ts';
import { showOwnSos } from '../talk/sos/ownSosActions.ts';
import { framePath } from '../ui/pages/PageRoute.ts';
import { pressTheHeadset } from './pressTheHeadset.ts';

/** Does what was pressed on the phone's notice, on a key or on a headset while a channel is open. */
export async function handlePttServiceAction(action: PttServiceAction, mayTalk = true): Promise<void> {
  traceOnDevice('CorvanePtt', `acting on ${action}`);
  LiveDebug.instance.pressActing(action);
  const channel = getIt.get(SocketBloc);
  switch (action) {
    case 'openSession':
      await openTheTalkScreen();
      break;
    case 'leaveChannel':
      channel.stopRecord('notification', { isLetGo: false });
      // Off the channel, the others could not be told any more.
      if (OwnSos.isOn(channel.ownSos.value)) channel.userSosEnd();
      channel.leave();
      await openTheTalkScreen();
      break;
    case 'hotkeyDown':
      if (mayTalk) channel.startRecord('service');
      break;
    case 'pttBegin':
      return pressTheHeadset('hold', mayTalk);
    case 'hotkeyUp':
      channel.stopRecord('hardware');
      break;
    case 'pttEnd':
      // A headset's button came up. Else a phone call has come, which ends any talk.
      channel.stopRecord('service', { byItself: !channel.talk.isHeldOnAHeadset });
      break;
    case 'sosHotkey':
      await openSOS();
      break;
    case 'pttToggle':
      return pressTheHeadset('tap', mayTalk);
    case 'headsetSos':
      return pressTheHeadset('twoTaps', mayTalk);
  }
}

/** An SOS comes first, also one that ends with the channel. Closing all pages would hang up on a phone that still rings. */
async function openTheTalkScreen(): Promise<void> {
  if (!showOwnSos() && turnOf('pressedNotice') === 'now') await goTo(framePath);
}
