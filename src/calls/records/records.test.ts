/*
 * Checks how raw call data is read into records, merged into a history and put into words, plus
 * how a voice link is graded. Plain objects go in at one end and the finished record, list or text
 * is compared at the other, so no server or page is needed. Most inputs mix good entries with
 * broken ones to pin down what is skipped and what spoils the whole. The directory of names is
 * shared state, which the test that fills it empties again.
 */
import { expect, it, onTestFinished } from 'vitest';
import { DirectoryNames } from '../../messages/DirectoryNames.ts';
import { mergeCallHistory } from '../mergeCallHistory.ts';
import { callQualityFrom } from '../voice/callQualityFrom.ts';
import { callHistoryPageFrom } from './CallHistoryPage.ts';
import { CallLogEntry } from './CallLogEntry.ts';
import { CallState } from './CallState.ts';
import { callDayGroup, callRowTime, callWhen, groupParticipantSummary } from './callLogWords.ts';

/**
 * The 7 in front is no participant and has to be skipped without spoiling the call. A call that
 * can't be read at all comes back as null and fails the test here.
 */
const group = (...states: string[]) =>
  CallState.fromJson({
    is_group: true,
    peer_link: ' weak ',
    participants: [7, ...states.map((state) => ({ state }))],
  }) ?? expect.unreachable();

it('knows who is on a group call, also after it was written down', () => {
  // A state counts only in its exact spelling, so 'JOINED' leaves the first call at 0 and still
  // waiting. One who has joined ends the waiting, but it takes two before anybody counts as being
  // on the call.
  const calls = [group('ringing', 'JOINED'), group('joined', 'ringing'), group('joined', 'joined')];
  expect(
    calls.map((call) => [CallState.waitingForTheFirst(call), CallState.anybodyIsOn(call), call.onCallCount]),
  ).toEqual([
    [true, false, 0],
    [false, false, 1],
    [false, true, 2],
  ]);
  // The link is trimmed when read but isn't written down, so it is null after the round trip while
  // the rest survives.
  const call = group('joined', 'declined');
  expect(call.peerLink).toBe('weak');
  expect(CallState.fromJson(CallState.toJson(call))).toEqual({ ...call, peerLink: null });
  expect(CallState.fromJson({ participants: 'none' })).toBeNull();
});

it('reads a page of the history whole or not at all', () => {
  // Peers with the id 0 or without any data can't be called back, which leaves 3. An entry that is
  // no object, like 'noise', is passed over.
  const row = { kind: 'group', peers: [{ user_id: 3 }, { user_id: 0 }, null] };
  const { entries } = callHistoryPageFrom({ calls: [row, 'noise'] });
  expect(entries.map(CallLogEntry.callablePeerIds)).toEqual([[3]]);
  // An id of the wrong type costs the whole page, the good row and the 7 to go on from included.
  const unreadable = { calls: [row, { peer_id: '3' }], has_more: true, next_before_id: 7 };
  expect(callHistoryPageFrom(unreadable)).toEqual({ entries: [], nextBeforeId: null });
});

it('repeats no row at a refresh, also none without an id', () => {
  // Rows without an id can't be told apart by it. The two blank ones of the first list both stay,
  // the two of the second are recognised as the same, and of eight rows five remain.
  const rows = (...ids: string[]) => ids.map((call_id) => CallLogEntry.fromJson({ call_id, peer_id: 2 }));
  const merged = mergeCallHistory(rows('new', '', 'a', ''), rows('', 'a', '', 'old'));
  expect(merged.map(({ callId }) => callId)).toEqual(['new', '', 'a', '', 'old']);
});

it.each([
  [new Date(2025, 2, 31, 0, 5), 'Today', 'Today 00:05', '00:05'],
  [new Date(2025, 2, 30, 23, 59), 'Yesterday', 'Yesterday 23:59', '23:59'],
  [new Date(2025, 3, 1, 9, 7), '1 Apr', '1 Apr, 09:07', '1 Apr, 09:07'],
  [new Date(2024, 2, 5, 9, 7), '5 Mar 2024', '5 Mar 2024, 09:07', '5 Mar 2024, 09:07'],
])('says when a call was (%#)', (at, ...texts) => {
  // Ten minutes past midnight, so that 23:59 is eleven minutes ago and yet "Yesterday": calendar
  // days count, not hours. 1 Apr lies ahead and gets its date, and a call of another year gets the
  // year too. Months count from 0 here.
  const now = new Date(2025, 2, 31, 0, 10);
  expect([callDayGroup(at, now), callWhen(at, now), callRowTime({ at, ago: null }, now)]).toEqual(texts);
});

it('says of a guest that they are one, whoever they call themselves', () => {
  DirectoryNames.instance.rememberAll([{ id: 4, name: 'Amara', handle: '', role: 'Guest' }]);
  // The directory outlives a test, so it is emptied even when the expectation below fails.
  onTestFinished(() => DirectoryNames.instance.clear());
  const call = { peer_id: 4, peer_name: 'Amara' };
  const names = [CallState.fromJson(call)?.peerName, CallLogEntry.fromJson(call).peerName];
  expect(names).toEqual(['Amara (Guest)', 'Amara (Guest)']);
});

it('rings for somebody without a name to read, too', () => {
  // The character is a filler that looks blank but that trim() leaves alone, so it needs more than
  // a check for an empty name.
  expect(CallState.fromJson({ peer_id: 5, peer_name: '\u3164' })?.peerName).toBe('Someone');
});

it('names the people of a group call', () => {
  // Spreading a string makes each letter a name: 'A ' is one name and one blank, which is dropped.
  // Three are all named, and from four on the first two stand for the rest.
  expect([' ', 'A ', 'ABC', 'ABCD'].map((names) => groupParticipantSummary([...names]))).toEqual([
    'Group call',
    'A',
    'A, B and C',
    'A, B and 2 others',
  ]);
});

it.each([
  ['good', 179, 0, 'good'],
  ['good', 180, 0, 'fair'],
  ['good', 400, 0, 'poor'],
  ['weak', 20, 0, 'poor'],
  ['good', 20, 1, 'poor'],
] as const)(
  'grades a %s link of %i ms after %i failures as %s',
  (quality, roundTripTime, iceFailures, grade) => {
    // The other counts stay neutral, so the grade comes from the varied values alone: 180 ms is
    // already fair, and a weak link or one failure is poor even at 20 ms.
    const counts = { iceFailures, recentReconnects: 0, lastRoundTripMs: null };
    expect(callQualityFrom({ quality, roundTripTime }, counts)).toBe(grade);
  },
);
