/*
 * Shows a person's own reports, with a refresh button and a pull that both ask the server again.
 * The page makes one MyReports, loads it once mounted and hands it down; the page and its list
 * both follow the same state. The list then chooses between a spinner, a failure note, an empty
 * note and the cards.
 */
import { useEffect, useState } from 'react';
import OfflineIcon from '~icons/material-symbols/cloud-off-outline-rounded';
import FlagIcon from '~icons/material-symbols/flag-outline-rounded';
import RefreshIcon from '~icons/material-symbols/refresh-rounded';
import { Button } from '../ui/controls/Button.tsx';
import { IconButton } from '../ui/controls/IconButton.tsx';
import { Spinner } from '../ui/controls/Spinner.tsx';
import { CenteredNote } from '../ui/elements/CenteredNote.tsx';
import { PullToRefresh } from '../ui/elements/PullToRefresh.tsx';
import { SettingsScaffold } from '../ui/settingsKit/SettingsScaffold.tsx';
import { t } from '../ui/texts/PttLocalizations.ts';
import { useValue } from '../ui/useValue.ts';
import { MyReports } from './MyReports.ts';
import styles from './MyReportsPage.module.css';
import { ReportCard } from './ReportCard.tsx';

/** What the person has reported, where each report has got to, and the answers. */
export function MyReportsPage({ onWrite }: { onWrite: () => void }) {
  // Made once for each mounted page. Made in every draw, it would lose its list and start to load
  // again.
  const [source] = useState(() => new MyReports());
  const { loading } = useValue(source.state);
  // The void keeps the promise from being returned, since React takes what an effect returns for
  // its cleanup.
  useEffect(() => void source.load(), [source]);
  return (
    <SettingsScaffold
      title={t('reports.title')}
      actions={
        <IconButton
          icon={<RefreshIcon aria-hidden="true" />}
          label={t('reports.checkAgain')}
          data-testid="my-reports-refresh"
          busy={loading}
          onClick={() => source.load()}
        />
      }
    >
      <div className={styles.page}>
        <PullToRefresh onRefresh={() => source.load()}>
          <Reports source={source} onWrite={onWrite} />
        </PullToRefresh>
      </div>
    </SettingsScaffold>
  );
}

function Reports({ source, onWrite }: { source: MyReports; onWrite: () => void }) {
  const { reports, loading, stale } = useValue(source.state);
  // Only while there is no list yet. A later refresh keeps the cards in place and shows as busy on
  // the button alone. The state begins as loading, so the first draw, before the effect has run,
  // lands here and not in the failure note.
  if (!reports && loading) {
    return (
      <div className={styles.middle}>
        <Spinner size={36} />
      </div>
    );
  }
  // The load has ended and no list has ever come. Trying again sets loading, which brings back the
  // spinner.
  if (!reports) {
    return (
      <div className={styles.middle} data-testid="my-reports-failed">
        <CenteredNote icon={OfflineIcon} title={t('reports.failed')} body={t('reports.failedHint')}>
          <Button onClick={() => source.load()}>{t('action.tryAgain')}</Button>
        </CenteredNote>
      </div>
    );
  }
  // An empty list is a good answer, unlike null: the person has reported nothing.
  if (reports.length === 0) {
    return (
      <div className={styles.middle} data-testid="my-reports-empty">
        <CenteredNote icon={FlagIcon} title={t('reports.none')} body={t('reports.noneHint')}>
          <Button onClick={onWrite}>{t('me.report.title')}</Button>
        </CenteredNote>
      </div>
    );
  }
  return (
    <div className={styles.list}>
      {stale && (
        <p className={styles.stale} role="alert">
          {t('reports.stale')}
        </p>
      )}
      {reports.map((report, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a reference may be missing, and a card holds no state
        <ReportCard key={index} report={report} />
      ))}
    </div>
  );
}
