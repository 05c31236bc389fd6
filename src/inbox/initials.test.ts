/*
 * Covers names that are blank, of one letter, unevenly spaced, begun by a joined emoji or followed
 * by a note in brackets.
 */
import { expect, it } from 'vitest';
import { initials } from './initials.ts';

it('takes two whole letters of a name', () => {
  const names = ['  ', 'x', 'maria', ' anna de  vries', '👩‍🚒 Lee', 'Amara Okafor (Guest)'];
  expect(names.map(initials)).toEqual(['?', 'X', 'MA', 'AV', '👩‍🚒L', 'AO']);
});
