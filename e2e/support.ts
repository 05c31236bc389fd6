import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Browser, type BrowserContextOptions, chromium, type Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, beforeEach, expect } from 'vitest';
import { PracticeServer, type PracticeServerOptions } from '../server/PracticeServer.ts';
import { bareChromiumPath, headlessChromium } from '../tools/chromium.ts';
import { hostsUserAgent, PracticeHost } from './host/PracticeHost.ts';
import { readableSecrets } from './readableSecrets.ts';
import { storedBy } from './storedBy.ts';
import { phones } from './visibility.ts';

export const phone = { width: 390, height: 844 };

/** For tests that need the service worker. To keep the app for later is a fourth of all that a window does. */
export const keepsTheApp = { serviceWorkers: 'allow' } as const;

/** For all files that a worker runs: each new one costs two seconds. They end with the worker. */
const browsers = new Map<'bare' | 'whole', Promise<Browser>>();

/** Only a whole browser shows notifications. */
function browserFor({ permissions }: BrowserContextOptions, certificateKeyHash: string): Promise<Browser> {
  const kind = permissions?.includes('notifications') ? 'whole' : 'bare';
  const running = browsers.get(kind) ?? startBrowser(kind, certificateKeyHash);
  browsers.set(kind, running);
  running.catch(() => browsers.delete(kind));
  return running;
}

async function startBrowser(kind: 'bare' | 'whole', certificateKeyHash: string): Promise<Browser> {
  const settings = await headlessChromium(certificateKeyHash);
  if (kind === 'bare') settings.executablePath = await bareChromiumPath();
  // To optimise code for a window that lives for seconds is a fifth of all that it does.
  settings.args.push('--js-flags=--liftoff-only,--no-maglev,--single-threaded', '--in-process-gpu');
  const browser = await chromium.launch(settings);
  return browser.on('disconnected', () => browsers.delete(kind));
}

/**
 * A practice server with the built app and a browser, for all tests of a file. After each test its windows close, and
 * it fails if the app left an error to itself, or a password or a token in the console, in an address or in the store,
 * or said something to a phone that no host understands.
 */
export function practice(options: PracticeServerOptions = {}) {
  let server: PracticeServer | undefined;
  const printed: string[] = [];
  const addresses: string[] = [];
  const uncaught: string[] = [];
  const hosts: PracticeHost[] = [];

  beforeAll(async () => {
    server = await PracticeServer.start({ port: 0, ...options });
  });
  // A call or an invitation of the try that failed would be in the way of the next one.
  beforeEach(async ({ task }) => {
    if (!server || !task.result?.retryCount) return;
    await server.stop();
    server = await PracticeServer.start({ ...options, port: Number(new URL(server.origin).port) });
  });
  afterAll(() => server?.stop());
  afterEach(async ({ task }) => {
    const stored: string[] = [];
    for (const context of (await Promise.all(browsers.values())).flatMap((one) => one.contexts())) {
      const page = context.pages().find((one) => one.url().startsWith(String(server?.origin)));
      if (page) stored.push(...Object.values(await storedBy(page)));
      if (page && task.result?.state === 'fail') await keepAPicture(page, task.name);
      await context.close();
    }
    const told = { printed: printed.splice(0), addresses: addresses.splice(0), stored };
    const hostFaults = hosts.splice(0).flatMap(({ faults }) => faults);
    const { requests = [] } = server ?? {};
    for (const [where, texts] of Object.entries(told)) {
      expect(readableSecrets(texts, requests), `secrets that can be read (${where})`).toEqual([]);
    }
    const onPurpose = uncaught.splice(0);
    const unhandled = told.printed.filter((line) => line.includes('"what":"unhandled_error"'));
    expect(unhandled.filter((line) => !onPurpose.some((words) => line.includes(words)))).toEqual([]);
    expect(hostFaults, 'what went wrong between app and host').toEqual([]);
  });

  return {
    get server(): PracticeServer {
      if (!server) throw new Error('The practice server starts before the first test.');
      return server;
    },

    /** An error with these words is the test's own doing. */
    expectUncaught(words: string): void {
      uncaught.push(words);
    },

    /** Ends the server, and with it every connection. It comes back as it was, at the same address. */
    async restart(meanwhile: () => Promise<unknown>): Promise<void> {
      const { organisation, origin, requests } = this.server;
      await this.server.stop();
      await meanwhile();
      server = await PracticeServer.start({ ...options, organisation, port: Number(new URL(origin).port) });
      server.requests.push(...requests);
    },

    /** A window of somebody who has never been here, but whose browser lets pages use the microphone. */
    async newWindow(settings: BrowserContextOptions = {}): Promise<Page> {
      const browser = await browserFor(settings, this.server.identity.certificateKeyHash);
      const context = await browser.newContext({
        viewport: phone,
        permissions: ['microphone'],
        serviceWorkers: 'block',
        ...settings,
      });
      context.on('console', (line) => printed.push(line.text()));
      context.on('request', (request) => addresses.push(request.url()));
      context.on('page', (page) => page.on('websocket', (socket) => addresses.push(socket.url())));
      return context.newPage();
    },

    /** The same in the Android host. Its web view refuses nothing: `host.permissions` says what the app may. */
    async newPhone(settings: BrowserContextOptions = {}): Promise<{ page: Page; host: PracticeHost }> {
      const page = await this.newWindow({
        userAgent: hostsUserAgent,
        isMobile: true,
        hasTouch: true,
        permissions: ['microphone', 'camera', 'geolocation', 'accelerometer', 'gyroscope', 'magnetometer'],
        ...settings,
      });
      const host = new PracticeHost();
      hosts.push(host);
      phones.set(page, host);
      await host.attach(page);
      return { page, host };
    },
  };
}

/** A race may not show again for weeks. */
async function keepAPicture(page: Page, test: string): Promise<void> {
  const name = `${test.replace(/\W+/g, '-').slice(0, 60)}-${Date.now()}.png`;
  await page.screenshot({ path: join(tmpdir(), 'corvane-failed', name), timeout: 5000 }).catch(() => {});
}
