/*
 * Cuts a message into the pieces that are drawn, in the order of the text. It goes from link to
 * link, hands the words between them to `markedParts`, and keeps in `done` where the last link
 * ended. Each `start` counts in the whole text, not in the stretch.
 */
import { withoutDirectionControls } from '../../../ui/texts/withoutDirectionControls.ts';
import { markedParts, mostMarks } from '../../search/markedParts.ts';
import { WordsAndLinks } from './WordsAndLinks.ts';

export type Piece = { readonly start: number; readonly text: string } & (
  | { readonly kind: 'words' | 'found' }
  | { readonly kind: 'link'; readonly address: string }
);

/** Cuts a text only where it looks different: at its links, and at the searched words outside of them. */
export function piecesOf(text: string, searched: string): Piece[] {
  const pieces: Piece[] = [];
  const addWords = (start: number, end?: number) => {
    // Counted again for each stretch, so that `mostMarks` limits the whole text.
    const marks = pieces.filter(({ kind }) => kind === 'found').length;
    for (const part of markedParts(text.slice(start, end), searched, mostMarks - marks)) {
      pieces.push({ kind: part.isMarked ? 'found' : 'words', start: start + part.at, text: part.text });
    }
  };
  let done = 0;
  for (const { start, end, address } of WordsAndLinks.spansIn(text)) {
    addWords(done, start);
    // Controls are removed only after the cut, because `start` and `end` count in the text as
    // written.
    const written = withoutDirectionControls(text.slice(start, end));
    pieces.push({ kind: 'link', start, text: WordsAndLinks.withItsHost(address, written), address });
    done = end;
  }
  addWords(done);
  return pieces;
}
