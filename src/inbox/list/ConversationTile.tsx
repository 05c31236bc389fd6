/*
 * Draws one private conversation as a button with picture, title, time, preview and unread count.
 * A tap opens it through the tab; a hold or a context menu leads to `whatToDoWith`, which pins or
 * deletes. The row's data comes in through the props, while names come from the shared
 * `DirectoryNames`, to which the tile subscribes by itself. The list owns the rows, and nothing is
 * changed here.
 */
import { memo } from 'react';
import SentIcon from '~icons/material-symbols/check-rounded';
import ReadIcon from '~icons/material-symbols/done-all-rounded';
import PinIcon from '~icons/material-symbols/keep-rounded';
import { avatarUrlOf } from '../../account/pictures/avatarUrlOf.ts';
import { fromSystem, type PrivateConversation, peerOf } from '../../chat/PrivateConversation.ts';
import { chatTextDirection } from '../../messages/chatTextDirection.ts';
import { DirectoryNames } from '../../messages/DirectoryNames.ts';
import { useRowPresses } from '../../ui/elements/useRowPresses.ts';
import { useValue } from '../../ui/useValue.ts';
import { PrivateAvatar } from '../PrivateAvatar.tsx';
import type { ChatTab } from '../tab/ChatTab.ts';
import styles from './ConversationTile.module.css';
import { conversationTitle, lastMessagePreview } from './conversationWords.ts';
import row from './row.module.css';
import { UnreadBadge } from './UnreadBadge.tsx';
import { whatToDoWith } from './whatToDoWith.ts';

interface ConversationTileProps {
  /**
   * `memo` compares this by identity: news has to come as a new object, since a change made inside
   * the old one would not be drawn.
   */
  conversation: PrivateConversation;
  /** When its last message came. */
  time: string;
  selected: boolean;
  tab: ChatTab;
}

/** Somebody may have hundreds, so news of one draws only that one. */
export const ConversationTile = memo(function ConversationTile(props: ConversationTileProps) {
  const { conversation, time, selected, tab } = props;
  // The two flags choose the tick: "Read" or "Sent" for one's own last message, and none for
  // somebody else's.
  const { unread, lastMessageFromMe: isMine, lastMessageRead: isRead } = conversation;
  // The system thread gets a pin even if `pinned` is false, and no action on a hold.
  const isSystem = fromSystem(conversation);
  // It says who is a guest, and the last message may be somebody's card.
  useValue(DirectoryNames.instance.changes);
  // Worked out at every drawing, since the names behind them can change while `conversation` stays
  // the same. The subscription above brings that drawing about.
  const preview = lastMessagePreview(conversation);
  const title = conversationTitle(conversation);
  // By a long press, a secondary click, or the keyboard's menu key.
  const openMenu = () => void whatToDoWith(conversation, tab);
  // The title is handed over with the peer, so the conversation opens under the name that the row
  // shows.
  const presses = useRowPresses({
    tap: () => void tab.openPrivate(peerOf(conversation), title),
    hold: isSystem ? undefined : openMenu,
  });
  return (
    <button
      type="button"
      className={`${row.row} ${styles.tile}`}
      data-unread={unread > 0 || undefined}
      data-testid="conversation-tile"
      aria-current={selected}
      {...presses}
      onContextMenu={(event) => {
        // Keeps the browser's own menu away, for the system thread too, where `openMenu` ends
        // without showing anything.
        event.preventDefault();
        openMenu();
      }}
    >
      <PrivateAvatar
        name={conversation.displayName}
        avatarUrl={avatarUrlOf(conversation)}
        online={conversation.online}
        radius={26}
        system={isSystem}
        userId={conversation.userId}
      />
      <span className={row.lines}>
        <span className={row.line}>
          <bdi className={row.title}>{title}</bdi>
          {(conversation.pinned || isSystem) && (
            <PinIcon className={styles.pin} role="img" aria-label="Pinned" />
          )}
          <span className={styles.time}>{time}</span>
        </span>
        <span className={row.line}>
          {isMine && isRead && <ReadIcon className={styles.tick} data-read role="img" aria-label="Read" />}
          {isMine && !isRead && <SentIcon className={styles.tick} role="img" aria-label="Sent" />}
          <span className={`${row.text} ${styles.preview}`} dir={chatTextDirection(preview)}>
            {isMine ? `You: ${preview}` : preview}
          </span>
          <UnreadBadge count={unread} />
        </span>
      </span>
    </button>
  );
});
