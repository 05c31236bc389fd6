import type { ConversationId } from '../../messages/ConversationId.ts';
import type { MessageKind } from '../../messages/contentOf.ts';
import { inOneLine } from '../../messages/inOneLine.ts';
import { messageKinds } from '../../messages/messageKinds.ts';
import { isOnlyAWordForASystem } from '../../messages/whoSentIt.ts';
import { NoticeRoute } from '../../notifications/NoticeRoute.ts';
import { beginningOf } from '../../ui/texts/beginningOf.ts';

const longestPreview = 60;

/** Somebody else's message, as far as its announcement tells of it. */
export interface NewMessage {
  readonly conversation: ConversationId;
  readonly messageId: number;
  readonly kind: MessageKind;
  readonly text: string;
  /** Null where the server names nobody: a system has no id. */
  readonly senderId: number | null;
  readonly senderName: string;
  readonly fromSystem: boolean;
  readonly systemName: string | null;
  readonly channelName?: string;
}

/** The toast for one chat message. */
export interface ChatNotice {
  /** That a message came, and from whom. */
  readonly what: string;
  /** The beginning of the message, where its kind is told in words. */
  readonly preview: string;
  /** One for each conversation. */
  readonly dedupeKey: string;
  /** Where "Open" leads. */
  readonly route: NoticeRoute;
}

export const ChatNotice = {
  forMessage(message: NewMessage): ChatNotice {
    const { conversation, fromSystem, channelName, kind, text, messageId: at } = message;
    const { scope } = conversation;
    const colleague = scope === 'private' && conversation.peer !== 'system' ? conversation.peer : null;
    const systemName = fromSystem && !isOnlyAWordForASystem(message.systemName) ? message.systemName : null;
    const goesByItsSystem = systemName !== null && isOnlyAWordForASystem(message.senderName);
    const name = (goesByItsSystem ? systemName : message.senderName).trim() || 'Someone';
    return {
      what: sentence(fromSystem && !systemName ? null : name, placeOf(message)),
      preview:
        messageKinds[kind].told === 'thatItCame'
          ? ''
          : beginningOf(inOneLine(text, kind).replace(/\s+/g, ' '), longestPreview),
      dedupeKey: `chat:${scope}:${colleague ?? channelName ?? ''}`,
      route: NoticeRoute.forConversation(conversation, { name: scope === 'private' ? name : '', at }),
    };
  },
};

function sentence(sender: string | null, place: string | null): string {
  if (!sender) return place ? `An automatic message arrived in ${place}.` : 'An automatic message arrived.';
  return place ? `${sender} sent a message in ${place}.` : `${sender} sent you a message.`;
}

function placeOf({ conversation, channelName }: NewMessage): string | null {
  return {
    channel: channelName || 'the channel chat',
    private: null,
    team: 'your team chat',
    branch: 'the branch chat',
    group: 'a group chat',
  }[conversation.scope];
}
