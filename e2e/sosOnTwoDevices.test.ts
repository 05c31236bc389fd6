import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { countSound, sendsMore, sendsNothing } from './sound.ts';
import { eventually, press, sees } from './steps.ts';
import { storedBy } from './storedBy.ts';
import { practice } from './support.ts';
import { comeOnTheChannel, talkButton } from './talking.ts';

const here = practice();

const alerts = () => [...here.server.signaling.roomFor('11').alerts.values()].map(({ name }) => name);
const says = (page: Page, name: string) => page.getByRole('heading', { name }).waitFor({ timeout: 40_000 });
const banner = (page: Page) => page.getByTestId('ptt-emergency');
const isOverFor = (page: Page) => banner(page).waitFor({ state: 'hidden', timeout: 30_000 });

/** Only this device's: the person's other one has a line of its own. */
async function breakTheLineOf(page: Page): Promise<void> {
  const { 'plain/socket_id': socketId = '' } = await storedBy(page);
  for (const { socket } of here.server.signaling.members)
    if (socketId.includes(socket.id)) socket.conn.close();
}

async function loseTheLineOf(page: Page): Promise<void> {
  await page.context().setOffline(true);
  await breakTheLineOf(page);
}

it("knows one person's calls for help apart: each ends by its own end, and by no other", async () => {
  const { server } = here;
  const [computer, colleague] = await Promise.all([here.newWindow(), here.newWindow()]);
  const { page: phone, host } = await here.newPhone();
  await countSound(phone);
  await Promise.all([
    comeOnTheChannel(computer, server, 'amara'),
    comeOnTheChannel(colleague, server, 'jonas'),
  ]);
  const callFromTheComputer = async () => {
    if (!(await computer.getByRole('button', { name: 'SOS', exact: true }).isVisible()))
      await press(computer, 'Quick controls');
    await press(computer, 'SOS');
    await says(computer, 'Speak Now');
    await sees(colleague, 'Amara Okafor needs help');
  };

  // A helper has missed the end, and its caller's page begins anew.
  await callFromTheComputer();
  await loseTheLineOf(colleague);
  await press(computer, 'End SOS');
  await eventually(alerts).toEqual([]);
  await computer.reload();
  await talkButton(computer).waitFor();
  await colleague.context().setOffline(false);
  await isOverFor(colleague);

  // It ends without a line, and its caller comes with another device.
  await callFromTheComputer();
  await loseTheLineOf(computer);
  await press(computer, 'End SOS');
  await comeOnTheChannel(phone, server, 'amara');
  await eventually(() => host.talkService.isRunning).toBe(true);
  await sees(colleague, 'Amara Okafor needs help');
  await computer.context().setOffline(false);
  for (const page of [colleague, computer, phone]) await isOverFor(page);

  // A real one, whose line breaks. Whoever came during it has yet to hear of the ends before.
  await host.talkService.press('sosHotkey');
  await says(phone, 'Speak Now');
  await breakTheLineOf(colleague);
  await wait(5_000);
  await Promise.all([says(phone, 'Reconnecting your SOS'), breakTheLineOf(phone)]);
  await says(phone, 'Speak Now');
  await wait(8_000);
  await sendsMore(phone);
  await sees(colleague, 'Amara Okafor needs help');
  expect(alerts()).toEqual(['Amara Okafor']);

  // It is ended on the computer while the phone has no line.
  await loseTheLineOf(phone);
  await press(computer, 'End SOS');
  await isOverFor(colleague);
  await phone.context().setOffline(false);
  await says(phone, 'Your SOS has stopped');
  await sendsNothing(phone);
  for (const page of [colleague, computer]) await isOverFor(page);
  await press(phone, 'Try again');
  await says(phone, 'Speak Now');
  await wait(8_000);
  await sendsMore(phone);
  await sees(colleague, 'Amara Okafor needs help');
  await press(phone, 'End SOS');
  for (const page of [colleague, computer, phone]) await isOverFor(page);
  expect(alerts()).toEqual([]);
}, 300_000);
