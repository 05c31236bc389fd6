/*
 * Opens the app in a real browser window and follows it from its first request to a usable screen,
 * and in the last test through months of use. The obstacle is set up first, by a route, an init
 * script, a fake clock or a change on the practice server, and the page is opened after it, so
 * that the start-up runs into it. The "Server URL" field is the usual sign that the app has come
 * through. The last test moves the clocks of the page and of the test process together, and reads
 * from the browser's storage how long the server's proof still holds.
 */
import type { Page } from 'playwright-core';
import { describe, expect, it, onTestFinished, vi } from 'vitest';
import { scriptSizes } from './scriptSizes.ts';
import { arriveAt, eventually, isIn, openTab, press, sees, signIn } from './steps.ts';
import { storedBy } from './storedBy.ts';
import { practice } from './support.ts';
import { hold, talkButton } from './talking.ts';

const here = practice();

const text = (page: Page, words: string | RegExp) => page.getByText(words).first().waitFor();
const ground = (page: Page) => page.evaluate(() => getComputedStyle(document.body).backgroundColor);

const firstScript = /\/assets\/index-.*\.js$/;
/** The part of the app that the start-up loads while the splash shows. */
const laterScript = /\/assets\/app-.*\.js$/;

describe('the start', () => {
  it.each([
    ['dark', 'rgb(5, 9, 7)'],
    ['light', 'rgb(241, 243, 245)'],
  ] as const)('shows its splash and then a page, in the %s theme', async (theme, colour) => {
    const page = await here.newWindow({ colorScheme: theme });
    let goOn = () => {};
    const held = new Promise<void>((resolve) => {
      goOn = resolve;
    });
    // The request hangs until `goOn` is called, which keeps the splash up while it is checked. In
    // the light theme the ground is `rgb(241, 243, 245)` during that time and `rgb(5, 9, 7)`
    // afterwards.
    await page.route(laterScript, async (route) => {
      await held;
      await route.continue();
    });
    await page.goto(here.server.origin);
    await text(page, 'Getting your channels ready…');
    expect(await ground(page)).toBe(colour);

    goOn();
    await page.getByLabel('Server URL').waitFor();
    // Without a choice of their own, people start with the dark look.
    expect(await ground(page)).toBe('rgb(5, 9, 7)');
  });

  it('fetches no more than 240 KB of script before the first screen', async () => {
    const page = await here.newWindow();
    const scripts = scriptSizes(page);
    await page.goto(here.server.origin);
    await page.getByLabel('Server URL').waitFor();
    const fetched = await scripts();
    const sum = fetched.reduce((total, [, size]) => total + size, 0);
    expect(sum, fetched.map(([name, size]) => `${size.toFixed(1)} KB ${name}`).join('\n')).toBeLessThan(240);
  });

  it('says when it takes longer than usual, and names the step that failed', async () => {
    const page = await here.newWindow();
    // The clock has to be in place before the page opens, so that the start-up sets its timers on
    // it. The two runs then let 20 + 90 = 110 seconds pass for the page without a real wait.
    await page.clock.install();
    // This handler neither continues nor answers the request, so the start-up meets silence here
    // and not an error.
    await page.route(laterScript, () => {});
    await page.goto(here.server.origin);
    await text(page, 'Getting your channels ready…');
    await page.clock.runFor(20_000);
    await text(page, 'Still getting ready. This is taking longer than usual…');
    await page.clock.runFor(90_000);
    await text(page, 'The app could not start');
    await text(page, /^While loading its parts: /);
  });

  it.each([
    ['first script', firstScript],
    ['first style', /\/assets\/index-.*\.css$/],
    ['later script', laterScript],
    ['later style', /\/assets\/app-.*\.css$/],
  ])('gets over it when its %s is refused at first', async (_which, file) => {
    const page = await here.newWindow();
    let refusals = 0;
    await page.route(file, (route) => {
      // The first two requests get a 503 and bring `refusals` to 2; the third goes through. The
      // count at the end shows that the page really met both.
      if (refusals === 2) return route.continue();
      refusals++;
      return route.fulfill({ status: 503 });
    });
    await page.goto(here.server.origin);
    await page.getByLabel('Server URL').waitFor();
    // Without either style, the page is white.
    await eventually(() => ground(page)).toBe('rgb(5, 9, 7)');
    expect(refusals).toBe(2);
  });

  it('imports no script into an older browser before it has come, since that keeps each failure', async () => {
    const page = await here.newWindow({ userAgent: 'Chrome/155.0.0.0' });
    const asked: string[] = [];
    // The second refusal names no status, so it goes out as a 200 with HTML in place of the
    // script. A page that looked at the status alone would take it for the real file.
    const refusals = [{ status: 503 }, { contentType: 'text/html', body: 'Back soon' }];
    await page.route(laterScript, (route) => {
      asked.push(route.request().resourceType());
      const refusal = refusals.shift();
      return refusal ? route.fulfill(refusal) : route.continue();
    });
    await page.goto(here.server.origin);
    await page.getByLabel('Server URL').waitFor();
    // The 503, the HTML and the real file make three fetches, and the import follows as the fourth
    // request. A `script` any earlier would be an import tried before the file had come.
    expect(asked).toEqual(['fetch', 'fetch', 'fetch', 'script']);
  });

  it('offers a new page where an update of the app has taken a later script away', async () => {
    const page = await here.newWindow();
    await page.route(laterScript, (route) => route.fulfill({ status: 404 }));
    await page.goto(here.server.origin);
    await text(page, 'The app could not start yet');
    // The route has to go before the button is pressed, or the new page would get the same 404.
    await page.unroute(laterScript);
    await page.getByRole('button', { name: 'Try again' }).click();
    await page.getByLabel('Server URL').waitFor();
  });

  it('is not begun anew for lost scripts that others write into its page', async () => {
    const page = await here.newWindow();
    const headers = { 'access-control-allow-origin': '*' };
    await page.route('**/statistics.js', (route) => route.fulfill({ status: 404, headers }));
    await page.addInitScript(() => {
      document.addEventListener('readystatechange', () => {
        // The page's policy refuses the second one.
        for (const src of ['/statistics.js', 'https://network.example/statistics.js']) {
          document.head.append(Object.assign(document.createElement('script'), { src }));
        }
      });
    });
    await page.goto(here.server.origin);
    // The typed address serves as a mark, since a page begun anew would have an empty field. The
    // four seconds give a restart time to happen.
    await page.getByLabel('Server URL').fill('talk.exam');
    await page.waitForTimeout(4000);
    expect(await page.getByLabel('Server URL').inputValue()).toBe('talk.exam');
  });

  it('says so in a browser that lets it store nothing', async () => {
    const page = await here.newWindow();
    here.expectUncaught('Nothing is stored here');
    await page.addInitScript(() => {
      const refuse = () => {
        throw new DOMException('Nothing is stored here', 'SecurityError');
      };
      Object.defineProperty(window, 'sessionStorage', { get: refuse });
      IDBFactory.prototype.open = refuse;
      // A lock request answers with a promise, so its refusal has to be a rejection, while
      // `sessionStorage` and `open` throw on the spot.
      LockManager.prototype.request = async () => refuse();
    });
    await page.goto(here.server.origin);
    await text(page, 'The app could not start');
    await page.close();
  });
});

describe('the version question', () => {
  it('stops the app for maintenance until it is over', async () => {
    const { maker } = here.server;
    maker.maintenance = { on: true, title: 'Back after the storm', message: '', back_by: null };
    const page = await here.newWindow();
    await page.goto(here.server.origin);
    await text(page, 'Back after the storm');
    await page.getByRole('button', { name: 'Check again' }).click();
    await text(page, 'Still closed. Try again in a few minutes.');
    // Changed between two presses of the same button: the first still finds the server closed, the
    // second leads on to the first screen.
    maker.maintenance.on = false;
    await page.getByRole('button', { name: 'Check again' }).click();
    await page.getByLabel('Server URL').waitFor();
  });

  it('lets people in where a version is required that this server doesn’t have yet', async () => {
    const { maker } = here.server;
    const { update } = maker;
    // The spread makes a copy, so the old `update` stays as it was and can be put back for the
    // tests that share this server.
    maker.update = { ...update, needed: true, must: true, version: '99.0.0' };
    onTestFinished(() => void Object.assign(maker, { update }));
    const page = await here.newWindow();
    await page.goto(here.server.origin);
    await press(page, 'Not now');
    await page.getByLabel('Server URL').waitFor();
  });

  it('does not keep anybody waiting when nobody answers it', async () => {
    here.server.disturb('/api/v1/app/update', { after: 10_000 });
    const page = await here.newWindow();
    await page.goto(here.server.origin);
    await page.getByLabel('Server URL').waitFor({ timeout: 6_000 });
  });
});

it('keeps the radio for months: off a channel, on it and without a network, with nobody asked to check the server', async () => {
  const { server } = here;
  const day = 86_400_000;
  server.organisation.renewableDays = 365;
  const page = await here.newWindow();
  await page.clock.install();
  // Only `Date` is faked in the test process, because the polling of `eventually` needs real
  // timers to go on.
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  // The test process moves first and the page second, so what the page asks when its timers fire
  // reaches a server that is already at the new date.
  const pass = async (days: number) => {
    vi.setSystemTime(Date.now() + days * day);
    await page.clock.fastForward(days * day);
  };
  // Without a stored entry this is NaN, which is neither greater than `first` nor equal to 30, so
  // a poll goes on until there is one.
  const proofEnds = async () => {
    const { value } = JSON.parse((await storedBy(page))['plain/active_bootstrap_trust_expires_at'] ?? '{}');
    return Date.parse(value);
  };
  const daysLeft = async () => Math.round(((await proofEnds()) - Date.now()) / day);
  /** For longer than the server's proof is good for. */
  const withoutANetwork = async (meanwhile: () => Promise<void>) => {
    await page.context().setOffline(true);
    await pass(40);
    await meanwhile();
    // Counts on a full 30 days at the start: 30 - 40 = -10, so the proof had run out while
    // `meanwhile` did its work. Back on the network, it has to return to 30 without a press of any
    // button.
    expect(await daysLeft()).toBe(-10);
    await page.context().setOffline(false);
    await eventually(daysLeft).toBe(30);
  };
  const canTalk = async () => {
    await talkButton(page).waitFor();
    const lift = await hold(page);
    // The server is asked who is talking, since the look of the button wouldn't prove that the
    // press arrived there.
    await eventually(() => server.signaling.rooms.get('11')?.talk?.member.name).toBe('Amara Okafor');
    await lift();
  };
  server.requests.length = 0;
  await arriveAt(page, server);
  await signIn(page, 'amara');
  await isIn(page, 'Amara Okafor');
  // By "Next", and later by the app itself. Between the two clocks, its answer would count for nothing.
  const first = await proofEnds();
  await eventually(async () => (await proofEnds()) > first).toBe(true);
  // This leaves 10 of the 30 days, so a 30 afterwards can only come from a renewed proof.
  await pass(20);
  await eventually(daysLeft).toBe(30);
  await openTab(page, 'Chat');
  const conversation = page.getByTestId('conversation-tile').filter({ hasText: 'Jonas' });
  await conversation.waitFor();
  await withoutANetwork(async () => {
    await conversation.click();
    await page.getByRole('region', { name: 'Jonas' }).waitFor();
    await page.goBack();
  });

  await openTab(page, 'Talk');
  await press(page, 'Join a channel to start talking');
  await canTalk();
  await pass(20);
  await eventually(daysLeft).toBe(30);
  await canTalk();
  await withoutANetwork(() => sees(page, 'Reconnecting to your channel…'));
  // Nobody has pressed anything to join again, so the app must have found its way back to the
  // channel by itself.
  await canTalk();
});
