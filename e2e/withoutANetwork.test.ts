import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { appIsKept, arriveAt, isIn, press, sees, signIn } from './steps.ts';
import { keepsTheApp, practice } from './support.ts';

const here = practice({ voice: false });

/** Until the browser can open the app by itself. */
async function comeIn(): Promise<Page> {
  const page = await here.newWindow(keepsTheApp);
  await arriveAt(page, here.server);
  await signIn(page, 'amara');
  await sees(page, 'All stations');
  await appIsKept(page);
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
    '/beforeTheApp.js',
    '/icon.svg',
    '/living',
  ]);
});

it('says why no dialog opens before its script is on the device, and opens it when that can come', async () => {
  const page = await here.newWindow();
  await page.route('**/modals*', (route) => route.abort());
  await page.goto(here.server.origin);
  await press(page, 'Test the connection');
  await sees(page, 'Check your connection, then try again.');
  await page.unroute('**/modals*');
  await press(page, 'Test the connection');
  await page.getByRole('dialog', { name: 'Can this phone reach the server?' }).waitFor();
});
