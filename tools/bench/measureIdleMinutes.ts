/*
 * Counts what a page does in a minute in which nobody touches it: frames, requests, write
 * transactions and the time of its thread. Three browsers run side by side, two with the app on
 * different tabs and one with a bare client, whose costs stand beside those of both tabs. In each
 * of them the page is opened, left to settle and then read before and after the minute, and the
 * differences are reported.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { chromium, type LaunchOptions, type Page } from 'playwright-core';
import { openTab } from '../../e2e/steps.ts';
import { comeOnTheChannel } from '../../e2e/talking.ts';
import type { PracticeServer } from '../../server/PracticeServer.ts';
import type { Measurement } from './Measurement.ts';
import { bareClient, loadBareClient, openPage, signedInDevice } from './pages.ts';

const minute = 60_000;
/** Until a page that was just opened has come to rest. */
const settles = 10_000;

/**
 * What was added within the minute, not totals since the page was opened.
 */
interface Cost {
  frames: number;
  requests: number;
  /**
   * Transactions opened for writing in IndexedDB, however much or little each one stores.
   */
  writes: number;
  /**
   * In seconds.
   */
  thread: number;
}

/** What a radio costs that lies there all day, beside the libraries alone. */
export async function measureIdleMinutes(
  server: PracticeServer,
  options: LaunchOptions,
): Promise<Measurement[]> {
  const code = await bareClient();
  // Side by side they take little more than one settling and one minute, instead of three of each.
  // Each browser comes as a different person.
  const [talkTab, chatTab, silence] = await Promise.all([
    costOf(options, (page) => comeOnTheChannel(page, server, 'amara')),
    costOf(options, async (page) => {
      await comeOnTheChannel(page, server, 'mei');
      await openTab(page, 'Chat');
    }),
    costOf(options, async (page) => {
      await loadBareClient(page, await signedInDevice(server, 'jonas'), code, { room: '12' });
    }),
  ]);
  return [
    ...measured('a silent minute on the talk tab', talkTab, silence),
    ...measured('a silent minute on the chat tab', chatTab, silence),
  ];
}

function measured(when: string, cost: Cost, bare: Cost): Measurement[] {
  // Reads the same field from both costs, so a row can't compare frames with requests.
  const one = (name: string, unit: string, what: keyof Cost) => ({
    name: `${name} in ${when}`,
    unit,
    value: cost[what],
    bare: bare[what],
  });
  return [
    one('Frames', 'drawn', 'frames'),
    one('Requests', 'sent', 'requests'),
    one('Writes to the disk', 'made', 'writes'),
    one("Time of the page's thread", 's', 'thread'),
  ];
}

/** In a browser of its own, so that nothing else is counted. */
async function costOf(options: LaunchOptions, open: (page: Page) => Promise<void>): Promise<Cost> {
  const browser = await chromium.launch(options);
  try {
    const page = await openPage(browser);
    // Has to be in place before open loads anything, or the page could open transactions that
    // nobody counts. It runs again in each new document, which sets the count back to 0.
    await page.addInitScript(() => {
      window.writes = 0;
      const { transaction } = IDBDatabase.prototype;
      IDBDatabase.prototype.transaction = function (stores, mode, more) {
        if (mode === 'readwrite') window.writes += 1;
        // The native method needs its database as this, so a plain call would throw.
        return transaction.call(this, stores, mode, more);
      };
    });
    await open(page);
    await wait(settles);
    const devTools = await page.context().newCDPSession(page);
    // In thread ticks the durations are processor time. Waiting for a processor that the other two
    // browsers keep busy is then not counted.
    await devTools.send('Performance.enable', { timeDomain: 'threadTicks' });
    const soFar = async () => {
      const { metrics } = await devTools.send('Performance.getMetrics');
      // If the metric is missing the row shows NaN, not an idle page.
      const thread = metrics.find(({ name }) => name === 'TaskDuration')?.value ?? Number.NaN;
      return { thread, writes: await page.evaluate(() => window.writes) };
    };
    let requests = 0;
    // Listens only after the settling, so the requests of the opening stay out.
    page.on('request', () => {
      requests += 1;
    });
    await browser.startTracing(page, { categories: ['disabled-by-default-devtools.timeline.frame'] });
    const before = await soFar();
    await wait(minute);
    const after = await soFar();
    // The trace is JSON as text, and each drawn frame is one event in it, so counting the name is
    // enough. With no match at all, match gives null, which counts as 0.
    const trace = (await browser.stopTracing()).toString();
    return {
      frames: trace.match(/"name":"DrawFrame"/g)?.length ?? 0,
      requests,
      writes: after.writes - before.writes,
      thread: after.thread - before.thread,
    };
  } finally {
    await browser.close();
  }
}

declare global {
  interface Window {
    writes: number;
  }
}
