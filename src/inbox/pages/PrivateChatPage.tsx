import type { ChatPageProps } from './ChatPageProps.ts';

export interface PrivateChatPageProps extends ChatPageProps {
  peer: number | 'system';
  name: string;
  /** The list of private conversations is out of date. */
  onConversationsChanged?: () => void;
}

export function PrivateChatPage(_: PrivateChatPageProps) {
  return null;
}
