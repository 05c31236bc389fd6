/** One row in the list of private conversations. The thread of system messages is a row like the others. */
export interface PrivateConversation {
  readonly userId: number;
  /** "system" for the thread of system messages. */
  readonly peer: string;
  readonly displayName: string;
  readonly handle: string;
  readonly hasAvatar: boolean;
  readonly lastMessageId: number;
  readonly lastMessageKind: string;
  readonly lastMessage: string;
  readonly lastMessageAt: Date | null;
  readonly lastMessageFromMe: boolean;
  readonly lastMessageHasImage: boolean;
  readonly lastMessageRead: boolean;
  readonly lastMessageSystemName: string | null;
  readonly unread: number;
  readonly online: boolean;
  readonly lastSeen: string | null;
  readonly pinned: boolean;
}
