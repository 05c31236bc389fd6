import type { ConversationId } from '../../messages/ConversationId.ts';
import { isInFront } from '../../navigation/chatOnScreen.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { type ChatFailure, type ChatResult, mayHaveArrived, notDone } from '../ChatResult.ts';
import { longestText } from '../requests/writing.ts';
import { whileBlocked } from '../uploads/AttachmentSendError.ts';

const toasts = AppNotifications.instance;

/** The seconds for which the server wants no further text. */
export function waitAskedBy(result: ChatResult): number {
  return result.kind === 'unavailable' ? result.cooldownSeconds : 0;
}

export const whileRestricted =
  'You cannot send messages while your warning is in force. Open Me to see what it says.';

/**
 * What a refusal says of the person who sends: a warning or a block of their own, a move to another team, or words that
 * never reach the server.
 */
export function theirOwnReason(failure: ChatFailure): string | null {
  const why = failure.kind === 'refused' ? failure.why : null;
  if (why === 'restricted') return whileRestricted;
  if (why === 'theyAreBlocked') return whileBlocked;
  if (why === 'firewall') return 'A firewall does not let this message through. Write it in other words.';
  return why === 'notTheirs' ? 'You have been moved. That did not go to the new conversation.' : null;
}

/** For a refusal that names no reason: what is too long is refused at each further try. */
export function tryAgainOrInParts(failure: ChatFailure, text: string, tryAgain: string): string {
  const isTooLong = failure.kind === 'refused' && failure.why === 'other' && text.length > longestText;
  return isTooLong ? 'This is too long for one message. Send it in parts.' : tryAgain;
}

/** For the composer's error line. */
export function whyItWasNotSent(failure: ChatFailure, text: string): string {
  const otherwise =
    waitAskedBy(failure) > 0
      ? 'Sending too quickly. Wait a moment and try again.'
      : notDone(failure, tryAgainOrInParts(failure, text, 'That message was not sent. Try again.'));
  return theirOwnReason(failure) ?? otherwise;
}

export const sendingToasts = {
  duplicate: () => toasts.info('You just sent that. Try something new.', { dedupeKey: 'chat-duplicate' }),

  /** For somebody who may not read the conversation, and so sees no bubble. */
  sent: () => toasts.success('Message sent'),

  waitsForTheNetwork: () =>
    toasts.info('No connection. This will be sent when there is one.', {
      dedupeKey: 'chat-waiting-for-a-line',
    }),

  /** There is a network, and what was written may have arrived. */
  waitsForAnAnswer: () =>
    toasts.info('No answer came. This is sent again by itself, and will not arrive twice.', {
      dedupeKey: 'chat-waiting-for-a-line',
    }),

  waitsInThisPageOnly: () =>
    toasts.warning('There is no room to store this. Leave the app open until it is sent.', {
      dedupeKey: 'chat-waiting-for-a-line',
      waitsForThem: false,
    }),

  draftNotStored: () =>
    toasts.warning('No room to store what you are writing. Send it before you close the app.', {
      dedupeKey: 'chat-draft-not-stored',
    }),

  refusedAfterLeaving({ isPrepared }: { isPrepared: boolean }, failure: ChatFailure): void {
    const wasNot = mayHaveArrived(failure) ? 'may not have been' : 'was not';
    const isBlocked = failure.kind === 'refused' && failure.why === 'firewall';
    const why = isBlocked ? ', since a firewall does not let its words through' : '';
    toasts.error(
      isPrepared
        ? `A prepared message ${wasNot} sent${why}.`
        : `A message ${wasNot} sent${why}. It is kept as a draft in its conversation.`,
    );
  },

  /** Where their new team's conversation is open, it stands there. */
  writtenForAnother(conversation: ConversationId): void {
    toasts.takeBack('chat-waiting-for-a-line');
    if (isInFront(conversation) || !('name' in conversation)) return;
    toasts.warning(
      `Your ${conversation.scope} has changed. What you wrote for ${conversation.name} is kept in the ${conversation.scope} chat.`,
      { dedupeKey: 'chat-written-for-another' },
    );
  },

  editFailed: (result: ChatResult) =>
    toasts.error(notDone(result, 'Your change to a message was not saved.')),
};
