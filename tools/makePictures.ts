/**
 * Takes the pictures of the README: a day of the practice server's mountain rescue. Run it with `npm run pictures`
 * when the app's look has changed; the files are committed.
 */
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { type Browser, chromium, type Page } from 'playwright-core';
import sharp from 'sharp';
import { openTab, press, sees } from '../e2e/steps.ts';
import { phone } from '../e2e/support.ts';
import { comeOnTheChannel, hold } from '../e2e/talking.ts';
import { writes } from '../server/chat/verbs.fixture.ts';
import { beside } from '../server/map/positions.ts';
import { putOnTheMap } from '../server/map/verbs.fixture.ts';
import { PracticeServer } from '../server/PracticeServer.ts';
import type { Place } from '../server/voice/places.ts';
import { buildApp } from './buildApp.ts';
import { headlessChromium } from './chromium.ts';
import { needDebianPackages } from './debianPackages.ts';
import { voiceWorkerPath } from './voiceWorker.ts';

const folder = join(import.meta.dirname, '../docs/pictures');
const valley = { latitude: 54.6, longitude: -3.13 };

// The two don't need each other, so they run side by side; the app must be built before a page is
// opened.
await Promise.all([voiceWorkerPath(), buildApp()]);
await needDebianPackages('A font with emoji', ['fonts-noto-color-emoji'], 'install one');
mkdirSync(folder, { recursive: true });
const server = await PracticeServer.start({ port: 0 });
/**
 * The browser is started with the hash of this server's key, so the server has to be up first.
 */
const browser = await chromium.launch(await headlessChromium(server.identity.certificateKeyHash));
try {
  await takeThem(browser);
} finally {
  // Runs after a failed step too, so that neither the browser nor the server is left behind.
  await browser.close();
  await server.stop();
}

async function takeThem(browser: Browser): Promise<void> {
  const toAll = { channel: '11' };
  // Written before anybody comes on the channel, so the chat has its messages by the time it is
  // opened.
  writes(server, 'priya', toAll, 'Wind from the west, 40 km/h above 600 m.');
  writes(server, 'tomasz', toAll, 'Summit team is at the hut. Path to the ridge is icy.');
  writes(server, 'mei', toAll, 'Second kit is in the blue van, next to the long rope.');

  // Four people join at once, each with a page of their own. Only Amara's page is needed again,
  // because she is the one who speaks.
  const [amara] = await Promise.all([
    onTheChannel(browser, 'amara', beside(valley, 190, 110)),
    onTheChannel(browser, 'mei', beside(valley, -90, -150)),
    onTheChannel(browser, 'priya', beside(valley, 240, -130)),
    onTheChannel(browser, 'tomasz', beside(valley, -190, -50)),
  ]);
  // Jonas joins when the others are there; the three pictures are of his screen.
  const page = await onTheChannel(browser, 'jonas', valley);
  // She goes on speaking until `lift()` is called, which is after the map's picture, so both the
  // talk screen and the map are taken while she speaks.
  const lift = await hold(amara);
  await sees(page, 'Amara Okafor is speaking...');
  await keep(page, 'talk');
  await openTab(page, 'Map');
  // The map has to show his position before the button is pressed that goes to it.
  await page.getByTestId('own-position').waitFor();
  await press(page, 'Go to where I am');
  await keep(page, 'map');
  await lift();

  await openTab(page, 'Chat');
  await press(page, /^Channel chat/);
  // The text of the last message written above, so the chat has loaded when it shows. `last()`
  // picks one element where several contain it.
  await page.getByText('Second kit').last().waitFor();
  await keep(page, 'chat');
}

async function onTheChannel(browser: Browser, handle: string, geolocation: Place): Promise<Page> {
  // A context shares no cookies or storage with the others, so five people can be signed in within
  // one browser, each at a different place. The scale of 2 doubles the pixels of a picture both
  // ways.
  const context = await browser.newContext({
    viewport: phone,
    deviceScaleFactor: 2,
    permissions: ['microphone', 'geolocation'],
    geolocation,
  });
  // Their own app tells it only after a while.
  putOnTheMap(server.organisation, handle, geolocation);
  const page = await context.newPage();
  await comeOnTheChannel(page, server, handle);
  return page;
}

/** Once nothing moves or loads any more. */
async function keep(page: Page, name: string): Promise<void> {
  // A fixed wait of three seconds; nothing is checked after it.
  await page.waitForTimeout(3_000);
  // The screenshot is turned into WebP in memory, and a picture of the same name is replaced.
  await sharp(await page.screenshot())
    .webp({ quality: 82 })
    .toFile(join(folder, `${name}.webp`));
}
