/*
 * Runs a connection check against one address and shows the outcome in an adaptive modal. A single
 * state value drives it all: 'running' starts a check and shows the progress bar, then a report or
 * 'failed' takes its place. The button for another try only sets the state back to 'running', and
 * the effect does the rest. Callers go through open(), which settles the address and the closing.
 */
import { useEffect, useState } from 'react';
import NoIcon from '~icons/material-symbols/cancel-rounded';
import YesIcon from '~icons/material-symbols/check-circle-rounded';
import NotTriedIcon from '~icons/material-symbols/remove-rounded';
import RouteIcon from '~icons/material-symbols/route-outline';
import NetworkIcon from '~icons/material-symbols/vpn-key-rounded';
import { Button } from '../../ui/controls/Button.tsx';
import { ModalTitle } from '../../ui/layout/ModalTitle.tsx';
import { showAdaptiveModal } from '../../ui/layout/modals.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { type CheckStep, ConnectionCheck, ConnectionReport } from './ConnectionCheck.ts';
import styles from './ConnectionCheckSheet.module.css';

/** For whoever can't sign in: is the server within reach at all, or is a VPN or a proxy in the way? */
export function ConnectionCheckSheet({ address, onClose }: { address: string; onClose: () => void }) {
  const [result, setResult] = useState<ConnectionReport | 'running' | 'failed'>('running');
  const isRunning = result === 'running';
  // A change to 'running' starts a check, and the arrival of its outcome runs the cleanup, which
  // by then aborts nothing that still matters. If the address changes while a report is shown, no
  // new check starts until somebody asks for one.
  useEffect(() => {
    if (!isRunning) return;
    const check = new AbortController();
    // catch comes before then, so that a rejection turns into the value 'failed' and passes the
    // same test of the signal as a report does.
    void ConnectionCheck.run(address, check.signal)
      .catch(() => 'failed' as const)
      .then((outcome) => {
        // An aborted check can still settle, after the sheet has closed or the address has
        // changed. Its outcome must not overwrite that of a newer check.
        if (!check.signal.aborted) setResult(outcome);
      });
    return () => check.abort();
  }, [address, isRunning]);

  return (
    <div className={styles.sheet}>
      <div>
        <ModalTitle>{t('check.title')}</ModalTitle>
        <p className={styles.address}>{address.trim() || t('check.noAddress')}</p>
      </div>
      <div className={styles.result} role="status">
        {isRunning && (
          <>
            <progress aria-label={t('check.running')} />
            <p>{t('check.running')}</p>
          </>
        )}
        {result === 'failed' && <p className={styles.summary}>{t('check.failed')}</p>}
        {typeof result === 'object' && <Report report={result} />}
      </div>
      <div className={styles.buttons}>
        <Button kind="outlined" disabled={isRunning} onClick={() => setResult('running')}>
          {t('check.again')}
        </Button>
        <Button onClick={onClose}>{t('check.close')}</Button>
      </div>
    </div>
  );
}

// close is called without arguments, so whatever the button hands to onClose does not reach it.
ConnectionCheckSheet.open = (address: string): Promise<void> =>
  showAdaptiveModal((close) => <ConnectionCheckSheet address={address} onClose={() => close()} />);

function Report({ report }: { report: ConnectionReport }) {
  // proxy has three cases: undefined leaves the row out, another empty value reads as a direct
  // connection, and a text names the proxy. data-good is left off altogether where not everything
  // was reached, as React would write false out as text.
  const { proxy, network, steps, summary } = report;
  return (
    <>
      <ul className={styles.rows}>
        {proxy !== undefined && (
          <li>
            <RouteIcon aria-hidden="true" />
            {proxy ? t('check.through', { proxy }) : t('check.direct')}
          </li>
        )}
        {network && (
          <li>
            <NetworkIcon aria-hidden="true" />
            {network}
          </li>
        )}
        {steps.map((step) => (
          <StepRow key={step.what} step={step} />
        ))}
      </ul>
      <p className={styles.summary} data-good={ConnectionReport.everythingReached(report) || undefined}>
        {summary}
      </p>
    </>
  );
}

const icons = { yes: YesIcon, no: NoIcon, notTried: NotTriedIcon };

function StepRow({ step: { what, reached, detail, took } }: { step: CheckStep }) {
  const Icon = icons[reached];
  // Only a step that was reached and timed shows how long it took: 1234 becomes "1.2". A time of 0
  // still counts and becomes "0.0", which is why the test is against null.
  const seconds = reached === 'yes' && took !== null ? (took / 1000).toFixed(1) : null;
  return (
    <li data-reached={reached}>
      <Icon aria-hidden="true" />
      {what} - {detail}
      {seconds && ` ${t('check.took', { seconds })}`}
    </li>
  );
}
