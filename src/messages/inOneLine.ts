import { beginningOf } from '../ui/texts/beginningOf.ts';
import { cardInWords } from './cardInWords.ts';
import type { MessageKind } from './contentOf.ts';
import { messageKinds } from './messageKinds.ts';

/** In characters: no screen has room for more. Whole messages in some scripts would take a browser half a minute. */
const longestLine = 200;

/** Names a message where it is not drawn: by its card or the beginning of its words, else by what it is. */
export function inOneLine(text: string, kind: MessageKind): string {
  const words = text.trim().replaceAll('\n', ' ');
  return cardInWords(text) || beginningOf(words, longestLine) || messageKinds[kind].name;
}
