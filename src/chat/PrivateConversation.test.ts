/*
 * Checks how conversation rows are read, looked up, removed and sorted. All tests share one list,
 * which works because the functions return new arrays instead of sorting or editing it in place.
 */
import { expect, it } from 'vitest';
import {
  peerOf,
  pinnedIn,
  readPrivateConversations,
  waitingIn,
  withoutIn,
  withTheSystemThread,
} from './PrivateConversation.ts';

/**
 * The system's row has the same `user_id` as a colleague, 2, so only `peer` tells them apart.
 */
const rows = readPrivateConversations([
  { user_id: 2, unread: 5, last_message_at: '2026-03-05T10:00:00Z', system_name: 'Not a system' },
  { user_id: 3, last_message: 'CORVANE-SOS\nMei' },
  { user_id: 'broken' },
  { user_id: 2, peer: 'system:4', system_name: ' Dispatch ', unread: 1 },
  { user_id: 4, pinned: true, last_message_at: '2026-03-05T09:00:00Z' },
  { user_id: 5, last_message_at: '2026-03-05T11:00:00Z' },
]);
const row = (peer: number | 'system') =>
  rows.find((one) => peerOf(one) === peer) ?? expect.fail('No such row.');

it('puts the system first, skips what cannot be read, and adds a system row only where there is none', () => {
  expect(rows.map(peerOf)).toEqual(['system', 2, 3, 4, 5]);
  expect([row('system').displayName, row(2).displayName, row(3).lastMessage]).toEqual([
    'Dispatch',
    'Member',
    'Asked for help',
  ]);
  // `toBe` asks for the very same array, not an equal copy.
  expect(withTheSystemThread(rows, true)).toBe(rows);
  expect(withTheSystemThread([], false)).toEqual([]);
  expect(withTheSystemThread([row(2)], true)).toMatchObject([
    { displayName: 'System messages' },
    { userId: 2 },
  ]);
});

it("never takes the system's row for that of a colleague with the same id", () => {
  expect([waitingIn(rows, 2), waitingIn(rows, 'system'), waitingIn(rows, 9)]).toEqual([5, 1, 0]);
  expect(withoutIn(rows, row(2)).map(peerOf)).toEqual(['system', 3, 4, 5]);
  expect(withoutIn(rows, row('system')).map(peerOf)).toEqual([2, 3, 4, 5]);
});

it('sorts pinned rows up and newest first, also around a row without a time', () => {
  // Rows 2 and 4 are pinned now, 10:00 before 09:00. Row 5 is newer but unpinned, and row 3 counts
  // as time 0. The system leads without being pinned.
  expect(pinnedIn(rows, row(2), true).map(peerOf)).toEqual(['system', 2, 4, 5, 3]);
  expect(pinnedIn(rows, row(4), false).map(peerOf)).toEqual(['system', 5, 2, 4, 3]);
});
