/*
 * Shows what answering a call would end on the channel, leaving the strong line to
 * `WhatLeavingEndsNow` and giving it the usual words. In the compact form the hint goes out of
 * sight by its class but stays for screen readers.
 */
import ChannelIcon from '~icons/material-symbols/settings-input-antenna-rounded';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { WhatLeavingEndsNow } from '../WhatLeavingEndsNow.tsx';
import styles from './LeavingTheChannelNotice.module.css';

export function LeavingTheChannelNotice({ channel, compact }: { channel: string; compact: boolean }) {
  return (
    <div className={styles.notice} data-compact={compact || undefined}>
      <ChannelIcon aria-hidden="true" />
      <p>
        <strong>
          <WhatLeavingEndsNow channel={channel} usually={t('call.leaves', { channel })} />
        </strong>
        <span className={compact ? 'visually-hidden' : undefined}>{t('call.leavesHint')}</span>
      </p>
    </div>
  );
}
