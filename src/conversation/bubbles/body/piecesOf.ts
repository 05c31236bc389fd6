import { withoutDirectionControls } from '../../../ui/texts/withoutDirectionControls.ts';
import { markedParts } from '../../search/markedParts.ts';
import { WordsAndLinks } from './WordsAndLinks.ts';

export type Piece = { readonly start: number; readonly text: string } & (
  | { readonly kind: 'words' | 'found' }
  | { readonly kind: 'link'; readonly address: string }
);

/** Cuts a text only where it looks different: at its links, and at the searched words outside of them. */
export function piecesOf(text: string, searched: string): Piece[] {
  const pieces: Piece[] = [];
  let done = 0;
  for (const { start, end, address } of WordsAndLinks.spansIn(text)) {
    pieces.push(...wordPieces(text.slice(done, start), done, searched));
    const written = withoutDirectionControls(text.slice(start, end));
    pieces.push({ kind: 'link', start, text: WordsAndLinks.withItsHost(address, written), address });
    done = end;
  }
  pieces.push(...wordPieces(text.slice(done), done, searched));
  return pieces;
}

function wordPieces(text: string, offset: number, searched: string): Piece[] {
  return markedParts(text, searched).map((part) => ({
    kind: part.isMarked ? 'found' : 'words',
    start: offset + part.at,
    text: part.text,
  }));
}
