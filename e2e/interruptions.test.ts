import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { colleagueCalls } from '../server/calls/verbs.fixture.ts';
import { status } from './calling.ts';
import { countSound, sendsMore } from './sound.ts';
import { eventually, press, sees } from './steps.ts';
import { practice } from './support.ts';
import { comeOnTheChannel, hold } from './talking.ts';

const here = practice();

const callPage = (page: Page) => page.getByTestId('call-screen');
const declines = (page: Page) => press(page, 'Decline');

it('lets an SOS and a talk go on, shows a call beside them without a sound, and rings when they are over', async () => {
  const { server } = here;
  const { page, host } = await here.newPhone({ geolocation: { latitude: 60.39, longitude: 5.32 } });
  await countSound(page);
  await comeOnTheChannel(page, server, 'amara');
  await eventually(() => host.talkService.isRunning).toBe(true);
  async function isOnlyShown() {
    await sees(page, 'Jonas Lindqvist is calling');
    expect([host.ringer.tone, await callPage(page).count()]).toEqual([null, 0]);
  }
  async function rings() {
    await status(page, 'Incoming call');
    await eventually(() => host.ringer.tone).not.toBeNull();
    await page.getByText('Jonas Lindqvist is calling').waitFor({ state: 'detached' });
  }

  const lift = await hold(page);
  await sees(page, 'You are speaking');
  colleagueCalls(server, 'jonas', 'amara');
  await isOnlyShown();
  await sendsMore(page);
  await lift();
  await rings();
  await declines(page);
  await callPage(page).waitFor({ state: 'detached' });

  await host.talkService.press('sosHotkey');
  await page.getByRole('heading', { name: 'Speak Now' }).waitFor({ timeout: 40_000 });
  colleagueCalls(server, 'jonas', 'amara');
  await isOnlyShown();
  await sendsMore(page);
  await press(page, 'End SOS');
  await rings();
  await declines(page);
}, 120_000);
