import { fileURLToPath } from 'node:url';
import { type Browser, chromium, type Page } from 'playwright-core';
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

it('carries sound from one browser window to another', async () => {
  const router = await server.voice.createRouter();
  const script = await pageScript();
  const [speaker, listener] = [await openWindow(router, script), await openWindow(router, script)];

  expect(await speaker.evaluate(() => window.isSecureContext)).toBe(true);
  const producerId = await speaker.evaluate(() => window.speak());
  await listener.evaluate((id) => window.listen(id), producerId);

  await expect.poll(() => listener.evaluate(() => window.heard()), { timeout: 20_000 }).toBeGreaterThan(0);
});

async function openWindow(router: VoiceRouter, script: string): Promise<Page> {
  const page = await (await browser.newContext()).newPage();
  await page.exposeFunction('rtpCapabilities', () => router.rtpCapabilities);
  for (const name of ['createTransport', 'connect', 'produce', 'consume'] as const) {
    await page.exposeFunction(name, router[name].bind(router));
  }
  await page.goto(`${server.origin}/api/customer/v1/branch`);
  await page.evaluate(script);
  return page;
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
