/*
 * Pins down how loosely shaped server answers are read into a floor state: the answer to a press,
 * the answer to a release, which room an event is about, and why a holder ranks higher. The
 * payloads come as booleans, strings or objects with varying field names.
 */
import { describe, expect, it } from 'vitest';
import { PttFloorControlState } from './PttFloorControlState.ts';

const asked = { name: 'Kim', requestId: 'floor-1', room: 'harbour' };

describe('the answer to a press', () => {
  // Each row is an answer and the fields that must come of it. An empty object counts as granted,
  // while a code of 'ptt_not_allowed' wins over a status of 'granted'. In the last row 'high' is
  // no number, so `priority` is taken instead, and 3.9 becomes 3.
  it.each<[unknown, Partial<PttFloorControlState>]>([
    [true, { status: 'granted', local: true, ...asked }],
    [{ result: 'OK' }, { status: 'granted', local: true }],
    [{ decision: true }, { status: 'granted', local: true }],
    [{}, { status: 'granted', local: true }],
    [
      { ok: true, floor_id: '7' },
      { status: 'granted', local: true },
    ],
    // Nobody speaks who was not let.
    [false, { status: 'denied', reasonCode: 'floor_denied', local: true, ...asked }],
    [{ ok: false }, { status: 'denied', reasonCode: 'floor_denied', local: false }],
    // Somebody else has it, and is not called by this person's name.
    [{ status: 'busy' }, { status: 'busy', local: false, name: null }],
    [
      { ok: false, error: 'no_session' },
      { status: 'denied', reasonCode: 'no_session' },
    ],
    [
      { ok: false, status: 'timeout' },
      { status: 'timeout', local: true },
    ],
    [
      { status: 'denied', reason: 'policy_denied' },
      { status: 'denied', local: false },
    ],
    [
      { status: 'granted', code: 'ptt_not_allowed' },
      { status: 'denied', local: true },
    ],
    [
      { status: 'busy', holder_priority: ' 205 ', because: 'team', speaker_name: ' Ada ', socket_id: 'ada' },
      {
        status: 'busy',
        local: false,
        name: 'Ada',
        holderPriority: 205,
        holderSocketId: 'ada',
        rankReason: 'team',
      },
    ],
    [{ holder_priority: 'high', priority: 3.9 }, { holderPriority: 3 }],
  ])('%j', (answer, expected) => {
    // `toMatchObject` compares only the fields that a row names; the others may hold anything.
    expect(PttFloorControlState.fromPressAck(answer, asked)).toMatchObject(expected);
  });

  it('tells whether the person may not talk at all', () => {
    // Goes through `fromPressAck` first, so the code is tested as it arrives from the server.
    const refused = (answer: unknown) =>
      PttFloorControlState.refusedTheRightToTalk(PttFloorControlState.fromPressAck(answer, asked));
    expect(refused({ status: 'denied', code: 'ptt_not_allowed' })).toBe(true);
    // Being denied is not enough: this refusal is for the one press, not for the right to talk.
    expect(refused({ status: 'denied', code: 'floor_denied' })).toBe(false);
  });
});

it('takes a release as done, whatever else the answer says', () => {
  // Even `ok: false` gives 'released', but a status of 'idle' is kept.
  expect(PttFloorControlState.fromReleaseAck({ ok: false }, asked)).toMatchObject({ status: 'released' });
  expect(PttFloorControlState.fromReleaseAck({ status: 'idle' }, asked)).toMatchObject({ status: 'idle' });
});

it('knows which events are about this room', () => {
  // The spaces around the default room are there on purpose: ' harbour' must match ' harbour ' all
  // the same.
  const matches = (payload: unknown, room = ' harbour ') =>
    PttFloorControlState.payloadMatchesRoom(payload, room);
  // A payload that names no room matches, and so does a bare string. One whose channel id is 7
  // does not.
  expect(
    [{ channel: ' harbour' }, {}, 'anything', { channel_id: 7 }].map((payload) => matches(payload)),
  ).toEqual([true, true, true, false]);
  // With a blank room, an event that names another room matches too.
  expect(matches({ room: 'kitchen' }, ' ')).toBe(true);
});

it('knows why the holder outranks the person', () => {
  // Starts from `idle` and sets just the three fields that the reason depends on.
  const because = (mine: number | null, holders: number, reasonCode: string | null = null) =>
    PttFloorControlState.outrankedBecause({
      ...PttFloorControlState.idle,
      myPriority: mine,
      holderPriority: holders,
      reasonCode,
    });
  // The holder has to be above the person: 310 over 205 gives 'team' and 209 over 205 gives
  // 'person', but 205 against 310 gives 'neither'. So does an unknown rank of one's own.
  expect([because(205, 310), because(205, 209), because(310, 205), because(null, 310)]).toEqual([
    'team',
    'person',
    'neither',
    'neither',
  ]);
  // Somebody in distress is above every rank.
  expect([because(205, 10_000), because(205, 999, 'sos_priority_active')]).toEqual(['neither', 'neither']);
});
