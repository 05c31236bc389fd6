/*
 * Launches a new browser for every start, waits for the first control that can be used, and
 * reports medians over the starts. What a start gave is handed to the measure function of each
 * row, which picks a number from it or asks the page that is still open. Two sets of rows are
 * measured one after the other, the second with the page slowed before it loads.
 */
import { chromium, type LaunchOptions, type Page } from 'playwright-core';
import { scriptSizes } from '../../e2e/scriptSizes.ts';
import type { PracticeServer } from '../../server/PracticeServer.ts';
import { heapMegabytes } from './heapMegabytes.ts';
import { type Measurement, median } from './Measurement.ts';
import { asOnASlowPhone } from './slowPhone.ts';

/** What one cold start gave: a new browser that has never seen the app, up to the first screen one can use. */
interface ColdStart {
  /**
   * Still open while the rows are measured. Its browser is closed right after, so a measure must
   * not keep it for later.
   */
  page: Page;
  /** Every script that was fetched until then, compressed one by one. */
  scriptKilobytes: number;
  /**
   * By the page's own clock, which starts with the navigation and not with the launch of the
   * browser.
   */
  milliseconds: number;
}

/**
 * Everything but measure goes into the result as it stands, and the median takes the place of
 * value.
 */
interface Row extends Omit<Measurement, 'value'> {
  measure(start: ColdStart): number | Promise<number>;
}

const milliseconds = (start: ColdStart) => start.milliseconds;

/** Add a row to have another thing measured. Each value is the median of all cold starts. */
const rows: Row[] = [
  {
    name: 'Compressed script before the first screen',
    unit: 'KB',
    aim: 240,
    measure: ({ scriptKilobytes }) => scriptKilobytes,
  },
  { name: 'Time to the first usable screen', unit: 'ms', measure: milliseconds },
  { name: "Memory of the page's objects", unit: 'MB', measure: ({ page }) => heapMegabytes(page) },
];

const rowsOfASlowPhone: Row[] = [
  { name: 'Time to the first usable screen on a slow phone', unit: 'ms', aim: 2_000, measure: milliseconds },
];

const coldStarts = 7;
/**
 * The :visible is Playwright's own: this works in a locator, but not in querySelector.
 */
const canBeUsed = ':is(button:enabled, input:enabled, a[href]):visible';

export async function measureColdStarts(
  { origin }: PracticeServer,
  options: LaunchOptions,
): Promise<Measurement[]> {
  const measure = async (rows: Row[], prepare?: (page: Page) => Promise<unknown>) => {
    const starts: number[][] = [];
    for (let count = 0; count < coldStarts; count++) {
      starts.push(await measureOne(origin, options, rows, prepare));
    }
    // There is one list per start, with its values in the order of the rows. The second row thus
    // gets the median of starts[0][1] to starts[6][1]. A missing value becomes NaN rather than a
    // flattering zero.
    return rows.map(({ measure: _, ...row }, place) => ({
      ...row,
      value: median(starts.map((start) => start[place] ?? Number.NaN)),
    }));
  };
  return [...(await measure(rows)), ...(await measure(rowsOfASlowPhone, asOnASlowPhone))];
}

async function measureOne(
  origin: string,
  options: LaunchOptions,
  rows: Row[],
  prepare?: (page: Page) => Promise<unknown>,
): Promise<number[]> {
  const browser = await chromium.launch(options);
  try {
    const page = await browser.newPage({
      viewport: { width: 390, height: 844 },
      permissions: ['microphone'],
    });
    // Comes before the navigation, so that the loading itself is slowed.
    await prepare?.(page);
    // Set up before goto, as the first scripts are fetched during it, and asked for its sizes only
    // once a control can be used.
    const scripts = scriptSizes(page);
    await page.goto(origin);
    await page.locator(canBeUsed).first().waitFor();
    const milliseconds = await page.evaluate(() => performance.now());
    const scriptKilobytes = (await scripts()).reduce((sum, [, size]) => sum + size, 0);
    const values: number[] = [];
    // One after the other, so that no measure runs beside another on the same page.
    for (const { measure } of rows) values.push(await measure({ page, scriptKilobytes, milliseconds }));
    return values;
  } finally {
    await browser.close();
  }
}
