import { WordsAndLinks } from './WordsAndLinks.ts';

export type Piece = { readonly start: number; readonly text: string } & (
  | { readonly kind: 'words' | 'found' }
  | { readonly kind: 'link'; readonly address: string }
);

const characters = new Intl.Segmenter();

/** Cuts a text only where it looks different: at its links, and at the searched words outside of them. */
export function piecesOf(text: string, searched: string): Piece[] {
  const pieces: Piece[] = [];
  let done = 0;
  for (const { start, end, address } of WordsAndLinks.spansIn(text)) {
    pieces.push(...wordPieces(text.slice(done, start), done, searched));
    pieces.push({ kind: 'link', start, text: text.slice(start, end), address });
    done = end;
  }
  pieces.push(...wordPieces(text.slice(done), done, searched));
  return pieces.filter((piece) => piece.text !== '');
}

function wordPieces(text: string, offset: number, searched: string): Piece[] {
  const pieces: Piece[] = [];
  let done = 0;
  const take = (kind: 'words' | 'found', end: number) => {
    if (end <= done) return;
    pieces.push({ kind, start: offset + done, text: text.slice(done, end) });
    done = end;
  };
  for (const [start, end] of hitsIn(text, searched.trim())) {
    take('words', start);
    take('found', end);
  }
  take('words', text.length);
  return pieces;
}

/** Each hit is widened to whole characters: an emoji keeps its skin tone, a letter its accent. */
function hitsIn(text: string, searched: string): [start: number, end: number][] {
  if (!searched) return [];
  // Searching a lower-cased copy would not do: some letters grow by it, and every later place shifts.
  const pattern = new RegExp(searched.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&'), 'giu');
  const whole = characters.segment(text);
  return [...text.matchAll(pattern)].map(({ 0: hit, index }) => {
    const last = whole.containing(index + hit.length - 1);
    return [whole.containing(index)?.index ?? index, last ? last.index + last.segment.length : text.length];
  });
}
