/*
 * Shows how many messages are chosen and offers what may be done with them, or nothing at all
 * while none are. The choice itself lives in the thread's `choosing`; the bar reads it through
 * `useChoice` and calls back into it. A back press and Escape both end the choice.
 */
import { useEffect } from 'react';
import Close from '~icons/material-symbols/close-rounded';
import Copy from '~icons/material-symbols/content-copy-outline-rounded';
import Delete from '~icons/material-symbols/delete-outline-rounded';
import More from '~icons/material-symbols/more-vert';
import { IconButton } from '../../ui/controls/IconButton.tsx';
import { openModals } from '../../ui/layout/modals.ts';
import { useBackStop, useIsInFront } from '../../ui/pages/thisPage.ts';
import type { ChatThread } from '../thread/ChatThread.ts';
import type { Choosing } from './Choosing.ts';
import styles from './choosingBars.module.css';
import { useChoice } from './useChoice.ts';

/** Stands above the list while messages are chosen. */
export function ChoosingBar({ thread }: { thread: ChatThread }) {
  const { choosing, actions } = thread;
  const { count, only, ...may } = useChoice(thread);
  // The hooks stand before the early return, since React needs them in the same order on each
  // render. The result tells whether there was a choice to end.
  useBackStop(() => {
    choosing.stop();
    return count > 0;
  });
  useEscapeToStop(choosing);
  if (count === 0) return null;

  return (
    <section className={styles.top} aria-label="Chosen messages">
      <IconButton
        label="Stop choosing"
        data-testid="choosing-stop"
        icon={<Close aria-hidden />}
        onClick={() => choosing.stop()}
      />
      <output className={styles.count}>
        {count}
        <span className="visually-hidden"> chosen</span>
      </output>
      {may.copy && (
        <IconButton label="Copy" icon={<Copy aria-hidden />} onClick={() => void choosing.copy()} />
      )}
      {may.delete && (
        <IconButton
          label="Delete"
          data-testid="choosing-delete"
          icon={<Delete aria-hidden className={styles.danger} />}
          onClick={() => void choosing.delete()}
        />
      )}
      {only && (
        <IconButton
          label="More"
          data-testid="choosing-more"
          icon={<More aria-hidden />}
          onClick={({ currentTarget }) => {
            // Measured first: ending the choice takes this bar away, and the button with it, while
            // the menu still needs the place.
            const at = currentTarget.getBoundingClientRect();
            choosing.stop();
            void actions.openMenu(only, at);
          }}
        />
      )}
    </section>
  );
}

/** Escape is a back press only on a page of its own, and a conversation may stand in a pane. */
function useEscapeToStop(choosing: Choosing): void {
  const isInFront = useIsInFront();
  useEffect(() => {
    if (!isInFront) return;
    const hear = (event: KeyboardEvent) => {
      // An open modal keeps Escape for itself, and the choice behind it stays.
      if (event.key !== 'Escape' || openModals.value.length > 0) return;
      event.preventDefault();
      choosing.stop();
    };
    // Capturing lets the window hear the key before the elements inside it do. Removal has to name
    // the same phase, or the listener would stay.
    window.addEventListener('keydown', hear, { capture: true });
    return () => window.removeEventListener('keydown', hear, { capture: true });
  }, [choosing, isInFront]);
}
