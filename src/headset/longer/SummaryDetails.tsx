/*
 * Folds the counts and the median times of a summary into a details element that is closed at
 * first. It only formats what PressSummary already holds.
 */
import { CardNote } from '../../ui/settingsKit/SettingsCard.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import type { PressSummary } from '../runs/PressSummary.ts';
import styles from './SummaryDetails.module.css';

/** The counts behind a result, for support. */
export function SummaryDetails({ summary }: { summary: PressSummary }) {
  // The translated labels are the keys, and the rows keep this order. Two labels with the same
  // text would become one row, with the later count.
  const counts = {
    [t('livedebug.cYouPressed')]: summary.marked,
    [t('livedebug.cArrived')]: summary.arrived,
    [t('livedebug.cDecided')]: summary.decided,
    [t('livedebug.cActed')]: summary.acted,
    [t('livedebug.cTalk')]: summary.talkStarted,
    [t('livedebug.cRefused')]: summary.floorRefused,
    [t('livedebug.cSos')]: summary.sosRaised,
  };
  const { medianDecideMs, medianToAppMs, medianToTalkMs } = summary;
  // Only a missing median becomes a dash. A median of 0 is a real time and stays 0.
  const medians = { d: medianDecideMs ?? '-', f: medianToAppMs ?? '-', t: medianToTalkMs ?? '-' };
  return (
    <details className={styles.details}>
      <summary>{t('livedebug.details')}</summary>
      <dl>
        {Object.entries(counts).map(([label, count]) => (
          <div key={label}>
            <dt>{label}</dt>
            <dd>{count}</dd>
          </div>
        ))}
      </dl>
      <CardNote>{t('livedebug.median', medians)}</CardNote>
    </details>
  );
}
