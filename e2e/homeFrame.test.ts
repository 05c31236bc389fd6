/*
 * Tries the frame that holds the app's tabs: how they load, keep their place and go back at four
 * window sizes, and what becomes of them on signing out, adding an account or being closed by a
 * manager. `contentOf` names an element that shows that a tab has its content, while `isOn` asks
 * which tab is marked as the current one. The tests cause trouble by holding or breaking requests
 * with `page.route`, or by changing the server's data and the phone's permissions directly, and
 * then read what the page says.
 */
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { personCalled } from '../server/organisation/people.ts';
import { arriveAt, eventually, isIn, openTab, press, sees, signIn, signOut, tab } from './steps.ts';
import { secretsKeptBy } from './storedBy.ts';
import { phone, practice } from './support.ts';
import { comeOnTheChannel, talkButton } from './talking.ts';

const here = practice();

/**
 * Does not wait for the page to follow, so the next step has to, as `isOn` does.
 */
const back = (page: Page) => page.evaluate(() => history.back());
/**
 * `and` wants one element that is both this tab and marked as current.
 */
const isOn = (page: Page, name: string) => tab(page, name).and(page.locator('[aria-current]')).waitFor();
const signInForm = (page: Page) => page.getByLabel('Password', { exact: true }).waitFor();
/** Without one the map would ask for it. */
const withAPosition = {
  geolocation: { latitude: 54.6, longitude: -3.13 },
  permissions: ['microphone', 'geolocation'],
};
/**
 * `Me` is recognised by the name of the person signed in, so this table fits only tests that sign
 * in as Amara.
 */
const contentOf = {
  Chat: (page: Page) => page.getByRole('searchbox', { name: 'Search people and messages' }),
  Users: (page: Page) => page.getByRole('searchbox', { name: 'Search by name or ID' }),
  Map: (page: Page) => page.getByRole('button', { name: 'Find a colleague' }),
  Me: (page: Page) => page.getByRole('heading', { name: 'Amara Okafor' }),
};

it('a tab and a map that were first opened without a line are there once it is back', async () => {
  const page = await here.newWindow(withAPosition);
  await arriveAt(page, here.server);
  await signIn(page, 'amara');
  await press(page, /^Join a channel to/);
  await talkButton(page).waitFor();
  // Stays broken through the whole loop. The map's tab can then recover while the map inside it
  // still cannot, and the two messages are tested apart.
  await page.route(/MapEngine/, (route) => route.abort());
  for (const [name, script] of [
    ['Chat', /assets\/chat-/],
    ['Map', /UserMapScreen/],
  ] as const) {
    await page.route(script, (route) => route.abort());
    await openTab(page, name);
    await sees(page, 'This page could not be shown. Try again in a moment.');
    // Nothing is pressed after this, so the tab has to try again by itself.
    await page.unroute(script);
    await contentOf[name](page).waitFor();
  }
  await sees(page, 'The map could not be loaded yet.');
  await page.unroute(/MapEngine/);
  await page.locator('.ol-viewport').waitFor();
});

it('while the map is on its way, its tab says so in the middle', async () => {
  const page = await here.newWindow({ viewport: phone, ...withAPosition });
  await arriveAt(page, here.server);
  await signIn(page, 'amara');
  // Neither goes on nor breaks off, so the request hangs and the page keeps loading for as long as
  // the test looks.
  await page.route(/UserMapScreen/, () => {});
  await openTab(page, 'Map');
  const badge = await page.getByTestId('loading-badge').locator('svg').boundingBox();
  // In a window 900 pixels high, the badge would have to start below 300.
  expect(badge?.y).toBeGreaterThan(phone.height / 3);
});

it.each([
  ['watch', { width: 227, height: 227 }, ['Chat', 'Users', 'Map', 'Me']],
  ['phone', phone, ['Chat', 'Users', 'Map', 'Me']],
  ['tablet', { width: 1024, height: 768 }, ['Chat', 'Users', 'Map', 'Me']],
  ['desktop', { width: 1440, height: 900 }, ['Map', 'Me']],
] as const)('on a %s every tab opens, keeps its place and goes back', async (_, viewport, tabs) => {
  const page = await here.newWindow({ viewport, ...withAPosition });
  await arriveAt(page, here.server);
  await signIn(page, 'amara');
  await press(page, /^Join a channel to/);
  await talkButton(page).waitFor();
  // Keeps hold of this very element, to find out at the end whether it is still the same one.
  const button = await talkButton(page).elementHandle();
  // Only the tab that was opened has content so far; the others get theirs when they are first
  // opened.
  expect(await page.getByTestId(/^home-tab-/).count()).toBe(1);

  for (const name of tabs) {
    await openTab(page, name);
    await contentOf[name](page).waitFor();
  }
  expect(await talkButton(page).count()).toBe(0);
  // Low enough for every size to scroll.
  await page.setViewportSize({ ...viewport, height: 227 });
  const me = page.getByTestId('home-tab-me');
  // `Map` comes right before `Me` at each size, so one step back leads there. Opening `Me` again
  // must find it still scrolled by 60.
  await me.evaluate((place) => place.scrollTo(0, 60));
  await back(page);
  await isOn(page, 'Map');
  await openTab(page, 'Me');
  expect(await me.evaluate((place) => place.scrollTop)).toBe(60);
  await page.setViewportSize(viewport);

  // The tabs in the order in which going back meets them. From `Me` on a phone that is Map, Users,
  // Chat, Talk, and on a desktop Map, Talk.
  for (const name of ['Talk', ...tabs.slice(0, -1)].toReversed()) {
    await back(page);
    await isOn(page, name);
  }
  await back(page);
  await page.getByRole('dialog', { name: 'Exit app?' }).waitFor();
  await press(page, 'Cancel');
  await talkButton(page).waitFor();
  // A talk button that had been built anew would look the same, but this one would no longer be
  // part of the page.
  expect(await button?.evaluate((one) => one.isConnected)).toBe(true);

  const sessions = here.server.organisation.sessions.length;
  await signOut(page);
  await signInForm(page);
  expect(here.server.organisation.sessions).toHaveLength(sessions - 1);
  await signIn(page, 'mei');
  // Whoever signs in next starts at `Talk`, not at the tab where the last person signed out.
  await isOn(page, 'Talk');
});

it('leaves the channel at once, and is signed out within 12 seconds of a server that says nothing', async () => {
  const page = await here.newWindow();
  const said: string[] = [];
  const sockets: { isClosed(): boolean }[] = [];
  page.on('websocket', (socket) => {
    sockets.push(socket);
    socket.on('framesent', ({ payload }) => payload.includes('ptt-leave-channel') && said.push('leave'));
  });
  await comeOnTheChannel(page, here.server, 'amara');
  await page.route('**/*', (route) => {
    const request = route.request();
    // A POST is neither sent on nor refused, so to the page the server seems to say nothing.
    // Everything else passes.
    if (request.method() !== 'POST') void route.continue();
    if (request.url().endsWith('/auth/logout')) said.push('logout');
  });
  await signOut(page);
  const asked = Date.now();
  await sees(page, 'Signing you out…');
  await signInForm(page);
  expect(Date.now() - asked).toBeLessThan(12_000);
  // Only the first two entries count: the channel is left before the sign-out is asked for.
  expect(said.slice(0, 2)).toEqual(['leave', 'logout']);
  await eventually(() => sockets.filter((one) => !one.isClosed())).toEqual([]);
  expect((await secretsKeptBy(page)).join()).not.toContain('token');
});

it('on the phone, explains the microphone once, goes to the background, and leaves the channel to add an account', async () => {
  const { page, host } = await here.newPhone();
  host.permissions.status.microphone = 'denied';
  await arriveAt(page, here.server);
  await signIn(page, 'jonas');
  await page.getByRole('dialog', { name: 'Microphone' }).waitFor();
  // While the app's own explanation is open, the phone itself must not have been asked yet.
  expect(host.told('corvane/permissions', 'request')).toEqual([]);
  await press(page, 'Continue');
  await eventually(() => host.permissions.status.microphone).toBe('granted');
  await press(page, 'Join a channel to start talking');
  await talkButton(page).waitFor();

  await back(page);
  await press(page, 'Exit');
  await eventually(() => host.appTask.isInTheBackground).toBe(true);
  await openTab(page, 'Me');
  await press(page, 'Add account');
  // Cancelling must leave the channel as it was. Only `Go on`, further down, gives it up.
  await press(page, 'Cancel');
  await page.getByText('On a channel', { exact: true }).waitFor();

  // Refused once more, so that the explanation would have a reason to appear again. The count of 0
  // at the end shows that it does not.
  host.permissions.status.microphone = 'denied';
  await press(page, 'Add account');
  await sees(page, 'this device leaves All stations.');
  await press(page, 'Go on');
  await press(page, /^Back to /);
  await sees(page, 'Not on a channel');
  await openTab(page, 'Talk');
  expect(await page.getByRole('dialog').count()).toBe(0);
});

it('shuts what a manager has closed, and says so', async () => {
  personCalled(here.server.organisation, 'kofi').permissions = { ptt_tab: false, map_tab: false };
  const page = await here.newWindow();
  await arriveAt(page, here.server);
  await signIn(page, 'kofi');
  await isIn(page, personCalled(here.server.organisation, 'kofi').name);
  await sees(page, 'You cannot open Talk');
  await openTab(page, 'Me');
  // `force` skips Playwright's wait for an element that can be clicked. The press on the closed
  // tab has to arrive to bring up the reason.
  await tab(page, 'Map').click({ force: true });
  await sees(page, 'Your manager has closed the map.');
  await tab(page, 'Talk, not available').click();
  await sees(page, 'Your manager has closed the talk screen.');
  await isOn(page, 'Me');

  // Without the talk screen there is no side panel for the chat, so it stays a tab.
  await page.setViewportSize({ width: 1440, height: 900 });
  // Waits for the wide layout, or the chat might be opened in the narrow one, where it is a tab
  // anyway.
  await page.locator('nav[data-extended]').waitFor();
  await openTab(page, 'Chat');
  await sees(page, 'Pick a conversation to read it here.');
});
