import { cp, mkdtemp, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, expect, it } from 'vitest';
import { appFolder } from '../tools/buildApp.ts';
import { arriveAt, eventually, isIn, press, sees, signIn } from './steps.ts';
import { practice } from './support.ts';

/** A copy of the built app, so that a newer version can take its place. */
const served = await mkdtemp(join(tmpdir(), 'corvane-app-'));
await cp(appFolder, served, { recursive: true });
afterAll(() => rm(served, { recursive: true, force: true }));

const here = practice({ voice: false, appFolder: served });

/** Until the browser can open the app by itself. */
async function comeIn(): Promise<Page> {
  const page = await here.newWindow();
  await arriveAt(page, here.server);
  await signIn(page, 'amara');
  await sees(page, 'All stations');
  await page.evaluate(() => navigator.serviceWorker.ready.then(() => {}));
  return page;
}

it('opens with the channels as they were last seen, and with the settings that the server has put in', async () => {
  const page = await comeIn();
  const settings = () => page.locator('#build-settings').innerHTML();
  const before = await settings();
  await page.context().setOffline(true);
  await page.reload();
  await sees(page, 'All stations');
  await sees(page, 'There is no connection. These are your channels as you last saw them.');
  expect(await settings()).toBe(before);
  await page.goto(here.server.origin);
  await isIn(page, 'Amara Okafor');
  const stored = await page.evaluate(async () => {
    const kept = await Promise.all((await caches.keys()).map((name) => caches.open(name)));
    const requests = await Promise.all(kept.map((cache) => cache.keys()));
    return requests.flat().map(({ url }) => new URL(url).pathname);
  });
  expect(stored.filter((path) => !path.startsWith('/assets/')).sort()).toEqual([
    '/',
    '/deviceTheme.js',
    '/icon.svg',
    '/living',
  ]);
});

it('says why no dialog opens before its script is on the device, and opens it when that can come', async () => {
  const page = await here.newWindow({ serviceWorkers: 'block' });
  await page.route('**/modals*', (route) => route.abort());
  await page.goto(here.server.origin);
  await press(page, 'Test the connection');
  await sees(page, 'Check your connection, then try again.');
  await page.unroute('**/modals*');
  await press(page, 'Test the connection');
  await page.getByRole('dialog', { name: 'Can this phone reach the server?' }).waitFor();
});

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
  const page = await comeIn();
  await putUpANewerVersion();
  // A part of the app that was not open yet.
  await page.evaluate(() => history.pushState(null, '', '/select'));
  await page.evaluate(() => dispatchEvent(new PopStateEvent('popstate')));
  await sees(page, 'Channel selection');
  expect(await page.title()).toBe('Corvane');

  await page.goto(here.server.origin);
  await isIn(page, 'Amara Okafor');
  expect(await page.title()).toBe('Newer');
  const isNewerKept = () => page.evaluate(async () => Boolean((await navigator.serviceWorker.ready).waiting));
  await eventually(isNewerKept).toBe(true);
  await page.context().setOffline(true);
  await page.goto(`${here.server.origin}/select`);
  await sees(page, 'Channel selection');
  expect(await page.title()).toBe('Newer');
});
