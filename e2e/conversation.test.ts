/*
 * Lets people talk in browser windows with microphones and compares three things: what the page
 * says, who has the floor on the server, and whether sound really flows. The tests cover taking
 * turns, being cut in on, answers that come late, the space bar, fast presses, talks that are
 * broken off and the choice of output. Most end by waiting for a free floor and a silent
 * microphone, since either could stay behind without the other.
 */
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { personCalled } from '../server/organisation/people.ts';
import { endTalk } from '../server/voice/floor.ts';
import { MemberInTest } from '../server/voice/MemberInTest.fixture.ts';
import { countSound, hearsMore, sendsNothing } from './sound.ts';
import { eventually, press, sees } from './steps.ts';
import { practice } from './support.ts';
import { comeOnTheChannel, hold, talkButton } from './talking.ts';

const here = practice();

/**
 * Asks the server itself, so it also shows a floor that the page does not know it holds. Null
 * means that nobody talks.
 */
const speaker = () => here.server.signaling.roomFor('11').talk?.member.person.name ?? null;

const diego = () => personCalled(here.server.organisation, 'diego');

/**
 * The counting of sound is set up before the page comes on the channel, so that it is there when
 * the first sound starts.
 */
async function joinAs(handle: string): Promise<Page> {
  const page = await here.newWindow({ hasTouch: true, permissions: ['microphone'] });
  await countSound(page);
  await comeOnTheChannel(page, here.server, handle);
  return page;
}

it('lets two people hear each other in turn, and the higher rank cut in', async () => {
  const [amara, jonas] = await Promise.all([joinAs('amara'), joinAs('jonas')]);
  // Presses and stays down. What comes back is the function that lets go.
  const lift = await hold(jonas);
  await sees(jonas, 'You are speaking...');
  await sees(amara, 'Jonas Lindqvist is speaking...');
  await hearsMore(amara);
  // Longer than a long press, with which browsers have other plans.
  await jonas.waitForTimeout(1_500);
  expect(speaker()).toBe('Jonas Lindqvist');

  // Jonas still has his button down, so she takes the floor from a talk that is going on.
  const liftHers = await hold(amara);
  await sees(jonas, 'Amara Okafor took over the channel. They rank higher than you.');
  await sees(jonas, 'Amara Okafor is speaking...');
  await hearsMore(jonas);
  await sendsNothing(jonas);
  // He lets go of a floor that he has already lost. The check of the speaker below shows that this
  // did not end her talk.
  await lift();

  const liftAgain = await hold(jonas);
  await jonas.getByTestId('ptt-button-blocked-message').getByText('You cannot talk right now.').waitFor();
  expect(speaker()).toBe('Amara Okafor');
  await liftAgain();
  await liftHers();
  for (const page of [amara, jonas]) await sees(page, 'Nobody is speaking.');
  await sendsNothing(amara);

  // A keyboard has a talk key.
  await jonas.keyboard.down('Space');
  await sees(amara, 'Jonas Lindqvist is speaking...');
  await jonas.getByRole('button', { name: 'Push to talk, speaking' }).waitFor();
  await hearsMore(amara);
  await jonas.keyboard.up('Space');
  await sees(amara, 'Nobody is speaking.');
}, 180_000);

it('shows a press in the next frame and draws nothing else for it, and gives back a late grant', async () => {
  const page = await joinAs('mei');
  await page.evaluate(() => {
    const dial = document.querySelector('[data-testid="ptt-channel-dial"]') ?? document.body;
    // The note goes on the body, outside the dial, so that writing it does not count as a change
    // of the dial.
    new MutationObserver(() => {
      document.body.dataset.dialWasDrawn = 'yes';
    }).observe(dial, { subtree: true, childList: true, attributes: true, characterData: true });
    const look = () => {
      document.body.dataset.inNextFrame = String(document.querySelector('[data-look="active"]') !== null);
    };
    // Listens on the way down, ahead of the handlers on the button itself. The frame is asked for
    // before theirs could be, so a button that waits for a frame of its own, or for the server,
    // shows its look too late.
    window.addEventListener('pointerdown', () => requestAnimationFrame(look), { capture: true });
  });
  let answer = () => {};
  const after = new Promise<void>((resolve) => {
    answer = resolve;
  });
  // The server gives her the floor, but the page does not hear of it until answer() is called.
  here.server.disturb('user-pushed-ptt-button', { after });
  // As if the release had overtaken the press.
  here.server.disturb('user-released-ptt-button', { body: { status: 'idle' } });
  const lift = await hold(page);
  await sees(page, 'Requesting talk floor...');
  await lift();
  await sees(page, 'Nobody is speaking.');
  // Read after the release, so the dial must have stayed untouched for the whole press. Undefined
  // means that the observer was not called once.
  const { inNextFrame, dialWasDrawn } = await page.evaluate(() => ({ ...document.body.dataset }));
  expect([inNextFrame, dialWasDrawn]).toEqual(['true', undefined]);

  // She let go, yet the server still counts her as speaking, because her release did not take
  // effect there.
  expect(speaker()).toBe('Mei Chen');
  // The grant now reaches a page with no finger on the button, which has to hand the floor back by
  // itself.
  answer();
  await eventually(speaker).toBe(null);
  await sendsNothing(page);
});

it('takes the space bar for the talk key right after a click on "Connect"', async () => {
  const page = await joinAs('mei');
  await press(page, 'Disconnect');
  // A browser presses the focused button on a space, and this click can leave the focus there. The
  // key has to start a talk instead.
  await press(page, 'Connect');
  await sees(page, 'Nobody is speaking.');
  await page.keyboard.down('Space');
  await eventually(speaker).toBe('Mei Chen');
  await page.keyboard.up('Space');
  await sees(page, 'Nobody is speaking.');
});

it('closes the microphone after ten fast presses', async () => {
  const page = await joinAs('mei');
  // The outer call lets go at once, so presses may end before their grant has arrived.
  for (let time = 0; time < 10; time++) await (await hold(page))();
  await eventually(speaker).toBe(null);
  await sendsNothing(page);
  await sees(page, 'Nobody is speaking.');
});

it.each<[string, (page: Page) => Promise<unknown>]>([
  ['looks at another window', (page) => page.evaluate(() => window.dispatchEvent(new Event('blur')))],
  ['loses the network', (page) => page.context().setOffline(true)],
  ['leaves the channel', (page) => press(page, 'Disconnect')],
  [
    'has talked for too long',
    async () => endTalk(here.server.signaling.roomFor('11'), 'ptt-floor-released', 'floor_time_limit'),
  ],
  ['reloads the page', (page) => page.reload()],
  [
    'loses the right to talk',
    async () => {
      diego().permissions = { ptt: false };
    },
  ],
])('ends the talk of somebody who %s with the button down', async (_what, leave) => {
  // Permissions belong to the person on the server and not to the window, so the refusal that the
  // last case sets is cleared before he joins.
  diego().permissions = {};
  const page = await joinAs('diego');
  await talkButton(page).focus();
  await page.keyboard.down('Space');
  await eventually(speaker).toBe('Diego Fuentes');
  // No key is released up to the end of the test, so the talk has to end through this step alone.
  await leave(page);
  await eventually(speaker).toBe(null);
  // The key is still down.
  await eventually(() => page.locator('[data-look="active"]').count()).toBe(0);
  await sendsNothing(page);
});

it('offers the outputs that there are, and ticks the one that plays', async () => {
  const page = await joinAs('mei');
  const jonas = await MemberInTest.join(here.server, 'jonas');
  // Somebody has to be heard, or there would be no playing sound whose output could be looked up.
  await jonas.speak();
  const outputs = await page.evaluate(async () => {
    const devices = await navigator.mediaDevices.enumerateDevices();
    return devices.filter(({ kind }) => kind === 'audiooutput').map(({ label }) => label);
  });
  const playsThrough = () => page.evaluate(() => window.sound.playsThrough());
  // Before anything is picked, sound goes to the first output in the list.
  await eventually(playsThrough).toEqual(outputs.slice(0, 1));

  await press(page, 'Quick controls');
  await press(page, 'Audio');
  const offered = page.getByRole('group', { name: 'Where sound plays' }).getByRole('radio');
  await eventually(() => offered.count()).toBe(outputs.length);
  for (const name of outputs) {
    await page.getByText(name, { exact: true }).click();
    await eventually(() => page.getByRole('radio', { name, exact: true }).isChecked()).toBe(true);
    // A list of exactly one name: nothing goes on playing through the output picked before.
    expect(await playsThrough()).toEqual([name]);
  }
  jonas.socket.disconnect();
});
