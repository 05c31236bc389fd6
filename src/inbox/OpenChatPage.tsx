/*
 * Chooses the group page or the private page by the kind of the open chat, and gives both the same
 * place, closing and profile handling. A conversation started from a profile goes back through the
 * tab's own openPrivate.
 */
import { openUserProfile } from './openUserProfile.tsx';
import type { ChatPagePlace } from './pages/ChatPageProps.ts';
import { GroupChatPage } from './pages/GroupChatPage.tsx';
import { PrivateChatPage } from './pages/PrivateChatPage.tsx';
import type { ChatTab } from './tab/ChatTab.ts';
import type { OpenChat } from './tab/OpenChat.ts';

interface OpenChatPageProps {
  tab: ChatTab;
  chat: OpenChat;
  place: ChatPagePlace;
  onClose: () => void;
}

/** The page of a conversation that the chat tab has opened. */
export function OpenChatPage({ tab, chat, place, onClose }: OpenChatPageProps) {
  const onOpenProfile = (userId: number) =>
    void openUserProfile(userId, (name) => tab.openPrivate(userId, name));
  const shared = { openAt: chat.openAt, place, onClose, onOpenProfile };
  // Past this line the chat is no card, which is what lets the peer, name and waitingCount be read
  // below.
  if (chat.kind === 'card') return <GroupChatPage {...shared} card={chat.card} />;
  return (
    <PrivateChatPage
      {...shared}
      peer={chat.peer}
      name={chat.name}
      waitingCount={chat.waitingCount}
      onConversationsChanged={() => void tab.list.load()}
    />
  );
}
