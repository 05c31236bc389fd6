export interface TextPart {
  /** Where it begins in the whole text. */
  readonly at: number;
  readonly text: string;
  readonly isMarked: boolean;
}

/** Cuts a text where the words stand in it, in whatever letter case. */
export function markedParts(text: string, words: string): TextPart[] {
  const wanted = words.trim().replace(/[\\^$.*+?()[\]{}|/]/g, '\\$&');
  // Not by comparing in lower case: that changes the length of some letters, and with it every later place.
  const pieces = wanted ? text.split(new RegExp(`(${wanted})`, 'iu')) : [text];
  let end = 0;
  return pieces
    .map((piece, index) => {
      end += piece.length;
      return { at: end - piece.length, text: piece, isMarked: index % 2 === 1 };
    })
    .filter((part) => part.text);
}
