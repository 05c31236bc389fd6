/*
 * Checks how a search text finds people by name and by handle.
 */
import { expect, it } from 'vitest';
import { readPeerCard } from '../messages/PeerCard.ts';
import { peopleMatching } from './peopleMatching.ts';

/**
 * 'doc' is the first one's handle and also part of the second one's name, which tells the two ways
 * of matching apart.
 */
const people = [
  { user_id: 1, display_name: 'Mei Chen', handle: 'doc' },
  { user_id: 2, display_name: 'Jon Murdoch', handle: '' },
].flatMap((json) => readPeerCard(json) ?? []);

// Blanks around the text and capitals do not matter. A leading @ searches the handles alone, so a
// bare one leaves out the person whose handle is empty.
it.each([
  [' ', [1, 2]],
  [' DOC', [1, 2]],
  ['@do', [1]],
  ['@', [1]],
  ['@mei', []],
])('"%s" finds %j', (search, ids) => {
  expect(peopleMatching(people, search).map(({ userId }) => userId)).toEqual(ids);
});
