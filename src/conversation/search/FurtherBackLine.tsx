/*
 * Watches what the further-back search has found and turns it into a note, nothing or a button.
 * The button opens FoundFurtherBack in a modal, whose close function doubles as onPick, so the
 * picked id comes back as the modal's result and the thread scrolls to it.
 */
import ChevronIcon from '~icons/material-symbols/chevron-right-rounded';
import HistoryIcon from '~icons/material-symbols/history-rounded';
import { showAdaptiveModal } from '../../ui/layout/modals.ts';
import { useValue } from '../../ui/useValue.ts';
import type { ChatThread } from '../thread/ChatThread.ts';
import { FoundFurtherBack } from './FoundFurtherBack.tsx';
import styles from './searchBars.module.css';

/** Offers the hits that are older than the shown messages. */
export function FurtherBackLine({ thread }: { thread: ChatThread }) {
  // Null means that the server could not search, an empty list that there is nothing to offer; the
  // two must stay apart.
  const found = useValue(thread.search.furtherBack.found);
  if (!found) {
    return (
      <p className={styles.results} role="status">
        <HistoryIcon aria-hidden="true" />
        <span className={styles.words}>Older messages could not be searched just now.</span>
      </p>
    );
  }
  if (found.length === 0) return null;

  const offer = async () => {
    const picked = await showAdaptiveModal<number>(
      (close) => <FoundFurtherBack found={found} onPick={close} />,
      {
        maxWidth: 560,
      },
    );
    // Undefined means that no message was picked. The conversation may have closed while the modal
    // was open, so that is asked again after the await.
    if (picked !== undefined && !thread.isClosed) await thread.scrolling.showQuoted(picked);
  };

  return (
    <button type="button" className={styles.furtherBack} onClick={() => void offer()}>
      <HistoryIcon aria-hidden="true" />
      <span className={styles.words}>
        {found.length === 1 ? 'One more match further back' : `${found.length} more matches further back`}
      </span>
      <ChevronIcon aria-hidden="true" />
    </button>
  );
}
