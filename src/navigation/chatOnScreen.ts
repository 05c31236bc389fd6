import { BehaviorSubject, Subject } from 'rxjs';
import { addressKeyOf, type ConversationId } from '../messages/ConversationId.ts';

/** The conversation that is open with its latest messages, be they in view or further down. It reads them aloud itself. */
export const conversationInFront = new BehaviorSubject<ConversationId | null>(null);

/** The conversation that the person is reading, so that what announces new messages stays quiet about it. */
export const conversationOnScreen = new BehaviorSubject<ConversationId | null>(null);

/** Somebody goes to the newest message of a conversation that may be open already, further up. */
export const newestAskedFor = new Subject<ConversationId>();

export const isOnScreen = (conversation: ConversationId) => isIt(conversationOnScreen.value, conversation);

export const isInFront = (conversation: ConversationId) => isIt(conversationInFront.value, conversation);

const isIt = (shown: ConversationId | null, conversation: ConversationId) =>
  shown !== null && addressKeyOf(shown) === addressKeyOf(conversation);
