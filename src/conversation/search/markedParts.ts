import { charactersOf } from '../../ui/charactersOf.ts';

export interface TextPart {
  /** Where it begins in the whole text. */
  readonly at: number;
  readonly text: string;
  readonly isMarked: boolean;
}

/** Cuts a text where the words stand in it, in whatever letter case. */
export function markedParts(text: string, words: string): TextPart[] {
  const parts: TextPart[] = [];
  let done = 0;
  const take = (end: number, isMarked: boolean) => {
    if (end <= done) return;
    parts.push({ at: done, text: text.slice(done, end), isMarked });
    done = end;
  };
  for (const [start, end] of hitsIn(text, words.trim())) {
    take(start, false);
    take(end, true);
  }
  take(text.length, false);
  return parts;
}

/** Each hit is widened to whole characters: an emoji keeps its skin tone, a letter its accent. */
function hitsIn(text: string, words: string): [start: number, end: number][] {
  if (!words) return [];
  // Searching a lower-cased copy would not do: some letters grow by it, and every later place shifts.
  const pattern = new RegExp(words.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&'), 'giu');
  const whole = charactersOf(text);
  return [...text.matchAll(pattern)].map(({ 0: hit, index }) => {
    const last = whole.containing(index + hit.length - 1);
    return [whole.containing(index)?.index ?? index, last ? last.index + last.segment.length : text.length];
  });
}
