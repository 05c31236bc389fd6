/*
 * Shows the channels in a modal list and resolves to the name of the one that was tapped. Each row
 * is a button whose click closes the modal with that channel's name, and this value is what the
 * promise delivers. Channels that can't be joined stay in the list, disabled and with a lock, so
 * the numbers keep to the positions in the array.
 */
import LockIcon from '~icons/material-symbols/lock-outline';
import ChosenIcon from '~icons/material-symbols/radio-button-checked-outline';
import OtherIcon from '~icons/material-symbols/radio-button-unchecked';
import { ChannelEntity } from '../../account/channels/ChannelEntity.ts';
import { ModalTitle } from '../../ui/layout/ModalTitle.tsx';
import { showSheetOrDialog } from '../../ui/layout/modals.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { PttControlStyle } from '../PttControlStyle.ts';
import styles from './pickAChannel.module.css';

/** All channels by their names. Undefined when the person chose none. */
export function pickAChannel(
  channels: readonly ChannelEntity[],
  selectedName: string,
): Promise<string | undefined> {
  return showSheetOrDialog<string>(
    (close) => (
      <div className={styles.sheet}>
        <ModalTitle className={styles.title}>{t('ptt.channels.title')}</ModalTitle>
        <ul className={styles.channels}>
          {channels.map((channel, index) => {
            // Decides the icon and whether the button works. limitOf asks the same question, so
            // the words agree with both.
            const isOpen = ChannelEntity.canJoinForPtt(channel);
            const limit = limitOf(channel);
            const isCurrent = channel.name === selectedName;
            // A closed channel shows the lock even when it is the current one.
            const Icon = isOpen ? (isCurrent ? ChosenIcon : OtherIcon) : LockIcon;
            return (
              <li key={channel.id}>
                <button
                  type="button"
                  className={styles.channel}
                  disabled={!isOpen}
                  aria-current={isCurrent || undefined}
                  onClick={() => close(channel.name)}
                >
                  <Icon aria-hidden="true" />
                  <span className={styles.name}>
                    {channel.name}
                    {limit && <span className={styles.limit}>{limit}</span>}
                  </span>
                  <span className={styles.number}>{index + 1}</span>
                </button>
              </li>
            );
          })}
        </ul>
      </div>
    ),
    { showDragHandle: true, isScrollControlled: true, backgroundColor: PttControlStyle.surface },
  );
}

/**
 * Null leaves the note out. Being closed comes before listening only, so one note at most is
 * shown.
 */
function limitOf(channel: ChannelEntity): string | null {
  if (!ChannelEntity.canJoinForPtt(channel)) return t('ptt.channels.closed');
  return channel.canSpeak ? null : t('ptt.channels.listenOnly');
}
