import type { PttFanDirection } from './PttControlsSpeedDial.tsx';

/** How far the open fan reaches down, with the names of its buttons, where it lies along the top. */
const fanHeight = 72;

/** The fan opens downwards where there is room for it beside the talk button, else along the top of its place. */
export function fanFor(place: { width: number; height: number }): {
  direction: PttFanDirection;
  maxExtent: number;
} {
  const roomBelow = place.height - 56;
  if ((place.width - 240) / 2 >= 92 && roomBelow >= 150) {
    return { direction: 'down', maxExtent: Math.min(roomBelow - 52, 150) };
  }
  // Its own button stands before it, and the column of the other actions after it.
  return { direction: 'across', maxExtent: Math.min(Math.max(place.width - 64 - 52, 0), 520) };
}

/** What the open fan takes of the talk button's room. */
export const heightOfTheFan = (place: { width: number; height: number }): number =>
  fanFor(place).direction === 'across' ? fanHeight : 0;
