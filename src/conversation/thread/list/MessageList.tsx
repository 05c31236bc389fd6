/*
 * Draws an open conversation as a scrolling list that follows the thread's state. Each render
 * filters the visible messages, turns them into rows and puts back the earlier object for every
 * row whose data is equal. The rows are then grouped into blocks, and each is drawn by its kind.
 * The scrolling element itself is handed to the thread's scrolling part, which moves it from
 * outside React.
 */
import { useMemo, useRef } from 'react';
import { useBlocks } from '../../../ui/elements/useBlocks.ts';
import { useNow } from '../../../ui/useNow.ts';
import { useValue } from '../../../ui/useValue.ts';
import { OnTheirWay } from '../../attach/onTheirWay/OnTheirWay.tsx';
import { CallEventLine } from '../../bubbles/CallEventLine.tsx';
import type { ChatThread } from '../ChatThread.ts';
import { keepUnchanged } from '../keepUnchanged.ts';
import { visibleMessages } from '../ThreadState.ts';
import { bubbleActionsOf } from './bubbleActionsOf.ts';
import { DayBreak } from './DayBreak.tsx';
import styles from './MessageList.module.css';
import { MessageRow } from './MessageRow.tsx';
import { NewMessagesLine } from './NewMessagesLine.tsx';
import { RowBlock } from './RowBlock.tsx';
import { RowBoundary } from './RowBoundary.tsx';
import { rememberTheRow } from './rememberTheRow.ts';
import { stepThroughRows } from './stepThroughRows.ts';
import { type ThreadRow, threadRows } from './threadRows.ts';
import { useIsNoNews } from './useIsNoNews.ts';

/** Up to here, painting every row is quick enough. */
const blocksOfALongList = 6;

export function MessageList({ thread }: { thread: ChatThread }) {
  // Blocks near the foot are treated differently further down: of 8 blocks the first 7 may rest
  // and the last may not, while with 6 or fewer none may.
  const blocks = useBlocks(useRows(thread), ({ key }) => key);
  const state = useValue(thread.state);
  const { leaving } = state;
  const isNoNews = useIsNoNews(state);
  const chosen = useValue(thread.choosing.chosen);
  const marked = useValue(thread.search.marked);
  const flashing = useValue(thread.scrolling.flashing);
  // One object for all entry rows until the thread changes; built in each render, it would reach
  // every row as a new prop.
  const actions = useMemo(() => bubbleActionsOf(thread), [thread]);

  function draw(row: ThreadRow) {
    switch (row.kind) {
      case 'day':
        return <DayBreak key={row.key} name={row.name} />;
      case 'newMessages':
        return <NewMessagesLine key={row.key} />;
      case 'call':
        return (
          <div key={row.key} data-row={row.key}>
            <RowBoundary shows={row}>
              <CallEventLine text={row.message.body} at={row.message.at} />
            </RowBoundary>
          </div>
        );
      case 'entry': {
        // An entry can hold several messages. It is chosen or leaving only when all of them are,
        // but flashes when one is. With ids 7 and 8 and only 8 chosen, `isChosen` is false, and
        // the row gets the whole set to tell them apart.
        const ids = row.entry.messages.map(({ id }) => id);
        return (
          <MessageRow
            key={row.key}
            row={row}
            thread={thread}
            actions={actions}
            choosing={chosen.size > 0}
            isChosen={ids.every((id) => chosen.has(id))}
            chosen={ids.length > 1 ? chosen : undefined}
            isLeaving={ids.every((id) => leaving.has(id))}
            isFlashing={ids.some((id) => id === flashing)}
            isCurrentMatch={ids.some((id) => id === marked.at)}
            marked={marked.text}
          />
        );
      }
    }
  }

  return (
    <div
      ref={thread.scrolling.attach}
      className={styles.list}
      data-testid="chat-messages"
      role="log"
      aria-label="Messages"
      aria-busy={isNoNews || undefined}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls must be within reach of the keyboard
      tabIndex={0}
      onKeyDown={stepThroughRows}
      onFocus={rememberTheRow}
    >
      <div key={timeZone()} className={styles.rows}>
        {blocks.map(({ key, rows }, place) => (
          <RowBlock key={key} mayRest={blocks.length > blocksOfALongList && place < blocks.length - 1}>
            {rows.map(draw)}
          </RowBlock>
        ))}
        <OnTheirWay thread={thread} />
      </div>
    </div>
  );
}

/** With another one, every row has another time, though nothing in it has changed. */
const timeZone = () => new Intl.DateTimeFormat().resolvedOptions().timeZone;

/** A row that has not changed stays the same object. */
function useRows(thread: ChatThread): readonly ThreadRow[] {
  const state = useValue(thread.state);
  // The value is dropped on purpose: `isOnItsCard` below is asked only while rendering, so a
  // change of the cards has to cause a render.
  useValue(thread.attaching.together.cards);
  const rows = useRef<readonly ThreadRow[]>([]);
  // "Today" becomes "Yesterday" without any new message.
  useNow(60_000);
  const listed = visibleMessages(state).filter((message) => !thread.attaching.isOnItsCard(message));
  const fresh = threadRows(listed, state.dividerAt, new Date());
  // Rows are matched by key, then compared by their data. If one of 50 has changed, the other 49
  // keep their objects; if none has, the earlier array itself comes back.
  rows.current = keepUnchanged(rows.current, fresh, ({ key }) => key);
  return rows.current;
}
