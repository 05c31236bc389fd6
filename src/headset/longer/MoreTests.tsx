/*
 * Puts the longer tests behind a heading button that opens and closes them and tells how many are
 * done. LongerTests holds the state, and this component subscribes to it and renders again on a
 * change. While the list is open and no test runs, the newest result comes first, then the guide,
 * then the list of tests. During a run only the list stays.
 */
import { useEffect, useRef } from 'react';
import ChevronIcon from '~icons/material-symbols/expand-more-rounded';
import { Card } from '../../ui/controls/Card.tsx';
import { SettingsCard } from '../../ui/settingsKit/SettingsCard.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { useValue } from '../../ui/useValue.ts';
import { HeadsetTest } from '../runs/HeadsetTest.ts';
import type { LongerTests } from './LongerTests.ts';
import styles from './MoreTests.module.css';
import { ResultCard } from './ResultCard.tsx';
import { Steps } from './Steps.tsx';
import { TestsCard } from './TestsCard.tsx';

interface MoreTestsProps {
  tests: LongerTests;
  isQuickTestBusy: boolean;
}

/** The longer tests for support, and how they went. */
export function MoreTests({ tests, isQuickTestBusy }: MoreTestsProps) {
  // The value is dropped: the call is here to render again, because running, lastRun and latest
  // are read as plain properties.
  useValue(tests.changes);
  const areShown = useValue(tests.areShown);
  const { running, lastRun } = tests;

  const result = useRef<HTMLDivElement>(null);
  // Starts with the run that was there at mount, so that opening the page with an old result does
  // not move the focus.
  const runBefore = useRef(lastRun);
  // The button that finished the test has gone, and was further up.
  useEffect(() => {
    if (lastRun !== runBefore.current) {
      // The ref is null while the list is closed or a test runs, and then the focus stays where it
      // is.
      result.current?.focus({ preventScroll: true });
      result.current?.scrollIntoView();
    }
    runBefore.current = lastRun;
  }, [lastRun]);

  // Counting over all the tests, not over latest, keeps done from passing the total, even if
  // latest has an id outside the list.
  const done = HeadsetTest.all.filter(({ id }) => tests.latest.has(id)).length;
  return (
    <>
      <Card className={styles.header}>
        <h2>
          <button
            type="button"
            aria-expanded={areShown}
            data-testid="headset-check-more"
            onClick={() => tests.areShown.next(!areShown)}
          >
            <span className={styles.title}>{t('livedebug.moreTests')}</span>{' '}
            <span className={styles.progress} data-testid="headset-check-progress">
              {t('livedebug.progress', { done, all: HeadsetTest.all.length })}
            </span>
            <ChevronIcon aria-hidden="true" />
          </button>
        </h2>
      </Card>
      {areShown && !running && lastRun && (
        <div ref={result} tabIndex={-1} className={styles.result}>
          <ResultCard run={lastRun} tests={tests} />
        </div>
      )}
      {areShown && !running && (
        <SettingsCard title={t('livedebug.guideTitle')} testId="headset-check-guide">
          <Steps text={t('livedebug.guideSteps')} />
        </SettingsCard>
      )}
      {areShown && <TestsCard tests={tests} isQuickTestBusy={isQuickTestBusy} />}
    </>
  );
}
