import { useEffect, useState } from 'react';
import { BehaviorSubject } from 'rxjs';
import LockIcon from '~icons/material-symbols/lock-outline';
import ChosenIcon from '~icons/material-symbols/radio-button-checked-outline';
import OtherIcon from '~icons/material-symbols/radio-button-unchecked';
import { ChannelEntity } from '../../account/channels/ChannelEntity.ts';
import { ModalTitle } from '../../ui/layout/ModalTitle.tsx';
import { showSheetOrDialog } from '../../ui/layout/modals.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { useValue } from '../../ui/useValue.ts';
import { PttControlStyle } from '../PttControlStyle.ts';
import type { ChannelRadioDialProps } from './ChannelRadioDial.tsx';
import styles from './usePickAChannel.module.css';

type Choice = Pick<ChannelRadioDialProps, 'channels' | 'selectedName'>;

/** Opens all channels by their names. What becomes of them meanwhile shows there too. */
export function usePickAChannel({
  channels,
  selectedName,
  onPick,
}: Choice & Pick<ChannelRadioDialProps, 'onPick'>): () => Promise<void> {
  const [choice] = useState(() => new BehaviorSubject<Choice>({ channels, selectedName }));
  useEffect(() => choice.next({ channels, selectedName }), [choice, channels, selectedName]);
  return async () => {
    const name = await showSheetOrDialog<string>(
      (close) => <ChannelsByName choice={choice} onChoose={close} />,
      { showDragHandle: true, isScrollControlled: true, backgroundColor: PttControlStyle.surface },
    );
    if (name !== undefined && name !== choice.value.selectedName) onPick(name);
  };
}

function ChannelsByName({
  choice,
  onChoose,
}: {
  choice: BehaviorSubject<Choice>;
  onChoose: (name: string) => void;
}) {
  const { channels, selectedName } = useValue(choice);
  return (
    <div className={styles.sheet}>
      <ModalTitle className={styles.title}>{t('ptt.channels.title')}</ModalTitle>
      <ul className={styles.channels}>
        {channels.map((channel, index) => {
          const isOpen = ChannelEntity.canJoinForPtt(channel);
          const limit = limitOf(channel);
          const isCurrent = channel.name === selectedName;
          const Icon = isOpen ? (isCurrent ? ChosenIcon : OtherIcon) : LockIcon;
          return (
            <li key={channel.serverChannelId ?? channel.id}>
              <button
                type="button"
                className={styles.channel}
                disabled={!isOpen}
                aria-current={isCurrent || undefined}
                onClick={() => onChoose(channel.name)}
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
  );
}

function limitOf(channel: ChannelEntity): string | null {
  if (!ChannelEntity.canJoinForPtt(channel)) return t('ptt.channels.closed');
  return channel.canSpeak ? null : t('ptt.channels.listenOnly');
}
