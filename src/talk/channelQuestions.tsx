import { defer, distinctUntilChanged, filter, map, skip } from 'rxjs';
import ChannelIcon from '~icons/material-symbols/settings-input-antenna-rounded';
import { WhatLeavingEndsNow } from '../calls/WhatLeavingEndsNow.tsx';
import { SocketBloc } from '../channel/bloc/SocketBloc.ts';
import { OwnSos } from '../channel/sos/OwnSos.ts';
import { getIt } from '../services.ts';
import { askQuestion } from '../ui/elements/askQuestion.tsx';
import { lockSafePopup } from '../ui/layout/lockSafePopup.ts';
import { t } from '../ui/texts/PttLocalizations.ts';
import styles from './channelQuestions.module.css';

const callsForHelp = defer(() => getIt.get(SocketBloc).ownSos).pipe(
  map(OwnSos.isOn),
  distinctUntilChanged(),
  skip(1),
  filter(Boolean),
);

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

  endTheCall: (channel: string): Promise<boolean> =>
    askQuestion({
      ...lockSafePopup,
      title: t('ptt.oneAtATime'),
      body: t('ptt.oneAtATime.call', { channel }),
      no: { label: t('ptt.oneAtATime.stayOnCall'), key: 'stay-on-the-call' },
      yes: { label: t('ptt.oneAtATime.joinTheChannel'), key: 'join-the-channel' },
      // The page of their SOS hides the question, and without the channel nobody hears them.
      saidOtherwise: callsForHelp,
    }),
};
