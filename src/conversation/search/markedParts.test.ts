/*
 * Checks markedParts by writing marked parts in brackets and joining them all, which also proves
 * that no text is lost.
 */
import { expect, it } from 'vitest';
import { markedParts } from './markedParts.ts';

// "İ" grows when lower-cased, which would shift later places.
it.each([
  ['Rope and more rope', ' ROPE ', '[Rope] and more [rope]'],
  ['aaa', 'aa', '[aa]a'],
  ['İİ gate', 'gate', 'İİ [gate]'],
  ['1+1 (or 11) a-b', '1+1 (or 11) a-', '[1+1 (or 11) a-]b'],
  ['Done 👍🏽!', '👍', 'Done [👍🏽]!'],
  ['as it is', ' ', 'as it is'],
])('marks in "%s" where "%s" stands', (text, words, marked) => {
  const parts = markedParts(text, words).map((part) => (part.isMarked ? `[${part.text}]` : part.text));
  expect(parts.join('')).toBe(marked);
});
