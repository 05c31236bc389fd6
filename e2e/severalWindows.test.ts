/*
 * Opens several pages of one browser context, which share their storage, and checks that they
 * agree on who is signed in. What is done in one page has to show in the others without a reload.
 * A guest is the exception, and keeps their visit until somebody signs in with an account.
 */
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import {
  arriveAt,
  channelsOf,
  eventually,
  fill,
  isIn,
  openAccount,
  press,
  signIn,
  signOut,
} from './steps.ts';
import { practice } from './support.ts';

const here = practice({ voice: false });

const signInForm = (page: Page) => page.getByLabel('Password', { exact: true }).waitFor();

it('follows whoever signs in, goes on as somebody else or signs out in another window', async () => {
  const one = await here.newWindow();
  await arriveAt(one, here.server);
  await signIn(one, 'amara');
  await isIn(one, 'Amara Okafor');
  // A new page of the same context finds the session there. A new context would begin empty.
  const other = await one.context().newPage();
  await other.goto(here.server.origin);
  await isIn(other, 'Amara Okafor');

  await openAccount(one);
  await press(one, 'Add account');
  await one.getByRole('button', { name: /^Back to / }).waitFor();
  await signIn(one, 'mei');
  await isIn(other, 'Mei Chen');
  await eventually(() => channelsOf(other)).toContain('Medics');

  await openAccount(one);
  await press(one, /^Settings/);
  await one.getByText('Dark mode').click();
  await eventually(() => other.evaluate(() => document.documentElement.dataset.theme)).toBe('light');
  await one.goBack();

  // This ends Mei's session from the other window. Amara's was kept when the second account was
  // added, so both windows fall back to her, and the next sign-out leaves nobody.
  await signOut(other);
  await isIn(one, 'Amara Okafor');
  await signOut(one);
  await signInForm(other);
  expect(here.server.organisation.sessions).toEqual([]);
  await signIn(one, 'mei');
  await isIn(other, 'Mei Chen');
});

it('leaves a guest where they are, until somebody signs in', async () => {
  const other = await here.newWindow();
  await arriveAt(other, here.server);
  const guest = await other.context().newPage();
  await guest.goto(here.server.origin);
  await press(guest, /^Visit Tarnfell as a guest/);
  await fill(guest, { 'Your name': 'Noor' });
  await press(guest, 'Start your visit');
  await isIn(guest, 'Noor');
  const { sessions } = here.server.organisation;
  // Copied, because the server may change its own array, and comparing that with itself would
  // prove nothing.
  const before = [...sessions];

  const third = await other.context().newPage();
  for (const page of [third, other]) {
    await page.goto(`${here.server.origin}/ptt`);
    await signInForm(page);
  }
  // Opening the app twice without an account must neither end the visit nor make a session.
  await guest.getByRole('button', { name: 'Leave' }).waitFor();
  expect(sessions).toEqual(before);

  await signIn(other, 'amara');
  await isIn(other, 'Amara Okafor');
  await isIn(guest, 'Amara Okafor');
  await isIn(third, 'Amara Okafor');
});
