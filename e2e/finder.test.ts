/*
 * Checks the finder's distance, bearing and arrow against positions whose results can be worked
 * out by hand. Positions of colleagues are put on the server's map, the own one comes from the
 * browser or the simulated phone, and the heading from an emulated sensor or the phone's compass.
 * The first test also counts position watches as pages open and close, since one left behind would
 * go on running; the second covers the phone's sensors and a refused position.
 */
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { putOnTheMap } from '../server/map/verbs.fixture.ts';
import { countWatches } from './locating.ts';
import { arriveAt, eventually, isIn, openTab, press, sees, signIn } from './steps.ts';
import { practice } from './support.ts';

const here = practice({ voice: false });

// At 60° north a thousandth of a degree is 111.2 m to the north and 55.6 m to the east.
// So Jonas is 444.8 m north and 333.6 m east of the start: 556 m away, at 37°.
const start = { latitude: 60, longitude: 10, accuracy: 5 };
const jonas = { latitude: 60.004, longitude: 10.006 };

/**
 * Jonas is put on the map before the page opens, and the finder is reached by its address with him
 * as the target.
 */
async function openFinder(page: Page): Promise<void> {
  putOnTheMap(here.server.organisation, 'jonas', jonas);
  await arriveAt(page, here.server);
  await signIn(page, 'amara');
  await isIn(page, 'Amara Okafor');
  await page.goto(`${here.server.origin}/teammate_finder?target=2`);
}

const middle = (page: Page) => page.getByTestId('finder-distance').textContent();

/** By how many degrees it is drawn turned, clockwise. */
const turnOf = (page: Page, part: 'arrow' | 'ring') =>
  page
    .getByTestId(`finder-${part}`)
    .evaluate((drawn) => (Math.round(Number.parseFloat(getComputedStyle(drawn).rotate)) + 360) % 360);

it('points at a colleague with and without a compass, follows the walk, and lets go of the position', async () => {
  const permissions = ['microphone', 'geolocation', 'accelerometer', 'gyroscope', 'magnetometer'];
  const page = await here.newWindow({ permissions, geolocation: start });
  // Set up before the page opens, so that the first watch is counted too.
  const watches = await countWatches(page);
  const farToTheSouth = { latitude: 59.9, longitude: 10, accuracyMetres: 2500 };
  putOnTheMap(here.server.organisation, 'mei', farToTheSouth);
  await openFinder(page);

  // The 556 m are shown rounded to tens. Distance and bearing are separate texts that run together
  // when read as one.
  await eventually(() => middle(page)).toBe('560 m37°  magnetic');
  await sees(page, 'Live position, updating as they move.');
  await sees(page, 'This device has no compass');
  // Without a compass the ring stays with north at the top, so the arrow shows the bearing itself.
  expect([await turnOf(page, 'arrow'), await turnOf(page, 'ring')]).toEqual([37, 0]);

  // The same device with a compass, facing east.
  const devtools = await page.context().newCDPSession(page);
  const type = 'absolute-orientation';
  await devtools.send('Emulation.setSensorOverrideEnabled', { type, enabled: true });
  const face = (degrees: number) => {
    // A quaternion takes half the angle, hence 360 and not 180. The sign is turned because
    // headings count clockwise and rotations about this axis the other way: facing 90 gives z of
    // about -0.71 and w of about 0.71.
    const half = (-degrees * Math.PI) / 360;
    const quaternion = { x: 0, y: 0, z: Math.sin(half), w: Math.cos(half) };
    return devtools.send('Emulation.setSensorOverrideReadings', { type, reading: { quaternion } });
  };
  await face(90);
  // The page has already found that there is no compass, so it is loaded anew to find the sensor.
  await page.reload();
  // The bearing less the heading: 37 - 90 = -53, which is 307. The ring turns by -90, which is
  // 270.
  await eventually(() => turnOf(page, 'arrow')).toBe(307);
  expect(await turnOf(page, 'ring')).toBe(270);
  expect(await page.getByText('This device has no compass').count()).toBe(0);

  // She walks north until he is due east, and turns to the south.
  await page.context().setGeolocation({ ...start, latitude: jonas.latitude });
  await face(180);
  // On his latitude just the 333.6 m to the east are left, shown as 330 m. Facing south, the arrow
  // stands at 90 - 180 = -90, or 270.
  await eventually(() => middle(page)).toBe('330 m90°  magnetic');
  await eventually(() => turnOf(page, 'arrow')).toBe(270);

  await page.getByRole('combobox', { name: 'Who are you looking for' }).click();
  await page.getByRole('option', { name: /Mei Chen/ }).click();
  // From 60.004° to 59.9° are 0.104°, at 111.2 m for a thousandth about 11.6 km, due south. The
  // mark in front goes with her rough position of 2500 m.
  await eventually(() => middle(page)).toBe('~11.6 km180°  magnetic');
  await sees(page, /Mei Chen had no satellite fix.* about 2\.5 km of the middle/);

  // Choosing somebody else has not started a second watch.
  expect(await watches()).toBe(1);
  await press(page, 'Back');
  await eventually(watches).toBe(0);

  // From the map, whose own watch runs on, and without her moving a step.
  await openTab(page, 'Map');
  await eventually(watches).toBe(1);
  await press(page, 'Find a colleague');
  await eventually(() => middle(page)).toBe('330 m90°  magnetic');
  // One for the map and one for the finder. Going back must end the finder's and leave the map's
  // running.
  expect(await watches()).toBe(2);
  await press(page, 'Back');
  await eventually(watches).toBe(1);
});

it("reads a phone's sensors, warns of a disturbed field, and says that the own position is refused", async () => {
  const { page, host } = await here.newPhone({ geolocation: start });
  // Granted before the finder opens, as it needs the own position from the start.
  host.permissions.status.location = 'granted';
  await openFinder(page);
  await eventually(() => middle(page)).toBe('560 m37°  magnetic');
  await host.compass.pointAt(300, 120);
  // 37 - 300 = -263, which is 97 after a full turn is added.
  await eventually(() => turnOf(page, 'arrow')).toBe(97);
  await sees(page, 'Something nearby is pulling the compass.');

  host.permissions.status.location = 'permanentlyDenied';
  // The refusal was set behind the page's back, and loading it anew makes it ask again.
  await page.reload();
  await sees(page, 'this app may not use your location');
  // No distance or arrow from the earlier position may remain, since they would point from a place
  // that is no longer known.
  expect(await middle(page)).toBe('-');
  expect(await page.getByTestId('finder-arrow').count()).toBe(0);
});
