/*
 * Drags two maps round the same circle and compares the mean time of a frame: the app's map, and
 * one made with the libraries alone. The people are first placed on the server, and the same
 * points are handed to the bare map, so both show one crowd. Both maps are opened as a locator of
 * their viewport, and from then on they are treated alike. Each is dragged once untimed, then
 * slowed, and then they take turns.
 */
import { type Browser, chromium, type LaunchOptions, type Locator } from 'playwright-core';
import { arriveAt, openTab, press, signIn } from '../../e2e/steps.ts';
import { beside, notePosition } from '../../server/map/positions.ts';
import type { PracticeServer } from '../../server/PracticeServer.ts';
import { addVolunteers } from '../../server/people/verbs.fixture.ts';
import { practiceTiles } from '../../server/tiles/subject.ts';
import type { BareMapSetup } from './bareMap.ts';
import { type Measurement, median } from './Measurement.ts';
import { bundleOf, phone } from './pages.ts';
import { asOnASlowPhone } from './slowPhone.ts';

const crowd = 2000;
const rounds = 5;
const slowedBy = 4;
/** "Go to where I am" brings the app's map to this zoom. */
const zoom = 16;
/**
 * The centre of the crowd, the position that the browser reports and the centre of the bare map,
 * so both maps look at the same place.
 */
const middle = { latitude: 54.6, longitude: -3.13 };
const spreadMetres = 1500;

/** Dragging the team map on a slow phone, beside the libraries alone with the same tiles and people. */
export async function measureMap(server: PracticeServer, options: LaunchOptions): Promise<Measurement[]> {
  const people = gather(server);
  const browser = await chromium.launch(options);
  try {
    const maps = { app: await openApp(browser, server), bare: await openBareMap(browser, server, people) };
    const times = { app: [] as number[], bare: [] as number[] };
    for (const which of ['app', 'bare'] as const) {
      // The server draws the tiles meanwhile.
      await frameTime(maps[which]);
      // Slowed only after everything is open and has been dragged once, so that the preparation
      // goes at full speed.
      await asOnASlowPhone(maps[which].page(), { slowedBy });
    }
    for (let round = 0; round < rounds; round++) {
      // In turns, so that a change in the machine's speed falls on both maps.
      for (const which of ['app', 'bare'] as const) times[which].push(await frameTime(maps[which]));
    }
    const bare = median(times.bare);
    // The app is to reach 80% of the bare frame rate: with 20 ms a frame, which is 50 a second,
    // the aim is 25 ms, which is 40.
    return [
      {
        name: `A frame while panning over ${crowd} people`,
        unit: 'ms',
        value: median(times.app),
        bare,
        aim: bare / 0.8,
      },
    ];
  } finally {
    await browser.close();
  }
}

/** Scattered over a disc, so that there are pins as well as clusters, and in every run the same. */
function gather({ organisation }: PracticeServer): number[][] {
  addVolunteers(organisation, crowd);
  // Forgets where everybody else was, so that the bare map, which gets the crowd alone, has the
  // same people to show.
  organisation.whereabouts = {};
  return organisation.people.slice(-crowd).map((person, index) => {
    // The root spreads them evenly: person 500 of 2000 is at 750 m, half the radius, and a quarter
    // of the crowd lies within that circle, which is a quarter of the area. The angle, in radians,
    // jumps about without a random number.
    const [far, angle] = [spreadMetres * Math.sqrt(index / crowd), index ** 2];
    const place = beside(middle, far * Math.cos(angle), far * Math.sin(angle));
    notePosition(organisation, person, place);
    // Longitude comes first, as in the centre that the bare map is given.
    return [place.longitude, place.latitude];
  });
}

async function openApp(browser: Browser, server: PracticeServer): Promise<Locator> {
  const page = await browser.newPage({
    viewport: phone,
    permissions: ['microphone', 'geolocation'],
    geolocation: middle,
  });
  await arriveAt(page, server);
  await signIn(page, 'amara');
  await openTab(page, 'Map');
  // The press that follows needs a position to go to.
  await page.getByTestId('own-position').waitFor();
  await press(page, 'Go to where I am');
  await page
    .getByRole('button', { name: /^Volunteer/ })
    .first()
    .waitFor();
  // Or the fresh reading would bring the camera back in the middle of a drag.
  await page.waitForTimeout(2000);
  return page.locator('.ol-viewport');
}

async function openBareMap(
  browser: Browser,
  { origin }: PracticeServer,
  people: number[][],
): Promise<Locator> {
  const page = await browser.newPage({ viewport: phone });
  const body = '<!doctype html><div id="map" style="position: fixed; inset: 0"></div>';
  // The page is answered from here but has the server's origin, so its tiles come from the same
  // origin as the page.
  await page.route(`${origin}/bare`, (route) => route.fulfill({ contentType: 'text/html', body }));
  await page.goto(`${origin}/bare`);
  // Playwright turns off the HTTP cache while a route is set, and the tiles would then load under
  // other conditions than in the app.
  await page.unrouteAll();
  await page.addScriptTag({ content: await bundleOf('bareMap.ts'), type: 'module' });
  const setup: BareMapSetup = {
    tiles: origin + practiceTiles.mapTileUrl,
    people,
    centre: [middle.longitude, middle.latitude],
    zoom,
  };
  // The function is there only once the module has run.
  await page.waitForFunction(() => 'showBareMap' in window);
  await page.evaluate((given) => window.showBareMap(given), setup);
  // People are drawn as overlays, so the first one shows that the crowd has arrived on the map.
  await page.locator('.ol-overlay-container').first().waitFor();
  return page.locator('.ol-viewport');
}

/** The mean over one drag, in a wide circle that ends where it began. */
function frameTime(map: Locator): Promise<number> {
  return map.evaluate(async (viewport) => {
    const frames = 150;
    const point = (type: string, angle: number) => {
      // Angle 0 is at (195, 400) and a quarter turn at (495, 100). The events go straight to the
      // viewport, so a point may lie off the screen.
      const at = { clientX: 195 + 300 * Math.sin(angle), clientY: 100 + 300 * Math.cos(angle) };
      viewport.dispatchEvent(
        new PointerEvent(type, { ...at, bubbles: true, isPrimary: true, pointerId: 1, buttons: 1 }),
      );
    };
    // Serves as a fingerprint: the overlays are placed by their styles, so the markup changes when
    // the map moves.
    const markers = () => viewport.querySelector('.ol-overlaycontainer')?.innerHTML;
    const atFirst = markers();
    point('pointerdown', 0);
    const start = await new Promise(requestAnimationFrame);
    let end = start;
    for (let frame = 1; frame <= frames; frame++) {
      point('pointermove', (2 * Math.PI * frame) / frames);
      end = await new Promise(requestAnimationFrame);
      // Checked half way, 600 px from the start. At the end the circle has closed and the markup
      // could be the same again, though the map did move.
      if (frame === frames / 2 && markers() === atFirst) throw new Error('The map did not move.');
    }
    // Let go at rest, so that it doesn't glide on.
    await new Promise((resolve) => setTimeout(resolve, 200));
    point('pointerup', 0);
    // There are 150 gaps between the first callback and the last: 3,000 ms in all give 20 ms a
    // frame.
    return (end - start) / frames;
  });
}
