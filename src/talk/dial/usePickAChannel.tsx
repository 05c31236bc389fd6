/*
 * Gives the component a function that opens a modal list of channels and hands the chosen id to
 * onPick. The modal is rendered from a callback and gets no new props from the hook, so the hook
 * pushes changes of the channels or the selection into a BehaviorSubject, which the open list
 * follows. A tap closes the modal with an id, and the waiting function passes it on if it is a new
 * one.
 */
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

type Choice = Pick<ChannelRadioDialProps, 'channels' | 'selectedId'>;

/** Opens all channels by their names. What becomes of them meanwhile shows there too. */
export function usePickAChannel({
  channels,
  selectedId,
  onPick,
}: Choice & Pick<ChannelRadioDialProps, 'onPick'>): () => Promise<void> {
  // The lazy initialiser makes one subject for the component's lifetime, so an open list keeps its
  // source from render to render.
  const [choice] = useState(() => new BehaviorSubject<Choice>({ channels, selectedId }));
  useEffect(() => choice.next({ channels, selectedId }), [choice, channels, selectedId]);
  return async () => {
    const id = await showSheetOrDialog<string>(
      (close) => <ChannelsByName choice={choice} onChoose={close} />,
      { showDragHandle: true, isScrollControlled: true, backgroundColor: PttControlStyle.surface },
    );
    // Compared with the subject's value and not with selectedId from the closure, which may be out
    // of date after the wait. Undefined means no choice, and picks nothing.
    if (id !== undefined && id !== choice.value.selectedId) onPick(id);
  };
}

function ChannelsByName({
  choice,
  onChoose,
}: {
  choice: BehaviorSubject<Choice>;
  onChoose: (id: string) => void;
}) {
  const { channels, selectedId } = useValue(choice);
  return (
    <div className={styles.sheet}>
      <ModalTitle className={styles.title}>{t('ptt.channels.title')}</ModalTitle>
      <ul className={styles.channels}>
        {channels.map((channel, index) => {
          // Without an id there is nothing to hand to onChoose, so the row is locked and disabled.
          const id = ChannelEntity.pttChannelId(channel);
          const limit = limitOf(channel);
          const isCurrent = channel.serverChannelId === selectedId;
          const Icon = id ? (isCurrent ? ChosenIcon : OtherIcon) : LockIcon;
          // The key falls back to channel.id where there is no serverChannelId.
          return (
            <li key={channel.serverChannelId ?? channel.id}>
              <button
                type="button"
                className={styles.channel}
                disabled={!id}
                aria-current={isCurrent || undefined}
                onClick={() => id && onChoose(id)}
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

/**
 * Null leaves the note out. A closed channel gets the closed note whatever canSpeak says.
 */
function limitOf(channel: ChannelEntity): string | null {
  if (!ChannelEntity.canJoinForPtt(channel)) return t('ptt.channels.closed');
  return channel.canSpeak ? null : t('ptt.channels.listenOnly');
}
