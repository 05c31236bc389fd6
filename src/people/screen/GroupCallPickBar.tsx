/*
 * Shows how many people have been picked and, once a call has enough of them, a button that
 * reports the tap through `onStart`. The bar keeps no picks of its own: `count` comes from
 * outside, and the only state here is whether the measured width calls for the shorter words.
 */
import { useState } from 'react';
import CallIcon from '~icons/material-symbols/call-rounded';
import GroupIcon from '~icons/material-symbols/groups-rounded';
import { Button } from '../../ui/controls/Button.tsx';
import { MeasuredSize } from '../../ui/elements/MeasuredSize.tsx';
import styles from './GroupCallPickBar.module.css';

const compactBelow = 260;

/** Says how many are picked, and from two on offers the call. */
export function GroupCallPickBar({ count, onStart }: { count: number; onStart: () => void }) {
  const [isCompact, setIsCompact] = useState(false);
  return (
    <MeasuredSize onSizeChanged={({ width }) => setIsCompact(width < compactBelow)}>
      <div className={styles.bar} data-testid="people-pick-bar">
        <GroupIcon className={styles.icon} aria-hidden="true" />
        <span className={styles.label} role="status">
          {labelFor(count, isCompact)}
        </span>
        {count >= 2 && (
          <Button
            icon={<CallIcon />}
            aria-label={`Call ${count}`}
            data-testid="people-start-group-call"
            onClick={onStart}
          >
            {isCompact ? count : `Call ${count}`}
          </Button>
        )}
      </div>
    </MeasuredSize>
  );
}

/**
 * One person picked gives "1 picked · choose one more" in a wide bar but "1 picked" in a compact
 * one, because that case falls through to the plain count.
 */
function labelFor(count: number, isCompact: boolean): string {
  if (count === 0) return isCompact ? 'Pick people' : 'Pick people to call';
  return count === 1 && !isCompact ? '1 picked · choose one more' : `${count} picked`;
}
