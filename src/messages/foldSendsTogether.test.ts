/*
 * Folds short lists of messages and compares only how many messages each entry holds. Each row
 * states just what differs from a picture without words.
 */
import { expect, it } from 'vitest';
import { aMessage } from './ChatMessage.fixture.ts';
import type { ChatMessage } from './ChatMessage.ts';
import { foldSendsTogether } from './foldSendsTogether.ts';
import { mediaOf } from './mediaOf.ts';

const keyed = { groupKey: 's1' };
const after = (seconds: number) => ({ at: new Date(seconds * 1000) });

// In the row about a minute, 0, 60 and 120 s join because each is measured from the one before.
// 181 s is 61 s later and starts anew, and a message without a time joins nothing.
it.each<[string, Partial<ChatMessage>[], number[]]>([
  ['eleven of one send', Array(11).fill(keyed), [10, 1]],
  ['one key, whatever else', [keyed, { ...keyed, isTimed: true, ...after(900) }], [2]],
  ['with and without a key', [keyed, {}, { groupKey: 's2' }], [1, 1, 1]],
  ['a deleted one between', [keyed, { ...keyed, deleted: true }, keyed], [1, 1, 1]],
  ['two senders', [keyed, { ...keyed, senderId: 9 }], [1, 1]],
  ['a minute apart at most', [after(0), after(60), after(120), after(181), { at: null }], [3, 1, 1]],
  ['one caption at most', [{ body: 'Gate' }, {}, { body: 'Fence' }], [2, 1]],
  ['no picture for one look', [{}, { media: { ...mediaOf(aMessage()), protection: 'viewOnce' } }], [1, 1]],
  ['only plain pictures', [{}, { isTimed: true }, {}, { hasImage: false }], [1, 1, 1, 1]],
])('%s', (_, pictures, sizes) => {
  // The row's own fields come last, so that they win over the shared ones.
  const messages = pictures.map((one, id) => aMessage({ id, hasImage: true, body: '', ...one }));
  expect(foldSendsTogether(messages).map((entry) => entry.messages.length)).toEqual(sizes);
});
