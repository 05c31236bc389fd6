import { copyFile, cp, mkdir, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { Page } from 'playwright-core';
import { beforeAll, expect, it, onTestFinished } from 'vitest';
import { settingsOf, withSettings } from '../server/appPages.ts';
import { appFolder } from '../tools/buildApp.ts';
import { copyOfTheApp, newerBuild } from './newerBuild.ts';
import { serveAsPrinted } from './nginx.ts';
import { appIsKept, chooseServer, eventually, isIn, press, sees, signIn } from './steps.ts';
import { keepsTheApp, practice } from './support.ts';
import { hold } from './talking.ts';

const here = practice();
const newer = await newerBuild();
beforeAll(() => writeSettings(newer));

/** The app of an organisation, for this practice server. */
async function writeSettings(folder: string): Promise<void> {
  for (const page of ['index.html', 'unseen.html']) {
    const html = await readFile(join(folder, page), 'utf8');
    await writeFile(join(folder, page), withSettings(html, settingsOf(here.server)));
  }
}

const speaker = () => here.server.signaling.rooms.get('11')?.talk?.member.name;

/** Whoever opens the app has their radio. */
async function canTalk(page: Page): Promise<void> {
  // A page that was loaded again is on its way back at first.
  await sees(page, 'Nobody is speaking.');
  const lift = await hold(page);
  await expect.poll(speaker).toBe('Amara Okafor');
  await lift();
}

/** The files of a folder, its pages and what else names other files last. */
async function filesOf(folder: string): Promise<string[]> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true });
  const files = entries.filter((one) => one.isFile()).map((one) => join(one.parentPath, one.name));
  return files
    .map((file) => file.slice(folder.length + 1))
    .sort((one, other) => Number(isLast(one)) - Number(isLast(other)));
}

const isLast = (file: string) => /^[^/]+\.html$|^serviceWorker\.js$/.test(file);

/**
 * The browser looks for a newer service worker, and that one keeps its version or gives up. Meanwhile a page without its
 * scripts loads itself anew.
 */
async function newWorkerHasTried(page: Page): Promise<void> {
  const isDone = () =>
    page.evaluate(async () => {
      const registration = await navigator.serviceWorker.ready;
      await registration.update().catch(() => {});
      const worker = registration.installing;
      while (worker?.state === 'installing') await new Promise((look) => setTimeout(look, 100));
      return true;
    });
  await eventually(() => isDone().catch(() => false)).toBe(true);
}

/** What belongs to every answer. */
const guards = ['strict-transport-security', 'x-content-type-options', 'cross-origin-opener-policy'];

/** Somebody who is in, with a browser that can open the app by itself. */
async function comeIn(change?: (printed: string) => string) {
  const served = await copyOfTheApp();
  await writeSettings(served);
  await writeFile(
    join(served, 'icon.svg'),
    '<svg xmlns="http://www.w3.org/2000/svg"><title>Ours</title></svg>',
  );
  const { origin, stop } = await serveAsPrinted(served, here.server.identity, { change });
  onTestFinished(stop);
  const page = await here.newWindow(keepsTheApp);
  const lacking: string[] = [];
  page.on('response', (answer) => {
    if (!answer.ok() || !answer.url().startsWith(origin)) return;
    const headers = answer.headers();
    lacking.push(...guards.filter((guard) => !headers[guard]).map((guard) => `${answer.url()} ${guard}`));
  });
  await page.goto(origin);
  await chooseServer(page, here.server.origin);
  expect(lacking).toEqual([]);
  await signIn(page, 'amara');
  await press(page, 'Join a channel to start talking');
  await canTalk(page);
  await appIsKept(page);
  return { page, served, origin };
}

/** A page without its scripts may do so itself just then, which breaks off the one from here. */
const loadAnew = (page: Page) =>
  page.reload().catch((error: Error) => {
    if (!/ERR_ABORTED|Not attached/.test(error.message)) throw error;
  });

it.each([
  ['as the page for operators says', true],
  // Until the scripts are there, nothing can help. From then on, nothing must be left of it.
  ['with the pages first, to a server that has a page for every address', false],
])('everybody has their radio when a newer version was copied %s', async (_how, isAsPrinted) => {
  const { page, served } = await comeIn((printed) =>
    isAsPrinted ? printed : printed.replace('/assets/ {', '/assets/ { try_files $uri /index.html;'),
  );
  const files = await filesOf(newer);
  if (!isAsPrinted) files.reverse();
  for (const [at, file] of files.entries()) {
    await mkdir(dirname(join(served, file)), { recursive: true });
    await copyFile(join(newer, file), join(served, file));
    if (at !== 20 && at !== files.length - 2) continue;
    await loadAnew(page);
    if (isAsPrinted) await canTalk(page);
    else await newWorkerHasTried(page);
  }
  for (const file of await filesOf(served)) if (!files.includes(file)) await rm(join(served, file));
  await loadAnew(page);
  await canTalk(page);
  expect(await page.title()).toBe('Newer');
  // The licences go along, also of what only a worker has, or what is compiled into it.
  expect(await readFile(join(served, 'licences.txt'), 'utf8')).toMatch(/\nmediabunny .*\nFFmpeg /s);
});

it('a newer version never mixes with the one that is open, and is kept from the next start on', async () => {
  const { page, served, origin } = await comeIn();
  await rm(served, { recursive: true });
  await cp(newer, served, { recursive: true });
  // A part of the app that was not open yet.
  await page.evaluate(() => history.pushState(null, '', '/select'));
  await page.evaluate(() => dispatchEvent(new PopStateEvent('popstate')));
  await sees(page, 'Channel selection');
  expect(await page.title()).toBe('Corvane');

  await page.goto(origin);
  await isIn(page, 'Amara Okafor');
  expect(await page.title()).toBe('Newer');
  const isNewerKept = () => page.evaluate(async () => Boolean((await navigator.serviceWorker.ready).waiting));
  await eventually(isNewerKept).toBe(true);
  // From the next reload on nobody has the other one open, though its worker still serves this window.
  const keptVersions = () =>
    page.evaluate(async () => (await caches.keys()).filter((name) => name.startsWith('corvane-app:')).length);
  expect(await keptVersions()).toBe(2);
  await page.reload();
  await eventually(keptVersions).toBe(1);
  await page.context().setOffline(true);
  await page.goto(`${origin}/select`);
  await sees(page, 'Channel selection');
  expect(await page.title()).toBe('Newer');

  // It is withdrawn.
  await page.context().setOffline(false);
  await rm(served, { recursive: true });
  await cp(appFolder, served, { recursive: true });
  await writeSettings(served);
  await page.goto(origin);
  await isIn(page, 'Amara Okafor');
  const keptPage = () => page.evaluate(async () => (await caches.match('/'))?.text());
  await eventually(keptPage).toContain('<title>Corvane</title>');
  await page.context().setOffline(true);
  await page.goto(`${origin}/select`);
  await sees(page, 'Channel selection');
  expect(await page.title()).toBe('Corvane');
});
