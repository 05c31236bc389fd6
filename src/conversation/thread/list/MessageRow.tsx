/*
 * Draws one entry of the list as a focusable article around its bubble and decides which gestures
 * count on it. The entry's first message stands for the whole where a menu, a reply or the row's
 * id needs a single one, while choosing from the row takes the messages together. What is live
 * follows from two facts: whether messages are being chosen, and whether the conversation is a
 * system thread. The bubble sits inside a boundary, a swipe and a highlight, which wrap it without
 * knowing of one another's state.
 */
import { memo } from 'react';
import Chosen from '~icons/material-symbols/check-circle-rounded';
import NotChosen from '~icons/material-symbols/circle-outline';
import { isSystemThread } from '../../../messages/ConversationId.ts';
import { isOnTheServer } from '../../../messages/isOnTheServer.ts';
import { useRowPresses } from '../../../ui/elements/useRowPresses.ts';
import { MessageLeaving } from '../../actions/MessageLeaving.tsx';
import type { BubbleActions } from '../../bubbles/BubbleProps.ts';
import { MessageBubble } from '../../bubbles/MessageBubble.tsx';
import { SwipeToReply } from '../../bubbles/SwipeToReply.tsx';
import { FoundHere } from '../../search/FoundHere.tsx';
import type { ChatThread } from '../ChatThread.ts';
import styles from './MessageRow.module.css';
import { RowBoundary } from './RowBoundary.tsx';
import type { EntryRow } from './threadRows.ts';

/**
 * The row is memoised on these by shallow comparison: a caller that made `row` or `actions` anew
 * on each draw would have the rows drawn again each time.
 */
interface MessageRowProps {
  row: EntryRow;
  thread: ChatThread;
  actions: BubbleActions;
  choosing: boolean;
  isChosen: boolean;
  /** Given to albums only, so that no other row is drawn again for it. */
  chosen: ReadonlySet<number> | undefined;
  isLeaving: boolean;
  isFlashing: boolean;
  isCurrentMatch: boolean;
  marked: string;
}

/** A bubble with all that a finger, a mouse or a key can do to it. */
export const MessageRow = memo(function MessageRow(props: MessageRowProps) {
  const { row, thread, actions, choosing, isChosen } = props;
  const { messages } = row.entry;
  const [message] = messages;
  // Sends that were folded together arrive as one entry. Its bubble gets them as `together`, and
  // its content is not marked untouchable while choosing.
  const isAlbum = messages.length > 1;
  const inSystemThread = isSystemThread(thread.inputs.conversation);
  // The menu, the hold and the swipe depend on this. In a system thread a tap therefore does
  // nothing unless choosing is on.
  const isOpenToActions = !choosing && !inSystemThread;

  const presses = useRowPresses({
    tap(element) {
      // An album is toggled whole from here, whereas `choose` in the bubble's actions takes one
      // message at a time.
      if (choosing) thread.choosing.toggle(messages);
      else if (isOpenToActions) actions.openMenu(message, element.getBoundingClientRect());
    },
    hold: isOpenToActions && message.rights.select ? () => thread.choosing.start(messages) : undefined,
  });

  return (
    <MessageLeaving leaving={props.isLeaving}>
      <article
        className={styles.row}
        data-row={message.id}
        data-choosing={choosing || undefined}
        data-chosen={isChosen || undefined}
        tabIndex={-1}
        {...presses}
      >
        {choosing && (
          <span className={styles.mark} role="img" aria-label={isChosen ? 'Selected' : 'Not selected'}>
            {isChosen ? <Chosen /> : <NotChosen />}
          </span>
        )}
        <div className={styles.content} data-untouchable={(choosing && !isAlbum) || undefined}>
          <RowBoundary shows={row}>
            <SwipeToReply
              enabled={isOpenToActions && isOnTheServer(message) && message.rights.reply}
              mine={message.mine}
              onReply={() => thread.writing.startReply(message)}
            >
              <FoundHere lit={props.isFlashing}>
                <MessageBubble
                  message={message}
                  {...(isAlbum && { together: messages, chosen: props.chosen })}
                  firstOfRun={row.firstOfRun}
                  lastOfRun={row.lastOfRun}
                  inSystemThread={inSystemThread}
                  choosing={choosing}
                  marked={props.marked}
                  isCurrentMatch={props.isCurrentMatch}
                  actions={actions}
                />
              </FoundHere>
            </SwipeToReply>
          </RowBoundary>
        </div>
      </article>
    </MessageLeaving>
  );
});
