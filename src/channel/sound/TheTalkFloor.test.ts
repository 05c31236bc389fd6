/*
 * Puts made-up floor states and surroundings to the three questions of `TheTalkFloor` and compares
 * the answers as one row. A helper lays a status and a few fields over the idle floor, so that a
 * row of the table names just what differs. The table asks for a person who may speak; the last
 * test asks for one who may not, the only case in which a bare name blocks.
 */
import { expect, it } from 'vitest';
import { PttFloorControlState, type PttFloorStatus } from '../PttFloorControlState.ts';
import { TheTalkFloor } from './TheTalkFloor.ts';

/**
 * Somebody on a channel to whom nobody whispers: from here it hangs on `local` alone whether the
 * floor concerns somebody else.
 */
const around = { joined: true, speaker: '', whisperedTo: false };

function floor(status: PttFloorStatus, more: Partial<PttFloorControlState> = {}): PttFloorControlState {
  return { ...PttFloorControlState.idle, status, ...more };
}

const mine = { local: true };
/**
 * The smaller number is the lower rank. 204 is less than 305, so this person may talk over the
 * holder; 305 against 305 further down gives no such right.
 */
const lower = { myPriority: 305, holderPriority: 204 };
const forAnSos = { reasonCode: PttFloorControlState.forAnSos };
const equal = { myPriority: 305, holderPriority: 305 };

it.each<
  [string, PttFloorControlState, Partial<typeof around>, cutIn: boolean, blocked: boolean, after: boolean]
>([
  ['somebody of a lower rank speaks', floor('granted', lower), {}, true, false, true],
  ['somebody of the same rank speaks', floor('busy', equal), {}, false, true, false],
  ['somebody is heard for their SOS', floor('busy', forAnSos), {}, true, false, true],
  ['nobody knows the ranks', floor('busy'), {}, false, true, false],
  ['this person speaks', floor('granted', mine), {}, false, false, true],
  ['their own press was told that somebody speaks', floor('busy', mine), {}, false, false, true],
  ['somebody whispers to this person', floor('busy', equal), { whisperedTo: true }, false, false, false],
  ['no channel is joined', floor('busy', lower), { joined: false }, false, false, true],
  ['a speaker is only known by name', floor('idle', equal), { speaker: 'Ada' }, false, false, true],
  [
    'a speaker of a lower rank is only known by name',
    floor('released', lower),
    { speaker: 'Ada' },
    true,
    false,
    true,
  ],
  ['the connection is lost', floor('reconnecting', lower), { speaker: 'Ada' }, false, false, false],
])('knows what the talk button may do when %s', (_when, now, more, cutIn, blocked, after) => {
  const surroundings = { ...around, ...more };
  // With `true` for `maySpeak` the name is blanked before the block is judged, so 'Ada' on an idle
  // floor gives false here.
  expect([
    TheTalkFloor.mayCutInOnSomebodySpeaking(now, surroundings),
    TheTalkFloor.blockedBySomebodySpeaking(now, surroundings, true),
    TheTalkFloor.afterTheFloorChanged(now),
  ]).toEqual([cutIn, blocked, after]);
});

it('is blocked by a name alone when this person may not speak anyway', () => {
  const named = { ...around, speaker: 'Ada' };
  expect(TheTalkFloor.blockedBySomebodySpeaking(floor('idle'), named, false)).toBe(true);
  expect(TheTalkFloor.blockedBySomebodySpeaking(floor('idle'), around, false)).toBe(false);
});
