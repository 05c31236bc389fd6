import { gzipSync } from 'node:zlib';
import { chromium, type LaunchOptions, type Page, type Response } from 'playwright-core';
import { PracticeServer } from '../server/PracticeServer.ts';
import { appFolder, buildApp } from './buildApp.ts';
import { headlessChromium } from './chromium.ts';

/** What one cold start gave: a new browser that has never seen the app, up to the first screen one can use. */
interface ColdStart {
  page: Page;
  /** Every script that was fetched until then, compressed one by one. */
  scriptBytes: number;
  milliseconds: number;
}

interface Measurement {
  name: string;
  unit: string;
  aim?: number;
  measure(start: ColdStart): number | Promise<number>;
}

/** Add a row to have another thing measured. Each value is the median of all cold starts. */
const measurements: Measurement[] = [
  {
    name: 'Compressed script before the first screen',
    unit: 'KB',
    aim: 250,
    measure: ({ scriptBytes }) => scriptBytes / 1000,
  },
  { name: 'Time to the first usable screen', unit: 'ms', measure: ({ milliseconds }) => milliseconds },
  { name: "Memory of the page's objects", unit: 'MB', measure: ({ page }) => heapMegabytes(page) },
];

const coldStarts = 7;
const canBeUsed = ':is(button:enabled, input:enabled, a[href]):visible';

await buildApp();
const server = await PracticeServer.start({ appFolder });
try {
  const options = await headlessChromium(server.identity.certificateKeyHash);
  const starts: number[][] = [];
  for (let count = 0; count < coldStarts; count++) starts.push(await measureColdStart(options));
  for (const [row, { name, unit, aim }] of measurements.entries()) {
    const value = median(starts.map((start) => start[row] ?? Number.NaN));
    console.log(`${name}: ${value.toFixed(1)} ${unit}${aim ? ` (aim: ${aim} ${unit} at most)` : ''}`);
  }
} finally {
  await server.stop();
}

async function measureColdStart(options: LaunchOptions): Promise<number[]> {
  const browser = await chromium.launch(options);
  try {
    const page = await browser.newPage({ viewport: { width: 390, height: 844 } });
    const scripts: Response[] = [];
    page.on('response', (response) => {
      if (response.request().resourceType() === 'script') scripts.push(response);
    });
    await page.goto(server.origin);
    await page.locator(canBeUsed).first().waitFor();
    const milliseconds = await page.evaluate(() => performance.now());
    const sizes = scripts.map(async (script) => gzipSync(await script.body()).length);
    const scriptBytes = (await Promise.all(sizes)).reduce((sum, size) => sum + size, 0);
    const values: number[] = [];
    for (const { measure } of measurements) values.push(await measure({ page, scriptBytes, milliseconds }));
    return values;
  } finally {
    await browser.close();
  }
}

async function heapMegabytes(page: Page): Promise<number> {
  const session = await page.context().newCDPSession(page);
  await session.send('HeapProfiler.collectGarbage');
  const { usedSize } = await session.send('Runtime.getHeapUsage');
  return usedSize / 1e6;
}

function median(values: number[]): number {
  return values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? Number.NaN;
}
