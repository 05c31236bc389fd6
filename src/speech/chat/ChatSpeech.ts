/*
 * Decides whether an arriving chat message is read aloud, and in which words. `whatToSay` first
 * drops what has no words to read, then asks `isWanted` about the settings, and only then builds
 * the sentence.
 */
import { cardInWords } from '../../messages/cardInWords.ts';
import { messageKinds } from '../../messages/messageKinds.ts';
import type { ChatSpeechMessage } from './ChatSpeechMessage.ts';
import { ChatSpeechFilter, type ChatSpeechSettings } from './ChatSpeechSettings.ts';

export const ChatSpeech = {
  // A system message that names an author counts as a person's, so it passes `peopleOnly`.
  isMachine: ({ origin, author }: ChatSpeechMessage): boolean => origin === 'system' && !author?.trim(),

  /** Null when the message stays silent. */
  whatToSay(message: ChatSpeechMessage, settings: ChatSpeechSettings): string | null {
    if (message.mine || message.deleted || messageKinds[message.kind].told !== 'inItsWords') return null;
    // Where nothing names the kind, the marker of a place or of a colleague's card does.
    if (cardInWords(message.text)) return null;
    if (!isWanted(message, settings)) return null;
    const words = message.text.trim().replace(/\s+/g, ' ');
    if (!words) return null;
    // The ending is cut after the name is chosen: an author of "Desk ، :" becomes "Desk", while ",
    // ," leaves nothing and the words go out alone, without falling back on the sender.
    const name = (message.author?.trim() || message.senderName.trim()).replace(/[\s:,،]+$/, '');
    return settings.sayWhoSentIt && name ? `${name}: ${words}` : words;
  },
};

function isWanted(message: ChatSpeechMessage, settings: ChatSpeechSettings): boolean {
  if (message.origin === 'system') {
    // This comes before the lock: even a locked system message stays silent unless speech was
    // requested for it.
    if (!message.speakRequested) return false;
    // Skips the scope and the filter too, not only the alert switch below.
    if (settings.systemMessagesLocked) return true;
    if (!settings.operatorAlertsEnabled) return false;
  }
  return (
    settings.autoplayScopes.has(message.scope) &&
    ChatSpeechFilter.passes(settings.messageFilter, ChatSpeech.isMachine(message))
  );
}
