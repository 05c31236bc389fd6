import type { Locator, Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { colleagueCalls, colleagueHangsUp } from '../server/calls/verbs.fixture.ts';
import { asksOnto } from '../server/invites/verbs.fixture.ts';
import { personCalled } from '../server/organisation/people.ts';
import { MemberInTest } from '../server/voice/MemberInTest.fixture.ts';
import { pushTokensOf, wakes } from '../server/wake/verbs.fixture.ts';
import { status } from './calling.ts';
import { eventually, press, sees, sizes } from './steps.ts';
import { phone, practice } from './support.ts';
import { comeOnTheChannel } from './talking.ts';

const here = practice();

const long =
  'Everybody in zone 1 goes to gate B. Take the north stairs, the lifts are off. Count your people and report.';

/** How far two reach into each other, in pixels. */
async function overlap(one: Locator, other: Locator): Promise<number> {
  const [a, b] = await Promise.all([one.boundingBox(), other.boundingBox()]);
  if (!a || !b) return expect.fail('It is not on screen.');
  const along = Math.min(a.x + a.width, b.x + b.width) - Math.max(a.x, b.x);
  const down = Math.min(a.y + a.height, b.y + b.height) - Math.max(a.y, b.y);
  return Math.max(0, Math.min(along, down));
}

/** As many toasts as there may be, one of them with many words. */
async function tellMuch(page: Page): Promise<Locator[]> {
  const cards = page.locator('[data-toasts] > *', { has: page.getByRole('status') });
  while ((await cards.count()) > 0) {
    await cards
      .first()
      .getByLabel('Dismiss')
      .click({ timeout: 1_000 })
      .catch(() => {});
  }
  await page.mouse.move(0, 0);
  for (const title of ['Zone 1', 'Zone 2', 'Zone 3'])
    wakes(here.server, 'amara', { kind: 'broadcast', title, body: long });
  await cards.first().waitFor();
  // They have come in.
  await page.waitForTimeout(600);
  return page.locator('[data-toasts] [role="status"]').locator('..').all();
}

async function staysFree(page: Page, what: Record<string, Locator>): Promise<void> {
  for (const [width, height] of sizes) {
    await page.setViewportSize({ width, height });
    const toasts = await tellMuch(page);
    expect(toasts.length).toBeGreaterThan(0);
    for (const [name, element] of Object.entries(what)) {
      for (const toast of toasts)
        expect(await overlap(toast, element), `${name} at ${width}×${height}`).toBeLessThan(1);
    }
  }
}

it('keeps toasts off the talk button, and off who calls, who asks and who needs help', async () => {
  const { server } = here;
  const { page } = await here.newPhone();
  await comeOnTheChannel(page, server, 'amara');
  // What is listed at the first look is not new.
  await eventually(() => pushTokensOf(server, 'amara')).toHaveLength(1);
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  const talkButton = page.getByTestId('ptt-button-core');
  const onTheTalkTab = {
    'the talk button': talkButton,
    'the quick controls': button('Quick controls'),
    'the way off the channel': button('Disconnect'),
  };
  await staysFree(page, onTheTalkTab);

  asksOnto(server, 'priya', 'amara', '12');
  await sees(page, 'is asking you to join');
  await staysFree(page, {
    'who asks': page.getByRole('heading', { name: 'Priya Nair' }),
    'the channel': page.getByTestId('invite-channel-name'),
  });
  await press(page, 'No thanks');

  colleagueCalls(server, 'jonas', 'amara');
  await status(page, 'Incoming call');
  await staysFree(page, { 'who calls': page.getByRole('heading', { name: 'Jonas Lindqvist' }) });
  colleagueHangsUp(server, 'jonas');
  await page.getByTestId('call-screen').waitFor({ state: 'detached' });

  const jonas = await MemberInTest.join(server, 'jonas');
  await jonas.ask('ptt-start-sos', { location: { latitude: 54.6, longitude: -3.1 } });
  const banner = page.getByTestId('ptt-emergency');
  await staysFree(page, { ...onTheTalkTab, 'who needs help': banner });
  await press(page, 'Quick controls');
  for (const [width, height] of sizes) {
    await page.setViewportSize({ width, height });
    await eventually(() => overlap(button('SOS').locator('..'), talkButton)).toBe(0);
    await eventually(() => overlap(page.getByText('Ask on'), talkButton)).toBe(0);
  }
  await page.setViewportSize(phone);
  await banner.getByText('needs help').click();
  await staysFree(page, { 'where they are': page.getByTestId('place-page').getByTestId('place-pin') });
  await page.goBack();
  await jonas.ask('ptt-end-sos', {});
  jonas.socket.close();

  await page.context().setOffline(true);
  server.signaling.hangUp(personCalled(server.organisation, 'amara'));
  const dialog = page.getByRole('dialog', { name: 'Reconnecting...' });
  await dialog.waitFor();
  const offline = page.getByRole('status', { name: /offline/ }).locator('..');
  for (const [width, height] of sizes) {
    await page.setViewportSize({ width, height });
    if ((await offline.count()) > 0) await eventually(() => overlap(offline, dialog)).toBe(0);
  }
  await page.context().setOffline(false);
});
