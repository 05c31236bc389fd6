let characters: Intl.Segmenter | undefined;

/** Two letters that stand for somebody without a picture. */
export function initials(name: string): string {
  const [first, ...others] = name.split(/\s+/).filter(Boolean).map(lettersOf);
  if (!first) return '?';
  const last = others.at(-1);
  return (last ? [first[0], last[0]] : first.slice(0, 2)).join('').toUpperCase();
}

/** As people count them: an emoji or an accented letter is one. */
function lettersOf(word: string): string[] {
  // To make one takes longer than to use it.
  characters ??= new Intl.Segmenter();
  return Array.from(characters.segment(word), ({ segment }) => segment);
}
