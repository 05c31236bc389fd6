import type { ReactNode } from 'react';
import ChannelIcon from '~icons/material-symbols/settings-input-antenna-rounded';
import { Button } from '../ui/controls/Button.tsx';
import { ModalTitle } from '../ui/layout/ModalTitle.tsx';
import { showDialog } from '../ui/layout/modals.ts';
import { t } from '../ui/texts/PttLocalizations.ts';
import styles from './channelQuestions.module.css';

interface Question {
  icon?: ReactNode;
  title: string;
  body: string;
  no: { label: string; key?: string };
  yes: { label: string; key?: string };
}

/** What the person is asked before they change channels. Closing a question counts as no. */
export const channelQuestions = {
  leaveTheChannel: (current: string, other: string): Promise<boolean> =>
    ask({
      title: t('ptt.oneAtATime'),
      body: t('ptt.oneAtATime.channels', { current, other }),
      no: { label: t('ptt.oneAtATime.stay', { channel: current }), key: 'stay-on-this-channel' },
      yes: { label: t('ptt.oneAtATime.join', { channel: other }), key: 'swap-channels' },
    }),

  switchTo: (channel: string): Promise<boolean> =>
    ask({
      icon: <ChannelIcon className={styles.icon} aria-hidden="true" />,
      title: t('ptt.dial.confirmTitle'),
      body: t('ptt.dial.confirmBody', { channel }),
      no: { label: t('action.cancel') },
      yes: { label: t('ptt.dial.confirm') },
    }),

  endTheCall: (channel: string): Promise<boolean> =>
    ask({
      title: t('ptt.oneAtATime'),
      body: t('ptt.oneAtATime.call', { channel }),
      no: { label: t('ptt.oneAtATime.stayOnCall'), key: 'stay-on-the-call' },
      yes: { label: t('ptt.oneAtATime.joinTheChannel'), key: 'join-the-channel' },
    }),
};

async function ask({ icon, title, body, no, yes }: Question): Promise<boolean> {
  const answer = await showDialog<boolean>(
    (close) => (
      <div className={styles.question}>
        {icon}
        <ModalTitle>{title}</ModalTitle>
        <p>{body}</p>
        <div className={styles.answers}>
          <Button kind="text" data-testid={no.key} onClick={() => close(false)}>
            {no.label}
          </Button>
          <Button data-testid={yes.key} onClick={() => close(true)}>
            {yes.label}
          </Button>
        </div>
      </div>
    ),
    { maxWidth: 400 },
  );
  return answer ?? false;
}
