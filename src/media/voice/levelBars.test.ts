/*
 * Checks that a recording's samples shrink to 56 digits and stretch or shrink again to the bars on
 * screen, and that the loudness meter tells one value for each full tenth of a second.
 */
import { expect, it } from 'vitest';
import { barsAcross, barsFrom, fitBars, readLevels } from './levelBars.ts';
import { loudnessMeter } from './recording/loudness.ts';

it('writes the shape of a recording in 56 digits, whatever its length', () => {
  expect(barsFrom([])).toBe('');
  expect(barsFrom([40, 40.9, 40.2])).toBe('4'.repeat(56));
  expect(barsFrom([10, 20, 30, 40, 50, 60, 70, 80, 90, 100])).toMatch(/^(?=\d{56}$)0+1+2+3+4+5+6+7+8+9+$/);
  // 224,000 samples make 4,000 to a digit, so the loud first 56,000 fill exactly 14 digits.
  const hours = Array.from({ length: 224_000 }, (_, index) => (index < 56_000 ? 60 : 12));
  expect(barsFrom(hours)).toBe('9'.repeat(14) + '0'.repeat(42));
});

it('fits a written shape to the room there is', () => {
  expect(fitBars(readLevels('01234 <b>56789'), barsAcross(182)).join('')).toBe(
    '000111122233334444555666677788889999',
  );
  expect(fitBars(readLevels('0099'), 2)).toEqual([0, 9]);
  expect(fitBars(readLevels('none'), 36)).toEqual([]);
});

it('measures the peak of each tenth of a second, across the pieces in which sound comes', () => {
  const told: number[] = [];
  const measure = loudnessMeter((loudness) => told.push(Math.round(loudness)));
  // At 1000 samples a second, index 99 is the last of the first tenth. The peak is negative, and
  // its piece of 30 reaches into the next tenth.
  const sound = new Float32Array(450);
  sound.set([-(10 ** (-10 / 20))], 99);
  sound.set([1], 200);
  sound.set([0.0001], 350);
  for (let at = 0; at < sound.length; at += 30) measure(sound.subarray(at, at + 30), 1000);
  expect(told).toEqual([56, 0, 66, 0]);
});
