/*
 * Checks that the app stays usable with large text on a small phone, with toasts coming in, and by
 * keyboard alone. For the first, a chain of screens is opened one after the other, and `hiddenOn`
 * measures each in the browser and returns a list of complaints that has to be empty. Colleagues
 * take part as `MemberInTest` connections, without a browser of their own, so the tests decide
 * exactly when they speak, raise a hand or call for help.
 */
import type { Locator, Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { colleagueCalls } from '../server/calls/verbs.fixture.ts';
import { writes } from '../server/chat/verbs.fixture.ts';
import { MemberInTest } from '../server/voice/MemberInTest.fixture.ts';
import { status } from './calling.ts';
import { composer, desktop, openConversation } from './chatting.ts';
import { arriveAt, eventually, openTab, press, sees, signIn } from './steps.ts';
import { practice } from './support.ts';
import { comeOnTheChannel, sosIsOn, talkButton } from './talking.ts';

const here = practice();

/** What is pressed, or tells who speaks, but is cut off, outside the window or under another such thing. */
const hiddenOn = (page: Page) =>
  page.evaluate(() => {
    // These are the texts that must be readable in full. Buttons are checked for their place and
    // for overlaps, but only what matches this list is also checked for being cut off.
    const words =
      'h1, [role="timer"], [data-testid="ptt-floor-status"] p, [data-testid="ptt-hands"], [data-testid="ptt-emergency"]';
    const shown = [...document.querySelectorAll(`button, [data-testid="ptt-button-core"], ${words}`)].filter(
      (one) =>
        one.checkVisibility({ opacityProperty: true, visibilityProperty: true }) &&
        // A toast goes by itself, and the talk button takes a finger well beyond its rim.
        !one.closest('[inert], [aria-live="off"]') &&
        !one.querySelector('[data-testid="ptt-button-core"]'),
    );
    // The rectangle goes through `toJSON()` because its sides are getters on the prototype, which
    // spreading the rectangle itself would not copy.
    const things = shown.map((one) => ({
      one,
      name: one.getAttribute('aria-label') ?? (one.textContent || 'the talk button'),
      ...one.getBoundingClientRect().toJSON(),
    }));
    // Each pair is compared once, the earlier element with the later. In document order a later
    // element can't contain an earlier one, so one `contains` check is enough to let nested
    // elements pass. An overlap of up to one pixel is allowed: with one element ending at 100 and
    // the next starting at 99 the difference is 1 and passes, while a start at 98 gives 2 and is
    // reported if they also overlap in height.
    return things.flatMap((a, at) => [
      ...(a.top < 0 || a.left < 0 || a.bottom > innerHeight || a.right > innerWidth
        ? [`${a.name}: outside`]
        : []),
      ...(a.one.matches(words) &&
      (a.one.scrollWidth > a.one.clientWidth + 1 || a.one.scrollHeight > a.one.clientHeight + 1)
        ? [`${a.name}: cut off`]
        : []),
      ...things
        .slice(at + 1)
        .filter((b) => !a.one.contains(b.one))
        .filter((b) => Math.min(a.right, b.right) - Math.max(a.left, b.left) > 1)
        .filter((b) => Math.min(a.bottom, b.bottom) - Math.max(a.top, b.top) > 1)
        .map((b) => `${a.name}: over ${b.name}`),
    ]);
  });

it.each(['130%', '200%'])('leaves all in sight on a small phone with text at %s', async (size) => {
  const { server } = here;
  const page = await here.newWindow({ viewport: { width: 360, height: 640 } });
  // This may run before the document has a root element to style. So it waits for the first nodes
  // to be added, sets the size once and stops watching.
  await page.addInitScript((fontSize) => {
    new MutationObserver((_, observer) => {
      document.documentElement.style.fontSize = fontSize;
      observer.disconnect();
    }).observe(document, { childList: true });
  }, size);
  await arriveAt(page, server);
  await signIn(page, 'amara');
  const diego = await MemberInTest.join(server, 'diego');
  await diego.speak();
  const mei = await MemberInTest.join(server, 'mei');

  // The order of these entries matters. Such keys are walked in the order they are written, and
  // each step starts from the page and the server as the one before left them: the talk that Diego
  // begins in 'somebody speaks' goes on until 'they call for help'.
  const screens: Record<string, () => Promise<unknown>> = {
    'off the channel': () => page.getByTestId('join-a-channel-first').waitFor(),
    async 'on the channel'() {
      await press(page, 'Join a channel to start talking');
      await talkButton(page).waitFor();
      await sees(page, 'Nobody is speaking.');
    },
    async 'somebody speaks'() {
      await diego.ask('user-pushed-ptt-button', { request_id: 'talk-1' });
      await sees(page, 'Diego Fuentes is speaking...');
    },
    async 'somebody has a hand up meanwhile'() {
      await mei.ask('ptt-hand-status', { status: true });
      await sees(page, 'Mei Chen has a hand up');
    },
    async 'they call for help'() {
      await diego.ask('user-released-ptt-button', { request_id: 'talk-1' });
      await mei.ask('ptt-start-sos', { location: { latitude: 54.6, longitude: -3.1 } });
      await sees(page, 'Mei Chen needs help');
    },
    async 'an SOS is counted down'() {
      await mei.ask('ptt-end-sos');
      mei.socket.disconnect();
      await press(page, 'Quick controls');
      await press(page, 'SOS');
      // Set only now, because Mei's own SOS used the same request two screens earlier and had to
      // succeed.
      server.disturb('ptt-start-sos', { body: { status: 'denied' } });
      await page.getByRole('timer').waitFor();
    },
    async 'an SOS was refused'() {
      const heading = page.getByRole('heading', { name: 'No SOS was sent' });
      await press(page, 'Dismiss');
      // No toast lies over what has become of it.
      writes(
        server,
        'mei',
        { to: 'amara' },
        'We are coming. Stay where you are, we will be there in ten minutes.',
      );
      const toast = page.getByRole('status').getByText('We are coming');
      await toast.waitFor();
      // A box is null while its element isn't visible, and then the check is simply tried again.
      // It holds once the toast ends at or above the top of the heading: a toast at 10 with a
      // height of 60 ends at 70, which clears a heading at 80.
      await eventually(async () => {
        const [over, under] = [await toast.boundingBox(), await heading.boundingBox()];
        return over && under && over.y + over.height <= under.y;
      }).toBe(true);
    },
    async 'an SOS is on'() {
      await press(page, 'Try again');
      await page.getByRole('heading', { name: 'Speak Now' }).waitFor();
    },
    async 'a call rings'() {
      await press(page, 'End SOS');
      await talkButton(page).waitFor();
      colleagueCalls(server, 'mei', 'amara');
      await status(page, 'Incoming call');
    },
  };
  for (const [screen, open] of Object.entries(screens)) {
    await open();
    // The name of the screen is put in front of the complaints, so that a failure tells which
    // screen it was. It is tried repeatedly, since things may still be moving when a screen has
    // just opened.
    await eventually(async () => [screen, ...(await hiddenOn(page))]).toEqual([screen]);
  }
  await press(page, 'Decline');
  await talkButton(page).waitFor();
  diego.socket.disconnect();
  // Text that is wider than its box has been shortened or clipped.
  const isCutOff = (name: Locator) => name.evaluate((one) => one.scrollWidth > one.clientWidth);
  await openTab(page, 'Users');
  await page.getByRole('tab', { name: /^Branch/ }).click();
  expect(await isCutOff(page.getByRole('tabpanel').getByText('Tomasz Zieliński'))).toBe(false);
  await openConversation(page, 'Mei Chen');
  expect(await isCutOff(page.getByRole('heading', { name: 'Mei Chen', exact: true }))).toBe(false);
});

it('leaves the way out of a dialog free of toasts, which come one after the other beside the talk button', async () => {
  const others = ['mei', 'jonas', 'diego'];
  const members = await Promise.all(others.map((who) => MemberInTest.join(here.server, who)));
  const page = await here.newWindow(desktop);
  await comeOnTheChannel(page, here.server, 'amara');
  await openConversation(page, 'Mei Chen');
  await press(page, 'View profile');
  const dialog = page.getByRole('dialog', { name: 'Profile' });
  await dialog.waitFor();
  const before = await dialog.boundingBox();

  const words = others.map((who) => `Here is ${who}`);
  // All three are sent at once, so the toasts have to queue by themselves for the loop below to
  // find them singly and in this order.
  await Promise.all(members.map((one, at) => one.ask('ptt-message', { message: words[at] })));
  const told = page.getByText('Here is ');
  for (const said of words) {
    await sees(page, said);
    // The trial click fails if anything still covers the button after three seconds, and it leaves
    // the dialog open for the next toast.
    await dialog.getByRole('button', { name: 'Close', exact: true }).click({ trial: true, timeout: 3000 });
    expect(await told.count()).toBe(1);
  }
  // Toasts may move or shrink the dialog while they are there, but afterwards it has to have its
  // old place and size.
  await eventually(() => dialog.boundingBox()).toEqual(before);
  for (const { socket } of members) socket.disconnect();
});

/** Where the Tab key leads, and no script. */
async function tabTo(page: Page, name: string): Promise<void> {
  const wanted = page.getByRole('button', { name, exact: true }).or(page.getByLabel(name, { exact: true }));
  // The limit makes a focus that is trapped, or a control that can't be reached, fail the test
  // instead of looping for ever.
  for (let presses = 0; presses < 80; presses++) {
    await page.keyboard.press('Tab');
    if (await page.locator(':focus').and(wanted).count()) return;
  }
  expect.fail(`The Tab key never came to "${name}".`);
}

it('can be used by keyboard alone: to sign in, connect, talk and write, and for an SOS and its end', async () => {
  const page = await here.newWindow(desktop);
  const use = async (name: string) => {
    await tabTo(page, name);
    await page.keyboard.press('Enter');
  };
  await arriveAt(page, here.server);
  await page.getByLabel('Email', { exact: true }).waitFor();
  for (const [field, words] of [
    ['Email', 'jonas'],
    ['Password', 'clearskies'],
  ] as const) {
    await tabTo(page, field);
    await page.keyboard.type(words);
  }
  // The focus is still in the password field, so this sends the form without going to its button.
  await page.keyboard.press('Enter');

  await page.getByRole('button', { name: 'Connect', exact: true }).waitFor();
  await use('Connect');
  await page.getByRole('button', { name: 'Disconnect', exact: true }).waitFor();
  await sees(page, 'Nobody is speaking.');
  await page.keyboard.down('Space');
  await page.getByRole('button', { name: 'Push to talk, speaking', exact: true }).waitFor();
  await page.keyboard.up('Space');
  await sees(page, 'Nobody is speaking.');

  await use('Quick controls');
  await use('SOS');
  await sosIsOn(page);
  await use('End SOS');
  await talkButton(page).waitFor();

  await page.getByRole('button', { name: /^Channel chat/ }).focus();
  await page.keyboard.press('Enter');
  await composer(page).waitFor();
  await tabTo(page, 'Message');
  await page.keyboard.type('All is well');
  await page.keyboard.press('Enter');
  await page.getByRole('article').filter({ hasText: 'All is well' }).waitFor();
});
