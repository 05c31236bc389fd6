/*
 * Covers the ways into the app: an expiring server manifest, unknown addresses, setup links and a
 * browser that refuses to store. All tests share one practice server, so the expiry that one of
 * them sets is removed after each. The expiry test moves the page's clock forward while the server
 * goes on in real time, and that shapes its numbers.
 */
import type { Page } from 'playwright-core';
import { afterEach, expect, it } from 'vitest';
import { arriveAt, eventually, isIn, press, sees, signIn, signOut } from './steps.ts';
import { practice } from './support.ts';

const here = practice({ voice: false });
const minutes = 60_000;
const addressField = (page: Page) => page.getByLabel('Server URL', { exact: true });
const password = (page: Page) => page.getByLabel('Password', { exact: true });

afterEach(() => {
  delete here.server.manifest.expires_at;
});

it('has the server prove itself again at each expiry, and keeps the session', async () => {
  const { server } = here;
  const page = await here.newWindow();
  // The clock has to be replaced before the app loads, or its timers would run on the real one.
  await page.clock.install();
  const manifestLasts = (time: number) => {
    // Date.now() is real time here, while the page's clock runs ahead by 6 minutes a step. The
    // lifetimes therefore grow: after 6 minutes a lifetime of 11 leaves the page 5, and after 12 a
    // lifetime of 17 leaves 5 again, so each further step passes the expiry.
    server.manifest.expires_at = new Date(Date.now() + time).toISOString();
  };
  const provesItAgain = async (next: number) => {
    await sees(page, 'You stay signed in');
    expect(await addressField(page).inputValue()).toBe(server.origin);
    // The new lifetime has to be set before Next, which makes the app ask the server again. No
    // password is needed after it: the session was kept.
    manifestLasts(next);
    await press(page, 'Next');
    await isIn(page, 'Amara Okafor');
  };
  manifestLasts(5 * minutes);
  await arriveAt(page, server);
  await signIn(page, 'amara');
  await isIn(page, 'Amara Okafor');

  await page.clock.fastForward(6 * minutes);
  await provesItAgain(11 * minutes);

  await page.clock.fastForward(6 * minutes);
  await page.goto(`${server.origin}/ptt`);
  await provesItAgain(17 * minutes);

  // From the entry screen, too, and after a second start.
  await page.clock.fastForward(6 * minutes);
  await page.goto(server.origin);
  await sees(page, 'You stay signed in');
  // The question is left unanswered across a reload and has to be there again.
  await page.reload();
  await provesItAgain(60 * minutes);
});

it('leads from an unknown address to the start, and lets Back out after a sign-out', async () => {
  const page = await here.newWindow();
  await page.goto(`${here.server.origin}/no/such/page`);
  await eventually(() => addressField(page).evaluate((field) => field === document.activeElement)).toBe(true);
  await arriveAt(page, here.server);
  await signIn(page, 'amara');
  await isIn(page, 'Amara Okafor');
  await page.goto(`${here.server.origin}/auth/no/such/page`);
  await isIn(page, 'Amara Okafor');

  await signOut(page);
  await password(page).waitFor();
  // A blank page in the history marks the point that going back has to reach.
  await page.goto('about:blank');
  await page.goto(`${here.server.origin}/ptt`);
  await password(page).waitFor();
  await page.getByLabel('Email', { exact: true }).click();
  await eventually(async () => {
    // The page may navigate away during the call, which makes it fail; the next poll simply tries
    // again. The check of the address keeps it from going back further than the blank page.
    await page.evaluate(() => location.href !== 'about:blank' && history.back()).catch(() => {});
    return page.url();
  }).toBe('about:blank');
});

it("takes the phone's setup links, the one that starts the app and later ones", async () => {
  const { page, host } = await here.newPhone();
  // The link that starts the app has to be in place before the page loads.
  host.links.initial = 'corvane://setup?domain=harbour.example';
  await page.goto(here.server.origin);
  await eventually(() => addressField(page).inputValue()).toBe('harbour.example');
  // A link of no known kind comes first, and must not keep the next one from being taken.
  await host.links.open('corvane://elsewhere');
  await host.links.open('corvane://code/QUAY');
  await eventually(() => addressField(page).inputValue()).toBe('QUAY');
});

it("takes a setup link that names this build's own panel", async () => {
  const page = await here.newWindow();
  // The host includes the port but no scheme, and that is what the field has to show for both
  // links.
  const { host, origin } = new URL(here.server.origin);
  for (const link of ['?profile=panel', `?domain=${host}`]) {
    await page.goto(`${origin}/client/setup${link}`);
    await eventually(() => addressField(page).inputValue()).toBe(host);
  }
  await press(page, 'Next');
  await signIn(page, 'amara');
  await isIn(page, 'Amara Okafor');
});

it('does not start where the browser refuses to store, and names the step', async () => {
  const page = await here.newWindow();
  // Runs before the page's own scripts, so the app's very first attempt to open a database throws.
  await page.addInitScript(() => {
    indexedDB.open = () => {
      throw new DOMException('Not here.', 'SecurityError');
    };
  });
  await page.goto(here.server.origin);
  await sees(page, 'While loading its parts: Not here.');
  await page.close();
});
