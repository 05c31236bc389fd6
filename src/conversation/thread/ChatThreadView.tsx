import { useValue } from '../../ui/useValue.ts';
import { ChoosingBar } from '../actions/ChoosingBar.tsx';
import { ChosenActionsBar } from '../actions/ChosenActionsBar.tsx';
import { WritingArea } from '../composer/WritingArea.tsx';
import { FurtherBackLine } from '../search/FurtherBackLine.tsx';
import { SearchResultsBar } from '../search/SearchResultsBar.tsx';
import type { ChatThread } from './ChatThread.ts';
import styles from './ChatThreadView.module.css';
import { ChatTopBar } from './ChatTopBar.tsx';
import { ThreadBody } from './ThreadBody.tsx';

/** An open conversation: its bars, its messages and its composer. It fills the room it is given. */
export function ChatThreadView({ thread }: { thread: ChatThread }) {
  const isChoosing = useValue(thread.choosing.chosen).size > 0;
  // In a low window, the bars that are not in use give their room to those that are.
  const panel = useValue(thread.writing.panels.panel);
  const isClosed = useValue(thread.loading.failure) === 'closed';
  const isSearching = useValue(thread.search.marked).text !== '';
  return (
    <div className={styles.room} data-testid="chat-thread">
      <div className={styles.thread} data-panel={panel} data-searching={isSearching || undefined}>
        {isChoosing && <ChoosingBar thread={thread} />}
        <FurtherBackLine thread={thread} />
        <ChatTopBar thread={thread} />
        <SearchResultsBar thread={thread} />
        <div className={styles.body}>
          <ThreadBody thread={thread} />
        </div>
        {isChoosing ? <ChosenActionsBar thread={thread} /> : !isClosed && <WritingArea thread={thread} />}
      </div>
    </div>
  );
}
