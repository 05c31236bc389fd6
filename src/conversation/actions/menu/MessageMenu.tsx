/*
 * Lays the marks and the actions of one message over the window and closes with the one thing that
 * was picked. Expanding the marks takes the card away, which changes the menu's size and so makes
 * it find its place anew. The place is measured from the real elements and written straight to the
 * style, without another render.
 */
import { type KeyboardEvent, type RefObject, useLayoutEffect, useRef, useState } from 'react';
import type { ChatMessage } from '../../../messages/ChatMessage.ts';
import { MessageMarksBar } from './MessageMarksBar.tsx';
import styles from './MessageMenu.module.css';
import { MessageMenuCard } from './MessageMenuCard.tsx';
import type { OfferedAction } from './offeredActions.ts';
import { placeAgainstTheMessage } from './placeAgainstTheMessage.ts';

/**
 * Either an action or a mark, never both; an empty mark is still a choice, while closing without
 * one gives undefined.
 */
export type MenuChoice = { readonly action: OfferedAction } | { readonly mark: string };

interface MessageMenuProps {
  message: ChatMessage;
  /** Where its bubble is in the window. */
  at: DOMRect;
  actions: readonly OfferedAction[];
  mayReact: boolean;
  close: (choice?: MenuChoice) => void;
}

/** A bar of marks above a card of actions, against a bubble. It fills the window, and a press beside it closes it. */
export function MessageMenu({ message, at, actions, mayReact, close }: MessageMenuProps) {
  const [marksExpanded, setMarksExpanded] = useState(false);
  const menu = useRef<HTMLDivElement>(null);
  usePlacement(menu, at, message.mine);

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: Escape does the same
    <div
      className={styles.layer}
      onClick={(event) => event.target === event.currentTarget && close()}
      onContextMenu={(event) => {
        // The browser's own menu is kept away from the whole layer, but only a press on the layer
        // itself closes.
        event.preventDefault();
        if (event.target === event.currentTarget) close();
      }}
      onKeyDown={stepDownFromTheMarks}
    >
      <div className={styles.room}>
        <div
          ref={menu}
          className={styles.menu}
          data-mine={message.mine || undefined}
          data-testid={marksExpanded ? 'marks-open' : undefined}
        >
          {mayReact && (
            <MessageMarksBar
              myMarks={message.reactions.filter(({ mine }) => mine).map(({ emoji }) => emoji)}
              expanded={marksExpanded}
              onExpandedChange={setMarksExpanded}
              onMark={(mark) => close({ mark })}
            />
          )}
          {!marksExpanded && actions.length > 0 && (
            <MessageMenuCard actions={actions} onPick={(action) => close({ action })} />
          )}
        </div>
      </div>
    </div>
  );
}

/** Places the menu before it is seen, and again when it or the window changes its size. */
function usePlacement(ref: RefObject<HTMLElement | null>, bubble: DOMRect, mine: boolean): void {
  // Left to right, an own bubble has its menu flush right and another's flush left; right to left,
  // it is the other way round. Direction is read from the computed style, so it follows the page.
  useLayoutEffect(() => {
    const menu = ref.current;
    const around = menu?.parentElement;
    if (!menu || !around) return;
    // Own bubbles stand where a line ends.
    const onTheRight = mine === (getComputedStyle(menu).direction !== 'rtl');
    const place = () => {
      const room = around.getBoundingClientRect();
      // The offset sizes leave transforms out, so a scaled menu is still measured at its full
      // size.
      const size = { width: menu.offsetWidth, height: menu.offsetHeight };
      const { left, top } = placeAgainstTheMessage(size, bubble, room, onTheRight);
      // The place comes in window coordinates, but `translate` counts from the room's corner: 50
      // in a room that starts at 10 becomes 40px.
      menu.style.translate = `${left - room.left}px ${top - room.top}px`;
    };
    place();
    // Moving the menu does not change its size, so `place` does not set off the observer again.
    const sizes = new ResizeObserver(place);
    sizes.observe(menu);
    sizes.observe(around);
    return () => sizes.disconnect();
  }, [ref, bubble, mine]);
}

/**
 * Leads the keyboard from the marks to the first action. Inside the card the arrow keys are left
 * alone, and while the marks are expanded there is no card, so nothing happens.
 */
function stepDownFromTheMarks({ key, target, currentTarget }: KeyboardEvent<HTMLElement>): void {
  const card = currentTarget.querySelector('[role="menu"]');
  if (key === 'ArrowDown' && target instanceof Node && !card?.contains(target)) {
    card?.querySelector('button')?.focus();
  }
}
