/*
 * Shows one finished run as a verdict, a sentence and the counts behind them, with buttons to
 * start the same test again or the next one. The run holds a summary but no verdict: the verdict
 * is judged anew on each render. Both buttons only call start on the shared LongerTests, and
 * whoever renders this card decides when it goes.
 */
import { Button } from '../../ui/controls/Button.tsx';
import { CardButtons, CardNote, SettingsCard } from '../../ui/settingsKit/SettingsCard.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { HeadsetTest } from '../runs/HeadsetTest.ts';
import type { HeadsetTestRun } from '../runs/HeadsetTestRun.ts';
import type { LongerTests } from './LongerTests.ts';
import { numberedTitle } from './numberedTitle.ts';
import styles from './ResultCard.module.css';
import { runSentence } from './runSentence.ts';
import { SummaryDetails } from './SummaryDetails.tsx';
import { VerdictMark, verdictWords } from './VerdictMark.tsx';

/** How the last test went, and the way on to the next. */
export function ResultCard({ run, tests }: { run: HeadsetTestRun; tests: LongerTests }) {
  // The run names its test by id, while the title, the verdict, the sentence and the button to run
  // it again need the whole test.
  const test = HeadsetTest.byId(run.test);
  const verdict = HeadsetTest.judge(test, run.summary);
  // Without a next test, the card has only the button to run this one again.
  const { next } = tests;
  return (
    <SettingsCard
      title={numberedTitle(test)}
      leading={<VerdictMark verdict={verdict} size={32} />}
      testId="headset-check-result"
    >
      <strong className={styles.verdict} data-testid="headset-check-verdict">
        {verdictWords(verdict)}
      </strong>
      <p data-testid="headset-check-sentence">{runSentence(test, run.summary)}</p>
      {tests.isLastRunSaved && <CardNote>{t('livedebug.saved')}</CardNote>}
      <SummaryDetails summary={run.summary} />
      <CardButtons>
        <Button kind="outlined" data-testid="headset-check-again" onClick={() => void tests.start(test)}>
          {t('livedebug.runAgain')}
        </Button>
        {next && (
          <Button data-testid="headset-check-next" onClick={() => void tests.start(next)}>
            {t('livedebug.nextTest')}
          </Button>
        )}
      </CardButtons>
    </SettingsCard>
  );
}
