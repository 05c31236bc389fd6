import { expect, it } from 'vitest';
import { colleagueCalls } from '../server/calls/verbs.fixture.ts';
import { asksOnto } from '../server/invites/verbs.fixture.ts';
import { eventually, press, sees } from './steps.ts';
import { practice } from './support.ts';
import { comeOnTheChannel } from './talking.ts';

const here = practice();

it('shows nothing on a locked phone but an invitation, an SOS and a call', async () => {
  const { page, host } = await here.newPhone({ geolocation: { latitude: 60.39, longitude: 5.32 } });
  const { keyguard } = host;
  await comeOnTheChannel(page, here.server, 'amara');
  await eventually(() => host.talkService.isRunning).toBe(true);
  const panel = page.getByTestId('locked-panel');
  async function isCovered() {
    await sees(page, 'Unlock your phone');
    await eventually(() => keyguard.appMayShowOverIt).toBe(false);
  }
  async function shows(words: string) {
    await sees(page, words);
    await panel.waitFor({ state: 'detached' });
    await eventually(() => keyguard.appMayShowOverIt).toBe(true);
  }

  // Not even a sheet that was open, whatever is pressed.
  await press(page, 'Quick controls');
  await press(page, 'Ask somebody onto this channel');
  await page.getByTestId('ask-on-list').waitFor();
  await keyguard.lock();
  await isCovered();
  await page.keyboard.press('Escape');
  await page.keyboard.press('Escape');
  expect(await panel.evaluate((it) => it === document.elementFromPoint(200, 700))).toBe(true);

  const invitation = asksOnto(here.server, 'priya', 'amara', '12');
  await shows('is asking you to join');
  await press(page, 'No, and say why');
  await sees(page, 'Say no, and say why');
  await press(page, 'I am on a call.');
  await isCovered();
  expect(invitation.status).toBe('declined');

  await host.talkService.press('sosHotkey');
  await page.getByRole('timer').waitFor();
  await shows('Cancel');
  await press(page, /Cancel/);
  await isCovered();

  // The phone's own panel stays until the call's page has been drawn behind it.
  await keyguard.holdThePanel();
  await keyguard.letTheAppDraw();
  expect(keyguard.panelWords).toMatchObject({ incoming: 'Incoming call', answer: 'Answer' });
  await page.evaluate(async () => {
    for (let frame = 0; frame < 5; frame++) await new Promise(requestAnimationFrame);
  });
  expect(keyguard.panel).toBe('drawing');
  const id = colleagueCalls(here.server, 'jonas', 'amara');
  await shows('Jonas Lindqvist');
  await eventually(() => keyguard.panel).toBe('away');
  await keyguard.pressOnThePanel({ kind: 'call', id, action: 'answer' });
  await page.getByTestId('take-the-call').click();

  // Stepping out of the call leads back into it.
  await page.getByTestId('call-step-out').click();
  await press(page, 'End');
  await isCovered();

  await keyguard.unlock();
  await panel.waitFor({ state: 'detached' });
}, 120_000);
