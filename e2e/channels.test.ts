/*
 * Follows the list of channels as the server changes it: renamed or emptied channels, a refusal, a
 * right withdrawn, a network that comes back, and a microphone that is blocked. Several tests
 * change the server's objects directly and wait for the page to notice. Two take over the page's
 * clock, which they install before comeIn loads the app, so that they can move its timers on
 * without waiting for them.
 */
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { personCalled } from '../server/organisation/people.ts';
import { fastClock } from './fastClock.ts';
import { arriveAt, channelsOf, eventually, isIn, press, sees, signIn } from './steps.ts';
import { practice } from './support.ts';

const here = practice({ hard: true });

const showsChannels = (page: Page, ...names: string[]) => eventually(() => channelsOf(page)).toEqual(names);

/**
 * Takes a page from tests that have to prepare it first, and opens a new one otherwise. The dial
 * shows that the page is ready for what follows.
 */
async function comeIn(handle: string, page?: Page): Promise<Page> {
  const window = page ?? (await here.newWindow());
  await arriveAt(window, here.server);
  await signIn(window, handle);
  await isIn(window, personCalled(here.server.organisation, handle).name);
  await window.getByTestId('ptt-channel-dial').waitFor();
  return window;
}

it('shows the channels of the account, and follows what becomes of them', async () => {
  const page = await comeIn('amara');
  await showsChannels(
    page,
    'All stations',
    'Valley team',
    'Weather and roads\nListen only',
    'Visitor centre',
  );
  const named = (name: string) => {
    const channel = here.server.organisation.channels.find((one) => one.name === name);
    return channel ?? expect.fail(`There is no channel ${name}.`);
  };
  const [all, weather] = [named('All stations'), named('Weather and roads')];
  // Names change hands while the channels stay as they are. Below, the first channel keeps its
  // place under its new name, and Listen only stays with the third, now called All stations.
  [all.name, weather.name] = [weather.name, all.name];
  named('Valley team').name = 'Valley and lake';
  // Without members it leaves the list altogether.
  named('Visitor centre').members = [];
  await showsChannels(page, 'Weather and roads', 'Valley and lake', 'All stations\nListen only');
});

it('says so when the server shows somebody no channels, or has none for them', async () => {
  const { server } = here;
  const page = await comeIn('jonas');
  const refused = 'Didedido Rarav denied access to channels for this account or device.';
  const comeBack = server.disturb('/channels/sync', { code: 'customer_account_disabled', times: Infinity });
  await page.reload();
  await sees(page, refused);
  // The refusal is on the screen already, so a growing count is what proves that the button asks
  // again.
  const before = server.requestsTo('/channels/sync').length;
  await press(page, 'Try again');
  await eventually(() => server.requestsTo('/channels/sync').length).toBeGreaterThan(before);
  await sees(page, refused);

  comeBack();
  const { id } = personCalled(server.organisation, 'jonas');
  for (const channel of server.organisation.channels) {
    channel.members = channel.members.filter((member) => member !== id);
  }
  // No reload and no press: the page has to come upon the empty list by itself.
  await sees(page, 'You are not on a channel yet. A manager has to put you on one.');
});

it('announces a right that a manager withdraws within half a minute, also where no news come through', async () => {
  const { server } = here;
  // Without admission the page gets no news, so it has to learn of the change by asking at its
  // regular interval.
  const comeBack = server.disturb('/rtc/admission', { code: 'service_unavailable', times: Infinity });
  const page = await here.newWindow();
  await page.clock.install();
  await comeIn('mei', page);
  personCalled(server.organisation, 'mei').permissions = { whisper: false };
  await page.clock.runFor(30_000);
  await sees(page, /was turned off for your account\.$/);
  comeBack();
});

it('asks the server once when the network is back, although there is more than one sign of it', async () => {
  const { server } = here;
  // Counted from here on, whatever has been asked before.
  const earlier = server.requestsTo('/channels/sync').length;
  const asked = () => server.requestsTo('/channels/sync').length - earlier;
  const page = await here.newWindow();
  await page.clock.install();
  await comeIn('diego', page);
  const lines = () => server.signaling.connectionsOf(personCalled(server.organisation, 'diego')).length;
  const isOnline = () => page.evaluate(() => navigator.onLine);
  // At the start, and once its line is open.
  await eventually(asked).toBe(2);
  const pass = await fastClock(page);

  await page.context().setOffline(true);
  await eventually(isOnline).toBe(false);
  // The line has to be down at the server as well, or its return could not be told from its
  // staying.
  await eventually(lines).toBe(0);
  await page.context().setOffline(false);
  await eventually(isOnline).toBe(true);
  await page.clock.runFor(600);
  await eventually(lines).toBe(1);
  // By and by, so that the page hears of its line in time.
  await eventually(() => page.clock.runFor(100).then(asked)).toBe(3);
  // Not for long: it also asks every half minute.
  await pass(10_000);
  expect(asked()).toBe(3);
});

it('tells somebody who wants to join where the microphone was switched off', async () => {
  const page = await comeIn('priya');
  const { origin } = here.server;
  // Refuses all others.
  await page.context().grantPermissions(['geolocation'], { origin });
  await page.goto(`${origin}/select`);
  await press(page, 'Join channel');
  await sees(page, 'Microphone access is blocked. Please enable it from app settings.');
  await press(page, 'Open Settings');
  await sees(page, 'This is switched off in your browser.');
});
