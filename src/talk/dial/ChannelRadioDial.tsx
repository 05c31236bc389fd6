/*
 * Puts the channel's name, the connect button and the wheel together around one `ChannelDial`,
 * which lives as long as the component. The name shown is that of the channel under the needle,
 * which can be another than `selectedId` while the wheel turns. When the wheel rests, the dial
 * asks `onSwitchTo` and swings back on `false`. Changes from outside come in as props and reach
 * the dial after each render. Choosing by name goes through `usePickAChannel`, and joining or
 * leaving through `useConnectButton`.
 */
import { type CSSProperties, useEffect, useLayoutEffect, useRef, useState } from 'react';
import ExpandIcon from '~icons/material-symbols/expand-more-rounded';
import LockIcon from '~icons/material-symbols/lock-outline';
import ChannelIcon from '~icons/material-symbols/settings-input-antenna-rounded';
import { ChannelEntity } from '../../account/channels/ChannelEntity.ts';
import { sayTheWayInIsClosed } from '../../channel/sayTheWayInIsClosed.ts';
import { Spinner } from '../../ui/controls/Spinner.tsx';
import { AudioPlayerHelper } from '../../ui/sounds/AudioPlayerHelper.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { useValue } from '../../ui/useValue.ts';
import { useConnectButton } from '../elements/useConnectButton.ts';
import { PttControlStyle } from '../PttControlStyle.ts';
import { ChannelDial, channelAt } from './ChannelDial.ts';
import styles from './ChannelRadioDial.module.css';
import { DialWheel } from './DialWheel.tsx';
import { glide } from './glide.ts';
import { usePickAChannel } from './usePickAChannel.tsx';

export interface ChannelRadioDialProps {
  /** In the list's order: a channel's place in it is its number. */
  channels: readonly ChannelEntity[];
  /**
   * Has to name the new channel once `onSwitchTo` has answered `true`. The dial is aligned to this
   * id after each render, so an old id would turn the wheel back.
   */
  selectedId: string;
  /** Asked when the wheel comes to rest on another channel. False when the person stays where they are. */
  onSwitchTo: (channel: ChannelEntity) => Promise<boolean>;
  /** Somebody chose the channel with this id from the list. */
  onPick: (id: string) => void;
  channelJoined: boolean;
  /** Somebody is on their way to a channel. */
  busy: boolean;
  mayJoinChannels: boolean;
  /**
   * When this is off, the dial is dimmed, the wheel is inert and a press on the name does nothing.
   */
  talkAllowed: boolean;
  onConnect: () => void;
  onDisconnect: () => void;
}

/** The tuner of the talk screen: the channel's name, the way onto it, and a wheel with all the channels. */
export function ChannelRadioDial(props: ChannelRadioDialProps) {
  const { channels, mayJoinChannels, talkAllowed } = props;
  const dial = useDial(props);
  const { item } = useValue(dial.state);
  const pickAChannel = usePickAChannel(props);
  // The item goes on beyond the last channel, so it is wrapped first: item 6 of 5 channels is
  // index 1. An empty list gives nothing to show, and the component returns null after its hooks
  // have run.
  const shown = channels[channelAt(item, channels.length)] ?? channels[0];
  if (!shown) return null;

  // Both are needed to turn the wheel. An inert wheel takes no pointer events, so a press on it
  // lands on the tuner around it, which says that the way in is closed where channels may not be
  // joined.
  const mayTune = talkAllowed && mayJoinChannels;
  const hasChoice = channels.length > 1;
  // The order decides what is heard: with talking off nothing happens, even where joining is
  // closed as well. With joining closed the person is told so, and otherwise the list opens.
  const pick = async () => {
    if (!talkAllowed) return;
    if (!mayJoinChannels) return sayTheWayInIsClosed();
    await pickAChannel();
  };
  const colours: Record<`--${string}`, string> = {
    '--dial-surface': PttControlStyle.surface,
    '--dial-accent': PttControlStyle.accent,
    '--dial-danger': PttControlStyle.danger,
  };
  return (
    <section
      className={styles.dial}
      style={colours as CSSProperties}
      aria-label={t(mayTune ? 'ptt.dial.title' : 'ptt.dial.outOfUse')}
      data-testid="ptt-channel-dial"
      data-dimmed={!talkAllowed || undefined}
    >
      <div className={styles.header}>
        <ChannelName channel={shown} {...(hasChoice && { onPick: pick })} />
        <ConnectButton {...props} />
      </div>
      {hasChoice && (
        <div
          className={styles.tuner}
          data-testid="ptt-channel-dial-closed"
          data-closed={!mayJoinChannels || undefined}
          onPointerDown={mayJoinChannels ? undefined : sayTheWayInIsClosed}
        >
          <div className={styles.wheel} inert={!mayTune}>
            <DialWheel dial={dial} channels={channels} />
          </div>
        </div>
      )}
    </section>
  );
}

/**
 * Makes the dial once and keeps it in step with the props.
 */
function useDial({ channels, selectedId, onSwitchTo }: ChannelRadioDialProps): ChannelDial {
  // An id that is not in the list gives -1, which is raised to 0, so the dial stands on the first
  // channel.
  const tuned = Math.max(
    channels.findIndex((one) => one.serverChannelId === selectedId),
    0,
  );
  // The dial keeps the hooks of the first render for good. They read the channels and the callback
  // through this ref, or they would ask with a list that is out of date.
  const latest = useRef({ channels, onSwitchTo });
  const [dial] = useState(
    () =>
      new ChannelDial(
        {
          async onSwitchTo(index) {
            // An index that the present list doesn't have counts as a refusal, and the wheel
            // swings back.
            const channel = latest.current.channels[index];
            return channel !== undefined && latest.current.onSwitchTo(channel);
          },
          // Comes when somebody turns the wheel or it runs on, not when it aligns itself.
          // `vibrate` is missing in some browsers, hence the optional call.
          onTick() {
            navigator.vibrate?.(4);
            AudioPlayerHelper.playDialTick();
          },
          glide,
        },
        channels.length,
        tuned,
      ),
  );
  // Runs after each render on purpose. `follow` returns at once when nothing has changed, and it
  // ignores changes while a question is open, so a later render has to bring them again. The ref
  // is set first, so that the dial's hooks already see the new list, and both happen before the
  // screen is painted.
  useLayoutEffect(() => {
    latest.current = { channels, onSwitchTo };
    dial.follow(channels.length, tuned);
  });
  // A glide that is still running would otherwise go on moving the dial after the component is
  // gone.
  useEffect(() => () => dial.dispose(), [dial]);
  return dial;
}

function ChannelName({ channel, onPick }: { channel: ChannelEntity; onPick?: () => void }) {
  const Icon = ChannelEntity.canJoinForPtt(channel) ? ChannelIcon : LockIcon;
  // Stays at the name from the first render. `data-new` is thus missing at first and set for any
  // other name, and the key makes a fresh element whenever the name changes.
  const [firstName] = useState(channel.name);
  const letters: Record<`--${string}`, number> = { '--letters': channel.name.length };
  const name = (
    <>
      <Icon className={styles.icon} aria-hidden="true" />
      <span
        key={channel.name}
        className={styles.name}
        style={letters as CSSProperties}
        data-new={channel.name !== firstName || undefined}
      >
        {channel.name}
      </span>
    </>
  );
  // With a single channel there is no `onPick`, so the name is plain text and not a button that
  // leads nowhere.
  if (!onPick) return <div className={styles.channel}>{name}</div>;
  return (
    <button type="button" className={styles.channel} data-testid="ptt-channel-quick-pick" onClick={onPick}>
      {name}
      <ExpandIcon className={styles.expand} aria-hidden="true" />
    </button>
  );
}

function ConnectButton(props: ChannelRadioDialProps) {
  // `isOn` and `word` can lag behind `channelJoined` for a moment after a press, so that a double
  // tap doesn't undo itself. The key below follows `channelJoined` at once.
  const { isOn, busy, isClosed, press, Icon, word } = useConnectButton(props);
  return (
    <button
      // Another button, so that the focus doesn't stay: the space bar, with which people talk, would press it.
      key={String(props.channelJoined)}
      type="button"
      className={styles.connect}
      data-testid="ptt-connect-button"
      data-joined={isOn || undefined}
      data-closed={isClosed || undefined}
      aria-label={isClosed ? t('ptt.connectNotAvailable') : undefined}
      aria-busy={busy || undefined}
      // It still says why when it is pressed.
      aria-disabled={isClosed || !props.talkAllowed || undefined}
      onClick={press}
    >
      {busy ? <Spinner size={18} /> : <Icon aria-hidden="true" />}
      <span>{word}</span>
    </button>
  );
}
