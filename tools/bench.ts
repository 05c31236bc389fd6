import { gzipSync } from 'node:zlib';
import { chromium, type Page } from 'playwright-core';
import { practiceIdentity } from '../server/identity.ts';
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
