import { BehaviorSubject } from 'rxjs';
import type { ChatScope } from '../messages/ChatScope.ts';

// Whoever asks leaves a request here, the frame shows the chat tab, and that tab empties the value as it takes it.

export interface ChatPeerRequest {
  /** 0 for the system's messages. */
  readonly id: number;
  readonly name: string;
  readonly system: boolean;
  /** The message to open at; 0 for the newest. */
  readonly at: number;
}

export const pendingChatPeer = new BehaviorSubject<ChatPeerRequest | null>(null);

export const pendingChatScope = new BehaviorSubject<ChatScope | null>(null);

/** Where inside the scope: the message and, of a group chat, the group. Set it before the scope. */
export const pendingChatScopeAt = new BehaviorSubject<{
  readonly at: number;
  readonly group: number | null;
} | null>(null);
