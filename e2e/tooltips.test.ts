/*
 * Brings up the tooltip of one button first with the pointer and then with the keyboard, and sees
 * it go each time.
 */
import { expect, it } from 'vitest';
import { takesATap } from './locating.ts';
import { arriveAt } from './steps.ts';
import { practice } from './support.ts';

const here = practice({ voice: false });

it('names a button by a tooltip while the pointer rests on it or the keyboard is there, and takes no press', async () => {
  const page = await here.newWindow();
  await arriveAt(page, here.server);
  const button = page.getByRole('button', { name: 'Show password' });
  const tooltip = page.getByText('Show password');

  await button.hover();
  await tooltip.waitFor();
  const [control, text] = [await button.boundingBox(), await tooltip.boundingBox()];
  // A tooltip without a box gives NaN, which is not less than 60, so the check fails instead of
  // passing by chance.
  expect(Math.abs((control?.y ?? 0) - (text?.y ?? Number.NaN))).toBeLessThan(60);
  expect(await takesATap(tooltip)).toBe(false);
  // The pointer has to leave, or it could be what shows the tooltip below.
  await page.mouse.move(0, 0);
  await tooltip.waitFor({ state: 'hidden' });

  for (const key of ['Escape', 'Tab']) {
    await page.getByLabel('Password', { exact: true }).press('Tab');
    await tooltip.waitFor();
    await page.keyboard.press(key);
    await tooltip.waitFor({ state: 'hidden' });
  }
});
