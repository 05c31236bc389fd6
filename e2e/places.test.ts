/*
 * Puts places and live places into conversations on the practice server and follows them on a
 * phone whose position the test sets. The results are read where they show: in the pixels of the
 * map, in positions on the screen, in what the host was told and in what the server holds. Each
 * test empties the conversations first, since later steps rely on which messages are there. The
 * last test also takes over the page's clock, to have an hour go by quickly.
 */
import type { Locator, Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { emptyAllConversations, fillConversation, messagesOf, writes } from '../server/chat/verbs.fixture.ts';
import { locationWire } from '../src/messages/ChatLocationMessage.ts';
import { openAttachSheet } from './attaching.ts';
import { openConversation } from './chatting.ts';
import { fastClock, minutes } from './fastClock.ts';
import { middleOf } from './locating.ts';
import { arriveAt, eventually, press, sees, signIn } from './steps.ts';
import { practice } from './support.ts';

const here = practice();

const hut = { latitude: 47, longitude: 11.25 };
/** 0.009° to the south and 0.0132° to the west: 1,001 m each, so 1.4 km to the north-east. */
const valley = { latitude: 46.991, longitude: 11.2368 };

/** The colour in the middle of a map as red, green, blue and alpha. */
const colourOf = (map: Locator) =>
  map
    .locator('canvas')
    .evaluate((canvas: HTMLCanvasElement) => [
      ...(canvas.getContext('2d')?.getImageData(canvas.width / 2, canvas.height / 2, 1, 1).data ?? []),
    ]);

/**
 * A canvas that nothing was drawn on is transparent, so an alpha of 255 says that the map is
 * there. Then the strongest of red, green and blue has to stay under 60. Alpha is cut off first,
 * as its 255 would fail that check.
 */
async function showsANightMap(map: Locator): Promise<void> {
  await eventually(async () => (await colourOf(map))[3]).toBe(255);
  expect(Math.max(...(await colourOf(map)).slice(0, 3))).toBeLessThan(60);
}

const howFar = (page: Page) => page.getByTestId('how-far');

it('shows a place as a card and on its page, with the way there, and from kept tiles', async () => {
  const { server } = here;
  emptyAllConversations(server);
  writes(server, 'jonas', { to: 'amara' }, locationWire(hut), { kind: 'location', ...hut });
  const { page, host } = await here.newPhone({ geolocation: valley });
  await arriveAt(page, server);
  await signIn(page, 'amara');
  await openConversation(page, 'Jonas Lindqvist');
  const card = page.getByTestId('place-card');
  await showsANightMap(card);

  await press(page, 'Open the map');
  const place = page.getByTestId('place-page');
  const pin = place.getByTestId('place-pin');
  await showsANightMap(place);
  // The distance in pixels between the pin and the middle of the map. Both are measured again at
  // each try, because the map may still be moving.
  const offTheMiddle = async () => {
    const [[x, y], [mapX, mapY]] = [await middleOf(pin), await middleOf(place.getByRole('application'))];
    return Math.hypot(x - mapX, y - mapY);
  };
  await eventually(offTheMiddle).toBeLessThan(1);

  host.permissions.isLocationOn = false;
  await press(page, 'Directions');
  await sees(page, 'Turn location on to be shown the way there.');
  host.permissions.isLocationOn = true;
  await press(page, 'Directions');
  await howFar(page).getByText('1.4 km').waitFor();
  // The hut is as far to the north as to the east, so the arrow points 45° clockwise from north.
  expect(await howFar(page).locator('svg').getAttribute('style')).toContain('45deg');
  // Both are in view, as far from the edges as each other.
  await eventually(async () => Math.round((await middleOf(pin))[0])).toBe(330);
  // A precision of -1 allows less than 5 pixels either way. The pin at 330 and this at 60 leave
  // the same margin on a screen 390 wide.
  expect((await middleOf(place.getByTestId('my-place')))[0]).toBeCloseTo(60, -1);
  // 0.0009° of latitude south of the hut is 100 m, and the distance has to follow without another
  // press.
  await page.context().setGeolocation({ ...hut, latitude: 46.9991 });
  await howFar(page).getByText('100 m').waitFor();

  await place.getByRole('button', { name: 'Open in maps' }).click();
  await eventually(() => host.told('corvane/app_links', 'openInAnotherApp')).toEqual([
    { address: 'geo:47.0,11.25?q=47.0,11.25' },
  ]);
  await press(page, 'Stop');
  await page.getByTestId('map-line').waitFor({ state: 'detached' });

  // Leaving the page first makes the second opening show its map afresh, which without a network
  // has to come from what was kept.
  await page.goBack();
  await place.waitFor({ state: 'detached' });
  await page.context().setOffline(true);
  await press(page, 'Open the map');
  await showsANightMap(place);
});

it('counts a live place down, and stops it or says that it could not', async () => {
  const { server } = here;
  emptyAllConversations(server);
  // 900 seconds are 15 minutes, and a moment later 14 whole ones are left.
  writes(server, 'amara', { to: 'jonas' }, locationWire(hut), {
    kind: 'live_location',
    for_seconds: 900,
    ...hut,
  });
  const { page } = await here.newPhone({ geolocation: hut });
  await arriveAt(page, server);
  await signIn(page, 'amara');
  await openConversation(page, 'Jonas Lindqvist');
  await sees(page, 'You are sharing where you are');
  await sees(page, '14 minutes left');
  await press(page, 'Open the map');
  await page.getByRole('heading', { name: 'Live location' }).waitFor();
  // Exact, since the sentence about sharing begins with the same word.
  await page.getByTestId('place-page').getByText('You', { exact: true }).waitFor();
  await page.goBack();

  server.disturb('/chat/live-location/stop', { status: 500 });
  // This stop meets the error. The button has to stay, so that the next press can get through.
  await press(page, 'Stop');
  await sees(page, 'The server has not said whether that worked. Look again in a moment.');
  await press(page, 'Stop');
  await sees(page, 'Sharing stopped');
  await sees(page, 'Last known a moment ago');

  server.disturb('/chat/send', { answers: 0 });
  await openAttachSheet(page, 'location');
  await press(page, '15 minutes');
  await sees(page, '14 minutes left');
  // A hundred messages push the card out of what is shown. The share goes on all the same, and the
  // attach sheet is where it can still be seen and stopped.
  fillConversation(server, 'amara', { to: 'jonas' }, 100);
  await page.getByText('You are sharing where you are').waitFor({ state: 'detached' });
  await openAttachSheet(page, 'location');
  await sees(page, 'You are sharing where you are');
  await press(page, 'Stop');
  await page.getByText('You are sharing where you are').waitFor({ state: 'detached' });
  const stopped = () =>
    messagesOf(server, 'amara', { to: 'jonas' }).filter(
      ({ content }) => content?.kind === 'live_location' && content.stopped,
    );
  // One was written at the start, the other begun from the sheet.
  await eventually(() => stopped().length).toBe(2);
});

it('keeps a live place moving for an hour, whatever is written after it', async () => {
  const { server } = here;
  emptyAllConversations(server);
  const { page } = await here.newPhone({ geolocation: hut });
  // Put in before the app loads, so that the app's timers are set on this clock.
  await page.clock.install();
  await arriveAt(page, server);
  await signIn(page, 'amara');
  writes(server, 'jonas', { to: 'amara' }, 'Where are you?');
  await openConversation(page, 'Jonas Lindqvist');
  await openAttachSheet(page, 'location');
  await press(page, '8 hours');
  await sees(page, 'You are sharing where you are');

  const share = () => {
    // The second message, right after the question. Later ones do not move it, so each check looks
    // at the same share.
    const content = messagesOf(server, 'jonas', { to: 'amara' })[1]?.content;
    return content?.kind === 'live_location' ? content : expect.fail();
  };
  let pass = await fastClock(page);
  let { latitude } = hut;
  const walksFor = async (time: number) => {
    // Each walk ends 0.01° further north, so a position left from an earlier walk cannot pass.
    latitude += 0.01;
    await page.context().setGeolocation({ ...hut, latitude });
    await pass(time);
    expect(share()).toMatchObject({ stopped: false, place: { latitude } });
    expect(Date.now() - share().movedAt.getTime()).toBeLessThan(minutes);
  };
  await walksFor(5 * minutes);
  fillConversation(server, 'amara', { to: 'jonas' }, 100);
  await walksFor(25 * minutes);
  // Time runs by itself again for the reload, and the new page later needs a fastClock of its own.
  await page.clock.resume();
  await page.reload();
  // From another device of hers, which alone reports it.
  const other = writes(server, 'amara', { to: 'jonas' }, locationWire(hut), {
    kind: 'live_location',
    for_seconds: 7200,
    ...hut,
  }).content;
  await openConversation(page, 'Jonas Lindqvist');
  const ownCard = page.getByText('You are sharing where you are');
  // The card on the screen is that of the newer share, with a hundred messages between it and the
  // older one. Deleting it stops the newer, while the older has to keep moving.
  await ownCard.tap();
  await page.getByRole('menuitem', { name: 'Delete' }).tap();
  await press(page, 'Delete');
  await ownCard.waitFor({ state: 'detached' });
  pass = await fastClock(page);
  // 5, 25 and 30 minutes make up the hour.
  await walksFor(30 * minutes);
  // Still at the hut: the walks of this phone did not move it.
  expect(other).toMatchObject({ stopped: true, place: hut });
}, 300_000);
