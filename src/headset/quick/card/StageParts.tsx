import type { CSSProperties } from 'react';
import Ear from '~icons/material-symbols/hearing-rounded';
import { Spinner } from '../../../ui/controls/Spinner.tsx';
import { t } from '../../../ui/texts/PttLocalizations.ts';
import type { Gesture } from '../records/Gesture.ts';
import { Mark } from './Mark.tsx';
import styles from './StageParts.module.css';

interface StepCountProps {
  n: number;
  all: number;
  children: string;
  testId: string;
}

/** How far the test is, in words and as a bar. */
export function StepCount({ n, all, children, testId }: StepCountProps) {
  const done: CSSProperties = { inlineSize: `${(100 * n) / all}%` };
  return (
    <div className={styles.count} aria-live="off">
      <p data-testid={testId}>{children}</p>
      <div className={styles.track}>
        <div style={done} />
      </div>
    </div>
  );
}

/** What to do now. It is read at arm's length, with the other hand on the headset. */
export function Instruction({
  gesture,
  children,
  testId,
}: {
  gesture: Gesture;
  children: string;
  testId: string;
}) {
  return (
    <>
      <GestureMark gesture={gesture} />
      <p className={styles.large} data-testid={testId}>
        {children}
      </p>
    </>
  );
}

/** The rhythm of a gesture: a short press, two of them, or a long one. */
function GestureMark({ gesture }: { gesture: Gesture }) {
  return (
    <div className={styles.gesture} data-gesture={gesture} aria-hidden="true">
      <span />
      {gesture === 'two' && <span />}
    </div>
  );
}

/** Whether a press has come. Not read out: the next thing to do is. */
export function Listening({ heard, testId }: { heard: string | null; testId: string }) {
  return (
    <p className={styles.listening} aria-live="off" data-testid={testId}>
      {heard === null ? <Spinner /> : <Ear aria-hidden="true" />}
      {heard ?? t('livedebug.q.listening')}
    </p>
  );
}

interface SettledProps {
  look: 'worked' | 'missed' | 'nothing';
  children: string;
  testId: string;
}

/** How a step went, until the next one begins. */
export function Settled({ look, children, testId }: SettledProps) {
  return (
    <div className={styles.settled} data-testid={testId}>
      <Mark look={look} size={72} />
      <p className={children.length > 24 ? styles.long : styles.large} data-testid={`${testId}-words`}>
        {children}
      </p>
    </div>
  );
}

/** What is good to know beside it. */
export function Footnote({ children }: { children: string }) {
  return (
    <p className={styles.footnote} aria-live="off">
      {children}
    </p>
  );
}

export function StageIsEmpty() {
  return (
    <div className={styles.empty}>
      <Spinner size={36} />
    </div>
  );
}
