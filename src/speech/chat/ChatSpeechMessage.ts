import type { ChatMessageOrigin } from '../../messages/ChatMessage.ts';
import type { ChatScope } from '../../messages/ChatScope.ts';
import type { MessageKind } from '../../messages/contentOf.ts';
import type { EmergencyAlertMark } from '../../messages/EmergencyAlertMark.ts';
import type { MessagePriority } from '../../messages/MessagePriority.ts';

/** What reading aloud has to know of a chat message. */
export interface ChatSpeechMessage {
  readonly scope: ChatScope;
  readonly senderName: string;
  /** 0 for what no colleague wrote. */
  readonly senderId: number;
  readonly text: string;
  readonly mine: boolean;
  readonly deleted: boolean;
  readonly kind: MessageKind;
  readonly origin: ChatMessageOrigin;
  readonly speakRequested: boolean;
  /** The server holds a recording of it. */
  readonly serverSpeech: boolean;
  readonly language: string | null;
  /** The person whom a system's message names. */
  readonly author: string | null;
  readonly priority: MessagePriority;
  readonly expiresAt: Date | null;
  readonly emergencyAlert: EmergencyAlertMark | null;
  readonly topic: string | null;
  /** 0 for none. */
  readonly id: number;
  /** By this, an alert that is in no chat is known again. */
  readonly wakeId: string;
  /** The colleague of a private conversation; 0 in every other. */
  readonly peerId: number;
}

export const ChatSpeechMessage = {
  /** A colleague's plain words, but for what is given. */
  of: (
    fields: Pick<ChatSpeechMessage, 'scope' | 'senderName' | 'text'> & Partial<ChatSpeechMessage>,
  ): ChatSpeechMessage => ({
    senderId: 0,
    mine: false,
    deleted: false,
    kind: 'text',
    origin: 'person',
    speakRequested: false,
    serverSpeech: false,
    language: null,
    author: null,
    priority: 'normal',
    expiresAt: null,
    emergencyAlert: null,
    topic: null,
    id: 0,
    wakeId: '',
    peerId: 0,
    ...fields,
  }),
};
