import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { openMicrophones } from './sound.ts';
import { eventually } from './steps.ts';

/** What people do and see on a call. */

/** How long it has been going on. */
export const clock = /^\d\d:\d\d/;

export const status = (page: Page, words: string | RegExp) =>
  page.getByTestId('call-status').getByText(words).waitFor();

/** On a phone, a call is answered by sliding up far enough. */
export async function slide(page: Page, by: number): Promise<void> {
  const answer = page.getByRole('button', { name: 'Answer', exact: true });
  const box = (await answer.boundingBox()) ?? expect.fail('There is no slide.');
  const [x, y] = [box.x + box.width / 2, box.y + box.height - 40];
  await page.mouse.move(x, y);
  await page.mouse.down();
  await page.mouse.move(x, y - by, { steps: 4 });
  await page.mouse.up();
}

export async function isOver(page: Page): Promise<void> {
  await page.getByTestId('call-screen').waitFor({ state: 'detached' });
  await page.getByTestId('ongoing-call-bar').waitFor({ state: 'detached' });
  await eventually(() => openMicrophones(page)).toBe(0);
}
