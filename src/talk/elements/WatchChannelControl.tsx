import DisconnectIcon from '~icons/material-symbols/link-off-rounded';
import ConnectIcon from '~icons/material-symbols/power-settings-new-rounded';
import { Spinner } from '../../ui/controls/Spinner.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import type { ChannelRadioDialProps } from '../dial/ChannelRadioDial.tsx';
import { usePickAChannel } from '../dial/usePickAChannel.tsx';
import { useSecondPress } from './useSecondPress.ts';
import styles from './WatchChannelControl.module.css';

/** The channel's name, which opens the list, and the way onto the channel and off it. */
export function WatchChannelControl(props: ChannelRadioDialProps) {
  const { channels, selectedName, talkAllowed, mayJoinChannels } = props;
  const pick = usePickAChannel(props);
  const { shows: isOn, isSettling, notePress } = useSecondPress(props.channelJoined);
  const busy = props.busy || isSettling;
  const connect = () => {
    notePress();
    if (isOn) props.onDisconnect();
    else props.onConnect();
  };
  const Icon = isOn ? DisconnectIcon : ConnectIcon;
  return (
    <div className={styles.row}>
      <button
        type="button"
        className={styles.name}
        disabled={!talkAllowed || !mayJoinChannels || channels.length < 2}
        onClick={pick}
      >
        {selectedName || channels[0]?.name}
      </button>
      <button
        type="button"
        className={styles.connect}
        data-testid="ptt-connect-button"
        data-joined={isOn || undefined}
        disabled={busy || !(isOn || mayJoinChannels)}
        aria-label={t(isOn ? 'ptt.disconnect' : 'ptt.connect')}
        onClick={connect}
      >
        {busy ? <Spinner size={16} /> : <Icon aria-hidden="true" />}
      </button>
    </div>
  );
}
