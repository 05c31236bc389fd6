/*
 * Draws one pinned message at a time as a button and keeps its place in the list as its only
 * state. A tap hands the shown message to the caller and then moves the place on, round to the
 * newest after the oldest. The place is a position, not an id, so it is checked against the list
 * at each drawing.
 */
import { useState } from 'react';
import PinIcon from '~icons/material-symbols/keep-rounded';
import type { ChatMessage } from '../../messages/ChatMessage.ts';
import { contentOf } from '../../messages/contentOf.ts';
import { inOneLine } from '../../messages/inOneLine.ts';
import styles from './PinnedMessageBar.module.css';

interface PinnedMessageBarProps {
  /** The newest first. */
  pinned: readonly ChatMessage[];
  onOpen: (message: ChatMessage) => void;
}

const mostMarks = 6;

/** Each tap opens the pinned message that it shows, and moves on to the one before. */
export function PinnedMessageBar({ pinned, onOpen }: PinnedMessageBarProps) {
  const [index, setIndex] = useState(0);
  // Set while drawing, so React starts over with 0 before the outdated place reaches the screen.
  // The test for index > 0 keeps an empty list from setting 0 over and over.
  if (index > 0 && index >= pinned.length) setIndex(0);
  const shown = pinned[index];
  if (!shown) return null;
  // Past the sixth pin the last mark stays lit: of eight pins, places 5, 6 and 7 all light mark 5.
  const lit = Math.min(index, mostMarks - 1);
  return (
    <button
      type="button"
      className={styles.bar}
      onClick={() => {
        onOpen(shown);
        setIndex((index + 1) % pinned.length);
      }}
    >
      <span className={styles.marks}>
        {pinned.slice(0, mostMarks).map(({ id }, place) => (
          <span key={id} data-lit={place === lit || undefined} />
        ))}
      </span>
      <span className={styles.lines}>
        <span className={styles.title}>{index === 0 ? 'Pinned message' : `Previous message #${index}`}</span>
        <bdi className={styles.summary}>{summaryOf(shown)}</bdi>
      </span>
      <PinIcon className={styles.pin} aria-hidden="true" />
    </button>
  );
}

/**
 * Takes the message's own words first, then the name of a file. With neither, `inOneLine` gets an
 * empty text and the kind, and 'Message' stands in if that gives nothing.
 */
function summaryOf(message: ChatMessage): string {
  const { kind } = contentOf(message);
  const fileName = kind === 'file' ? message.attachment?.name : '';
  return inOneLine(message.body.trim() || fileName || '', kind) || 'Message';
}
