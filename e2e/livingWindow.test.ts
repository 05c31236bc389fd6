import type { Page, Route } from 'playwright-core';
import { expect, it } from 'vitest';
import { colleagueCalls, colleagueHangsUp } from '../server/calls/verbs.fixture.ts';
import { slide } from './calling.ts';
import { composer, openConversation } from './chatting.ts';
import { arriveAt, eventually, isIn, press, signIn } from './steps.ts';
import { practice } from './support.ts';
import { comeOnTheChannel } from './talking.ts';
import { turn } from './visibility.ts';

const here = practice();

const isElsewhere = (page: Page) => page.getByText('Corvane is open in another window.').waitFor();
const bringItHere = (page: Page) => page.getByRole('button', { name: 'Use it here' });
const talkTab = (page: Page) => page.getByTestId('ptt-channel-quick-pick').waitFor();

/** The app in the first, and an empty second one of the same browser. */
async function twoWindows() {
  const first = await here.newWindow();
  await arriveAt(first, here.server);
  await signIn(first, 'amara');
  await isIn(first, 'Amara Okafor');
  return { first, second: await first.context().newPage() };
}

/** What the server was told of somebody who left. */
const goodbyes = () =>
  here.server.organisation.reports.filter(
    ({ kind, body }) =>
      body.availability === 'offline' || (kind === 'coming_and_going' && body.kind === 'closed'),
  );

it('runs in one window, and moves with what was written to the address of the other', async () => {
  const { first, second } = await twoWindows();
  await openConversation(first, 'Team chat');
  await composer(first).fill('Meet at the');
  const asked: string[] = [];
  second.on('request', (request) => request.url().includes('/api/') && asked.push(request.url()));
  await second.goto(`${here.server.origin}/settings`);
  await isElsewhere(second);
  await second.waitForTimeout(3_000);
  expect(asked).toEqual([]);

  // A page that closes in that moment takes a step back.
  await first.evaluate(() => {
    window.addEventListener('beforeunload', () => setTimeout(() => history.back()), { once: true });
  });
  await bringItHere(second).click();
  await second.getByRole('heading', { name: 'Settings' }).waitFor();
  await isElsewhere(first);
  expect(goodbyes()).toEqual([]);
  await second.goto(here.server.origin);
  await openConversation(second, 'Team chat');
  expect(await composer(second).inputValue()).toBe('Meet at the');

  await second.close();
  await bringItHere(first).click();
  await talkTab(first);
});

it('comes back to a window that is loaded again, and is offered by the other when its own is closed or crashes', async () => {
  const { first, second } = await twoWindows();
  await second.goto(here.server.origin);
  await isElsewhere(second);
  for (let times = 0; times < 3; times++) {
    await first.reload();
    await talkTab(first);
    await isElsewhere(second);
  }
  const inspector = await first.context().newCDPSession(first);
  for (let times = 0; times < 4; times++) {
    // Refused where the page has not begun to load yet.
    await inspector.send('Page.reload').catch(() => {});
    await first.waitForTimeout(150);
  }
  await talkTab(first);
  await isElsewhere(second);
  await first.close();
  await bringItHere(second).click();
  await talkTab(second);

  const third = await second.context().newPage();
  await third.goto(here.server.origin);
  await isElsewhere(third);
  const crashing = await second.context().newCDPSession(second);
  void crashing.send('Page.crash').catch(() => {});
  await bringItHere(third).click();
  await talkTab(third);
  await second.close();
});

it('stays where a call is, and leaves a frozen window', async () => {
  const { first, second } = await twoWindows();
  colleagueCalls(here.server, 'jonas', 'amara');
  await first.getByTestId('call-screen').waitFor();
  await slide(first, 300);
  await second.goto(here.server.origin);
  await second.getByText('A call is on there.').waitFor();
  expect(await bringItHere(second).count()).toBe(0);
  colleagueHangsUp(here.server, 'jonas');
  await bringItHere(second).waitFor();

  const inspector = await first.context().newCDPSession(first);
  await inspector.send('Page.setWebLifecycleState', { state: 'frozen' });
  await bringItHere(second).click();
  await talkTab(second);
  await inspector.send('Page.setWebLifecycleState', { state: 'active' });
  await isElsewhere(first);
  await bringItHere(first).waitFor();
});

it('stays where an SOS is, which goes out of a hidden window, and tells the other window when that is closed', async () => {
  const { server } = here;
  const first = await here.newWindow();
  const second = await first.context().newPage();
  await comeOnTheChannel(first, server, 'amara');
  await press(first, 'Quick controls');
  await press(first, 'SOS');
  await first.getByRole('timer').waitFor();
  await turn(first, 'hidden');
  await second.goto(server.origin);
  await second.getByText('An SOS is on there.').waitFor();
  await eventually(() => server.signaling.roomFor('11').alerts.size).toBe(1);
  expect(await bringItHere(second).count()).toBe(0);
  await first.close();
  await bringItHere(second).click();
  await second.getByRole('heading', { name: 'Your SOS has stopped' }).waitFor();
  await press(second, 'Try again');
  await second.getByRole('heading', { name: 'Speak Now' }).waitFor();
  await press(second, 'End SOS');
  await eventually(() => server.signaling.roomFor('11').alerts.size).toBe(0);
});

/** An SOS could be raised in the first one. */
async function onAChannelBesideAnother() {
  const first = await here.newWindow();
  const second = await first.context().newPage();
  await comeOnTheChannel(first, here.server, 'amara');
  await second.goto(here.server.origin);
  await isElsewhere(second);
  return { first, second };
}

const late = (seconds: number) => async (route: Route) => {
  await new Promise((resolve) => setTimeout(resolve, seconds * 1000));
  await route.continue().catch(() => {});
};

it('keeps an SOS where it is, however long its page takes to load again', async () => {
  const { first, second } = await onAChannelBesideAnother();
  const { alerts } = here.server.signaling.roomFor('11');
  await press(first, 'Quick controls');
  await press(first, 'SOS');
  const isHeard = first.getByRole('heading', { name: 'Speak Now' });
  await isHeard.waitFor();
  await first.route('**/assets/index-*.js', late(5));
  await first.reload({ waitUntil: 'commit' });
  await isHeard.waitFor();
  expect(alerts.size).toBe(1);
  await isElsewhere(second);
  await press(first, 'End SOS');
  await eventually(() => alerts.size).toBe(0);
});

it('opens at once in a new window when its own has closed, and after a while by itself in one that waits', async () => {
  const { first, second } = await onAChannelBesideAnother();
  await first.close();
  const third = await second.context().newPage();
  await third.goto(here.server.origin);
  await talkTab(third);
  await isElsewhere(second);
  await third.close();
  await second.getByTestId('ptt-channel-quick-pick').waitFor({ timeout: 40_000 });
});
