/*
 * Leads through the gestures one at a time and shows which keys came in for each. The learner owns
 * the progress: this view reads its step, its done list and its pause flag, and gives back nothing
 * but a press on Next. It subscribes to nothing itself, so it shows new values only when its
 * parent renders it again.
 */
import { Button } from '../../../ui/controls/Button.tsx';
import { t } from '../../../ui/texts/PttLocalizations.ts';
import type { LearnTheHeadset } from '../LearnTheHeadset.ts';
import { gestures } from '../records/Gesture.ts';
import type { GestureStep } from '../records/GestureStep.ts';
import styles from './Learning.module.css';
import { Footnote, Instruction, Listening, Settled, StageIsEmpty, StepCount } from './StageParts.tsx';

/**
 * Narrowed to what the view uses, so a plain object with these four members can be shown as well
 * as a real learner.
 */
export type ShownLearner = Pick<LearnTheHeadset, 'step' | 'done' | 'betweenSteps' | 'next'>;

const askedFor = {
  one: { what: 'livedebug.q.tapOnce', how: 'livedebug.q.learnOneHow' },
  two: { what: 'livedebug.q.learnTwo', how: 'livedebug.q.learnTwoHow' },
  hold: { what: 'livedebug.q.hold', how: 'livedebug.q.learnHoldHow' },
} as const;

/** Asks for each gesture, and shows what of it reaches the app. */
export function Learning({ learner }: { learner: ShownLearner }) {
  const { step, done, betweenSteps } = learner;
  if (!step) return <StageIsEmpty />;
  // In the pause after a step, that step is already in done, and adding one would count ahead. The
  // second step gives 1 + 1 = 2 while it is asked for, and 2 again once it is done.
  const n = done.includes(step) ? done.length : done.length + 1;
  const all = gestures.length;
  const heard = heardWords(step);
  const { what, how } = askedFor[step.gesture];
  return (
    <div className={styles.learning} data-testid="quick-test-learning">
      <StepCount n={n} all={all} testId="quick-test-learn-of">
        {t('livedebug.q.learnStep', { n, all })}
      </StepCount>
      <Footnote>{t('livedebug.q.learnWhy')}</Footnote>
      {betweenSteps ? (
        <Settled look={heard === null ? 'nothing' : 'worked'} testId="quick-test-learn-settled">
          {heard ?? t('livedebug.q.learnNothing')}
        </Settled>
      ) : (
        <>
          <Instruction gesture={step.gesture} testId="quick-test-learn-do">
            {t(what)}
          </Instruction>
          <p className={styles.how} data-testid="quick-test-learn-how">
            {t(how)}
          </p>
          <Listening heard={heard} testId="quick-test-learn-heard" />
          <div className={styles.next} aria-live="off">
            <Button kind="text" data-testid="quick-test-learn-next" onClick={() => learner.next()}>
              {t('livedebug.q.learnNext')}
            </Button>
          </div>
        </>
      )}
    </div>
  );
}

function heardWords({ runs }: GestureStep): string | null {
  if (runs.length === 0) return null;
  // Keys within a run are joined by a plus and runs by a comma, so the runs [A, B] and [C] read
  // "A+B, C".
  const keys = runs.map((run) => run.map(({ key }) => key).join('+')).join(', ');
  return t('livedebug.q.learnHeard', { keys });
}
