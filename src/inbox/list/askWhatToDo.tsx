/*
 * Shows a modal with the choices for one private conversation and gives back what was chosen. It
 * carries nothing out itself: the caller says whether the row is pinned and may be deleted, and
 * acts on the answer.
 */
import DeleteIcon from '~icons/material-symbols/delete-outline-rounded';
import UnpinIcon from '~icons/material-symbols/keep-outline-rounded';
import PinIcon from '~icons/material-symbols/keep-rounded';
import type { Glyph } from '../../ui/elements/symbolInstead.tsx';
import { ModalTitle } from '../../ui/layout/ModalTitle.tsx';
import { showAdaptiveModal } from '../../ui/layout/modals.ts';
import styles from './askWhatToDo.module.css';

/**
 * "pin" stands for both directions. The caller has to know whether the row was pinned to tell
 * pinning from unpinning.
 */
type Choice = 'pin' | 'delete';

/** The menu of a private conversation in the list. */
export function askWhatToDo(
  title: string,
  isPinned: boolean,
  mayEmpty: boolean,
): Promise<Choice | undefined> {
  // Resolves with the choice that an item passes to `close`. The type also allows undefined, so
  // callers have to cope with no choice at all.
  return showAdaptiveModal<Choice>(
    (close) => {
      // The choice also makes the test id, as in "conversation-pin", and only "delete" is marked
      // as dangerous.
      const item = (choice: Choice, Icon: Glyph, label: string, about: string) => (
        <button
          type="button"
          className={styles.item}
          data-danger={choice === 'delete' || undefined}
          data-testid={`conversation-${choice}`}
          onClick={() => close(choice)}
        >
          <Icon aria-hidden="true" />
          <span>{label}</span>
          <span className={styles.about}>{about}</span>
        </button>
      );
      return (
        <div className={styles.menu}>
          <ModalTitle className={styles.title}>{title}</ModalTitle>
          {isPinned
            ? item('pin', UnpinIcon, 'Unpin', 'It goes back among the rest')
            : item('pin', PinIcon, 'Pin to the top', 'It stays at the top of your list')}
          {mayEmpty && item('delete', DeleteIcon, 'Delete chat', 'It leaves your list')}
        </div>
      );
    },
    { maxWidth: 420 },
  );
}
