/*
 * Shows that a sign-in is waiting for approval, and mirrors the flow's approval checks as they
 * run. The checks and their times live in the flow; only the device name is kept here. The two
 * buttons hand over to the flow, either to check at once or to give up waiting.
 */
import { useEffect, useState } from 'react';
import WaitingIcon from '~icons/material-symbols/hourglass-top-rounded';
import { ReadableDeviceName } from '../../host/ReadableDeviceName.ts';
import { clockTime } from '../../messages/whenItWasSent.ts';
import { Button } from '../../ui/controls/Button.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { useValue } from '../../ui/useValue.ts';
import type { SignInFlow } from './SignInFlow.ts';
import styles from './WaitingForApproval.module.css';

/** There is nothing to do here: it goes on by itself as soon as the manager has said yes. */
export function WaitingForApproval({ flow }: { flow: SignInFlow }) {
  const { askedToJoin } = useValue(flow.state);
  const checking = useValue(flow.approval.checking);
  // The time is left out during a check and as long as no check has been recorded.
  const lastChecked = useValue(flow.approval.lastChecked);
  const [device, setDevice] = useState('');
  // Asked for once, on mounting; until the answer comes the device line stays empty. `void` drops
  // the promise, because React takes whatever an effect returns for its cleanup function.
  useEffect(() => void ReadableDeviceName.get().then(setDevice), []);

  return (
    <section className={styles.waiting}>
      <WaitingIcon className={styles.icon} aria-hidden="true" />
      <h2 className={styles.title} tabIndex={-1}>
        {t('waiting.title')}
      </h2>
      <p>{t(askedToJoin ? 'join.sent' : 'waiting.body')}</p>
      <p className={styles.quiet}>{device && t('waiting.thisDevice', { device })}</p>
      <p className={styles.quiet}>
        {checking ? t('waiting.checkingNow') : t('waiting.checkingByItself')}{' '}
        {!checking && lastChecked && t('waiting.lastChecked', { time: clockTime(lastChecked) })}
      </p>
      <Button kind="outlined" wide busy={checking} onClick={() => flow.approval.checkNow()}>
        {t('waiting.checkNow')}
      </Button>
      <Button kind="text" wide onClick={() => flow.giveUpWaiting()}>
        {t('waiting.differentAccount')}
      </Button>
    </section>
  );
}
