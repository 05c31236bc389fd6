import { cardInWords } from './cardInWords.ts';
import type { MessageKind } from './contentOf.ts';
import { messageKinds } from './messageKinds.ts';

/** Names a message where it is not drawn: by its card or its words, else by what it is. */
export function inOneLine(text: string, kind: MessageKind): string {
  return cardInWords(text) || text.trim().replaceAll('\n', ' ') || messageKinds[kind].name;
}
