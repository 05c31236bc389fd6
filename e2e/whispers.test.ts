import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { keyCodes } from './host/keys.ts';
import { countSound, heard, heardInAll, hearsMore, sendsNothing } from './sound.ts';
import { eventually, openTab, press, sees } from './steps.ts';
import { practice } from './support.ts';
import { comeOnTheChannel, hold, talkButton } from './talking.ts';
import { turn } from './visibility.ts';

const here = practice();

async function comes(handle: string): Promise<Page> {
  const page = await here.newWindow();
  await countSound(page);
  await comeOnTheChannel(page, here.server, handle);
  return page;
}

/** Amara and Jonas are on the channel with her. Its keys talk there by then. */
async function meiComesWithHerPhone() {
  const { page: mei, host } = await here.newPhone();
  await countSound(mei);
  const [amara, jonas] = await Promise.all([
    comes('amara'),
    comes('jonas'),
    comeOnTheChannel(mei, here.server, 'mei'),
  ]);
  await eventually(() => host.talkService.notice).toMatchObject({ pttHotkeyCode: keyCodes.volumeDown });
  return { mei, host, amara, jonas };
}

/** Gives what ends it. */
async function whispers(page: Page, to: string): Promise<() => Promise<void>> {
  await openTab(page, 'Talk');
  await page.getByTestId('ptt-open-channel-people').click();
  await page.getByRole('button', { name: `Hold to whisper to ${to}` }).hover();
  await page.mouse.down();
  return () => page.mouse.up();
}

const notAllowed = 'You do not have permission to talk right now.';

it('lets nobody answer a whisper before the whole channel, however they press, but lets their SOS out', async () => {
  const { mei, host, amara, jonas } = await meiComesWithHerPhone();
  const { audio, headset, keys, speech, talkService } = host;
  await audio.connect();
  await eventually(() => audio.route).toBe('bluetooth');

  const ends = await whispers(amara, 'Mei Chen');
  await hearsMore(mei);
  await eventually(() => talkService.notice?.content).toBe(
    'Amara Okafor is whispering to you. Only you can hear it.',
  );
  await sees(mei, 'Amara Okafor is whispering to you...');
  const before = await heard(jonas);
  const isRefused = async (aloud: string[]) => {
    await eventually(() => speech.said.splice(0).map(({ text }) => text)).toEqual(aloud);
    await sendsNothing(mei);
    expect(here.server.signaling.roomFor('11').talk).toBeNull();
  };
  const pressesTheKey = async () => {
    await keys.down(keyCodes.volumeDown);
    await isRefused([notAllowed]);
    await keys.up(keyCodes.volumeDown);
  };
  const lift = await hold(mei);
  await isRefused([]);
  await lift();
  await pressesTheKey();
  await openTab(mei, 'Map');
  await mei.getByRole('status', { name: 'Amara Okafor is whispering to you...' }).waitFor();
  const reason = mei.getByTestId('ptt-button-blocked-message').filter({ visible: true });
  for (const pressIt of [() => hold(mei), () => keys.down(keyCodes.volumeDown)]) {
    const letGo = await pressIt();
    await eventually(() => reason.allInnerTexts()).toEqual([
      'Amara Okafor is speaking. You cannot talk right now.',
    ]);
    await letGo?.();
    await keys.up(keyCodes.volumeDown);
    await eventually(() => reason.count()).toBe(0);
  }
  await isRefused([notAllowed]);
  await openTab(mei, 'Talk');
  await turn(mei, 'hidden');
  await pressesTheKey();
  await headset.tap();
  await isRefused([notAllowed]);
  await turn(mei, 'visible');
  expect(await heard(jonas)).toBeCloseTo(before, 4);

  await headset.tapTwice();
  await hearsMore(jonas);
  // Over the page of the SOS, which everybody hears.
  expect(
    await mei.getByRole('status', { name: /(speaking|whispering to you)\.\.\.$/ }).allInnerTexts(),
  ).toEqual(['Amara Okafor is whispering to you...']);
  await ends();
  await hearsMore(amara);
}, 120_000);

it('lets nobody else hear a whisper, whatever its speaker presses or held before', async () => {
  const { mei, host, amara, jonas } = await meiComesWithHerPhone();
  const { keys, talkService } = host;

  await talkService.press('pttToggle');
  await hearsMore(jonas);
  const ends = await whispers(mei, 'Amara Okafor');
  await eventually(() => here.server.signaling.roomFor('11').talk).toBeNull();
  await hearsMore(amara);
  await eventually(() => talkService.notice?.content).toBe(
    "You're whispering to Amara Okafor. Only they can hear you.",
  );
  const before = await heardInAll(jonas);
  await keys.down(keyCodes.volumeDown);
  await hearsMore(amara);
  await keys.up(keyCodes.volumeDown);
  await talkService.press('pttToggle');
  await hearsMore(amara);
  await ends();
  await sendsNothing(mei);
  expect(await heard(jonas)).toBeCloseTo(before, 4);
}, 120_000);

async function setTheSound(page: Page, isCut: boolean): Promise<void> {
  await press(page, 'Quick controls');
  await press(page, 'Audio');
  await page.getByRole('switch', { name: /^Cut phone speaker/ }).click();
  await page.getByRole('switch', { name: /^Cut phone speaker/, checked: isCut }).waitFor();
  await page.keyboard.press('Escape');
}

it('plays nothing to whoever has cut the sound, also where they come back', async () => {
  const [amara, jonas, mei] = await Promise.all([comes('amara'), comes('jonas'), comes('mei')]);
  await setTheSound(mei, true);
  const isSilent = async () => {
    const before = await heard(mei);
    const letGo = await hold(jonas);
    await hearsMore(amara);
    await hearsMore(amara);
    expect(await heard(mei)).toBeCloseTo(before, 4);
    return letGo;
  };
  await (await isSilent())();
  await press(mei, 'Disconnect');
  await press(mei, 'Join a channel to start talking');
  await talkButton(mei).waitFor();
  await wait(2_000);
  await (await isSilent())();
  // A phone may end the page at any time.
  await mei.reload();
  await sees(mei, 'You hear nobody: your phone speaker is cut.');
  await wait(2_000);
  const letGo = await isSilent();
  await setTheSound(mei, false);
  await hearsMore(mei);
  await letGo();
}, 120_000);
