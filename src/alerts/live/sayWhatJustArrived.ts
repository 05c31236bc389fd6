/*
 * Hands newly arrived messages of one conversation to the speech service, one by one in the order
 * given. Each is first rewritten as a ChatSpeechMessage with a speakable sender name.
 */
import type { ChatMessage } from '../../messages/ChatMessage.ts';
import type { ConversationId } from '../../messages/ConversationId.ts';
import { contentOf } from '../../messages/contentOf.ts';
import { DirectoryNames } from '../../messages/DirectoryNames.ts';
import { getIt } from '../../services.ts';
import { ChatSpeechMessage } from '../../speech/chat/ChatSpeechMessage.ts';
import { TtsService } from '../../speech/TtsService.ts';

/** Offers colleagues' new messages to be read aloud. The settings decide whether they are. */
export function sayWhatJustArrived(conversation: ConversationId, arrived: readonly ChatMessage[]): void {
  // Where no speech service is registered, the messages are dropped and not kept for later.
  if (!getIt.has(TtsService)) return;
  for (const message of arrived) {
    // Not awaited: a long reading must not hold up the caller, which goes on to its toast.
    if (!message.mine && !message.deleted)
      void getIt.get(TtsService).speakChatMessage(spoken(conversation, message));
  }
}

function spoken(conversation: ConversationId, message: ChatMessage): ChatSpeechMessage {
  const { id, origin, author, topic, language, priority, expiresAt, emergencyAlert } = message;
  // `peerId` is a person's id only in a private conversation with a person. A system thread and
  // every other scope give 0.
  return ChatSpeechMessage.of({
    scope: conversation.scope,
    peerId: conversation.scope === 'private' && conversation.peer !== 'system' ? conversation.peer : 0,
    senderName: nameToSay(message),
    senderId: message.senderId ?? 0,
    text: message.body,
    kind: contentOf(message).kind,
    speakRequested: message.speakRequested,
    serverSpeech: message.serverSpeech,
    id,
    origin,
    author,
    topic,
    language,
    priority,
    expiresAt,
    emergencyAlert,
  });
}

/**
 * A system message keeps the sender it came with, since there is no colleague to look up in the
 * directory.
 */
function nameToSay({ origin, sender, senderId }: ChatMessage): string {
  if (origin === 'system') return sender;
  return DirectoryNames.instance.label(senderId, sender);
}
