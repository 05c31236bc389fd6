/*
 * Shows the time left of a timed picture as a ring that empties around a figure: seconds below a
 * minute, rounded-up minutes from there on. The share left also picks the class of the whole.
 */
import { ProgressRing } from './ProgressRing.tsx';
import styles from './TimedRing.module.css';

interface TimedRingProps {
  /** In seconds, like the total. */
  left: number;
  total: number;
  size: number;
  stroke: number;
}

/** The countdown of a picture that disappears. */
export function TimedRing({ left, total, size, stroke }: TimedRingProps) {
  // A total under one second gives an empty ring instead of a division by zero. 45 of 90 seconds
  // gives 0.5, which is no longer 'plenty' but 'some'.
  const filled = total < 1 ? 0 : Math.min(1, left / total);
  return (
    <span
      className={styles[urgencyOf(filled)]}
      role="timer"
      style={{ fontSize: size * 0.3, padding: size / 15 }}
    >
      <ProgressRing filled={filled} size={size} stroke={stroke}>
        <b>{left < 60 ? left : `${Math.ceil(left / 60)}m`}</b>
      </ProgressRing>
    </span>
  );
}

function urgencyOf(filled: number) {
  if (filled > 0.5) return 'plenty';
  return filled > 0.2 ? 'some' : 'little';
}
