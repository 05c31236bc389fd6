/*
 * Shows the channel list in whichever state it is in. Channels come before anything else: while
 * there are some, a failure or a reload doesn't hide them, and a note appears when there is no
 * connection. Without channels, the last failure comes before the skeleton, and the skeleton
 * before the words for an empty list.
 */
import { memo, useEffect, useState } from 'react';
import ClosedIcon from '~icons/material-symbols/lock-outline';
import ChannelIcon from '~icons/material-symbols/settings-input-antenna-rounded';
import { ChannelEntity } from '../account/channels/ChannelEntity.ts';
import { getIt } from '../services.ts';
import { Button } from '../ui/controls/Button.tsx';
import { ListSkeleton } from '../ui/elements/ListSkeleton.tsx';
import { t } from '../ui/texts/PttLocalizations.ts';
import { useValue } from '../ui/useValue.ts';
import styles from './ChannelsSection.module.css';

/** The channels that the person may use. They can't be joined from here yet. */
export function ChannelsSection() {
  const list = getIt.get('ChannelListBloc');
  const { isLoading, channels, failure } = useValue(list.state);
  // What went wrong stays there until it is known to be better.
  const [lastFailure, setLastFailure] = useState(failure);
  // Set while rendering, so React renders again at once with the new value; the comparison keeps
  // this from looping. During a retry `isLoading` holds the old failure in place, so its message
  // and the busy button stay instead of giving way to the skeleton.
  if (!isLoading && failure !== lastFailure) setLastFailure(failure);
  // The initializer runs on mounting, not at each render, so the effect below closes the same
  // object that this section has been listening to.
  const [network] = useState(() => getIt.get('NetworkInfoBloc'));
  useEffect(() => () => network.close(), [network]);
  const { isConnected } = useValue(network.state);

  return (
    <section className={styles.section} aria-label={t('ptt.channels.title')}>
      <h2 className={styles.heading}>{t('ptt.channels.title')}</h2>
      {channels.length > 0 ? (
        <>
          {!isConnected && <p className={styles.note}>{t('ptt.channels.asLastSeen')}</p>}
          <ChannelRows channels={channels} />
        </>
      ) : lastFailure ? (
        <>
          <p className={styles.note}>{lastFailure.message}</p>
          <Button kind="outlined" wide busy={isLoading} onClick={() => list.loadChannelList()}>
            {t('action.tryAgain')}
          </Button>
        </>
      ) : isLoading ? (
        <ListSkeleton rows={4} shrinks padding="0" />
      ) : (
        <p className={styles.note}>{t('ptt.channels.none')}</p>
      )}
    </section>
  );
}

/** An organisation may have thousands: they are only drawn anew when the list is another one. */
const ChannelRows = memo(({ channels }: { channels: readonly ChannelEntity[] }) => {
  // `memo` compares the array by identity, so a change of connection draws the note anew but not
  // the rows. A list changed in place would not show.
  return (
    <ul className={styles.channels}>
      {channels.map((channel) => {
        // Closed outranks listen-only: a closed channel gets the lock and one label, even when the
        // person couldn't speak there either.
        const isOpen = ChannelEntity.canJoinForPtt(channel);
        return (
          <li key={channel.id} className={styles.channel} data-closed={!isOpen || undefined}>
            {isOpen ? <ChannelIcon aria-hidden="true" /> : <ClosedIcon aria-hidden="true" />}
            <span className={styles.name}>{channel.name}</span>
            {!isOpen && <span className={styles.right}>{t('ptt.channels.closed')}</span>}
            {isOpen && !channel.canSpeak && (
              <span className={styles.right}>{t('ptt.channels.listenOnly')}</span>
            )}
          </li>
        );
      })}
    </ul>
  );
});
