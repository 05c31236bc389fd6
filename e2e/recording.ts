import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { openMicrophones } from './sound.ts';

/** What people do with voice notes in a conversation. */

const microphone = (page: Page) =>
  page.getByRole('button', { name: 'Hold to record a voice message', exact: true });

export const notes = (page: Page) => page.getByRole('group', { name: 'Voice message' });

/** A finger on the microphone, until its clock has come so far. */
export async function speak(page: Page, until: RegExp) {
  const devTools = await page.context().newCDPSession(page);
  const openBefore = await openMicrophones(page);
  // Its page may still be sliding in.
  await microphone(page).hover({ trial: true });
  const box = (await microphone(page).boundingBox()) ?? expect.fail('There is no microphone.');
  const at = (away: number) => [{ x: box.x + box.width / 2 - away, y: box.y + box.height / 2 }];
  await devTools.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: at(0) });
  await microphone(page).getByText(until).waitFor();
  expect(await openMicrophones(page)).toBe(openBefore + 1);
  return {
    slideAway: () => devTools.send('Input.dispatchTouchEvent', { type: 'touchMove', touchPoints: at(120) }),
    letGo: () => devTools.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] }),
  };
}
