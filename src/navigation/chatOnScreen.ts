import { BehaviorSubject } from 'rxjs';
import { addressKeyOf, type ConversationId } from '../messages/ConversationId.ts';

/** The conversation that the person is reading, so that what announces new messages stays quiet about it. */
export const conversationOnScreen = new BehaviorSubject<ConversationId | null>(null);

export function isOnScreen(conversation: ConversationId): boolean {
  const shown = conversationOnScreen.value;
  return shown !== null && addressKeyOf(shown) === addressKeyOf(conversation);
}
