/*
 * Draws one line for a call, with its text and, where the time is known, the clock time. As `memo`
 * compares `at` by reference, an equal but new `Date` draws it again.
 */
import { memo } from 'react';
import MissedIcon from '~icons/material-symbols/call-missed-rounded';
import { clockTime } from '../../messages/whenItWasSent.ts';
import styles from './CallEventLine.module.css';

/** A call, as a line between the bubbles. */
export const CallEventLine = memo(function CallEventLine({ text, at }: { text: string; at: Date | null }) {
  // `bdi` keeps a text that runs from right to left from disturbing the order of the icon and the
  // time.
  return (
    <p className={styles.line} data-testid="chat-call-event">
      <MissedIcon aria-hidden="true" />
      <bdi>{text}</bdi>
      {at && <time>{clockTime(at)}</time>}
    </p>
  );
});
