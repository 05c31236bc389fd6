import { fromSystem, type PrivateConversation } from '../../chat/PrivateConversation.ts';
import { privatePeerOnScreen } from '../../navigation/chatOnScreen.ts';
import { getIt } from '../../services.ts';
import { ChatSpeechMessage } from '../../speech/chat/ChatSpeechMessage.ts';

type Rows = readonly PrivateConversation[];

const timeOf = (row?: PrivateConversation) => row?.lastMessageAt?.getTime() ?? 0;

/** Offers the last messages that are new since the round before to be read aloud. Nothing is new in a first list. */
export function sayWhatLanded(before: Rows, after: Rows): void {
  if (before.length === 0 || !getIt.has('TtsService')) return;
  for (const row of after) {
    const earlier = before.find(({ userId }) => userId === row.userId);
    if (timeOf(row) <= timeOf(earlier) || row.lastMessageFromMe || fromSystem(row)) continue;
    // The open conversation reads all of its messages in their order. Said first, the last would silence the others.
    if (row.userId === privatePeerOnScreen.value) continue;
    void getIt.get('TtsService').speakChatMessage(
      ChatSpeechMessage.of({
        scope: 'private',
        senderName: row.displayName,
        text: row.lastMessage,
        carriesMedia: row.lastMessageHasImage,
        isCall: row.lastMessageKind === 'call',
        id: row.lastMessageId,
        peerId: row.userId,
      }),
    );
  }
}
