/*
 * Opens the browser pages that the benchmarks measure and reads the times noted in them. Each page
 * gets the watching script before it loads anything; a bare client is then bundled in memory,
 * admitted with a signed-in device's token and added to a plain page of the server. The times come
 * back on one scale for all pages.
 */
import { join } from 'node:path';
import type { Browser, Page } from 'playwright-core';
import { build } from 'vite';
import { AppInTest } from '../../server/account/AppInTest.fixture.ts';
import type { PracticeServer } from '../../server/PracticeServer.ts';
import { type Talk, watchTalks } from './watchTalks.ts';

export const phone = { width: 390, height: 844 };

interface Device {
  app: AppInTest;
  origin: string;
}

export async function openPage(
  browser: Browser,
  viewport = phone,
  proxy?: { server: string },
): Promise<Page> {
  const permissions = ['microphone'];
  // What listens in the pages is no file of the server's.
  const page = await browser.newPage({
    viewport,
    hasTouch: true,
    permissions,
    bypassCSP: true,
    ...(proxy && { proxy }),
  });
  await page.addInitScript(watchTalks);
  return page;
}

export const bareClient = (): Promise<string> => bundleOf('bareClient.ts');

/** A file of this folder with its libraries, as one script. */
export async function bundleOf(name: string): Promise<string> {
  // Nothing is written to disk, and no Vite config file is read.
  const built = await build({
    configFile: false,
    logLevel: 'error',
    build: {
      write: false,
      target: 'chrome120',
      rollupOptions: { input: join(import.meta.dirname, name) },
    },
  });
  // Only the first output counts, and a result without a chunk there gives an empty string, not an
  // error.
  const [file] = 'output' in built ? built.output : [];
  return file?.type === 'chunk' ? file.code : '';
}

export async function signedInDevice(server: PracticeServer, handle: string): Promise<Device> {
  const app = new AppInTest(server);
  await app.signIn(handle);
  return { app, origin: server.origin };
}

export async function loadBareClient(
  page: Page,
  { app, origin }: Device,
  code: string,
  { room, isCall = false }: { room: string; isCall?: boolean },
): Promise<Page> {
  const requested_scope = { channel_id: room, operation: 'push_to_talk', media_intent: 'push_to_talk' };
  const { data } = await app.ask('/rtc/admission', { requested_scope });
  // Any page of the server's will do, but the app.
  await page.goto(`${origin}/api/customer/v1/config`);
  // Added after the navigation, which would have thrown the script away.
  await page.addScriptTag({ type: 'module', content: code });
  await page.evaluate((given) => window.joinBare(...given), [
    room,
    String(data.rtc_admission_token),
    isCall,
  ] as const);
  return page;
}

/** By a clock that all pages share. */
export async function when(page: Page, what: keyof Talk): Promise<number> {
  // Waits until the moment has been noted, so window.talk has to be emptied before a new talk, or
  // the old time returns at once. A page opened at 1,000,000 that notes 2,500 gives 1,002,500.
  const found = await page.waitForFunction((what) => {
    const at = window.talk[what];
    return at && performance.timeOrigin + at;
  }, what);
  return (await found.jsonValue()) ?? Number.NaN;
}
