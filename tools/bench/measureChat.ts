/*
 * Times the opening and the scrolling of a conversation in the app, and of the same markup on a
 * page without the app's script, so that there is a bare figure to judge the app by. The server is
 * filled once, then one page signs in, is slowed down and serves both measurements in turn. They
 * share that page: the opening ends back at the conversation tiles, which is where the scrolling
 * begins. Before either starts, the server's page size is set to the number of bubbles it will
 * wait for.
 */
import { type Browser, chromium, type LaunchOptions, type Locator, type Page } from 'playwright-core';
import { arriveAt, openTab, signIn } from '../../e2e/steps.ts';
import { emptyAllConversations, fillConversation } from '../../server/chat/verbs.fixture.ts';
import type { PracticeServer } from '../../server/PracticeServer.ts';
import { type Measurement, median } from './Measurement.ts';
import { phone } from './pages.ts';
import { asOnASlowPhone } from './slowPhone.ts';

const cached = 80;
const many = 500;
const openings = 9;
const slowedBy = 4;
const list = '[data-testid="chat-messages"]';

/**
 * Gives bubbles of different lengths: number 3 has the sentence once, 4 twice and 5 three times.
 */
const wordsOf = (number: number) =>
  `${number}. ${'The path above the second hut is closed. '.repeat(1 + (number % 3))}`;

/** A conversation on a slow phone, beside a page that has the same bubbles as ready markup and no script. */
export async function measureChat(server: PracticeServer, options: LaunchOptions): Promise<Measurement[]> {
  emptyAllConversations(server);
  fillConversation(server, 'amara', { to: 'jonas' }, many, wordsOf);
  const browser = await chromium.launch(options);
  try {
    const app = await browser.newPage({ viewport: phone, permissions: ['microphone'] });
    await arriveAt(app, server);
    await signIn(app, 'amara');
    await openTab(app, 'Chat');
    await asOnASlowPhone(app, { slowedBy });
    return [await measureOpening(browser, server, app), await measureScrolling(browser, server, app)];
  } finally {
    await browser.close();
  }
}

const tileIn = (app: Page) => app.getByTestId('conversation-tile').filter({ hasText: 'Jonas' });

async function measureOpening(browser: Browser, server: PracticeServer, app: Page): Promise<Measurement> {
  server.organisation.chat.pageSize = cached;
  // Not timed. It leaves the list on the screen, which barePageLike needs there to copy.
  await untilPainted(tileIn(app), cached);
  const bare = await barePageLike(browser, app);
  const times = { app: [] as number[], bare: [] as number[] };
  for (let count = 0; count < openings; count++) {
    await leave(app);
    // App and bare page take turns within a round, so a machine that slows down meanwhile affects
    // both.
    times.bare.push(await untilPainted(bare.getByRole('button', { name: 'Draw' }), cached));
    // Otherwise the next press would also pay for throwing away the old bubbles, which the app
    // does in leave, outside the timing.
    await bare.locator(list).evaluate((drawn) => drawn.remove());
    times.app.push(await untilPainted(tileIn(app), cached));
  }
  await leave(app);
  // The aim moves with the machine: a bare median of 60 ms gives 120 ms.
  return {
    name: `Opening a cached conversation of ${cached} messages`,
    unit: 'ms',
    value: median(times.app),
    bare: median(times.bare),
    aim: 2 * median(times.bare),
  };
}

async function measureScrolling(browser: Browser, server: PracticeServer, app: Page): Promise<Measurement> {
  server.organisation.chat.pageSize = many;
  await untilPainted(tileIn(app), many);
  const bare = await barePageLike(browser, app);
  await untilPainted(bare.getByRole('button', { name: 'Draw' }), many);
  return {
    name: `Long frames while scrolling ${many} messages`,
    unit: 'in 100',
    value: await longFrames(app),
    bare: await longFrames(bare),
    aim: 2,
  };
}

async function leave(app: Page): Promise<void> {
  // Waits until the old list is gone, or untilPainted could count its rows as those of the next
  // opening.
  await app.getByTestId('page-back').click();
  await app.locator(list).waitFor({ state: 'detached' });
}

/** From a press until the frame with so many bubbles is through. */
async function untilPainted(button: Locator, bubbles: number): Promise<number> {
  // A trial click only waits until the button can be pressed, which keeps that waiting out of the
  // time.
  await button.click({ trial: true });
  // Runs in the page, so that no round trip to this process is in the figure.
  return button.evaluate(async (pressed: HTMLElement, wanted) => {
    const start = performance.now();
    pressed.click();
    do await new Promise(requestAnimationFrame);
    while (document.querySelectorAll('article[data-row]').length < wanted);
    // A frame callback runs before its frame is laid out and painted. The timeout comes as a later
    // task, after that work.
    await new Promise((resolve) => setTimeout(resolve));
    return performance.now() - start;
  }, bubbles);
}

/** Has the app's styles, and draws the app's list as it stands now when its button is pressed. */
async function barePageLike(browser: Browser, app: Page): Promise<Page> {
  // The height is copied too, because in the app it comes from the elements around the list, which
  // the copy lacks.
  const copy = await app.locator(list).evaluate((drawn) => ({
    markup: drawn.outerHTML,
    height: drawn.clientHeight,
    theme: document.documentElement.dataset.theme,
    styles: [...document.querySelectorAll('link[rel="stylesheet"], style')].map((one) => one.outerHTML),
  }));
  const body = `<!doctype html><html data-theme="${copy.theme}">${copy.styles.join('')}
    <button>Draw</button><main style="display: flex; flex-direction: column; height: ${copy.height}px"></main>`;
  const page = await browser.newPage({ viewport: phone });
  // An address on the app's own origin, so that relative links to stylesheets still lead to the
  // server. Only the page itself is answered from here.
  const address = new URL('/bare', app.url()).href;
  await page.route(address, (route) => route.fulfill({ contentType: 'text/html; charset=utf-8', body }));
  await page.goto(address);
  // The page starts empty and the markup waits in the listener, so the press pays for parsing,
  // styling and painting it.
  await page.locator('main').evaluate((main, markup) => {
    document.querySelector('button')?.addEventListener('click', () => (main.innerHTML = markup));
  }, copy.markup);
  await asOnASlowPhone(page, { slowedBy });
  return page;
}

/** From the foot to the top. A frame is long when it takes more than the time of two. */
function longFrames(page: Page): Promise<number> {
  return page.locator(list).evaluate(async (scroller) => {
    const frames = 400;
    // A list 40,000 px high moves by 100 px a frame.
    const step = scroller.scrollHeight / frames;
    let long = 0;
    let last = await new Promise(requestAnimationFrame);
    for (let count = 0; count < frames; count++) {
      scroller.scrollTop -= step;
      const now = await new Promise(requestAnimationFrame);
      // At 60 Hz two frames last 33.3 ms: a gap of 33 ms isn't counted, one of 50 ms is.
      if (now - last > 34) long++;
      last = now;
    }
    // Long frames in a hundred: 6 of the 400 give 1.5.
    return (100 * long) / frames;
  });
}
