import { notBuiltYet } from '../../notBuiltYet.ts';
import { useValue } from '../../ui/useValue.ts';
import type { ChatThread } from './ChatThread.ts';
import styles from './ChatTopBar.module.css';
import { PinnedMessageBar } from './PinnedMessageBar.tsx';

/** The pinned messages, above the list. */
export function ChatTopBar({ thread }: { thread: ChatThread }) {
  const { messages } = useValue(thread.state);
  const isChoosing = useValue(thread.choosing.chosen).size > 0;
  const pinned = messages.filter((message) => message.pinned && !message.deleted).reverse();
  // The line of the voice note that is playing stands under them.
  notBuiltYet('media');
  if (isChoosing || pinned.length === 0) return null;
  return (
    <div className={styles.bar}>
      <PinnedMessageBar pinned={pinned} onOpen={({ id }) => void thread.scrolling.showQuoted(id)} />
    </div>
  );
}
