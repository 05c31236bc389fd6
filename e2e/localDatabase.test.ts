import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type BrowserContext, chromium, type Page } from 'playwright-core';
import { build } from 'vite';
import { afterAll, afterEach, beforeAll, expect, it } from 'vitest';
import { PracticeServer } from '../server/PracticeServer.ts';
import { headlessChromium } from '../tools/chromium.ts';

let folder: string;
let server: PracticeServer;
/** What it stores outlasts its tabs. A private window would keep files in memory, in a way that is a lot slower. */
let device: BrowserContext;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'corvane-database-'));
  await build({
    root: join(import.meta.dirname, 'pages/localDatabase'),
    configFile: false,
    logLevel: 'error',
    build: { outDir: join(folder, 'app'), target: 'chrome120' },
  });
  server = await PracticeServer.start({ port: 0, appFolder: join(folder, 'app'), voice: false });
  device = await chromium.launchPersistentContext(
    join(folder, 'device'),
    await headlessChromium(server.identity.certificateKeyHash),
  );
});
afterAll(async () => {
  await device?.close();
  await server?.stop();
  await rm(folder, { recursive: true, force: true });
});
afterEach(async () => {
  const tab = await device.newPage();
  await Promise.all(device.pages().map((other) => other !== tab && other.close()));
  const browser = await device.newCDPSession(tab);
  await browser.send('Storage.clearDataForOrigin', { origin: server.origin, storageTypes: 'all' });
});

async function openTab(): Promise<Page> {
  const tab = await device.newPage();
  await tab.goto(server.origin);
  return tab;
}

const addChannel = (tab: Page, name: string) =>
  tab.evaluate(
    (name) =>
      window.databasePage.run(`INSERT INTO channels (name, created_at, updated_at) VALUES ('${name}', 0, 0)`),
    name,
  );

const channelsIn = (tab: Page) => tab.evaluate(() => window.databasePage.run('SELECT name FROM channels'));

/** Everything in the private file system, as it lies there; changed first where a change is given. */
const files = (tab: Page, change?: { at: number }) =>
  tab.evaluate(async (change) => {
    const found: string[] = [];
    const walk = async (folder: FileSystemDirectoryHandle) => {
      for await (const entry of folder.values()) {
        if (entry.kind === 'directory') {
          await walk(entry);
          continue;
        }
        const { size } = await entry.getFile();
        if (change && size > change.at) {
          const writer = await entry.createWritable({ keepExistingData: true });
          await writer.write({ type: 'write', position: change.at, data: new Uint8Array(64).fill(7) });
          await writer.close();
        }
        found.push(new TextDecoder('latin1').decode(await (await entry.getFile()).arrayBuffer()));
      }
    };
    await walk(await navigator.storage.getDirectory());
    return found.join('');
  }, change);

it('keeps its rows over a reload, and nobody can read them in the file', async () => {
  const tab = await openTab();
  expect((await files(tab)).length).toBe(0);
  await addChannel(tab, 'Dock Four');
  await tab.reload();
  expect(await channelsIn(tab)).toEqual([{ name: 'Dock Four' }]);

  const stored = await files(tab);
  expect(stored.length).toBeGreaterThan(10_000);
  expect(/Dock Four|CREATE TABLE|SQLite format/.exec(stored)).toBeNull();
});

it.each([
  ['its key is lost', (tab: Page) => tab.evaluate(() => window.databasePage.loseTheKey())],
  ['its beginning is damaged', (tab: Page) => files(tab, { at: 4096 + 100 })],
  ['its middle is damaged', (tab: Page) => files(tab, { at: 4096 * 8 })],
  ['its place in the folder is damaged', (tab: Page) => files(tab, { at: 0 })],
])('goes on with a new file when %s', async (_what, damage) => {
  const tab = await openTab();
  await addChannel(tab, 'Dock Four');
  await tab.reload();
  await damage(tab);

  // Damage in what nobody asks for is found a little later.
  await expect.poll(() => channelsIn(tab), { timeout: 20_000 }).toEqual([]);
  await addChannel(tab, 'Gate');
  await tab.reload();
  expect(await channelsIn(tab)).toEqual([{ name: 'Gate' }]);
});

/** Keeps the database busy for longer than any test. */
const withoutEnd =
  'WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 1e9) SELECT max(i) FROM n';

it('takes many writes at once, and loses none when the next window opens the file at the same moment', async () => {
  const first = await openTab();
  await addChannel(first, 'Dock Four');
  await first.evaluate(() => window.databasePage.write('together', 200));
  const second = await openTab();
  const texts = 'SELECT count(DISTINCT text) AS texts FROM quick_messages';
  const counted = second.evaluate((sql) => window.databasePage.run(sql), texts);
  await first.close();
  expect(await counted).toEqual([{ texts: 200 }]);
});

it('waits until a closing window has let go of the file', async () => {
  const tab = await openTab();
  await addChannel(tab, 'Dock Four');
  await tab.reload();
  await tab.evaluate(async () => {
    const holdAFile = `(async () => {
      const root = await navigator.storage.getDirectory();
      const folder = await (await root.getDirectoryHandle('corvane_database')).getDirectoryHandle('.opaque');
      const { value: file } = await folder.values().next();
      const held = await file.createSyncAccessHandle();
      postMessage('held');
      setTimeout(() => held.close(), 3000);
    })()`;
    const worker = new Worker(URL.createObjectURL(new Blob([holdAFile])));
    await new Promise((resolve) => {
      worker.onmessage = resolve;
    });
  });
  expect(await channelsIn(tab)).toEqual([{ name: 'Dock Four' }]);
});

it('is as it was before when its window closes in the middle of a write', async () => {
  const first = await openTab();
  await addChannel(first, 'Dock Four');
  await first.evaluate(() => window.databasePage.write('old', 500));
  void first
    .evaluate(
      (withoutEnd) =>
        window.databasePage.run(
          'PRAGMA cache_size = 5',
          "UPDATE quick_messages SET text = 'new' || hex(zeroblob(2000))",
          withoutEnd,
        ),
      withoutEnd,
    )
    .catch(() => {});
  await new Promise((resolve) => setTimeout(resolve, 2000));
  await first.close();
  const second = await openTab();
  const kept = "SELECT count(*) AS kept FROM quick_messages WHERE text LIKE 'old%'";
  expect(await second.evaluate((sql) => window.databasePage.run(sql), kept)).toEqual([{ kept: 500 }]);
});

it('fails, and writes no file, where the browser keeps no key', async () => {
  const tab = await device.newPage();
  await tab.addInitScript(() => Object.defineProperty(window, 'indexedDB', { value: undefined }));
  await tab.goto(server.origin);
  await expect(addChannel(tab, 'Dock Four')).rejects.toThrow('Encrypted local database could not be opened.');
  expect((await files(tab)).length).toBe(0);
});

it('never holds the page up: 2,000 channels are there while it is busy', async () => {
  const tab = await openTab();
  const sync = () => tab.evaluate(() => window.databasePage.syncChannels(2000));
  expect(await sync()).toBe(2000);
  void tab.evaluate((sql) => window.databasePage.run(sql), withoutEnd).catch(() => {});
  expect(await sync()).toBe(2000);
});
