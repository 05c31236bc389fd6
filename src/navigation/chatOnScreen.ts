import { BehaviorSubject } from 'rxjs';
import type { ChatScope } from '../messages/ChatScope.ts';

// Which conversation the person is reading, so that what announces new messages stays quiet about it.

/** It is that of the channel which the person is on. */
export const channelChatOnScreen = new BehaviorSubject(false);

export const chatScopeOnScreen = new BehaviorSubject<ChatScope | null>(null);

/** The other person of the private conversation on screen; 0 for the system's messages. */
export const privatePeerOnScreen = new BehaviorSubject<number | null>(null);

export function isViewing(scope: ChatScope, peer: number): boolean {
  if (scope === 'channel') return channelChatOnScreen.value;
  return chatScopeOnScreen.value === scope && (scope !== 'private' || privatePeerOnScreen.value === peer);
}
