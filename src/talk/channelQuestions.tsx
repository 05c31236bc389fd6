import ChannelIcon from '~icons/material-symbols/settings-input-antenna-rounded';
import { askToEndTheCall } from '../calls/askToEndTheCall.ts';
import { WhatLeavingEndsNow } from '../calls/WhatLeavingEndsNow.tsx';
import { askQuestion } from '../ui/elements/askQuestion.tsx';
import { lockSafePopup } from '../ui/layout/lockSafePopup.ts';
import { t } from '../ui/texts/PttLocalizations.ts';
import styles from './channelQuestions.module.css';

/**
 * What the person is asked before they change channels. Closing a question counts as no. An invitation that was taken
 * on a locked phone asks two of them there.
 */
export const channelQuestions = {
  leaveTheChannel: (current: string, other: string): Promise<boolean> =>
    askQuestion({
      ...lockSafePopup,
      title: t('ptt.oneAtATime'),
      body: (
        <WhatLeavingEndsNow channel={current} usually={t('ptt.oneAtATime.channels', { current, other })} />
      ),
      no: { label: t('ptt.oneAtATime.stay', { channel: current }), key: 'stay-on-this-channel' },
      yes: { label: t('ptt.oneAtATime.join', { channel: other }), key: 'swap-channels' },
    }),

  switchTo: (channel: string): Promise<boolean> =>
    askQuestion({
      icon: <ChannelIcon className={styles.icon} aria-hidden="true" />,
      title: t('ptt.dial.confirmTitle'),
      body: t('ptt.dial.confirmBody', { channel }),
      no: { label: t('action.cancel') },
      yes: { label: t('ptt.dial.confirm') },
    }),

  endTheCall: askToEndTheCall,
};
