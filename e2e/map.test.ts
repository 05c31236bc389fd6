/*
 * Walks through the map on a phone: pins and their places in pixels, talking from the map, calls
 * for help, turning, use without a network, and the watching of the position. People are put at
 * chosen distances from `base` on the practice server, and the pins are then measured against the
 * marker of the own position. Changes on the server are brought to the page by `lookAgain`, so it
 * has to come after them. The long test is one journey in which later steps rely on earlier ones,
 * such as the turned map. The second test looks at labels that must not cover each other.
 */
import type { Locator, Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { beside } from '../server/map/positions.ts';
import { putOnTheMap } from '../server/map/verbs.fixture.ts';
import { MemberInTest } from '../server/voice/MemberInTest.fixture.ts';
import { countWatches, middleOf } from './locating.ts';
import { eventually, fill, openTab, press, sees, signOut } from './steps.ts';
import { practice } from './support.ts';
import { comeOnTheChannel, hold, talkButton } from './talking.ts';

const here = practice();

const base = { latitude: 54.6, longitude: -3.13 };
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true });
/**
 * Looks at the server at the moment of the call, and gives undefined while nobody talks in the
 * room.
 */
const speaker = () => here.server.signaling.roomFor('11').talk?.member.name;

/** From the own position, in pixels to the right and down. */
async function offsetOf(page: Page, pin: Locator): Promise<number[]> {
  const [[x, y], [ownX, ownY]] = [await middleOf(pin), await middleOf(page.getByTestId('own-position'))];
  return [x - ownX, y - ownY];
}

/**
 * A precision of -0.7 allows a difference below 10^0.7 / 2, which is about 2.5 pixels. So -98
 * passes for -100, and -97 does not.
 */
const near = (...pixels: number[]) => pixels.map((one) => expect.closeTo(one, -0.7));

/** Coming back to the tab asks for the positions at once. */
async function lookAgain(page: Page): Promise<void> {
  await openTab(page, 'Me');
  await openTab(page, 'Map');
}

/** Two fingers go a quarter of the way around the middle of the map, clockwise. */
async function turn(page: Page): Promise<void> {
  const devTools = await page.context().newCDPSession(page);
  const [x, y] = await middleOf(page.getByRole('application'));
  // Step 12 is 12 × π / 24, a quarter circle. The first finger goes from 140 pixels right of the
  // middle to 140 below it. Since y grows downwards, that is clockwise. The small steps make it a
  // movement and not a jump.
  for (let step = 0; step <= 12; step++) {
    const [across, down] = [140 * Math.cos((step * Math.PI) / 24), 140 * Math.sin((step * Math.PI) / 24)];
    // The second finger is the mirror image of the first. The ids stay 0 and 1 in every step, so
    // that each finger is followed as the same one.
    const touchPoints = [1, -1].map((side, id) => ({ id, x: x + side * across, y: y + side * down }));
    await devTools.send('Input.dispatchTouchEvent', { type: step ? 'touchMove' : 'touchStart', touchPoints });
  }
  await devTools.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
}

/** The brightest colour of the tile in the middle, from 0 to 255. Not a number while there is none. */
const lightOf = (page: Page) =>
  page
    .getByRole('application')
    .locator('canvas')
    .evaluate((canvas: HTMLCanvasElement) => {
      // `alpha` has no default, so a missing canvas context ends in NaN like a pixel that is not
      // fully painted. NaN is neither below 80 nor above 180, which keeps both waits below waiting
      // until a tile is there.
      const [red = 0, green = 0, blue = 0, alpha] =
        canvas.getContext('2d')?.getImageData(canvas.width / 2, canvas.height / 2, 1, 1).data ?? [];
      return alpha === 255 ? Math.max(red, green, blue) : Number.NaN;
    });

it('shows who is where and what they do, turns, finds a place offline, and is talked from', async () => {
  const { server } = here;
  // At zoom 16 a pixel is 1.384 m here.
  putOnTheMap(server.organisation, 'jonas', beside(base, 138.4, 0));
  // Both stand on exactly the same spot, which later makes them one button, "2 people, SOS".
  for (const handle of ['mei', 'diego']) putOnTheMap(server.organisation, handle, beside(base, -150, -100));
  const { page } = await here.newPhone({ geolocation: base });
  const watches = await countWatches(page);
  const scripts: string[] = [];
  // Listens before Amara comes on the channel, so that the requests of her arrival are in the
  // list.
  page.on('request', (request) => scripts.push(request.url()));
  await comeOnTheChannel(page, server, 'amara');
  // The code of the map must not be loaded by somebody who has not opened it.
  expect(scripts.filter((url) => /UserMapScreen|MapEngine/.test(url))).toEqual([]);

  await openTab(page, 'Map');
  await page.getByTestId('own-position').waitFor();
  await page.getByRole('button', { name: 'Channel', exact: true, pressed: true }).waitFor();
  await page.getByTestId('map-scope-branch').click();
  await press(page, 'Go to where I am');
  const jonasPin = button(page, /^Jonas Lindqvist, /);
  // Jonas is 138.4 m to the north, and 138.4 / 1.384 is 100 pixels. Up is negative, hence -100.
  await eventually(() => offsetOf(page, jonasPin)).toEqual(near(0, -100));
  // She is shown by the marker of the own position and must not have a pin as well.
  expect(await button(page, /^Amara Okafor/).count()).toBe(0);

  const lift = await hold(page);
  await eventually(speaker).toBe('Amara Okafor');
  // The search takes the button away from under the finger.
  await button(page, 'Search the map').dispatchEvent('click');
  // The finger is still down here. Talking must end because the button is gone, as no lifting of
  // the finger will reach it any more.
  await eventually(speaker).toBeUndefined();
  await lift();
  await press(page, 'Close the search');
  // Its button knows of a right that comes or goes while the map is open.
  const channel = server.organisation.channels.find(({ id }) => id === '11');
  // The order matters: the right is taken first and given back last, so the rest of the test goes
  // on with it.
  for (const can_speak of [false, true]) {
    Object.assign(channel?.permissions ?? {}, { can_speak });
    await eventually(() => talkButton(page).getAttribute('aria-disabled')).toBe(String(!can_speak));
  }

  const jonas = await MemberInTest.join(server, 'jonas');
  await jonas.speak();
  await jonas.ask('user-pushed-ptt-button', { request_id: 'talk-1' });
  await lookAgain(page);
  await button(page, /^Jonas Lindqvist, On air · /).waitFor();
  // No request has ended `talk-1`, yet the pin must now read SOS: a call for help goes before
  // talking.
  await jonas.ask('ptt-start-sos', { request_id: 'sos-1' });
  await lookAgain(page);
  await button(page, /^Jonas Lindqvist, SOS · /).waitFor();
  server.disturb('/map/positions', { status: 404 });
  await lookAgain(page);
  await sees(page, "Can't reach your account's server.");
  // The positions could not be fetched, but the pin with its last known state has to stay.
  await button(page, /^Jonas Lindqvist, SOS · /).waitFor();
  await jonas.ask('ptt-end-sos', { request_id: 'sos-1' });

  await turn(page);
  // A quarter turn clockwise takes the pin from (0, -100) to about (100, 0). More than 60 to the
  // right is enough to know that the map has turned, whatever the gesture loses on the way.
  await eventually(async () => (await offsetOf(page, jonasPin))[0]).toBeGreaterThan(60);
  await page.getByTestId('map-scope-branch').click();
  const inNeed = await MemberInTest.join(server, 'mei');
  await MemberInTest.join(server, 'diego');
  // Mei alone calls for help. One person in need must be enough to mark the button for both.
  await inNeed.ask('ptt-start-sos', { request_id: 'sos-2' });
  await lookAgain(page);
  await press(page, '2 people, SOS');
  await inNeed.ask('ptt-end-sos', { request_id: 'sos-2' });
  const [mei, diego] = [button(page, /^Mei Chen, /), button(page, /^Diego Fuentes, /)];
  // Pressing the button has set the two apart. They must be 96 pixels from each other in height,
  // within half a pixel, although their positions are the same.
  await eventually(async () => Math.abs((await middleOf(mei))[1] - (await middleOf(diego))[1])).toBeCloseTo(
    96,
    0,
  );
  // The dark map has to be painted before the network goes. Otherwise there would be no tiles to
  // draw in daylight.
  await eventually(() => lightOf(page)).toBeLessThan(80);
  await page.context().setOffline(true);
  // From the tiles that the night has kept.
  await press(page, 'Show the map in daylight');
  await eventually(() => lightOf(page)).toBeGreaterThan(180);
  await mei.click();
  await page.getByRole('dialog', { name: 'Mei Chen' }).getByRole('button', { name: 'Message' }).waitFor();
  await page.keyboard.press('Escape');

  await press(page, 'Search the map');
  await fill(page, { 'Search place or person': 'Lis' });
  await button(page, /^Lisbon .*Portugal/)
    .first()
    .waitFor();
  await button(page, /^Lisbon .*Portugal/)
    .first()
    .click();
  await button(page, 'Search the map').waitFor();
  // The map has gone to Lisbon, which pushes the marker of the own position far to the right of
  // where it was.
  await eventually(async () => (await middleOf(page.getByTestId('own-position')))[0]).toBeGreaterThan(600);
  await page.context().setOffline(false);

  await press(page, 'Find a colleague');
  // The watches must go down as they are no longer needed: 2 while looking for a colleague, 1
  // elsewhere in the app, 0 after signing out. One that is left behind would keep the number up.
  await eventually(watches).toBe(2);
  await page.goBack();
  await openTab(page, 'Me');
  await eventually(watches).toBe(1);
  await signOut(page);
  await eventually(watches).toBe(0);
});

it('names everybody who stands at one spot', async () => {
  const farAway = { latitude: 40, longitude: -30 };
  const { people } = here.server.organisation;
  // Amara is left out because she is the one who looks. The five that are taken must match "5
  // people" below.
  const together = people.filter(({ name }) => name !== 'Amara Okafor').slice(0, 5);
  for (const { handle } of together) putOnTheMap(here.server.organisation, handle, farAway);
  // She stands 200 m away, so her own marker is not on the spot with the others.
  const { page } = await here.newPhone({ geolocation: beside(farAway, 0, 200) });
  await comeOnTheChannel(page, here.server, 'amara');
  await openTab(page, 'Map');
  await page.getByTestId('map-scope-branch').click();
  await press(page, '5 people');
  const names = together.map(({ name }) => page.getByText(name, { exact: true }));
  await eventually(async () => {
    const boxes = await Promise.all(names.map((name) => name.boundingBox()));
    // True if the first box ends before the other begins, to the side or downwards. A box from 10
    // to 60 is clear of one that starts at 60. A name that is not drawn has no box, which counts
    // as not clear, so the wait goes on.
    const isClearOf = (one: (typeof boxes)[0], other: (typeof boxes)[0]) =>
      one && other && (one.x + one.width <= other.x || one.y + one.height <= other.y);
    // Each pair is looked at once, and in both directions, because `isClearOf` sees just left and
    // above. Five names make ten pairs.
    return boxes.every((one, at) =>
      boxes.slice(at + 1).every((other) => isClearOf(one, other) || isClearOf(other, one)),
    );
  }).toBe(true);
});
