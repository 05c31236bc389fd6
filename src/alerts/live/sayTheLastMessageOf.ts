import { fromSystem, type PrivateConversation } from '../../chat/PrivateConversation.ts';
import { DirectoryNames } from '../../messages/DirectoryNames.ts';
import { isInFront } from '../../navigation/chatOnScreen.ts';
import { getIt } from '../../services.ts';
import { ChatSpeechMessage } from '../../speech/chat/ChatSpeechMessage.ts';
import { TtsService } from '../../speech/TtsService.ts';

/** Offers a colleague's last message to be read aloud, as the list of conversations tells of it. */
export function sayTheLastMessageOf(row: PrivateConversation): void {
  // The open conversation reads all of its messages in their order. Said first, the last would silence the others.
  if (fromSystem(row) || isInFront({ scope: 'private', peer: row.userId }) || !getIt.has(TtsService)) return;
  void getIt.get(TtsService).speakChatMessage(
    ChatSpeechMessage.of({
      scope: 'private',
      senderName: DirectoryNames.instance.withRole(row.userId, row.displayName),
      senderId: row.userId,
      text: row.lastMessage,
      kind: row.lastMessageKind,
      id: row.lastMessageId,
      peerId: row.userId,
    }),
  );
}
