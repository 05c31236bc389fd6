/*
 * Draws a message's reactions as pills, and keeps those that were taken away until their animation
 * has ended. The state holds the list last seen, the reactions that were there from the start and
 * stayed, and those on their way out. A new list is worked into the state during the render
 * itself, and the end of an animation clears its pill.
 */
import { useState } from 'react';
import type { MessageReaction } from '../../../messages/MessageReaction.ts';
import styles from './MessageReactionsStrip.module.css';
import { ReactionPill } from './ReactionPill.tsx';

interface MessageReactionsStripProps {
  reactions: readonly MessageReaction[];
  /** The strip stands on an own bubble. */
  mine: boolean;
  /** The empty text takes the own reaction off. */
  onMark: (mark: string) => void;
  onShowWho: () => void;
}

/**
 * Compares the emoji alone, so a changed count is still the same reaction and does not move.
 */
const has = (reactions: readonly MessageReaction[], { emoji }: MessageReaction) =>
  reactions.some((reaction) => reaction.emoji === emoji);

/** The reactions of a message. Those that come or go while it is shown do so with a motion. */
export function MessageReactionsStrip({ reactions, mine, onMark, onShowWho }: MessageReactionsStripProps) {
  // All reactions count as settled at first, so none of them moves in when the strip appears.
  const [pills, setPills] = useState({ shown: reactions, settled: reactions, going: reactions.slice(0, 0) });
  // Once the state is set, shown is the new list and the next pass skips this. Take 👍 and ❤️
  // becoming 👍: ❤️ goes. Should it return, it leaves the going ones and moves in, being settled no
  // more. No emoji is in both lists, which keeps the keys unique.
  if (pills.shown !== reactions) {
    setPills({
      shown: reactions,
      settled: pills.settled.filter((old) => has(reactions, old)),
      going: [...pills.going, ...pills.shown].filter((old) => !has(reactions, old)),
    });
  }

  const gone = (reaction: MessageReaction) =>
    setPills((now) => ({ ...now, going: now.going.filter((other) => other !== reaction) }));

  return (
    <div className={styles.strip}>
      {[...pills.shown, ...pills.going].map((reaction) => {
        const going = pills.going.includes(reaction);
        const coming = has(pills.settled, reaction) ? undefined : styles.coming;
        return (
          <div
            key={reaction.emoji}
            className={going ? styles.going : coming}
            inert={going}
            onAnimationEnd={going ? () => gone(reaction) : undefined}
          >
            <ReactionPill
              reaction={reaction}
              onOwnBubble={mine}
              onPress={() => onMark(reaction.mine ? '' : reaction.emoji)}
              onHold={onShowWho}
            />
          </div>
        );
      })}
    </div>
  );
}
