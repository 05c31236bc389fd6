/*
 * Enlarges the organisation on the server and then measures its chat tab on one slowed page, in
 * three steps: the first opening, a while untouched, and presses to and fro between two tabs. The
 * order matters because the steps share the page. Only before any press on the tab is an opening
 * the first one, and that opening leaves the page on the chat tab for the quiet while.
 */
import { type Browser, chromium, type LaunchOptions, type Page } from 'playwright-core';
import { arriveAt, signIn, tab } from '../../e2e/steps.ts';
import type { PracticeServer } from '../../server/PracticeServer.ts';
import { enlarge, large } from './enlarge.ts';
import { type Measurement, median } from './Measurement.ts';
import { phone } from './pages.ts';
import { asOnASlowPhone } from './slowPhone.ts';

const slowedBy = 4;
const settling = 10_000;
/**
 * The name of the row says 20 s in words, so the two have to change together.
 */
const watchedFor = 20_000;
const presses = 7;

/** The chat tab of somebody who belongs to very much, on a slow phone, while nobody touches it and while they leave it. */
export async function measureLargeOrganisation(
  server: PracticeServer,
  options: LaunchOptions,
): Promise<Measurement[]> {
  // Comes before the sign-in, so that the app meets the large organisation from its start.
  enlarge(server);
  const browser = await chromium.launch(options);
  try {
    return await measureTheChatTab(browser, server);
  } finally {
    await browser.close();
  }
}

async function measureTheChatTab(browser: Browser, server: PracticeServer): Promise<Measurement[]> {
  const page = await browser.newPage({ viewport: phone, permissions: ['microphone'] });
  await arriveAt(page, server);
  await signIn(page, 'amara');
  await tab(page, 'Chat').waitFor();
  // Only now, so that arriving and signing in go at full speed.
  await asOnASlowPhone(page, { slowedBy });
  // The app itself is still starting.
  await page.waitForTimeout(settling);
  const opening = await untilTheRowsAreThere(page);
  const blocked = await blockedFor(page, watchedFor);
  const times: number[] = [];
  for (let count = 0; count < presses; count++) {
    // The page is on the chat tab here, so "Talk" comes first and each round ends where it began.
    // Seven rounds give 14 times, which share one median.
    times.push(await untilTheNextFrame(page, 'Talk'), await untilTheNextFrame(page, 'Chat'));
  }
  const rows = `${large.conversations + large.groups} conversations`;
  return [
    { name: `First opening of a chat tab with ${rows}`, unit: 'ms', value: opening },
    { name: `Page blocked in 20 s beside ${rows}`, unit: 'ms', value: blocked, aim: 200 },
    { name: `A press on a tab beside ${rows}`, unit: 'ms', value: median(times), aim: 200 },
  ];
}

async function untilTheRowsAreThere(page: Page): Promise<number> {
  const start = performance.now();
  // Places count from 0, so the tile at conversations - 1 is there once there are as many tiles as
  // conversations. Being attached is enough, since most of a long list is out of view.
  await tab(page, 'Chat').click();
  await page
    .getByTestId('conversation-tile')
    .nth(large.conversations - 1)
    .waitFor({ state: 'attached' });
  return performance.now() - start;
}

/** By tasks that keep a press waiting for more than 50 ms. */
function blockedFor(page: Page, time: number): Promise<number> {
  return page.evaluate(async (time) => {
    let blocked = 0;
    const observer = new PerformanceObserver((list) => {
      // Adds the whole task and not just what exceeds 50 ms: one of 120 ms adds 120. Shorter tasks
      // are never reported to the observer.
      for (const { duration } of list.getEntries()) blocked += duration;
    });
    observer.observe({ type: 'longtask' });
    await new Promise((resolve) => setTimeout(resolve, time));
    observer.disconnect();
    return blocked;
  }, time);
}

/**
 * Times the answer to a press, not the finished tab: it ends with the next frame, whatever that
 * shows.
 */
async function untilTheNextFrame(page: Page, name: string): Promise<number> {
  const time = await tab(page, name).evaluate(async (button: HTMLElement) => {
    const start = performance.now();
    button.click();
    await new Promise(requestAnimationFrame);
    await new Promise((resolve) => setTimeout(resolve));
    return performance.now() - start;
  });
  // Lets the change of tab come to an end outside the time, so that it doesn't weigh on the next
  // press.
  await page.waitForTimeout(700);
  return time;
}
