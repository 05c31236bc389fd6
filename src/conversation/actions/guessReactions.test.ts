/*
 * Checks the guessed reactions with the account's user id set to 7 in the shared `MyAccount`.
 */
import { expect, it } from 'vitest';
import { MyAccount } from '../../account/profile/MyAccount.ts';
import { guessReactions } from './guessReactions.ts';

const people = (...ids: number[]) => ids.map((id) => ({ id, name: '', hasAvatar: false, emoji: '' }));

it('moves my count and my face from one mark to another, and counts the same mark once', () => {
  const { standing } = MyAccount.instance;
  standing.next({ ...standing.value, userId: 7 });
  const before = [
    { emoji: '👍', count: 2, mine: true, people: people(1, 7) },
    { emoji: '🔥', count: 3, mine: false, people: people(2, 3, 4) },
  ];
  // The thumb falls from 2 to 1 and loses face 7. The fire rises from 3 to 4, and face 7 goes in
  // front and pushes out face 4.
  const after = guessReactions(before, '🔥', []);
  expect(after).toEqual([
    { emoji: '👍', count: 1, mine: false, people: people(1) },
    { emoji: '🔥', count: 4, mine: true, people: people(7, 2, 3) },
  ]);
  // Taken off and added again, the count goes 4, 3, 4.
  expect(guessReactions(after, '🔥', [])).toEqual(after);
  expect(guessReactions(guessReactions([], '✅', []), '', [])).toEqual([]);
});
