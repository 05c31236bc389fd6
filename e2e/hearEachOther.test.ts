import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { type Browser, chromium, type Page } from 'playwright-core';
import icons from 'unplugin-icons/vite';
import { build } from 'vite';
import { afterAll, afterEach, beforeAll, expect, it } from 'vitest';
import { AppInTest } from '../server/account/AppInTest.ts';
import { PracticeServer } from '../server/PracticeServer.ts';
import { headlessChromium } from '../tools/chromium.ts';

const channel = '11';

let folder: string;
let server: PracticeServer;
let browser: Browser;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'corvane-voice-'));
  await build({
    root: join(import.meta.dirname, 'pages/hearEachOther'),
    configFile: false,
    plugins: [icons({ compiler: 'jsx', jsx: 'react' })],
    logLevel: 'error',
    build: { outDir: folder, target: 'chrome120' },
  });
  server = await PracticeServer.start({ port: 0, appFolder: folder });
  browser = await chromium.launch(await headlessChromium(server.identity.certificateKeyHash));
});
afterAll(async () => {
  await browser?.close();
  await server?.stop();
  await rm(folder, { recursive: true, force: true });
});
afterEach(async () => {
  for (const context of browser.contexts()) await context.close();
});

/** Somebody on the channel, in a window of their own, with a microphone that beeps once a second. */
async function onTheChannel(handle: string): Promise<Page> {
  const app = new AppInTest(server);
  await app.signIn(handle);
  const page = await (await browser.newContext()).newPage();
  await page.exposeFunction('admission', async (channel_id: string) => {
    const requested_scope = { channel_id, operation: 'push_to_talk', media_intent: 'push_to_talk' };
    return (await app.ask('/rtc/admission', { requested_scope })).data;
  });
  if (process.env.TRACE) page.on('console', (line) => console.log(handle, line.text()));
  await page.goto(server.origin);
  await page.evaluate(([to, name]) => window.page.join(to, name), [channel, handle] as const);
  return page;
}

const heard = (page: Page) => page.evaluate(() => window.page.heard());
const sent = (page: Page) => page.evaluate(() => window.page.sent());
const press = (page: Page) => page.evaluate(() => window.page.press());
const release = (page: Page) => page.evaluate(() => window.page.release());

/** Whoever speaks, as the server sees it. */
const speaker = () => server.signaling.rooms.get(channel)?.talk?.member.name;

async function hearsMore(page: Page): Promise<void> {
  const before = await heard(page);
  await expect.poll(() => heard(page), { timeout: 20_000 }).toBeGreaterThan(before + 0.001);
}

async function sendsNothing(page: Page): Promise<void> {
  // What is on its way still goes out.
  await wait(300);
  const before = await sent(page);
  await wait(2500);
  expect(await sent(page)).toBe(before);
}

it('lets two people hear each other, one after the other, and nobody who does not press', async () => {
  const [amara, jonas] = [await onTheChannel('amara'), await onTheChannel('jonas')];
  await wait(3000);
  expect([await heard(amara), await heard(jonas)]).toEqual([0, 0]);
  for (const [speaking, listening] of [[amara, jonas], [jonas, amara]] as const) {
    await press(speaking);
    await hearsMore(listening);
    await release(speaking);
    expect(speaker()).toBeUndefined();
    await sendsNothing(speaking);
  }
});
