/*
 * Draws the inbox list: the cards of the group chats first and, if the rights allow private chats,
 * the private conversations below. All data comes from the `ChatTab` through subscriptions, and
 * pulling down loads the private list anew. The private part shows rows, a skeleton, an error or
 * an invitation, in that order of preference. Long lists are drawn in growing portions, so that
 * the first rows are soon there.
 */
import { startTransition, useEffect, useState } from 'react';
import OfflineIcon from '~icons/material-symbols/cloud-off-outline-rounded';
import PencilIcon from '~icons/material-symbols/edit-outline-rounded';
import ChatsIcon from '~icons/material-symbols/forum-outline-rounded';
import { peerOf } from '../../chat/PrivateConversation.ts';
import { addressKeyOf, keyOf } from '../../messages/ConversationId.ts';
import { conversationOnScreen } from '../../navigation/chatOnScreen.ts';
import { Button } from '../../ui/controls/Button.tsx';
import { CenteredNote } from '../../ui/elements/CenteredNote.tsx';
import { ListSkeleton } from '../../ui/elements/ListSkeleton.tsx';
import { PullToRefresh } from '../../ui/elements/PullToRefresh.tsx';
import { RowsInPlace } from '../../ui/elements/RowsInPlace.tsx';
import { AppBottomChrome } from '../../ui/layout/AppBottomChrome.tsx';
import { useNow } from '../../ui/useNow.ts';
import { useValue } from '../../ui/useValue.ts';
import type { ChatTab } from '../tab/ChatTab.ts';
import { ConversationTile } from './ConversationTile.tsx';
import { GroupChatTile } from './GroupChatTile.tsx';
import { relativeChatTime } from './relativeChatTime.ts';
import { ThinDivider } from './ThinDivider.tsx';

/** More than any screen shows. Thousands in one go stop a slow phone for seconds, also when somebody calls for help. */
const drawnAtOnce = 60;
/**
 * Added at each further step: 1,000 rows are drawn as 60, 360, 660, 960 and then all.
 */
const drawnInTurn = 300;

interface ChatListViewProps {
  tab: ChatTab;
  /** The `keyOf` of the conversation beside the list. */
  selected: string | null;
  onStartPrivateChat: () => void;
}

/** The conversations of many, and below them the private ones. */
export function ChatListView(props: ChatListViewProps) {
  const { tab, selected } = props;
  const cards = useValue(tab.cards);
  const { chatPrivate } = useValue(tab.rights);
  // The values of these three calls are not used. The calls are there to draw the list again when
  // one changes, so that `tab.waitingIn` is asked afresh for each card.
  useValue(conversationOnScreen);
  useValue(tab.unread.counts);
  useValue(tab.unread.unreadByGroup);
  return (
    <PullToRefresh onRefresh={() => tab.list.load()} style={{ paddingBottom: AppBottomChrome.roomFor() }}>
      <div>
        {cards.map((card) => (
          <GroupChatTile
            key={addressKeyOf(card.conversation)}
            card={card}
            waiting={tab.waitingIn(card)}
            selected={selected === keyOf(card.conversation)}
            tab={tab}
          />
        ))}
        {cards.length > 0 && chatPrivate && <ThinDivider />}
      </div>
      {chatPrivate && <PrivateConversations {...props} />}
    </PullToRefresh>
  );
}

function PrivateConversations({ tab, selected, onStartPrivateChat }: ChatListViewProps) {
  const { rows, loading, failed } = useValue(tab.list.state);
  // Both hooks stand above the first return, because React needs the same hooks in the same order
  // at every drawing.
  const drawn = useMoreAndMore(rows.length);
  // Renewed each minute, so that "Fri" can turn into a date without news. The tiles get the
  // finished words, not this date, which is a new object at every drawing and would defeat their
  // `memo`.
  const now = new Date(useNow(60_000));
  // Rows win over `loading` and `failed`, so a list that is already there stays while it is
  // fetched again.
  if (rows.length > 0) {
    return (
      <RowsInPlace>
        {rows.slice(0, drawn).map((row) => (
          <ConversationTile
            key={peerOf(row)}
            conversation={row}
            time={relativeChatTime(row.lastMessageAt, now)}
            selected={selected === keyOf({ scope: 'private', peer: peerOf(row) })}
            tab={tab}
          />
        ))}
      </RowsInPlace>
    );
  }
  // Has to come before `failed`: `tryAgain` sets `loading` but leaves `failed` as it was, and the
  // error would otherwise stay during the new attempt.
  if (loading) return <ListSkeleton rows={4} avatars shrinks />;
  if (failed) {
    return (
      <CenteredNote
        icon={OfflineIcon}
        title="Could not load your conversations"
        body="Check your connection and try again."
      >
        <Button kind="outlined" onClick={() => void tab.list.tryAgain()}>
          Try again
        </Button>
      </CenteredNote>
    );
  }
  // Reached only when loading has ended without a failure and there are no rows.
  return (
    <CenteredNote
      icon={ChatsIcon}
      title="No private chats yet"
      body={`Start a private chat with anyone on your ${tab.groupChats.branchWord().toLowerCase()}. Your conversations will appear here.`}
    >
      <Button icon={<PencilIcon />} onClick={onStartPrivateChat}>
        Start private chat
      </Button>
    </CenteredNote>
  );
}

/** How many rows are drawn by now, until it is all of them. */
function useMoreAndMore(all: number): number {
  // Never goes down. When the list shrinks it may be more than `all`, which `slice` allows.
  const [drawn, setDrawn] = useState(drawnAtOnce);
  useEffect(() => {
    // Each portion is drawn before the effect asks for the next. As a transition it gives way to
    // more urgent work, such as a tap; a plain `setDrawn` would not.
    if (drawn < all) startTransition(() => setDrawn(drawn + drawnInTurn));
  }, [drawn, all]);
  return drawn;
}
