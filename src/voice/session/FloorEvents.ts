import { SessionPart } from '../../channel/session/SessionPart.ts';

/** What the voice service tells of the floor: who speaks, who stopped, and what became of this person's press. */
export class FloorEvents extends SessionPart {
  memberPushed(_payload: unknown): void {}

  memberReleased(_payload: unknown): void {}

  floorGranted(_payload: unknown): void {}

  floorBusy(_payload: unknown): void {}

  floorDenied(_payload: unknown): void {}

  floorReleased(_payload: unknown): void {}

  /** Somebody who ranks higher speaks now. */
  floorTaken(_payload: unknown): void {}

  /** This person's rank is another one. */
  standingChanged(_payload: unknown): void {}

  /** Who has the floor by what the service says when it is asked for everything. */
  applyFloorHolderFromState(_holder: unknown): void {}
}

/** A priority as services write it; nothing readable is the lowest. */
export function readTalkPriority(value: unknown): number {
  const number = typeof value === 'string' && /^\s*[+-]?\d+\s*$/.test(value) ? Number(value) : value;
  return typeof number === 'number' && Number.isFinite(number) ? Math.trunc(number) : 0;
}
