/*
 * Teaches the app its keys for talking and for an SOS, then presses them where they should work
 * and where they should not. The helpers walk through the settings: learn ends on the hotkeys
 * page, and back goes on from there, so their order follows the browser's history. Whether talking
 * works is judged by the sound that is sent, which is why countSound comes before the page is
 * first opened. The browser gets its keys from a keyboard, the phone from its host.
 */
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { personCalled } from '../server/organisation/people.ts';
import { MemberInTest } from '../server/voice/MemberInTest.fixture.ts';
import { keyCodes } from './host/keys.ts';
import { shakes } from './shaking.ts';
import { countSound, sendsMore, sendsNothing } from './sound.ts';
import { arriveAt, eventually, openTab, press, sees, signIn } from './steps.ts';
import { practice } from './support.ts';
import { comeOnTheChannel, talkButton } from './talking.ts';

const here = practice();

const toggle = (page: Page, name: RegExp) => page.getByRole('switch', { name });
const counts = (page: Page) => page.getByRole('timer').waitFor();

async function openSettings(page: Page, row: RegExp): Promise<void> {
  await openTab(page, 'Me');
  await press(page, /^Settings/);
  await press(page, row);
}

/**
 * Takes the paths in the order in which they are passed on the way back. It waits for one before
 * it goes on to the next, since two quick steps could run into each other.
 */
async function back(page: Page, ...paths: string[]): Promise<void> {
  for (const path of paths) {
    await page.goBack();
    await eventually(() => new URL(page.url()).pathname).toBe(path);
  }
}

async function learn(page: Page, job: 'PTT' | 'SOS', pressKeys: () => Promise<unknown>): Promise<void> {
  await press(page, new RegExp(`^${job} Hotkey`));
  // The SOS key has a switch of its own, which is turned on before a key can be learned.
  if (job === 'SOS') await toggle(page, /^Enable SOS Hotkey/).click();
  await press(page, `Press any button for ${job}`);
  await press(page, 'Start listening');
  // The keys are handed in as a function because they may only be pressed between the start of
  // listening and Save.
  await pressKeys();
  await press(page, 'Save');
  await page.getByRole('dialog').waitFor({ state: 'hidden' });
  await back(page, '/settings/hotkeys');
}

async function join(page: Page): Promise<void> {
  await openTab(page, 'Talk');
  await press(page, 'Join a channel to start talking');
  await talkButton(page).waitFor();
}

it('learns keys of the keyboard, which talk and call for help after a reload, as a shake does', async () => {
  const page = await here.newWindow({
    permissions: ['microphone', 'accelerometer', 'gyroscope', 'magnetometer'],
  });
  const shake = await shakes(page);
  await countSound(page);
  await arriveAt(page, here.server);
  await signIn(page, 'amara');
  await openSettings(page, /^Hotkeys/);
  await page.getByRole('button', { name: 'PTT Hotkey, Space bar' }).waitFor();
  // The SOS key is learned first, while the space bar is still the talk button. That is what gets
  // Space refused; F9 is then taken in the same round of listening.
  await learn(page, 'SOS', async () => {
    await page.keyboard.press('Space');
    await sees(page, 'That key is the talk button. Pick another.');
    await page.keyboard.press('F9');
  });
  await learn(page, 'PTT', () => page.keyboard.press('KeyT'));
  await back(page, '/settings');
  await press(page, /^Shake Sensitivity/);
  await page.getByRole('slider').press('ArrowRight');
  await sees(page, 'Shake intensity (6.90 g)');
  // Further right means a lower threshold, from 6.90 g down to 2.50 g at the end. The shake of 3
  // below lies between the two, so it counts only with this setting.
  await page.getByRole('slider').press('End');
  await sees(page, 'Shake intensity (2.50 g)');

  // Too light for the first setting. Off a channel it asks, and once only, however long it lasts.
  await shake(3);
  const question = page.getByTestId('ask-for-help-sure');
  await question.waitFor();
  // Waits inside the page for one motion event after another until 1.5 seconds are over. Without
  // events it would hang, so getting through also shows that the shaking went on while the
  // question stood there.
  await page.evaluate(async () => {
    const until = performance.now() + 1500;
    while (performance.now() < until)
      await new Promise((felt) => addEventListener('devicemotion', felt, { once: true }));
  });
  expect(await question.count()).toBe(1);
  // Stilled before the question is closed, as a shake that went on could bring it up again.
  await shake(0);
  await press(page, 'Cancel');

  // Loads the app anew, so the keys and the threshold have to come from what was stored.
  await page.goto(here.server.origin);
  await join(page);
  await page.keyboard.down('KeyT');
  await sendsMore(page);
  await page.keyboard.up('KeyT');
  await sendsNothing(page);

  // A field keeps only the keys that type.
  await page.getByTestId('ptt-open-channel-chat').click();
  const field = page.getByRole('textbox', { name: 'Message' });
  // "Test" holds the letter of the new talk key twice. Both have to arrive as text, not start a
  // talk.
  await field.pressSequentially('Test');
  expect(await field.inputValue()).toBe('Test');
  // F9 types nothing, so it calls for help even with the field in focus.
  await page.keyboard.press('F9');
  await counts(page);
  await press(page, 'Cancel SOS');
  // The old timer has to be gone, or the next wait for a timer would be content with it.
  await page.getByRole('timer').waitFor({ state: 'hidden' });
  // On a channel the same shake starts the timer at once, without the question that came off a
  // channel.
  await shake(3);
  await counts(page);
}, 120_000);

it('has the space bar back when the menu of a message has closed, and says why it is refused', async () => {
  const page = await here.newWindow({ viewport: { width: 1440, height: 860 } });
  await countSound(page);
  await comeOnTheChannel(page, here.server, 'jonas');
  await page.getByTestId('ptt-open-channel-chat').click();
  await page.getByRole('region', { name: 'Chat' }).getByText('Found them at the shelter.').click();
  await page.getByRole('dialog').waitFor();
  await page.keyboard.press('Escape');
  await page.getByRole('dialog').waitFor({ state: 'hidden' });
  // The message that was clicked may not keep the space bar to itself once its menu is closed.
  await page.keyboard.down('Space');
  await sendsMore(page);
  await page.keyboard.up('Space');
  await sendsNothing(page);

  // Amara takes part without a page, so the test can make her speak and read the events that reach
  // her.
  const amara = await MemberInTest.join(here.server, 'amara');
  await amara.ask('user-pushed-ptt-button', { request_id: 'hers' });
  await sees(page, 'Amara Okafor is speaking...');
  // Matches only while data-shown is set. The wait for "detached" is thus over when the attribute
  // goes, even if the element stays.
  const reason = page.locator('[data-testid="ptt-button-blocked-opacity"][data-shown]');
  await page.keyboard.down('Space');
  await reason.getByText('You cannot talk right now. Their rank is higher than yours.').waitFor();
  await page.keyboard.up('Space');
  await reason.waitFor({ state: 'detached' });

  // Where it can't talk, it presses no reaction that the mouse has brought up.
  personCalled(here.server.organisation, 'jonas').permissions = { ptt: false };
  await sees(page, 'Talking on a channel was turned off for your account.');
  const reactions = page.getByRole('group', { name: 'Reactions' });
  // Twice: after a key, the browser takes whoever clicks there for somebody with a keyboard.
  for (const _ of [1, 2]) {
    await press(page, 'React');
    await reactions.waitFor();
    // Pressed with the reactions open and talking forbidden, the case in which Space could fall
    // through to a button.
    await page.keyboard.press('Space');
    await page.keyboard.press('Escape');
    await reactions.waitFor({ state: 'hidden' });
  }
  await amara.ask('user-released-ptt-button', { request_id: 'hers' });
  // Looked at once her release has been answered, after both rounds with the space bar.
  expect(amara.events).not.toContain('ptt-reaction');
  // The record belongs to the server that the tests of this practice use, so the ban is lifted
  // again.
  personCalled(here.server.organisation, 'jonas').permissions = {};
  amara.socket.disconnect();
});

it("learns a phone's keys, which talk and call for help, and checks a headset's microphone", async () => {
  const { page, host } = await here.newPhone();
  await countSound(page);
  await arriveAt(page, here.server);
  await signIn(page, 'jonas');
  await openSettings(page, /^Hotkeys/);
  await learn(page, 'PTT', async () => {
    // Until the phone hands over its volume key, a press would not reach the app. The camera key
    // below needs no such wait.
    await eventually(() => host.keys.intercepted.volumeUp).toBe(true);
    await host.keys.down(keyCodes.volumeUp, { scanCode: 115 });
  });
  await learn(page, 'SOS', () => host.keys.down(keyCodes.camera));
  // Only the key that was learned is taken from the phone; volume down keeps its usual work.
  expect(host.keys.intercepted).toEqual({ volumeUp: true, volumeDown: false });
  expect(host.keys.remembered).toMatchObject({
    pttHotkeyCode: keyCodes.volumeUp,
    pttHotkeyScan: 115,
    pttHotkeyTransport: 'built_in',
    sosHotkeyEnabled: true,
    sosHotkeyCode: keyCodes.camera,
  });

  await host.audio.connect();
  await sees(page, '• Ridge 200');
  await toggle(page, /^Speak through/).click();
  // The prompt with the right number comes before the next tap, so no tap is made before the app
  // waits for it.
  for (const tap of [1, 2, 3]) {
    await sees(page, `Tap ${tap} of 3: waiting for your tap`);
    host.audio.pressCallButton();
  }
  await sees(page, 'Now: you hear the channel and speak through the headset.');
  await press(page, 'Close');
  await sees(page, /^On: you speak into the headset/);
  await host.audio.disconnect();

  // learn has left the page on the hotkeys, so two steps back lead out of the settings.
  await back(page, '/settings', '/ptt');
  await join(page);
  await host.keys.down(keyCodes.volumeUp, { scanCode: 115 });
  await sendsMore(page);
  await host.keys.up(keyCodes.volumeUp, { scanCode: 115 });
  await sendsNothing(page);
  await host.keys.down(keyCodes.camera);
  await counts(page);
}, 120_000);
