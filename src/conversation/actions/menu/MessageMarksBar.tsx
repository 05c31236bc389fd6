/*
 * Shows the marks that can be put on a message, a short row at first and the full set once
 * expanded. The parent holds the expanded state, and this bar only asks for a change, by its last
 * button or by a swipe down. The swipe is judged from where and when the finger touched and left.
 */
import { Toolbar } from '@base-ui/react/toolbar';
import { type TouchEvent, useRef } from 'react';
import ExpandMore from '~icons/material-symbols/keyboard-arrow-down-rounded';
import styles from './MessageMarksBar.module.css';
import { allMarks, quickMarks } from './marks.ts';

interface MessageMarksBarProps {
  myMarks: readonly string[];
  expanded: boolean;
  onExpandedChange: (expanded: boolean) => void;
  /** The empty text takes the own mark off. */
  onMark: (mark: string) => void;
}

export function MessageMarksBar({ myMarks, expanded, onExpandedChange, onMark }: MessageMarksBarProps) {
  // A swipe only ever expands; the button is the way back.
  const swipe = useSwipeDown(() => onExpandedChange(true));
  return (
    <Toolbar.Root
      className={styles.bar}
      aria-label="Reactions"
      data-expanded={expanded || undefined}
      {...swipe}
    >
      <div className={styles.marks} tabIndex={-1}>
        {(expanded ? allMarks : quickMarks).map((mark) => {
          // Decides the look, the spoken label and what a press gives: an own mark gives the empty
          // text, any other gives itself.
          const isMine = myMarks.includes(mark);
          return (
            <Toolbar.Button
              key={mark}
              className={styles.mark}
              data-mine={isMine || undefined}
              aria-label={`${isMine ? 'Remove' : 'React'} ${mark}`}
              onClick={() => onMark(isMine ? '' : mark)}
            >
              {mark}
            </Toolbar.Button>
          );
        })}
      </div>
      <Toolbar.Button
        className={styles.more}
        aria-label={expanded ? 'Fewer marks' : 'More marks'}
        onClick={() => onExpandedChange(!expanded)}
      >
        <ExpandMore aria-hidden />
      </Toolbar.Button>
    </Toolbar.Root>
  );
}

/** In pixels a second. */
const slowestSwipe = 120;
/** Less than this is a tap by an unsteady finger. */
const shortestSwipe = 18;

function useSwipeDown(onSwipe: () => void) {
  // A ref, since noting the start of a touch need not draw anything again.
  const start = useRef({ x: 0, y: 0, at: 0 });
  // When a finger lifts it is no longer in `touches`, but it is still in `changedTouches`, so one
  // reader serves both events.
  const pointOf = ({ changedTouches, timeStamp }: TouchEvent) => ({
    x: changedTouches[0]?.clientX ?? 0,
    y: changedTouches[0]?.clientY ?? 0,
    at: timeStamp,
  });
  return {
    onTouchStart(event: TouchEvent) {
      start.current = pointOf(event);
    },
    onTouchEnd(event: TouchEvent) {
      const [from, to] = [start.current, pointOf(event)];
      const down = to.y - from.y;
      // 30 down and 10 across counts; 30 down and 40 across is a sideways scroll, and 15 down is
      // too short.
      const isDownwards = down > Math.max(shortestSwipe, Math.abs(to.x - from.x));
      // Time stamps are in milliseconds, hence the 1000: 30 pixels in 200 ms make 150 a second and
      // count, but in 300 ms they make 100 and do not.
      if (isDownwards && (down * 1000) / (to.at - from.at) > slowestSwipe) onSwipe();
    },
  };
}
