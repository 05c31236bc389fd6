/*
 * Opens a sheet with the steps of one test and every run of it that the caller passes in. Each run
 * gets its verdict, its sentence and its counts, worked out from the stored summary by the same
 * helpers as the other cards. The sheet has no link to LongerTests, so it shows just the runs it
 * was opened with.
 */
import { clockTime } from '../../messages/whenItWasSent.ts';
import { showSheetOrDialog } from '../../ui/layout/modals.ts';
import { SheetHeading } from '../../ui/layout/SheetHeading.tsx';
import { CardNote } from '../../ui/settingsKit/SettingsCard.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { HeadsetTest } from '../runs/HeadsetTest.ts';
import type { HeadsetTestRun } from '../runs/HeadsetTestRun.ts';
import { numberedTitle } from './numberedTitle.ts';
import { runSentence } from './runSentence.ts';
import { Steps } from './Steps.tsx';
import { SummaryDetails } from './SummaryDetails.tsx';
import styles from './TestHistorySheet.module.css';
import { VerdictMark } from './VerdictMark.tsx';

export const TestHistorySheet = {
  /** The newest run comes first. */
  async open(test: HeadsetTest, runs: readonly HeadsetTestRun[]): Promise<void> {
    await showSheetOrDialog(() => <History test={test} runs={runs} />, {
      isScrollControlled: true,
      showDragHandle: true,
    });
  },
};

/**
 * Nothing is sorted here: the heading goes by place, so the caller must pass the newest run first.
 * Runs at 09:31 and 09:05 get the headings "Done at 09:31" and "Earlier run · 09:05". The time is
 * also the key, so two runs of a test must not share a millisecond. A run without a session has no
 * support code.
 */
function History({ test, runs }: { test: HeadsetTest; runs: readonly HeadsetTestRun[] }) {
  return (
    <div className={styles.sheet}>
      <SheetHeading title={numberedTitle(test)} />
      <div className={styles.body}>
        <Steps text={HeadsetTest.how(test)} />
        {runs.map(({ at, summary, session }, place) => (
          <section key={at.getTime()} className={styles.run}>
            <h3>
              <VerdictMark verdict={HeadsetTest.judge(test, summary)} />
              {place === 0
                ? t('livedebug.doneAt', { time: clockTime(at) })
                : `${t('livedebug.history')} · ${clockTime(at)}`}
            </h3>
            <p>{runSentence(test, summary)}</p>
            {session !== null && <CardNote>{`${t('livedebug.supportCode')}: ${session}`}</CardNote>}
            <SummaryDetails summary={summary} />
          </section>
        ))}
      </div>
    </div>
  );
}
