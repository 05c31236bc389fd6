/*
 * Shows where the present hit stands among the matches of the shown messages, and draws nothing
 * without a search text. It only reads what the thread's search publishes; the buttons call step,
 * which moves the hit and brings it into view.
 */
import NewerIcon from '~icons/material-symbols/keyboard-arrow-down-rounded';
import OlderIcon from '~icons/material-symbols/keyboard-arrow-up-rounded';
import NothingIcon from '~icons/material-symbols/search-off-rounded';
import SearchIcon from '~icons/material-symbols/search-rounded';
import { IconButton } from '../../ui/controls/IconButton.tsx';
import { useValue } from '../../ui/useValue.ts';
import type { ChatThread } from '../thread/ChatThread.ts';
import styles from './searchBars.module.css';

/** Counts the hits and steps through them. */
export function SearchResultsBar({ thread: { search } }: { thread: ChatThread }) {
  const { text, at } = useValue(search.marked);
  const matches = useValue(search.matches);
  if (!text) return null;
  const count = matches.length;
  // Counted from 1, with 0 for no present hit or one that is not in the list. With matches 11 and
  // 12 and the hit at 12 it reads "2 of 2 found": Newer is disabled, and Older leads to 11.
  const position = at === null ? 0 : matches.indexOf(at) + 1;
  return (
    <div className={styles.results}>
      {count > 0 ? (
        <SearchIcon className={styles.lit} aria-hidden="true" />
      ) : (
        <NothingIcon aria-hidden="true" />
      )}
      <span className={styles.words} role="status">
        {count > 0 ? `${position} of ${count} found` : 'Nothing found here'}
      </span>
      <IconButton
        label="Older"
        icon={<OlderIcon />}
        disabled={position <= 1}
        onClick={() => search.step(-1)}
      />
      <IconButton
        label="Newer"
        icon={<NewerIcon />}
        disabled={position >= count}
        onClick={() => search.step(1)}
      />
    </div>
  );
}
