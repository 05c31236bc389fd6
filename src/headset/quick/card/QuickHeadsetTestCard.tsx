import type { RowsDelivery } from '../../../diagnostics/RowsDelivery.ts';
import { SettingsCard } from '../../../ui/settingsKit/SettingsCard.tsx';
import { t } from '../../../ui/texts/PttLocalizations.ts';
import { QuickTestResult } from '../records/QuickTestResult.ts';
import { Before } from './Before.tsx';
import { Mark } from './Mark.tsx';
import styles from './QuickHeadsetTestCard.module.css';
import { Result } from './Result.tsx';
import { Running, type ShownTest } from './Running.tsx';

export interface QuickHeadsetTestCardProps {
  /** Given while there is a finished result. */
  onCopyReport: (() => void) | null;
  runningTest: ShownTest | null;
  finishedResult: QuickTestResult | null;
  lastStored: QuickTestResult | null;
  lastStoredAt: Date | null;
  onChannel: boolean;
  channelName: string;
  /** The support code of the session that streams now. */
  sessionCode: string | null;
  starting: boolean;
  /** Why no session began for the finished test. */
  sessionWhy: string | null;
  /** The support code of the session that saw the finished test's end. */
  finishedSession: string | null;
  /** Whether the device had room for the finished test. */
  isSaved: boolean;
  /** How far the finished test's rows have got. */
  delivery: RowsDelivery | null;
  onStart: () => void;
  onStop: () => void;
  onGoToChannel: () => void;
  onClose: () => void;
}

/** Explains the quick headset test, leads through it and tells what it found. */
export function QuickHeadsetTestCard(props: QuickHeadsetTestCardProps) {
  const { runningTest, finishedResult, onStop } = props;
  const result = runningTest ? null : finishedResult;
  const look = result && (QuickTestResult.verdict(result) === 'good' ? 'worked' : 'warning');
  return (
    <div className={styles.card} data-running={runningTest !== null || undefined}>
      <SettingsCard
        title={t('livedebug.q.title')}
        leading={look && <Mark look={look} size={28} />}
        testId="quick-test"
      >
        {runningTest && <Running test={runningTest} onStop={onStop} />}
        {result && <Result {...props} result={result} />}
        {!runningTest && !result && <Before {...props} />}
      </SettingsCard>
    </div>
  );
}
