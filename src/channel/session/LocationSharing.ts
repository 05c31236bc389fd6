import type { Position } from './SessionHooks.ts';
import { SessionPart } from './SessionPart.ts';

/** Where this person is, for the channel, and where the others are. */
export class LocationSharing extends SessionPart {
  sendLocation(_position: Position): void {}

  /** Says nothing when something speaks against it. */
  async sharePositionIfEverythingAllows(): Promise<void> {}

  locationArrived(_payload: unknown): void {}
}
