import { type BrowserContext, chromium, type LaunchOptions, type Page } from 'playwright-core';
import { arriveAt, signIn } from '../../e2e/steps.ts';
import type { PracticeServer } from '../../server/PracticeServer.ts';
import { type Measurement, median } from './Measurement.ts';
import { phone } from './pages.ts';
import { asOnASlowPhone } from './slowPhone.ts';

interface Start {
  page: Page;
  /** Until there is a channel that they can join. */
  milliseconds: number;
  scripts: number;
}

const starts = 7;
const farServer = 150;
const settlesWithin = 2_000;
const tabs = { chat: 'Chat', people: 'Users', map: 'Map' };

/** Somebody opens the app again who is signed in, and at full speed goes on to each tab. */
export async function measureSignedInStarts(
  server: PracticeServer,
  options: LaunchOptions,
): Promise<Measurement[]> {
  const browser = await chromium.launch(options);
  try {
    const context = await browser.newContext({ viewport: phone, permissions: ['microphone'] });
    await comeInOnce(context, server);
    const quick: number[] = [];
    const near: number[] = [];
    const far: number[] = [];
    const scriptsOf: number[] = [];
    const openings: number[][] = [];
    for (let count = 0; count < starts; count++) {
      const { page, milliseconds } = await start(context, server);
      quick.push(milliseconds);
      const opened: number[] = [];
      for (const tab of Object.entries(tabs)) {
        // What was opened before goes on for a while: it is not to be timed, too.
        await page.waitForTimeout(settlesWithin);
        opened.push(await page.evaluate(openForTheFirstTime, tab));
      }
      openings.push(opened);
      await page.close();
      const slow = await start(context, server, (page) => asOnASlowPhone(page));
      near.push(slow.milliseconds);
      scriptsOf.push(slow.scripts);
      await slow.page.close();
      const slowAndFar = await start(context, server, (page) => asOnASlowPhone(page, { latency: farServer }));
      far.push(slowAndFar.milliseconds);
      await slowAndFar.page.close();
    }
    const name = 'From a signed-in start on a slow phone until one can join';
    return [
      { name: 'From a signed-in start until one can join', unit: 'ms', value: median(quick), aim: 700 },
      { name, unit: 'ms', value: median(near), aim: 3_000 },
      { name: `${name}, each answer ${farServer} ms later`, unit: 'ms', value: median(far) },
      { name: 'Scripts of a signed-in start', unit: 'files', value: median(scriptsOf) },
      ...Object.values(tabs).map((tab, place) => ({
        name: `First opening of "${tab}"`,
        unit: 'ms',
        value: median(openings.map((opened) => opened[place] ?? Number.NaN)),
        aim: 200,
      })),
    ];
  } finally {
    await browser.close();
  }
}

/** Afterwards the browser has the session, and keeps the app's files. */
async function comeInOnce(context: BrowserContext, server: PracticeServer): Promise<void> {
  const page = await context.newPage();
  await arriveAt(page, server);
  await signIn(page, 'amara');
  await page.getByTestId('join-a-channel-first').waitFor();
  await page.evaluate(() => navigator.serviceWorker.ready);
  await page.close();
}

async function start(
  context: BrowserContext,
  { origin }: PracticeServer,
  prepare?: (page: Page) => Promise<unknown>,
): Promise<Start> {
  // Not the same page loaded again: that would time the old one's leaving, too.
  const page = await context.newPage();
  let scripts = 0;
  page.on('request', (request) => {
    if (request.resourceType() === 'script') scripts++;
  });
  await page.addInitScript(noteWhenOneCanJoin);
  await prepare?.(page);
  await page.goto(origin, { waitUntil: 'commit' });
  const joinable = await page.waitForFunction(() => window.joinable);
  const milliseconds = (await joinable.jsonValue()) ?? Number.NaN;
  return { page, milliseconds, scripts };
}

/** Runs in the page: from outside, one would look for the button every half second only. */
function noteWhenOneCanJoin(): void {
  // Each line would go to the debugger that drives this page.
  console.debug = () => {};
  new MutationObserver((_, watching) => {
    if (!document.querySelector('[data-testid="join-a-channel-first"]')) return;
    watching.disconnect();
    // The frame that shows it is to be through.
    requestAnimationFrame(() => setTimeout(() => (window.joinable = performance.now())));
  }).observe(document, { subtree: true, childList: true });
}

/** Runs in the page. Gives how long it took until the tab had something in it that one can press. */
async function openForTheFirstTime([tab, label]: [string, string]): Promise<number> {
  const entries = document.querySelectorAll<HTMLButtonElement>('nav[aria-label="Sections"] button');
  const entry = [...entries].find(({ textContent }) => textContent.includes(label));
  if (!entry) throw new Error(`There is no tab "${label}".`);
  const pressed = performance.now();
  entry.click();
  do await new Promise(requestAnimationFrame);
  while (!document.querySelector(`[data-testid="home-tab-${tab}"] :is(button, input)`));
  // The frame that shows it is to be through.
  await new Promise((resolve) => setTimeout(resolve));
  return performance.now() - pressed;
}

declare global {
  interface Window {
    joinable?: number;
  }
}
