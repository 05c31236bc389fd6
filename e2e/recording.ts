import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { putAFinger } from './hands.ts';
import { middleOf } from './locating.ts';
import { openMicrophones } from './sound.ts';

/** What people do with voice notes in a conversation. */

const microphone = (page: Page) =>
  page.getByRole('button', { name: 'Hold to record a voice message', exact: true });

export const notes = (page: Page) => page.getByRole('group', { name: 'Voice message' });

/** A finger on the microphone, until its clock has come so far. */
export async function speak(page: Page, until: RegExp) {
  const openBefore = await openMicrophones(page);
  // Its page may still be sliding in.
  await microphone(page).hover({ trial: true });
  const finger = await putAFinger(page, await middleOf(microphone(page)));
  await microphone(page).getByText(until).waitFor();
  expect(await openMicrophones(page)).toBe(openBefore + 1);
  return { slideAway: () => finger.slideBy(-120, 0), letGo: finger.lift };
}
