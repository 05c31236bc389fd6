/*
 * Shows the status of a call in a chip whose icon and reading aloud follow the mood, and which
 * glides to its new width when the words change. The last width is kept in a ref, since the old
 * words are gone by the time the new ones can be measured.
 */
import { useLayoutEffect, useRef } from 'react';
import NoSignalIcon from '~icons/material-symbols/signal-cellular-off-rounded';
import { Spinner } from '../../ui/controls/Spinner.tsx';
import type { CallStatus } from './callInWords.ts';
import styles from './StatusChip.module.css';

export function StatusChip({ line, mood, compact }: CallStatus & { compact: boolean }) {
  const chip = useRef<HTMLParagraphElement>(null);
  const lastWidth = useRef(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the words make the width
  useLayoutEffect(() => {
    // Measured in a layout effect, before the browser paints, so the new width does not flash up
    // ahead of the glide.
    const width = chip.current?.offsetWidth ?? 0;
    const before = lastWidth.current;
    lastWidth.current = width;
    // The width before the first drawing is 0, so the chip does not grow from nothing.
    if (before && before !== width) chip.current?.animate({ width: [`${before}px`, `${width}px`] }, 220);
  }, [line, mood, compact]);
  return (
    <p
      ref={chip}
      className={styles.chip}
      role="status"
      // A clock that is read out each second would drown the call.
      aria-live={mood === 'live' ? 'off' : 'polite'}
      data-testid="call-status"
      data-mood={mood}
      data-compact={compact || undefined}
    >
      {mood === 'waiting' && <Spinner size={compact ? 10 : 14} />}
      {mood === 'trouble' && <NoSignalIcon aria-hidden="true" />}
      <span>{line}</span>
    </p>
  );
}
