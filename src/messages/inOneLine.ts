import type { ChatAttachmentKind } from './ChatAttachment.ts';
import { cardInWords } from './cardInWords.ts';

const withoutWords: Record<ChatAttachmentKind, string> = {
  image: 'Photo',
  video: 'Video',
  file: 'File',
  voice: 'Voice message',
};
const kinds = new Map(Object.entries(withoutWords));

/** Names a message where it is not drawn: by its card or its words, else by what it holds. */
export function inOneLine(text: string, kind: string): string {
  return cardInWords(text) || text.trim().replaceAll('\n', ' ') || (kinds.get(kind) ?? '');
}
