/*
 * Draws a test while it runs, with a stop button that stays put under a changing stage. The stage
 * shows the learning first, then a spinner while there is no step, then the current step. A step
 * is either asked for or, while settling, shown with its outcome. All of this is read from the
 * test object at each render, and its changes counter is what calls for the next one.
 */
import Practice from '~icons/material-symbols/school-rounded';
import { Button } from '../../../ui/controls/Button.tsx';
import { t } from '../../../ui/texts/PttLocalizations.ts';
import { useValue } from '../../../ui/useValue.ts';
import { Note } from '../../Note.tsx';
import type { QuickHeadsetTest } from '../QuickHeadsetTest.ts';
import type { QuickStep } from '../records/QuickStep.ts';
import { Learning, type ShownLearner } from './Learning.tsx';
import styles from './Running.module.css';
import { Footnote, Instruction, Listening, Settled, StageIsEmpty, StepCount } from './StageParts.tsx';
import { settledWords } from './settledWords.ts';

/** What is shown of a test. */
export type ShownTest = Pick<
  QuickHeadsetTest,
  'changes' | 'learning' | 'current' | 'settling' | 'heard' | 'shownNumber' | 'shownTotal'
> & { readonly learner: ShownLearner };

/** Leads through the test: first what the headset sends, then the numbered steps. */
export function Running({ test, onStop }: { test: ShownTest; onStop: () => void }) {
  // The test changes in place and stays the same object, so React sees no new prop. Without this
  // subscription the stage would keep showing what it first drew until the parent rendered again.
  useValue(test.changes);
  return (
    <div className={styles.panel} data-testid="quick-test-running">
      {/* Only what is new is read out, so that it is heard before the time for the press is over. */}
      <div className={styles.stage} role="status" aria-atomic="false">
        <Stage test={test} />
      </div>
      <Button kind="outlined" wide data-testid="quick-test-stop" onClick={onStop}>
        {t('livedebug.q.stop')}
      </Button>
    </div>
  );
}

/**
 * While learning is on, the current step is not looked at. Once a step settles, any result but
 * 'worked' gets the missed mark, so a press that did something else is told apart by its words
 * only.
 */
function Stage({ test }: { test: ShownTest }) {
  const { current: step, shownNumber: n, shownTotal: all } = test;
  if (test.learning) return <Learning learner={test.learner} />;
  if (!step) return <StageIsEmpty />;
  return (
    <>
      <StepCount n={n} all={all} testId="quick-test-step-of">
        {t('livedebug.q.stepOf', { n, all })}
      </StepCount>
      {step.practice && (
        <p className={styles.practice} data-testid="quick-test-practice">
          <Practice aria-hidden="true" />
          {t('livedebug.q.practiceBadge')}
        </p>
      )}
      {test.settling ? (
        <Settled look={step.result === 'worked' ? 'worked' : 'missed'} testId="quick-test-settled">
          {settledWords(step)}
        </Settled>
      ) : (
        <Asked step={step} heard={test.heard} />
      )}
    </>
  );
}

/**
 * Looked up by gesture and not by the kind of step, so a cancel that is made by a hold asks for a
 * hold, and asks for a hold again on the retry.
 */
const askedFor = {
  one: { what: 'livedebug.q.tapOnce', again: 'livedebug.q.notHeard' },
  two: { what: 'livedebug.q.doubleTap', again: 'livedebug.q.notHeardDouble' },
  hold: { what: 'livedebug.q.hold', again: 'livedebug.q.notHeardHold' },
} as const;

/**
 * A step with a retry keeps the same instruction and gains a note above it. Until heard is true,
 * null goes to Listening, which then shows the spinner and its own waiting words.
 */
function Asked({ step, heard }: { step: QuickStep; heard: boolean }) {
  const { what, again } = askedFor[step.gesture];
  return (
    <>
      {step.retry && (
        <Note warns testId="quick-test-not-heard">
          {t(again)}
        </Note>
      )}
      <Instruction gesture={step.gesture} testId="quick-test-do">
        {t(what)}
      </Instruction>
      <p className={styles.want} data-testid="quick-test-want">
        {whatShouldHappen(step)}
      </p>
      <Listening heard={heard ? t('livedebug.q.heard') : null} testId="quick-test-listening" />
      <Footnote>{t('livedebug.q.useHeadset')}</Footnote>
    </>
  );
}

/**
 * The kind settles cancel and SOS steps. A tap can turn talk on or off, so only there does
 * expected decide: 'talk_stopped' asks for a stop, and any other value asks for a start.
 */
function whatShouldHappen({ kind, expected }: QuickStep): string {
  if (kind === 'cancel') return t('livedebug.q.wantCancel');
  if (kind === 'double_tap') return t('livedebug.q.wantSos');
  return t(expected === 'talk_stopped' ? 'livedebug.q.wantStop' : 'livedebug.q.wantStart');
}
