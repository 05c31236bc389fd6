import SentIcon from '~icons/material-symbols/check-rounded';
import ReadIcon from '~icons/material-symbols/done-all-rounded';
import PinIcon from '~icons/material-symbols/keep-rounded';
import PendingIcon from '~icons/material-symbols/schedule-outline-rounded';
import type { ChatMessage } from '../../messages/ChatMessage.ts';
import { clockTime } from '../../messages/whenItWasSent.ts';
import styles from './SentAt.module.css';

const statusMarks = {
  pending: <PendingIcon className={styles.pending} role="img" aria-label="Sending" />,
  sent: <SentIcon className={styles.sent} role="img" aria-label="Sent" />,
  read: <ReadIcon className={styles.read} role="img" aria-label="Read" />,
};

/** `corner` lies over the end of the words, which keep `roomForTime` free for it. */
export type TimePlace = 'corner' | 'leftCorner' | 'overMedia' | 'below';

/** When a message was sent, with its marks: pinned, edited, delivered. */
export function SentAt({ message, place }: { message: ChatMessage; place: TimePlace }) {
  const { at, edited, mine, pinned, status } = message;
  if (!at && !edited && !mine && !pinned) return null;
  return (
    <span className={styles[place]}>
      {pinned && <PinIcon role="img" aria-label="Pinned" />}
      {edited && <i>edited</i>}
      {at && clockTime(at)}
      {mine && statusMarks[status]}
    </span>
  );
}

/** The stamp's width and a gap, known without measuring. It grows with the size of text. */
export function roomForTime({ at, edited, mine, pinned }: ChatMessage): string {
  if (!at && !edited && !mine && !pinned) return '0';
  const pixels = (pinned ? 24 : 10) + (edited ? 36 : 0) + (at ? 30 : 0) + (mine ? 18 : 0);
  return `${pixels / 16}rem`;
}
