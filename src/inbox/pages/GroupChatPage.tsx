import type { ConversationId } from '../../messages/ConversationId.ts';
import type { ChatPageProps } from './ChatPageProps.ts';

export interface GroupChatPageProps extends ChatPageProps {
  /** A channel's page follows the person to the next channel by itself. */
  conversation: Exclude<ConversationId, { scope: 'private' }>;
  title: string;
  subtitle: string;
  isLive?: boolean;
}

export function GroupChatPage(_: GroupChatPageProps) {
  return null;
}
