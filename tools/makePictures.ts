/**
 * Takes the pictures of the README: a morning of the practice server's mountain rescue. Run it with `npm run pictures`
 * when the app's look has changed; the files are committed.
 */
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { type Browser, chromium, type Page } from 'playwright-core';
import sharp from 'sharp';
import { writes } from '../server/chat/verbs.fixture.ts';
import { beside } from '../server/map/positions.ts';
import { putOnTheMap } from '../server/map/verbs.fixture.ts';
import { PracticeServer } from '../server/PracticeServer.ts';
import { buildApp } from './buildApp.ts';
import { headlessChromium } from './chromium.ts';
import { needDebianPackages } from './debianPackages.ts';
import { voiceWorkerPath } from './voiceWorker.ts';

const folder = join(import.meta.dirname, '../docs/pictures');
const valley = { latitude: 54.6, longitude: -3.13 };

await Promise.all([voiceWorkerPath(), buildApp()]);
await needDebianPackages('A font with emoji', ['fonts-noto-color-emoji'], 'install one');
mkdirSync(folder, { recursive: true });
const server = await PracticeServer.start({ port: 0 });
const browser = await chromium.launch(await headlessChromium(server.identity.certificateKeyHash));
try {
  await takeThem(browser);
} finally {
  await browser.close();
  await server.stop();
}

async function takeThem(browser: Browser): Promise<void> {
  for (const [handle, across, down] of [
    ['amara', 260, 120],
    ['mei', -340, -160],
    ['diego', -310, -190],
    ['tomasz', 120, -420],
    ['leila', 160, -380],
  ] as const) {
    putOnTheMap(server.organisation, handle, beside(valley, across, down));
  }
  const toAll = { channel: '11' };
  writes(server, 'priya', toAll, 'Good morning. Wind from the west, 40 km/h above 600 m.');
  writes(server, 'tomasz', toAll, 'Summit team is at the hut. Path to the ridge is icy.');
  writes(server, 'mei', toAll, 'Second kit is in the blue van.');

  const [page, amara] = await Promise.all([
    comeOnTheChannel(browser, 'jonas'),
    comeOnTheChannel(browser, 'amara'),
  ]);
  const talk = await amara.getByRole('button', { name: /^Push to talk/ }).boundingBox();
  if (!talk) throw new Error('There is no talk button.');
  await amara.mouse.move(talk.x + talk.width / 2, talk.y + talk.height / 2);
  await amara.mouse.down();
  await page.getByText('Amara Okafor is speaking...').first().waitFor();
  await keep(page, 'talk');
  await amara.mouse.up();

  await open(page, 'Chat');
  await page.getByRole('button', { name: /^Channel chat/ }).click();
  await page.getByText('Second kit').last().waitFor();
  await keep(page, 'chat');
  await page.goBack();

  await open(page, 'Map');
  await page.getByTestId('own-position').waitFor();
  await keep(page, 'map');
}

async function comeOnTheChannel(browser: Browser, handle: string): Promise<Page> {
  const context = await browser.newContext({
    viewport: { width: 390, height: 844 },
    deviceScaleFactor: 2,
    permissions: ['microphone', 'geolocation'],
    geolocation: valley,
  });
  const page = await context.newPage();
  await page.goto(server.origin);
  await page.getByLabel('Server URL').fill(server.origin);
  await press(page, 'Next');
  await page.getByLabel('Email').fill(handle);
  await page.getByLabel('Password', { exact: true }).fill('clearskies');
  await press(page, 'Sign in');
  await press(page, 'Join a channel to start talking');
  await page.getByText('Nobody is speaking.').first().waitFor();
  return page;
}

function press(page: Page, name: string): Promise<void> {
  return page.getByRole('button', { name, exact: true }).click();
}

function open(page: Page, tab: string): Promise<void> {
  return page
    .getByRole('navigation', { name: 'Sections' })
    .getByRole('button', { name: tab, exact: true })
    .click();
}

/** Once nothing moves or loads any more. */
async function keep(page: Page, name: string): Promise<void> {
  await page.waitForTimeout(3_000);
  await sharp(await page.screenshot())
    .webp({ quality: 82 })
    .toFile(join(folder, `${name}.webp`));
}
