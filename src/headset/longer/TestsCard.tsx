/*
 * Lists all the longer tests in their fixed order, each with its state, its newest verdict and a
 * button to start it. The rows read LongerTests but do not subscribe to it, so the parent has to
 * render again when it changes. A row with a result opens the history sheet, and starting and
 * clearing go straight to LongerTests.
 */
import { clockTime } from '../../messages/whenItWasSent.ts';
import { Button } from '../../ui/controls/Button.tsx';
import { SettingsCard } from '../../ui/settingsKit/SettingsCard.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { HeadsetTest } from '../runs/HeadsetTest.ts';
import type { HeadsetTestRun } from '../runs/HeadsetTestRun.ts';
import type { LongerTests } from './LongerTests.ts';
import { runSentence } from './runSentence.ts';
import { NumberDot } from './Steps.tsx';
import { TestHistorySheet } from './TestHistorySheet.tsx';
import styles from './TestsCard.module.css';
import { VerdictMark } from './VerdictMark.tsx';

interface TestsCardProps {
  tests: LongerTests;
  /**
   * While true, no test can be started from the list and the results can't be cleared.
   */
  isQuickTestBusy: boolean;
}

/** Every longer test with its newest result. */
export function TestsCard({ tests, isQuickTestBusy }: TestsCardProps) {
  // The button to clear is there only when there is a result, and is disabled while any test runs.
  return (
    <SettingsCard title={t('livedebug.testsTitle')} testId="headset-check-tests">
      <ul className={styles.tests}>
        {HeadsetTest.all.map((test) => (
          <TestRow
            key={test.id}
            test={test}
            last={tests.latest.get(test.id)}
            tests={tests}
            isQuickTestBusy={isQuickTestBusy}
          />
        ))}
      </ul>
      {tests.latest.size > 0 && (
        <Button
          kind="text"
          className={styles.clear}
          disabled={tests.running !== null || isQuickTestBusy}
          data-testid="headset-check-clear"
          onClick={() => void tests.clear()}
        >
          {t('livedebug.clearResults')}
        </Button>
      )}
    </SettingsCard>
  );
}

interface TestRowProps extends TestsCardProps {
  test: HeadsetTest;
  last: HeadsetTestRun | undefined;
}

/**
 * Only the row of the running test has its own start button disabled by the run. The other rows
 * keep theirs, unless the quick test is busy.
 */
function TestRow({ test, last, tests, isQuickTestBusy }: TestRowProps) {
  const { id } = test;
  // With no test running, the left side is undefined and matches no id.
  const isRunning = tests.running?.id === id;
  const title = HeadsetTest.title(test);
  const start = t(last ? 'livedebug.runAgain' : 'livedebug.run');
  // The same content goes into a button or a plain div below, so that a row looks alike with and
  // without a result.
  const words = (
    <>
      <NumberDot number={HeadsetTest.numberOf(test)} isCurrent={isRunning} />
      <span className={styles.words}>
        <strong>
          {title} {last && <VerdictMark verdict={HeadsetTest.judge(test, last.summary)} size={18} />}
        </strong>
        <small data-testid={`headset-test-${id}-status`}>
          {isRunning ? t('livedebug.running') : statusOf(test, last)}
        </small>
      </span>
    </>
  );
  // A test that has not been run has no history to open, so its words are no button. The start
  // button has the title in its label because otherwise the buttons of all the rows would sound
  // the same to a screen reader.
  return (
    <li className={styles.test} data-testid={`headset-test-${id}`}>
      {last ? (
        <button
          type="button"
          className={styles.about}
          onClick={() => void TestHistorySheet.open(test, tests.runsOf(test))}
        >
          {words}
        </button>
      ) : (
        <div className={styles.about}>{words}</div>
      )}
      <Button
        kind="text"
        disabled={isRunning || isQuickTestBusy}
        aria-label={`${start}, ${title}`}
        data-testid={`headset-test-${id}-start`}
        onClick={() => void tests.start(test)}
      >
        {start}
      </Button>
    </li>
  );
}

function statusOf(test: HeadsetTest, last: HeadsetTestRun | undefined): string {
  if (!last) return t('livedebug.notRun');
  // Gives, for example, "Done at 09:31 · 9 of 10 presses arrived." and the sentences after it.
  return `${t('livedebug.doneAt', { time: clockTime(last.at) })} · ${runSentence(test, last.summary)}`;
}
