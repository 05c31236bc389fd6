/*
 * Lays two buttons in a row for a small screen. The name button opens the list through
 * usePickAChannel; the other takes its icon, label, action and busy state from useConnectButton,
 * and both hooks get the same props.
 */
import { Spinner } from '../../ui/controls/Spinner.tsx';
import type { ChannelRadioDialProps } from '../dial/ChannelRadioDial.tsx';
import { usePickAChannel } from '../dial/usePickAChannel.tsx';
import { useConnectButton } from './useConnectButton.ts';
import styles from './WatchChannelControl.module.css';

/** The channel's name, which opens the list, and the way onto the channel and off it. */
export function WatchChannelControl(props: ChannelRadioDialProps) {
  const { channels, selectedId, talkAllowed, mayJoinChannels } = props;
  const pick = usePickAChannel(props);
  const { isOn, busy, isClosed, press, Icon, word } = useConnectButton(props);
  // With fewer than two channels there is nothing to choose, so the name button is disabled. If no
  // channel matches selectedId, the first one lends its name.
  return (
    <div className={styles.row}>
      <button
        type="button"
        className={styles.name}
        disabled={!talkAllowed || !mayJoinChannels || channels.length < 2}
        onClick={pick}
      >
        {(channels.find((one) => one.serverChannelId === selectedId) ?? channels[0])?.name}
      </button>
      <button
        type="button"
        className={styles.connect}
        data-testid="ptt-connect-button"
        data-joined={isOn || undefined}
        disabled={busy || isClosed}
        aria-label={word}
        onClick={press}
      >
        {busy ? <Spinner size={16} /> : <Icon aria-hidden="true" />}
      </button>
    </div>
  );
}
