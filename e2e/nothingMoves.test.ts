/*
 * Checks that buttons do not shift when late answers fill the page, by comparing a button's box
 * before and after. The server's answers are delayed by some seconds to leave time for the first
 * measurement.
 */
import type { Locator } from 'playwright-core';
import { expect, it } from 'vitest';
import { arriveAt, signIn } from './steps.ts';
import { practice } from './support.ts';

const here = practice({ voice: false });

/** It is there before the server's answer, and a finger may be on its way to it. */
async function stays(button: Locator, theAnswerIsShown: () => Locator): Promise<void> {
  await button.waitFor();
  // If the answer were there already, both measurements would be of the same page and the
  // comparison worthless.
  expect(await theAnswerIsShown().count()).toBe(0);
  const before = await button.boundingBox();
  await theAnswerIsShown().waitFor();
  expect(await button.boundingBox()).toEqual(before);
}

it('leaves the ways in and the SOS button where they are when the server has answered', async () => {
  const page = await here.newWindow();
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  here.server.disturb('/branch-facts', { after: 4_000 });
  await arriveAt(page, here.server);
  await stays(button('Ask to join'), () => button('I have an activation code'));

  here.server.disturb('/channels/sync', { after: 8_000 });
  await signIn(page, 'amara');
  await stays(button('SOS'), () => page.getByTestId('ptt-channel-dial'));
});
