import DisconnectIcon from '~icons/material-symbols/link-off-rounded';
import ConnectIcon from '~icons/material-symbols/power-settings-new-rounded';
import { ActiveCallGuard } from '../../calls/ActiveCallGuard.ts';
import { sayTheWayInIsClosed } from '../../channel/sayTheWayInIsClosed.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import type { ChannelRadioDialProps } from '../dial/ChannelRadioDial.tsx';
import { useSecondPress } from './useSecondPress.ts';

/** What the button onto the channel and off it shows, and what a press does. */
export function useConnectButton(props: ChannelRadioDialProps) {
  const { shows: isOn, isSettling, notePress } = useSecondPress(props.channelJoined);
  const busy = props.busy || isSettling;
  const isClosed = !isOn && !props.mayJoinChannels;
  const press = () => {
    notePress();
    if (busy) return;
    // It comes to where a call's bar had "Hang up".
    if (ActiveCallGuard.instance.hasJustGone) return;
    if (isClosed) sayTheWayInIsClosed();
    else if (isOn) props.onDisconnect();
    else props.onConnect();
  };
  return {
    isOn,
    busy,
    isClosed,
    press,
    Icon: isOn ? DisconnectIcon : ConnectIcon,
    word: t(isOn ? 'ptt.disconnect' : 'ptt.connect'),
  };
}
