/*
 * Lets a finger drag a message sideways and calls `onReply` if it is let go far enough out. A
 * press starts a drag, moves add to its offset, and a release or a cancel ends it. The drag itself
 * lives in a ref, so that each event reads the latest values without waiting for a render; the
 * state repeats only the offset, for drawing.
 */
import { type CSSProperties, type PointerEvent, type ReactNode, useRef, useState } from 'react';
import ReplyIcon from '~icons/material-symbols/reply-rounded';
import styles from './SwipeToReply.module.css';

interface SwipeToReplyProps {
  enabled: boolean;
  /** An own message is swiped the other way. */
  mine: boolean;
  onReply: () => void;
  children: ReactNode;
}

/**
 * Both are pixels of offset: the first arms the reply, the second is as far as the message will
 * go.
 */
const repliesFrom = 56;
const furthest = 78;
/** A finger that has moved less than this may still be tapping. */
const slop = 10;

/**
 * `x` is where the finger was last, not where it went down, once the drag has begun. `offset` is
 * positive towards a reply for own and other messages alike.
 */
interface Drag {
  readonly pointerId: number;
  readonly x: number;
  readonly offset: number;
  readonly begun: boolean;
}

/** A sideways drag of a finger starts a reply. A mouse is left to select words. */
export function SwipeToReply({ enabled, mine, onReply, children }: SwipeToReplyProps) {
  const drag = useRef<Drag | null>(null);
  const [offset, setOffset] = useState(0);
  const direction = mine ? -1 : 1;

  function press({ pointerId, pointerType, clientX }: PointerEvent) {
    // `??=` keeps the first finger's drag. A second finger is ignored here, and by its id in
    // `move` and `release`.
    if (enabled && pointerType !== 'mouse')
      drag.current ??= { pointerId, x: clientX, offset: 0, begun: false };
  }

  function move({ pointerId, clientX }: PointerEvent) {
    const held = drag.current;
    if (held?.pointerId !== pointerId || !enabled) return;
    // `x` isn't updated before the drag has begun, so small steps add up: two moves of 6 make 12
    // and start it.
    if (!held.begun && Math.abs(clientX - held.x) < slop) return;
    // The limits apply at each step, so a finger that overshot takes effect as soon as it turns:
    // at 200 the offset is 78, and back at 170 it is 48.
    const next = Math.min(Math.max(held.offset + (clientX - held.x) * direction, 0), furthest);
    // Only the crossing vibrates, not each move beyond it. The call is optional because some
    // browsers have no vibration.
    if (next >= repliesFrom && held.offset < repliesFrom) navigator.vibrate?.(8);
    drag.current = { pointerId, x: clientX, offset: next, begun: true };
    setOffset(next);
  }

  function release({ pointerId, type }: PointerEvent) {
    const held = drag.current;
    if (held?.pointerId !== pointerId) return;
    // Cleared even if `enabled` was turned off during the drag, or the message would stay shifted
    // and block the next press.
    drag.current = null;
    setOffset(0);
    // A cancelled pointer ends here as well, for instance when the browser takes the gesture for
    // scrolling, and must not reply.
    if (enabled && type === 'pointerup' && held.offset >= repliesFrom) onReply();
  }

  return (
    <div
      className={styles.swipe}
      onPointerDown={press}
      onPointerMove={move}
      onPointerUp={release}
      onPointerCancel={release}
    >
      {offset > 1 && (
        <ReplyIcon
          className={styles.arrow}
          data-mine={mine || undefined}
          data-armed={offset >= repliesFrom || undefined}
          style={{ '--progress': Math.min(offset / repliesFrom, 1) } as CSSProperties}
          aria-hidden="true"
        />
      )}
      <div
        className={styles.moved}
        style={offset > 0 ? { translate: `${offset * direction}px`, transition: 'none' } : undefined}
      >
        {children}
      </div>
    </div>
  );
}
