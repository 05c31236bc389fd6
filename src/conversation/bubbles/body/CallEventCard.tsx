/*
 * Draws the card for a call that has ended, with an icon, the outcome in words and the length if
 * there is one.
 */
import type { CallEvent } from '../../../messages/CallEvent.ts';
import { callDurationLabel, callOutcomeLabel, parseCallOutcome } from '../../../messages/CallOutcome.ts';
import { callOutcomeIcon } from '../../../messages/callOutcomeIcon.ts';
import styles from './cards.module.css';

/** How a call ended, and how long it was. */
export function CallEventCard({ call, mine }: { call: CallEvent; mine: boolean }) {
  // The side matters to the outcome and to its words: a missed call of one's own reads "No
  // answer".
  const outcome = parseCallOutcome(call.outcome, mine);
  const Icon = callOutcomeIcon(false, outcome, mine);
  // Empty for a call of 0 seconds, so no length is drawn.
  const length = callDurationLabel(call.seconds);
  return (
    <div className={styles.call} data-failed={outcome === 'missed' || outcome === 'failed' || undefined}>
      <Icon aria-hidden="true" />
      <div className={styles.lines}>
        {callOutcomeLabel(outcome, mine)}
        {length && <span className={styles.length}>{length}</span>}
      </div>
    </div>
  );
}
