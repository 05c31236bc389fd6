import { cp, mkdtemp, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, describe, expect, it } from 'vitest';
import { personCalled } from '../server/people.ts';
import { appFolder } from '../tools/buildApp.ts';
import { arriveAt, isIn, press, sees, signIn } from './steps.ts';
import { practice } from './support.ts';

/** A server's copy of the app, so that a newer version can take its place. */
const served = await mkdtemp(join(tmpdir(), 'corvane-app-'));
await cp(appFolder, served, { recursive: true });
afterAll(() => rm(served, { recursive: true, force: true }));

const here = practice({ voice: false, appFolder: served });

const rows = (page: Page) => page.getByRole('region', { name: 'Channels' }).getByRole('listitem');
const channels = (page: Page) => rows(page).allInnerTexts();
const showsChannels = (page: Page, ...names: string[]) =>
  expect.poll(() => channels(page), { timeout: 20_000 }).toEqual(names);

const poll = 30_000;

async function comeIn(handle = 'amara'): Promise<Page> {
  const page = await here.newWindow();
  await page.clock.install();
  await arriveAt(page, here.server);
  await signIn(page, handle);
  await isIn(page, personCalled(here.server.organisation, handle).name);
  await rows(page).first().waitFor();
  return page;
}

/** The browser can open the app by itself from now on. */
const isKept = (page: Page) => page.evaluate(() => navigator.serviceWorker.ready.then(() => {}));

it('shows the channels of the account, follows what becomes of them, and has them without a network', async () => {
  const page = await comeIn();
  await showsChannels(
    page,
    'All stations',
    'Valley team',
    'Weather and roads\nListen only',
    'Visitor centre',
  );

  const named = (name: string) => {
    const channel = here.server.organisation.channels.find((one) => one.name === name);
    return channel ?? expect.fail(`There is no channel ${name}.`);
  };
  const [all, weather] = [named('All stations'), named('Weather and roads')];
  [all.name, weather.name] = [weather.name, all.name];
  named('Valley team').name = 'Valley and lake';
  named('Visitor centre').members = [];
  await page.clock.runFor(poll);
  const now = ['Weather and roads', 'Valley and lake', 'All stations\nListen only'];
  await showsChannels(page, ...now);

  await isKept(page);
  await page.context().setOffline(true);
  await page.reload();
  await showsChannels(page, ...now);
  await sees(page, 'There is no connection. These are your channels as you last saw them.');
  await page.goto(here.server.origin);
  await isIn(page, 'Amara Okafor');
});

it('says so when the server shows somebody no channels, or has none for them', async () => {
  const page = await comeIn('jonas');
  const refused = 'Didedido Rarav denied access to channels for this account or device.';
  here.server.disturb('/channels/sync', { code: 'customer_account_disabled', times: 2 });
  await page.reload();
  await sees(page, refused);
  await press(page, 'Try again');
  await sees(page, refused);
  const { id } = personCalled(here.server.organisation, 'jonas');
  for (const channel of here.server.organisation.channels) {
    channel.members = channel.members.filter((member) => member !== id);
  }
  await press(page, 'Try again');
  await sees(page, 'You are not on a channel yet. A manager has to put you on one.');
});

it('announces a right that a manager withdraws', async () => {
  const page = await comeIn('mei');
  personCalled(here.server.organisation, 'mei').permissions = { whisper: false };
  await page.clock.runFor(poll);
  await sees(page, /was turned off for your account\.$/);
});

it('asks the server once when the network is back', async () => {
  const page = await comeIn('diego');
  const asked = () => here.server.requestsTo('/channels/sync').length;
  await page.context().setOffline(true);
  await page.waitForFunction(() => !navigator.onLine);
  const before = asked();
  await page.context().setOffline(false);
  await expect.poll(asked).toBe(before + 1);
  await page.waitForTimeout(2_000);
  expect(asked()).toBe(before + 1);
});

it('tells somebody who wants to join where the microphone was switched off', async () => {
  const page = await comeIn('priya');
  const { origin } = here.server;
  // Refuses all others.
  await page.context().grantPermissions(['geolocation'], { origin });
  await page.goto(`${origin}/select`);
  await press(page, 'Join channel');
  await sees(page, 'Microphone access is blocked. Please enable it from app settings.');
  await press(page, 'Open Settings');
  await sees(page, 'This is switched off in your browser.');
});

describe('a newer version on the server', () => {
  /** The same app under another title; all that it is made of has new names, and the old files are gone. */
  async function putUpANewerVersion(): Promise<void> {
    const assets = join(served, 'assets');
    const files = await readdir(assets);
    const texts = [join(served, 'index.html'), join(served, 'serviceWorker.js')];
    for (const name of files) {
      const isText = /\.(js|css)$/.test(name);
      await rename(join(assets, name), join(assets, `next-${name}`));
      if (isText) texts.push(join(assets, `next-${name}`));
    }
    for (const file of texts) {
      let text = await readFile(file, 'utf8');
      for (const name of files) text = text.replaceAll(name, `next-${name}`);
      await writeFile(file, text.replace('<title>Corvane</title>', '<title>Newer</title>'));
    }
  }

  it('never mixes with the one that is open, takes its place at the next start, and is kept then', async () => {
    const page = await comeIn('tomasz');
    await isKept(page);
    await putUpANewerVersion();
    // A part of the app that was not open yet.
    await page.evaluate(() => history.pushState(null, '', '/select'));
    await page.evaluate(() => dispatchEvent(new PopStateEvent('popstate')));
    await sees(page, 'Channel selection');
    expect(await page.title()).toBe('Corvane');

    await page.goto(here.server.origin);
    await isIn(page, 'Tomasz Zieliński');
    expect(await page.title()).toBe('Newer');
    await expect.poll(() => page.evaluate(() => caches.keys()), { timeout: 20_000 }).toHaveLength(2);
    await page.context().setOffline(true);
    await page.goto(`${here.server.origin}/select`);
    await sees(page, 'Channel selection');
    expect(await page.title()).toBe('Newer');
  });
});
