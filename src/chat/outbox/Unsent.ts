import { readInt, readObject, readText } from '../../host/readers.ts';
import { type ConversationId, readConversationId } from '../../messages/ConversationId.ts';

interface Words {
  /** Its own among all of the account's. A text is sent under it, on every try. */
  readonly clientKey: string;
  readonly conversation: ConversationId;
  readonly text: string;
  /** In milliseconds. No two share one, so it also gives their order. */
  readonly writtenAt: number;
}

export interface UnsentText extends Words {
  readonly kind: 'text';
  readonly replyToId: number | null;
  readonly quotedText: string | null;
  /** Tapped and not typed: it never goes into the draft. */
  readonly isPrepared: boolean;
  /** The newest message that was listed when it was written. */
  readonly writtenAfter: number;
  /** The server failed over it and may have taken it all the same. It was given back, and is not sent by itself. */
  readonly isInDoubt: boolean;
}

export interface UnsentEdit extends Words {
  readonly kind: 'edit';
  readonly messageId: number;
}

/** What a person wrote and the server has not taken yet, as it is stored. */
export type Unsent = UnsentText | UnsentEdit;

export function readUnsent(stored: unknown): Unsent | null {
  const json = readObject(stored) ?? {};
  const clientKey = readText(json.clientKey);
  const conversation = readConversationId(json.conversation);
  const text = readText(json.text);
  if (!clientKey || !conversation || !text) return null;
  const words = { clientKey, conversation, text, writtenAt: readInt(json.writtenAt) ?? 0 };
  if (json.kind === 'edit') return { ...words, kind: 'edit', messageId: readInt(json.messageId) ?? 0 };
  return {
    ...words,
    kind: 'text',
    replyToId: readInt(json.replyToId) ?? null,
    quotedText: readText(json.quotedText) ?? null,
    isPrepared: json.isPrepared === true,
    writtenAfter: readInt(json.writtenAfter) ?? 0,
    isInDoubt: json.isInDoubt === true,
  };
}
