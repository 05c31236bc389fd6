import { cp, rm } from 'node:fs/promises';
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { copyOfTheApp, newerBuild } from './newerBuild.ts';
import { arriveAt, eventually, isIn, press, sees, signIn } from './steps.ts';
import { practice } from './support.ts';

const served = await copyOfTheApp();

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

/** With all that it is made of; the old files are gone. */
async function putUpANewerVersion(): Promise<void> {
  const newer = await newerBuild();
  await rm(served, { recursive: true });
  await cp(newer, served, { recursive: true });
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
