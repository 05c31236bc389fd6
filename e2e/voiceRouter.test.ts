import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { type Browser, chromium } from 'playwright-core';
import { build } from 'vite';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { PracticeServer } from '../server/PracticeServer.ts';
import type { VoiceRouter } from '../server/voice/VoiceRouter.ts';
import { headlessChromium } from '../tools/chromium.ts';

let server: PracticeServer;
let browser: Browser;

beforeAll(async () => {
  server = await PracticeServer.start({ port: 0 });
  browser = await chromium.launch(await headlessChromium(server.identity.certificateKeyHash));
});
afterAll(async () => {
  await browser?.close();
  await server?.stop();
});

it('carries sound from one window to the others, and a whisper to one of them only', async () => {
  const router = await server.voice.createRouter();
  const script = await pageScript();
  const speaker = await openWindow(router, script);
  const listeners = [await openWindow(router, script), await openWindow(router, script)] as const;
  const [friend, other] = listeners;
  const heard = ({ page }: OpenWindow) => page.evaluate(() => window.heard());
  const hearsMore = async (listener: OpenWindow) => {
    const before = await heard(listener);
    await expect.poll(() => heard(listener), { timeout: 20_000 }).toBeGreaterThan(before);
  };

  expect(await speaker.page.evaluate(() => window.isSecureContext)).toBe(true);
  const producerId = await speaker.page.evaluate(() => window.speak());
  for (const { page } of listeners) await page.evaluate((id) => window.listen(id), producerId);
  for (const listener of listeners) await hearsMore(listener);

  await router.whisper(speaker.transportId(), friend.transportId());
  // What is on its way still arrives.
  await wait(500);
  const before = await heard(other);
  await hearsMore(friend);
  await wait(1500);
  expect(await heard(other)).toBe(before);

  await router.whisper(speaker.transportId(), null);
  await hearsMore(other);
});

type OpenWindow = Awaited<ReturnType<typeof openWindow>>;

async function openWindow(router: VoiceRouter, script: string) {
  const page = await (await browser.newContext()).newPage();
  let transportId = '';
  await page.exposeFunction('rtpCapabilities', () => router.rtpCapabilities);
  await page.exposeFunction('createTransport', async () => {
    const transport = await router.createTransport();
    transportId = transport.id;
    return transport;
  });
  for (const name of ['connect', 'produce', 'consume'] as const) {
    await page.exposeFunction(name, router[name].bind(router));
  }
  await page.goto(`${server.origin}/api/customer/v1/branch`);
  await page.evaluate(script);
  return { page, transportId: () => transportId };
}

async function pageScript(): Promise<string> {
  const built = await build({
    configFile: false,
    logLevel: 'error',
    build: {
      write: false,
      lib: {
        entry: fileURLToPath(new URL('voiceRouterPage.ts', import.meta.url)),
        formats: ['iife'],
        name: 'page',
      },
    },
  });
  const [output] = Array.isArray(built) ? built : [];
  return output?.output[0].code ?? '';
}
