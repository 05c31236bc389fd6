import { BehaviorSubject } from 'rxjs';
import type { ChatScope } from '../messages/ChatScope.ts';

// To have a conversation opened, leave a request here. The frame then shows the chat tab, which takes it and empties
// the value.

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

export interface PlaceInAScope {
  /** The message to open at; 0 for the newest. */
  readonly at: number;
  readonly group: number | null;
  /** Null for the one that they are on. */
  readonly channel: string | null;
}

/** Where inside the scope. Set it before the scope. */
export const pendingChatScopeAt = new BehaviorSubject<PlaceInAScope | null>(null);
