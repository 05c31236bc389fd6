import { type BrowserContext, chromium, type LaunchOptions } from 'playwright-core';
import { arriveAt, signIn } from '../../e2e/steps.ts';
import type { PracticeServer } from '../../server/PracticeServer.ts';
import { type Measurement, median } from './Measurement.ts';
import { phone } from './pages.ts';
import { asOnASlowPhone } from './slowPhone.ts';

interface Start {
  /** Until there is a channel that they can join. */
  milliseconds: number;
  scripts: number;
}

const starts = 7;
const farServer = 150;

/** Somebody opens the app again who is signed in, on a slow phone. */
export async function measureSignedInStarts(
  server: PracticeServer,
  options: LaunchOptions,
): Promise<Measurement[]> {
  const browser = await chromium.launch(options);
  try {
    const context = await browser.newContext({ viewport: phone, permissions: ['microphone'] });
    await comeInOnce(context, server);
    const near: Start[] = [];
    const far: Start[] = [];
    for (let count = 0; count < starts; count++) {
      near.push(await startOnASlowPhone(context, server));
      far.push(await startOnASlowPhone(context, server, farServer));
    }
    const name = 'From a signed-in start on a slow phone until one can join';
    const middle = (of: Start[]) => median(of.map(({ milliseconds }) => milliseconds));
    return [
      { name, unit: 'ms', value: middle(near), aim: 3_000 },
      { name: `${name}, each answer ${farServer} ms later`, unit: 'ms', value: middle(far) },
      {
        name: 'Scripts of a signed-in start',
        unit: 'files',
        value: median(near.map(({ scripts }) => scripts)),
      },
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

async function startOnASlowPhone(
  context: BrowserContext,
  { origin }: PracticeServer,
  latency = 0,
): Promise<Start> {
  // Not the same page loaded again: that would time the old one's leaving, too.
  const page = await context.newPage();
  let scripts = 0;
  page.on('request', (request) => {
    if (request.resourceType() === 'script') scripts++;
  });
  await page.addInitScript(noteWhenOneCanJoin);
  await asOnASlowPhone(page, { latency });
  await page.goto(origin, { waitUntil: 'commit' });
  const joinable = await page.waitForFunction(() => window.joinable);
  const milliseconds = (await joinable.jsonValue()) ?? Number.NaN;
  await page.close();
  return { milliseconds, scripts };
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

declare global {
  interface Window {
    joinable?: number;
  }
}
