/*
 * Opens two colleagues' profiles from their conversations, blocking one and lifting the block
 * again, and finding the other can't be blocked. Outcomes are read on the page and, for the block
 * list, in the server's own records, which the test also edits before the page loads.
 */
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { personCalled } from '../server/organisation/people.ts';
import { openConversation } from './chatting.ts';
import { arriveAt, isIn, press, sees, signIn } from './steps.ts';
import { practice } from './support.ts';

const here = practice({ voice: false });

async function openProfile(page: Page, name: string): Promise<void> {
  await openConversation(page, name);
  await press(page, 'View profile');
}

it("shows a colleague's card and picture, and blocks only those who don't rank higher", async () => {
  const { organisation } = here.server;
  personCalled(organisation, 'jonas').bio = 'Ask <b>me</b> about ropes.';
  const page = await here.newWindow();
  await arriveAt(page, here.server);
  await signIn(page, 'amara');
  await isIn(page, 'Amara Okafor');

  await openProfile(page, 'Jonas Lindqvist');
  // The tags have to appear as plain characters. Rendered as markup, the bio would read "Ask me
  // about ropes." and this wait would fail.
  await sees(page, 'Ask <b>me</b> about ropes.');
  expect(await page.getByRole('definition').allTextContents()).toEqual([
    'Rescuer',
    'Valley',
    '5 of 10',
    '4 of 10',
  ]);
  await press(page, 'Jonas Lindqvist, picture');
  await page.getByRole('dialog').getByRole('img', { name: 'Jonas Lindqvist' }).waitFor();
  await press(page, 'Close');

  await press(page, 'Block');
  await page.getByRole('button', { name: 'Unblock' }).waitFor();
  expect(organisation.chat.blocked[1]).toEqual([2]);
  await press(page, 'Unblock');
  // Without exact, "Block" would also match inside "Unblock", and the wait would end before the
  // button had changed.
  await page.getByRole('button', { name: 'Block', exact: true }).waitFor();
  expect(organisation.chat.blocked[1]).toEqual([]);

  // Where there is room it is a dialog.
  await page.setViewportSize({ width: 900, height: 800 });
  await page.reload();
  await openProfile(page, 'Mei Chen');
  const dialog = page.getByRole('dialog', { name: 'Profile' });
  await dialog.getByText('their team is ranked above yours').waitFor();
  // count() doesn't wait, so the reason is awaited first; a zero from a dialog still filling would
  // prove nothing.
  expect(await dialog.getByRole('button', { name: 'Block' }).count()).toBe(0);
  await page.keyboard.press('Escape');
  await dialog.waitFor({ state: 'detached' });
});
