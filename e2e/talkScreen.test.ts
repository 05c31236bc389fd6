/*
 * Checks the talk button from both ends: what the pages show, and who has the floor in the
 * server's room. joinAs brings a person onto the channel, a finger or the space bar starts the
 * talk, and speaker reads the room directly, without the way through a page. The tests of this
 * file share one server, so each has to leave the floor free for the next.
 */
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { personCalled } from '../server/people.ts';
import { endTalk } from '../server/voice/floor.ts';
import { arriveAt, eventually, press, sees, signIn } from './steps.ts';
import { practice } from './support.ts';

const here = practice();

/**
 * Only the start of the name is fixed: while somebody talks the button is called "Push to talk,
 * speaking".
 */
const talkButton = (page: Page) => page.getByRole('button', { name: /^Push to talk/ });
const speaker = () => here.server.signaling.roomFor('11').talk?.member.person.name ?? null;

async function joinAs(handle: string): Promise<Page> {
  const page = await here.newWindow({ hasTouch: true, permissions: ['microphone'] });
  await arriveAt(page, here.server);
  await signIn(page, handle);
  await press(page, 'Join a channel to start talking');
  await talkButton(page).waitFor();
  return page;
}

/** A finger on the talk button. Gives what lifts it. */
async function hold(page: Page): Promise<() => Promise<unknown>> {
  // Playwright's own tap lifts the finger at once. Touch events sent through the DevTools protocol
  // let it rest for as long as a test needs.
  const devTools = await page.context().newCDPSession(page);
  const box = (await talkButton(page).boundingBox()) ?? expect.fail('There is no talk button.');
  // The middle of the button: a box at 100, 200 that is 80 wide and 60 high gives 140, 230.
  const touchPoints = [{ x: box.x + box.width / 2, y: box.y + box.height / 2 }];
  await devTools.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints });
  return () => devTools.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
}

it('lets two people take turns, and tells each who speaks', async () => {
  const [amara, jonas] = await Promise.all([joinAs('amara'), joinAs('jonas')]);
  const lift = await hold(jonas);
  await sees(jonas, 'You are speaking...');
  await sees(amara, 'Jonas Lindqvist is speaking...');
  // Longer than a long press, with which browsers have other plans.
  await jonas.waitForTimeout(1_500);
  expect(speaker()).toBe('Jonas Lindqvist');

  // She ranks higher.
  const liftHers = await hold(amara);
  await sees(jonas, 'Amara Okafor is speaking...');
  // His finger still rests from the turn that he lost. It has to go up before he can press anew.
  await lift();
  // Nothing lifts this finger again. When Amara lets go, the floor must still become free: a press
  // that was blocked does not wait for its turn.
  await hold(jonas);
  await jonas.getByTestId('ptt-button-blocked-message').waitFor();
  expect(speaker()).toBe('Amara Okafor');
  await liftHers();
  await eventually(speaker).toBe(null);
  for (const page of [amara, jonas]) await sees(page, 'Nobody is speaking.');
});

it('lets somebody at a keyboard hold the space bar and talk', async () => {
  const [amara, jonas] = await Promise.all([joinAs('amara'), joinAs('jonas')]);
  await jonas.keyboard.down('Space');
  await sees(amara, 'Jonas Lindqvist is speaking...');
  await sees(jonas, 'You are speaking...');
  await jonas.getByRole('button', { name: 'Push to talk, speaking' }).waitFor();
  await jonas.keyboard.up('Space');
  await eventually(speaker).toBe(null);
  await sees(amara, 'Nobody is speaking.');
});

it('shows a press in the next frame, and draws nothing else anew for it', async () => {
  const page = await joinAs('mei');
  await page.evaluate(() => {
    const dial = document.querySelector('[data-testid="ptt-channel-dial"]') ?? document.body;
    // Watches from before the press until after the talk, so one change anywhere in the dial is
    // enough to leave the mark.
    new MutationObserver(() => {
      document.body.dataset.dialWasDrawn = 'yes';
    }).observe(dial, { subtree: true, childList: true, attributes: true, characterData: true });
    const look = () => {
      document.body.dataset.inNextFrame = String(document.querySelector('[data-look="active"]') !== null);
    };
    // Capturing on the window comes before the handlers further down, and the callback runs before
    // the next frame is painted. A look that the app changes only in a later frame is therefore
    // noted as "false".
    window.addEventListener('pointerdown', () => requestAnimationFrame(look), { capture: true });
  });
  const lift = await hold(page);
  await sees(page, 'You are speaking...');
  await lift();
  await sees(page, 'Nobody is speaking.');
  const { inNextFrame, dialWasDrawn } = await page.evaluate(() => ({ ...document.body.dataset }));
  // A dataset holds strings, hence 'true'. The other mark is undefined because it was never set.
  expect([inNextFrame, dialWasDrawn]).toEqual(['true', undefined]);
});

it.each<[string, (page: Page) => Promise<unknown>]>([
  ['reloads the page', (page) => page.reload()],
  ['looks at another window', (page) => page.evaluate(() => window.dispatchEvent(new Event('blur')))],
  ['goes to another channel', (page) => press(page, 'Disconnect')],
  [
    'has talked for too long',
    async () => endTalk(here.server.signaling.roomFor('11'), 'ptt-floor-released', 'floor_time_limit'),
  ],
  [
    'loses the right to talk',
    async () => {
      // This stays with the person on the server, and the other rows need diego to talk, so it
      // stands last.
      personCalled(here.server.organisation, 'diego').permissions = { ptt: false };
    },
  ],
])('gives the floor back when somebody who talks %s', async (_what, leave) => {
  const page = await joinAs('diego');
  await talkButton(page).focus();
  await page.keyboard.down('Space');
  // The server must have given him the floor first. Otherwise the null below would be true before
  // he leaves.
  await eventually(speaker).toBe('Diego Fuentes');
  await leave(page);
  await eventually(speaker).toBe(null);
  // The key is still down.
  await eventually(() => page.locator('[data-look="active"]').count()).toBe(0);
});

it('leaves the dial where it is for somebody who stays', async () => {
  const page = await joinAs('priya');
  const turn = async () => {
    const wheel = await page.getByTestId('ptt-channel-dial-wheel').boundingBox();
    if (!wheel) return expect.fail('There is no dial.');
    const [x, y] = [wheel.x + wheel.width / 2, wheel.y + wheel.height / 2];
    await page.mouse.move(x, y);
    await page.mouse.down();
    // Drags 50 pixels to the left in five moves, so the wheel sees a drag and not one jump: from
    // 195 to 145, say.
    await page.mouse.move(x - 50, y, { steps: 5 });
    await page.mouse.up();
  };
  const channel = page.getByTestId('ptt-channel-quick-pick');
  const before = await channel.innerText();
  await turn();
  await press(page, /^Stay on /);
  // The same drag is made twice, and only the answer differs: to stay brings the old name back, to
  // join has to change it.
  await eventually(() => channel.innerText()).toBe(before);
  await turn();
  await press(page, /^Join /);
  await eventually(() => channel.innerText()).not.toBe(before);
  await talkButton(page).waitFor();
});
