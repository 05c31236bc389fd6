import { type Browser, type BrowserContextOptions, chromium, type Page } from 'playwright-core';
import { afterAll, beforeAll, expect } from 'vitest';
import { PracticeServer, type PracticeServerOptions } from '../server/PracticeServer.ts';
import { headlessChromium } from '../tools/chromium.ts';

export const phone = { width: 390, height: 844 };

/** A practice server with the built app and a browser, for all tests of a file. */
export function practice(options: PracticeServerOptions = {}) {
  let server: PracticeServer | undefined;
  let browser: Browser | undefined;

  beforeAll(async () => {
    server = await PracticeServer.start({ port: 0, ...options });
    browser = await chromium.launch(await headlessChromium(server.identity.certificateKeyHash));
  });
  afterAll(async () => {
    await browser?.close();
    await server?.stop();
  });

  return {
    get server(): PracticeServer {
      if (!server) throw new Error('The practice server starts before the first test.');
      return server;
    },

    /** A window of somebody who has never been here. Whatever the app fails to catch fails the test. */
    async newWindow(settings: BrowserContextOptions = {}): Promise<Page> {
      if (!browser) throw new Error('The browser starts before the first test.');
      const context = await browser.newContext({ viewport: phone, ...settings });
      const page = await context.newPage();
      page.on('console', (line) => {
        if (line.text().includes('"what":"unhandled_error"')) expect.fail(`The app failed: ${line.text()}`);
      });
      return page;
    },
  };
}
