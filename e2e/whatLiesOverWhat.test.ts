/*
 * Measures on screen whether toasts, banners, open controls and pages cover what a person has to
 * see or press. Most checks take the boxes of two elements and demand that they do not reach into
 * each other, at each of the shared window sizes. Toasts are called up through the server's wake
 * messages, so the page has to be signed in and registered for them first. Names on the shared
 * server are changed to long ones for a test and put back when it ends.
 */
import type { Locator, Page } from 'playwright-core';
import { expect, it, onTestFinished } from 'vitest';
import { colleagueCalls, colleagueHangsUp } from '../server/calls/verbs.fixture.ts';
import { writes } from '../server/chat/verbs.fixture.ts';
import { asksOnto } from '../server/invites/verbs.fixture.ts';
import { operatorSendsNotice, operatorStopsNotice } from '../server/notices/verbs.fixture.ts';
import { personCalled } from '../server/organisation/people.ts';
import { MemberInTest } from '../server/voice/MemberInTest.fixture.ts';
import { pushTokensOf, wakes } from '../server/wake/verbs.fixture.ts';
import { status } from './calling.ts';
import { desktop, openConversation } from './chatting.ts';
import { arriveAt, eventually, press, sees, signIn, sizes } from './steps.ts';
import { phone, practice } from './support.ts';
import { comeOnTheChannel, hold } from './talking.ts';

const here = practice();

const long =
  'Everybody in zone 1 goes to gate B. Take the north stairs, the lifts are off. Count your people and report.';

type Box = Pick<DOMRect, 'x' | 'y' | 'width' | 'height'>;

/**
 * An element that is not visible has no box. The test fails there, since a missing element would
 * otherwise count as free.
 */
const boxOf = async (element: Locator): Promise<Box> =>
  (await element.boundingBox()) ?? expect.fail('It is not on screen.');

/** How far two reach into each other, in pixels. */
function overlap(a: Box, b: Box): number {
  // Boxes from 0 to 100 across and 0 to 50 down, and from 90 to 190 and 30 to 80, share 10 across
  // and 20 down. The result is 10, the shorter way to pull them apart. With a gap in either
  // direction the smaller value is negative and becomes 0.
  const along = Math.min(a.x + a.width, b.x + b.width) - Math.max(a.x, b.x);
  const down = Math.min(a.y + a.height, b.y + b.height) - Math.max(a.y, b.y);
  return Math.max(0, Math.min(along, down));
}

/**
 * Takes what is there at this moment without waiting, so the list may be empty. The parent of the
 * status text is measured, and as plain JSON, because a DOMRect would not come out of the page
 * whole.
 */
const toastsOn = (page: Page): Promise<Box[]> =>
  page
    .locator('[data-toasts] [role="status"]')
    .evaluateAll((all) => all.map((one) => one.parentElement?.getBoundingClientRect().toJSON()));

/** With as many toasts as there may be, each of many words. */
async function staysFree(page: Page, what: Record<string, Locator>): Promise<void> {
  for (const [width, height] of sizes) {
    await page.setViewportSize({ width, height });
    // Toasts may last from one size to the next. New ones are sent only when none is left, so that
    // no size is measured without any.
    if ((await toastsOn(page)).length === 0) {
      for (const title of ['Zone 1', 'Zone 2', 'Zone 3'])
        wakes(here.server, 'amara', { kind: 'broadcast', title, body: long });
      await eventually(async () => (await toastsOn(page)).length).toBeGreaterThan(0);
    }
    // They have come in, and the page has made room.
    await page.waitForTimeout(400);
    const toasts = await toastsOn(page);
    for (const [name, element] of Object.entries(what)) {
      const box = await boxOf(element);
      // Less than one pixel is allowed, because boxes have fractions. The message names the
      // element and the size that failed.
      for (const toast of toasts)
        expect(overlap(toast, box), `${name} at ${width}×${height}`).toBeLessThan(1);
    }
  }
}

/** A press would miss what moves away under it while the page makes room. */
async function standsStill(element: Locator): Promise<void> {
  // The empty start differs from any box, so the first look counts as movement. It takes two equal
  // looks, 200 ms apart, to call the element still.
  let before = '';
  const hasMoved = async () => {
    const [last, now] = [before, JSON.stringify(await boxOf(element))];
    before = now;
    return now !== last;
  };
  await expect.poll(hasMoved, { interval: 200, timeout: 20_000 }).toBe(false);
}

/** Until the test is over. */
function nameTheChannel(name: string): string {
  const [channel = expect.fail()] = here.server.organisation.channels;
  const before = channel.name;
  // The old name is secured before the new one is set, so it comes back even when the test fails.
  onTestFinished(() => void Object.assign(channel, { name: before }));
  channel.name = name;
  return name;
}

async function comeOn(page: Page): Promise<void> {
  // Counted against the number before, since earlier tests may have left tokens on the same
  // server. A wake message sent before the new token is listed would miss this page.
  const phones = () => pushTokensOf(here.server, 'amara').length;
  const before = phones();
  await comeOnTheChannel(page, here.server, 'amara');
  // What is listed at the first look is not new.
  await eventually(phones).toBeGreaterThan(before);
}

it('keeps toasts and open controls off the talk button, and toasts off who needs help and where', async () => {
  const caller = personCalled(here.server.organisation, 'jonas');
  const { name } = caller;
  caller.name = 'Maximilian Freiherr von Hohenstein-Sturm';
  onTestFinished(() => void Object.assign(caller, { name }));
  const theirChannel = nameTheChannel('Mountain rescue, north side station');
  const { page } = await here.newPhone();
  await comeOn(page);
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  const talkButton = page.getByTestId('ptt-button-core');
  // The keys serve as names in the failure messages.
  const onTheTalkTab = {
    'the talk button': talkButton,
    'the quick controls': button('Quick controls'),
    'the way off the channel': button('Disconnect'),
  };
  await staysFree(page, onTheTalkTab);
  for (const [width, height] of sizes) {
    await page.setViewportSize({ width, height });
    // Text that does not fit makes an element's scroll size larger than its visible size. A
    // difference of 0 both ways means that the whole name can be read.
    const cutOff = page
      .getByText(theirChannel, { exact: true })
      .first()
      .evaluate((words) => [words.scrollWidth - words.clientWidth, words.scrollHeight - words.clientHeight]);
    expect(await cutOff, `the channel's name at ${width}`).toEqual([0, 0]);
  }
  const jonas = await MemberInTest.join(here.server, 'jonas');
  await jonas.ask('ptt-start-sos', { location: { latitude: 54.6, longitude: -3.1 } });
  const banner = page.getByTestId('ptt-emergency');
  await banner.waitFor();
  await staysFree(page, { ...onTheTalkTab, 'who needs help': banner });
  // Where there is least room, too, the button is as large as a glove needs.
  await page.setViewportSize({ width: 360, height: 640 });
  const whoIsHere = button('Who is on this channel');
  // Polled, because the page is still rearranging itself after the change of size.
  await eventually(async () => overlap(await boxOf(whoIsHere), await boxOf(talkButton))).toBe(0);
  const { height } = await boxOf(talkButton);
  expect(height, 'the talk button is too small for a glove').toBeGreaterThan(160);

  await press(page, 'Quick controls');
  for (const [width, height] of sizes) {
    await page.setViewportSize({ width, height });
    // For SOS the element around the button is measured, so what belongs to it counts as well.
    for (const control of [button('SOS').locator('..'), page.getByText('Ask on')])
      await eventually(async () => overlap(await boxOf(control), await boxOf(talkButton))).toBe(0);
  }
  await staysFree(page, {
    'their own SOS': button('SOS'),
    'the last of the open controls': page.getByText('Ask on'),
  });
  await page.setViewportSize(phone);
  // The banner moves as the size changes and the toasts go, and the click on it has to land.
  await standsStill(banner);
  await banner.getByText('needs help').click();
  // The pin is looked for inside the opened page only, so another one elsewhere cannot stand in
  // for it.
  const pin = page.getByTestId('place-page').getByTestId('place-pin');
  await pin.waitFor();
  await staysFree(page, { 'where they are': pin });
  await jonas.ask('ptt-end-sos', {});
  jonas.socket.close();
});

it('lets a desk read all words of a toast between the people and the chat', async () => {
  writes(here.server, 'jonas', { to: 'amara' }, 'Ring me');
  const page = await here.newWindow(desktop);
  await arriveAt(page, here.server);
  await signIn(page, 'amara');
  await openConversation(page, 'Jonas Lindqvist');
  // The server refuses the call with this code, and the refusal is what brings up the toast with
  // the longest wait for a reader.
  here.server.disturb('/calls/start', { code: 'customer_call_already_active' });
  await page.getByTestId('chat-call').click();
  await page.getByRole('dialog').getByRole('button', { name: 'Call' }).click();
  const words = page.getByText(/^You are still on a call.* Try again in a minute\.$/);
  // Any words cut off at the bottom would make the scroll height larger than the visible one.
  expect(await words.evaluate((all) => all.scrollHeight - all.clientHeight)).toBe(0);
  // It comes with the channels, and the toast makes room for it then.
  const connect = await boxOf(page.getByRole('button', { name: 'Connect', exact: true }));
  const [toast = expect.fail()] = await toastsOn(page);
  expect(overlap(toast, connect)).toBe(0);
});

it('keeps who speaks, and who needs help, off the answer to a press in vain', async () => {
  const page = await here.newWindow({ viewport: { width: 393, height: 660 } });
  await comeOnTheChannel(page, here.server, 'amara');
  const mei = await MemberInTest.join(here.server, 'mei');
  // Presses the talk button while somebody else has the floor or needs help, waits until the
  // answer is marked as shown, and measures it with the finger still down. Letting go comes last,
  // because the answer belongs to the press.
  const isFreeOf = async (testId: string) => {
    const letGo = await hold(page);
    const answer = page.getByTestId('ptt-button-blocked-opacity').and(page.locator('[data-shown]'));
    await answer.waitFor();
    expect(overlap(await boxOf(answer), await boxOf(page.getByTestId(testId)))).toBe(0);
    await letGo();
  };
  // Mei takes the floor first, so that amara's press is in vain.
  await mei.ask('user-pushed-ptt-button', { request_id: 'r' });
  await sees(page, 'Mei Chen is speaking...');
  await isFreeOf('ptt-floor-status');
  await mei.ask('user-released-ptt-button', { request_id: 'r' });

  // The second half runs at desk size, with a call for help in place of a speaker.
  await page.setViewportSize(desktop.viewport);
  await mei.ask('ptt-start-sos', { location: { latitude: 54.6, longitude: -3.1 } });
  await page.getByTestId('ptt-emergency').waitFor();
  await isFreeOf('ptt-emergency');
  await mei.ask('ptt-end-sos', {});
  mei.socket.close();
});

it('keeps toasts off who calls and who asks, and an invitation off who needs help', async () => {
  const { server } = here;
  const { page } = await here.newPhone();
  // It lies under their pages, and toasts there don't begin below it.
  const notice = operatorSendsNotice(server, 'The bridge is closed', {
    show_style: 'must_read',
    description: 'Take the ferry.\n'.repeat(40),
  });
  nameTheChannel('Mountain rescue, north side');
  await comeOn(page);
  asksOnto(server, 'priya', 'amara', '12');
  await sees(page, 'is asking you to join');
  await staysFree(page, {
    'who asks': page.getByRole('heading', { name: 'Priya Nair' }),
    'the channel': page.getByTestId('invite-channel-name'),
  });
  await press(page, 'No thanks');

  await page.setViewportSize(phone);
  // The first invitation was declined after its toasts were measured. A second one is needed to
  // see how it gets on with a call for help.
  asksOnto(server, 'priya', 'amara', '12');
  await sees(page, 'is asking you to join');
  const mei = await MemberInTest.join(server, 'mei');
  await mei.ask('ptt-start-sos', {});
  // A trial click does all the checks of a real one, including whether the element itself would
  // receive it, but does not press. It fails if the invitation covers the banner.
  await page.getByTestId('ptt-emergency').getByText('needs help').click({ trial: true });
  await mei.ask('ptt-end-sos', {});
  mei.socket.close();
  await press(page, 'No thanks');

  colleagueCalls(server, 'jonas', 'amara');
  await status(page, 'Incoming call');
  await staysFree(page, { 'who calls': page.getByRole('heading', { name: 'Jonas Lindqvist' }) });
  // On the call page the toast starts at the very top, not below the notice that lies underneath.
  expect((await toastsOn(page))[0]?.y).toBeLessThan(20);
  await page.setViewportSize({ width: 360, height: 640 });
  // Asks which element is on top just inside the lower left corner of the words, 4 pixels in and 2
  // up. If something covers them, or they lie outside the window, the answer is another element or
  // none.
  const isSeenToItsEnd = (words: Element) => {
    const { left, bottom } = words.getBoundingClientRect();
    return document.elementFromPoint(left + 4, bottom - 2) === words;
  };
  await eventually(() => page.getByText('You are offered it back').evaluate(isSeenToItsEnd)).toBe(true);
  colleagueHangsUp(server, 'jonas');
  await page.getByTestId('call-screen').waitFor({ state: 'detached' });
  operatorStopsNotice(server, notice);
});

it('keeps a long card off the quick controls, also where the mouse happens to rest on it', async () => {
  // These override the phone's touch settings, giving a wide window with a mouse while the phone's
  // bridge stays.
  const withAMouse = { isMobile: false, hasTouch: false, viewport: { width: 1024, height: 768 } };
  const { page } = await here.newPhone(withAMouse);
  await comeOn(page);
  const { x, y } = await boxOf(page.getByTestId('ptt-channel-quick-pick'));
  // The mouse is parked before the card exists, at a place where the card then comes in under it.
  await page.mouse.move(x + 20, y + 20);
  // Six times the long text, more than the card could show without limiting its height.
  wakes(here.server, 'amara', { kind: 'broadcast', title: 'Zone 1', body: long.repeat(6) });
  await sees(page, /^Zone 1/);
  await page.waitForTimeout(400);
  const [card] = await toastsOn(page);
  const controls = page.getByRole('button', { name: 'Quick controls', exact: true });
  expect(overlap(card ?? expect.fail(), await boxOf(controls))).toBe(0);
  // Its button must not move away under the press.
  await press(page, 'Open');
  await eventually(() => toastsOn(page)).toEqual([]);
});

it('keeps toasts off that the channel is lost', async () => {
  const { server } = here;
  const { page } = await here.newPhone();
  await comeOnTheChannel(page, server, 'diego');
  // Cutting the signalling loses the channel, and going offline keeps it from coming back, so the
  // dialog stays up for all the sizes.
  server.signaling.hangUp(personCalled(server.organisation, 'diego'));
  await page.context().setOffline(true);
  const dialog = page.getByRole('dialog', { name: 'Reconnecting...' });
  await dialog.waitFor();
  // The offline message has to be there before measuring, or the loop below could run over no
  // toasts at all.
  await page.getByRole('status', { name: /offline/ }).waitFor();
  for (const [width, height] of sizes) {
    await page.setViewportSize({ width, height });
    await page.waitForTimeout(400);
    const box = await boxOf(dialog);
    for (const toast of await toastsOn(page)) expect(overlap(toast, box), `at ${width}`).toBeLessThan(1);
  }
  await page.context().setOffline(false);
});
