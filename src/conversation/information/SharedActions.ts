import type { ChatMessage } from '../../messages/ChatMessage.ts';

/** What can be done with a message that is listed outside its conversation. */
export interface SharedActions {
  open(message: ChatMessage): void;
  openMenu(message: ChatMessage, at: DOMRect): void;
  showInChat(message: ChatMessage): void;
}
