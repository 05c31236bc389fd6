/*
 * Turns the page round to run from right to left and checks, mostly by comparing pixel positions,
 * that coordinates, map pins, the message menu, pictures and a slider still sit and move as they
 * should. The direction is set on the live document after joining the channel, so loading the page
 * again would lose it.
 */
import type { Locator } from 'playwright-core';
import { expect, it } from 'vitest';
import { sendsAlbum } from '../server/chat/media/verbs.fixture.ts';
import { emptyAllConversations, writes } from '../server/chat/verbs.fixture.ts';
import { beside } from '../server/map/positions.ts';
import { putOnTheMap } from '../server/map/verbs.fixture.ts';
import { MemberInTest } from '../server/voice/MemberInTest.fixture.ts';
import { leaveConversation, message, openConversation } from './chatting.ts';
import { middleOf, takesATap } from './locating.ts';
import { eventually, openTab, press } from './steps.ts';
import { practice } from './support.ts';
import { comeOnTheChannel } from './talking.ts';

const here = practice();

const base = { latitude: 54.6, longitude: -3.13 };
const training = { group: 1 };

/**
 * Tried repeatedly, since menus, pictures and pins may still be on their way to their places.
 */
const canBePressed = (element: Locator) => eventually(() => takesATap(element)).toBe(true);

/** Where this word of its text begins, in pixels. */
const leftOf = (element: Locator, word: string) =>
  element.evaluate(({ firstChild }, sought) => {
    // The element's first child has to be its text, and the word has to occur in it: otherwise
    // `indexOf` gives -1 and `setStart` throws.
    const text = firstChild as Text;
    const range = new Range();
    range.setStart(text, text.data.indexOf(sought));
    range.setEnd(text, range.startOffset + 1);
    return range.getBoundingClientRect().left;
  }, word);

it('keeps places, pins, menus, pictures and sliders in order where the page runs from right to left', async () => {
  const { server } = here;
  emptyAllConversations(server);
  await sendsAlbum(server, 'mei', training);
  writes(server, 'amara', training, 'Meet at the quarry');
  putOnTheMap(server.organisation, 'jonas', beside(base, 138.4, 0));
  const { page } = await here.newPhone({ viewport: { width: 1024, height: 768 }, geolocation: base });
  await comeOnTheChannel(page, server, 'amara');
  await page.evaluate(() => {
    document.documentElement.dir = 'rtl';
  });

  const mei = await MemberInTest.join(server, 'mei');
  await mei.ask('ptt-start-sos', { location: { latitude: 54.6, longitude: -3.1 }, request_id: 'sos' });
  const place = page.getByTestId('ptt-emergency').getByText('54.60000, -3.10000');
  // Latitude has to stay to the left of longitude. In a page that runs from right to left, two
  // numbers in a row can otherwise change places.
  expect(await leftOf(place, '54.6')).toBeLessThan(await leftOf(place, '3.1'));
  await mei.ask('ptt-end-sos', { request_id: 'sos' });

  await openTab(page, 'Map');
  await page.getByTestId('map-scope-branch').click();
  await press(page, 'Go to where I am');
  await canBePressed(page.getByRole('button', { name: /^Jonas Lindqvist, / }));

  await openConversation(page, 'Winter training');
  const own = message(page, 'Meet at the quarry');
  const [middle] = await middleOf(own);
  await own.tap();
  const reply = page.getByRole('menuitem', { name: 'Reply', exact: true });
  await canBePressed(reply);
  // The menu has to open towards the left half of the message, so its entry is compared with the
  // middle measured before the tap.
  expect((await middleOf(reply))[0]).toBeLessThan(middle);
  await page.keyboard.press('Escape');
  await press(page, /^Open this, 2 of/);
  const viewer = page.getByTestId('picture-viewer');
  await canBePressed(viewer.getByRole('img', { name: /^Picture from/ }));
  await viewer.getByRole('button', { name: 'Close', exact: true }).click();
  await leaveConversation(page);

  await openTab(page, 'Me');
  await press(page, /^Settings/);
  await press(page, /^Shake Sensitivity/);
  const thumb = page.getByRole('slider').locator('..');
  await thumb.hover();
  const [x, y] = await middleOf(thumb);
  await page.mouse.down();
  await page.mouse.move(x - 100, y, { steps: 4 });
  await page.mouse.up();
  // The thumb has to follow the mouse to the left and not run the other way. A precision of -1
  // allows less than 5 pixels of difference: from 400, anything between 295 and 305 will do.
  expect((await middleOf(thumb))[0]).toBeCloseTo(x - 100, -1);
});
