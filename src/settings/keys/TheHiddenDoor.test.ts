/*
 * Checks TheHiddenDoor with times handed to it, so nothing has to wait.
 */
import { expect, it } from 'vitest';
import { TheHiddenDoor } from './TheHiddenDoor.ts';

it('opens at the tenth quick tap, and begins anew after that or after a pause', () => {
  const door = new TheHiddenDoor();
  let now = 0;
  const taps = (count: number) =>
    Array.from({ length: count }, () => {
      now += 2000;
      return door.tap(now);
    });
  const run = [null, null, null, null, 5, 4, 3, 2, 1, 0];
  expect(taps(19)).toEqual([...run, ...run.slice(0, 9)]);
  // With the 2000 added by the next tap the gap is 2001, just past the limit, so the nine taps
  // counted so far are forgotten.
  now += 1;
  expect(taps(10)).toEqual(run);
});
