import { charactersOf } from '../../ui/charactersOf.ts';

export interface TextPart {
  /** Where it begins in the whole text. */
  readonly at: number;
  readonly text: string;
  readonly isMarked: boolean;
}

/** In one text. A single letter stands thousands of times in a long one, and each mark costs a slow phone time. */
export const mostMarks = 50;

/** Cuts a text where the words stand in it, in whatever letter case. What follows the last mark stays whole. */
export function markedParts(text: string, words: string, most = mostMarks): TextPart[] {
  const parts: TextPart[] = [];
  let done = 0;
  const take = (end: number, isMarked: boolean) => {
    if (end <= done) return;
    parts.push({ at: done, text: text.slice(done, end), isMarked });
    done = end;
  };
  for (const [start, end] of hitsIn(text, words.trim(), most)) {
    take(start, false);
    take(end, true);
  }
  take(text.length, false);
  return parts;
}

/** Each hit is widened to whole characters: an emoji keeps its skin tone, a letter its accent. */
function hitsIn(text: string, words: string, most: number): [start: number, end: number][] {
  if (!words) return [];
  // Searching a lower-cased copy would not do: some letters grow by it, and every later place shifts.
  const pattern = new RegExp(words.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&'), 'giu');
  const whole = charactersOf(text);
  const first = [...text.matchAll(pattern)].slice(0, most);
  return first.map(({ 0: hit, index }) => {
    const last = whole.containing(index + hit.length - 1);
    return [whole.containing(index)?.index ?? index, last ? last.index + last.segment.length : text.length];
  });
}
