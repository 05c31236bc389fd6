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
  const { channels, selectedName, talkAllowed, mayJoinChannels, channelJoined, busy } = props;
  const pick = usePickAChannel(props);
  const second = useSecondPress(channelJoined);
  const connect = () => {
    if (second.isMeantForTheFormer()) return;
    second.notePress();
    if (channelJoined) props.onDisconnect();
    else props.onConnect();
  };
  const Icon = channelJoined ? DisconnectIcon : ConnectIcon;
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
        data-joined={channelJoined || undefined}
        disabled={busy || !(channelJoined || mayJoinChannels)}
        aria-label={t(channelJoined ? 'ptt.disconnect' : 'ptt.connect')}
        onClick={connect}
      >
        {busy ? <Spinner size={16} /> : <Icon aria-hidden="true" />}
      </button>
    </div>
  );
}
