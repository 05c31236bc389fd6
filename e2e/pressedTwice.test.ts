/*
 * Taps twice in quick succession on a touch phone and checks that the second tap does nothing to
 * whatever the first has opened, closed or moved under the finger. tapTwice works with a spot on
 * the screen and not with an element, and staysNew stretches the time for which new things hold
 * taps back, so that a slow machine does not decide the result. Whether a tap counted is read from
 * the page or from the server's state. The last test turns the question round: which controls must
 * take a tap at once, however new they are.
 */
import type { Locator, Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { colleagueCalls, colleagueHangsUp, isRung } from '../server/calls/verbs.fixture.ts';
import { messagesOf, type Where, writes } from '../server/chat/verbs.fixture.ts';
import { personCalled } from '../server/organisation/people.ts';
import { MemberInTest } from '../server/voice/MemberInTest.fixture.ts';
import { openAttachSheet } from './attaching.ts';
import { clock, slide, status } from './calling.ts';
import { composer, leaveConversation, message, openConversation, touchPhone } from './chatting.ts';
import { middleOf, takesATap } from './locating.ts';
import { arriveAt, eventually, isIn, openTab, press, sees, signIn } from './steps.ts';
import { practice } from './support.ts';
import { comeOnTheChannel, sosIsOn, talkButton } from './talking.ts';

const here = practice();

/**
 * Exact matters for names given as text: "Quick controls" must not also find "Quick controls,
 * open". Playwright ignores it for a regular expression.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true });

/** Twice on the same spot, with a finger. Then everything has the time to come and go. */
async function tapTwice(control: Locator): Promise<void> {
  const page = control.page();
  // A trial click presses nothing, but scrolls the control into view and waits until it can be
  // hit. Measured any earlier, the spot could be wrong by the time of the tap.
  await control.click({ trial: true });
  const [x, y] = await middleOf(control);
  await page.touchscreen.tap(x, y);
  await page.waitForTimeout(120);
  // Sent to the same coordinates, so it hits whatever lies there by now, even if the control has
  // gone.
  await page.touchscreen.tap(x, y);
  await page.waitForTimeout(1_000);
}

/** Whatever comes counts as new for so long, in milliseconds: a busy machine is late with the second tap. */
async function staysNew(page: Page, time: number): Promise<void> {
  await page.evaluate((time) => {
    const { setTimeout } = window;
    // Only a delay of exactly 400 is replaced. With a time of 1,500, a timer of 400 runs for 1,500
    // and one of 120 still for 120. The real setTimeout was taken out beforehand, or this would
    // call itself. All of it lives in the document, so it has to be done again after a reload.
    const slowly = (act: () => void, after?: number, ...given: []) =>
      setTimeout(act, after === 400 ? time : after, ...given);
    Object.assign(window, { setTimeout: slowly });
    const { style } = document.documentElement;
    // The same stretch for the style sheet: filled backwards, the animation holds its first frame
    // during the whole delay.
    style.setProperty('--not-yet-read', `not-yet-read 1ms ${time}ms backwards`);
  }, time);
}

it('takes two quick taps for one, whatever the first has opened', async () => {
  const { server } = here;
  const page = await here.newWindow(touchPhone);
  await comeOnTheChannel(page, server, 'amara');
  await staysNew(page, 1_500);
  // The button opens and closes, so a second tap that counted would leave the controls shut.
  await tapTwice(button(page, 'Quick controls'));
  await button(page, 'Quick controls, open').waitFor();

  await openTab(page, 'Me');
  await press(page, /^Settings/);
  await tapTwice(button(page, /^Sounds/));
  // Counting does not wait, so the switches have to be there first. Then one that is off would be
  // the work of the second tap.
  await page.getByRole('switch').first().waitFor();
  expect(await page.getByRole('switch', { checked: false }).count()).toBe(0);
  // One Back for each page: had the second tap opened a page as well, the addresses would not come
  // in this order.
  for (const path of ['/settings', '/ptt']) {
    await page.goBack();
    await eventually(() => new URL(page.url()).pathname).toBe(path);
  }

  for (let line = 1; line < 15; line++) writes(server, 'jonas', { to: 'amara' }, `Post ${line} is manned`);
  await openTab(page, 'Chat');
  await tapTwice(page.getByRole('button').filter({ hasText: 'Post 14 is manned' }));
  await message(page, 'Post 14 is manned').waitFor();
  // A dialog here would mean that the second tap had reached something inside the conversation.
  expect(await page.getByRole('dialog').count()).toBe(0);
  await tapTwice(button(page, 'More'));
  await tapTwice(button(page, 'Report'));
  await page.getByRole('dialog', { name: 'Jonas Lindqvist' }).waitFor();
  expect(await page.getByRole('radio', { checked: true }).count()).toBe(0);
  await press(page, 'Cancel');

  colleagueCalls(server, 'jonas', 'amara');
  await tapTwice(button(page, 'Decline and say why'));
  // Chosen by the test itself. Had the second tap already picked a sentence or closed the sheet,
  // there would be nothing left to press.
  await press(page, 'I cannot take a call right now.');
  await eventually(() => isRung(server, 'amara')).toBe(false);
  colleagueCalls(server, 'mei', 'amara');
  await slide(page, 120);
  await press(page, 'Take the call');
  await status(page, clock);
  await tapTwice(page.getByTestId('call-audio-route'));
  await page.getByRole('switch', { name: /^Cut phone speaker/, checked: false }).waitFor();
  colleagueHangsUp(server, 'mei');
});

it('takes away one of a list by two quick taps', async () => {
  const { server } = here;
  const { blocked } = server.organisation.chat;
  blocked[1] = [2, 3];
  const page = await here.newWindow(touchPhone);
  await arriveAt(page, server);
  await signIn(page, 'amara');
  await openTab(page, 'Me');
  await staysNew(page, 1_500);
  await press(page, /^Settings/);
  await press(page, /^Privacy & Security/);
  // When the first row goes, the next one moves up under the finger.
  await tapTwice(button(page, /^Unblock /).first());
  const stillBlocked = blocked[1];
  // Emptied before the check, so that a failure leaves nobody blocked. The array held above is not
  // touched by this.
  blocked[1] = [];
  expect(stillBlocked).toHaveLength(1);
  await page.goBack();

  await press(page, /^Prepared Messages/);
  // The button tells her own sentences from the other rows of the page.
  const sentences = page.getByRole('listitem').filter({ has: button(page, 'Remove') });
  for (const sentence of ['At the gate', 'At the hut', 'On the way down']) {
    await page.getByLabel('A sentence of your own').fill(sentence);
    await press(page, 'Add');
    await sentences.filter({ hasText: sentence }).waitFor();
  }
  await tapTwice(button(page, 'Remove').first());
  // Three were added, and two taps may take away only one.
  expect(await sentences.count()).toBe(2);
});

it('moves no switch under a dialog that goes by the first of two taps beside it', async () => {
  const page = await here.newWindow(touchPhone);
  await arriveAt(page, here.server);
  await signIn(page, 'amara');
  await openTab(page, 'Me');
  await staysNew(page, 1_500);
  await press(page, /^Settings/);
  const darkMode = page.getByRole('switch', { name: /^Dark mode/ });
  // The spot is taken before the dialog opens, while nothing covers the switch.
  await darkMode.click({ trial: true });
  const [x, y] = await middleOf(darkMode);
  await press(page, 'Reset');
  // Waits until the dialog can be used, without pressing anything in it.
  await page.getByRole('dialog').getByRole('button', { name: 'Cancel' }).click({ trial: true });
  // The first tap falls beside the dialog and closes it. The second comes 120 ms later, when the
  // switch lies bare again.
  for (const _tap of [1, 2]) {
    await page.touchscreen.tap(x, y);
    await page.waitForTimeout(120);
  }
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  expect(await darkMode.isChecked()).toBe(true);
});

it('stays with the account of whoever taps "Stay signed in" twice', async () => {
  const page = await here.newWindow(touchPhone);
  await arriveAt(page, here.server);
  await signIn(page, 'amara');
  await openTab(page, 'Me');
  await press(page, 'Add account');
  await page.getByRole('button', { name: /^Back to / }).waitFor();
  await signIn(page, 'jonas');
  await isIn(page, 'Jonas Lindqvist');
  await openTab(page, 'Me');
  await press(page, /^Amara Okafor/);
  await isIn(page, 'Amara Okafor');
  await openTab(page, 'Me');
  await staysNew(page, 1_500);
  // So the other account's row lies under that button.
  await page.getByText(/^Corvane \d/).scrollIntoViewIfNeeded();
  await press(page, 'Sign out');
  // The first tap closes the question. If the second one counted, it would change to the other
  // account.
  await tapTwice(button(page, 'Stay signed in'));
  await isIn(page, 'Amara Okafor');
});

it('sends nothing, and ends no SOS, by a tap or Back that was meant for what has just gone', async () => {
  const { server } = here;
  const page = await here.newWindow(touchPhone);
  await arriveAt(page, server);
  await signIn(page, 'amara');
  const allClear = button(page, 'All clear');
  // Counted on the server, so a message that the page merely shows is not enough, and one that it
  // hides is still found.
  const sentTo = (where: Where) =>
    messagesOf(server, 'amara', where)
      .map(({ body }) => body)
      .filter((body) => body === 'All clear').length;

  await openConversation(page, 'Team chat');
  await openAttachSheet(page, 'contact');
  // The first tap shares the contact and closes the sheet. The second must not reach the button
  // for a ready message behind it.
  await tapTwice(page.getByRole('dialog').getByRole('button', { name: /^Mei Chen/ }));
  await sees(page, 'Open their profile');
  expect(sentTo('team')).toBe(0);
  await leaveConversation(page);

  await openConversation(page, 'Branch chat');
  // Measured now, because the call screen will cover the button.
  const [x, y] = await middleOf(allClear);
  colleagueCalls(server, 'jonas', 'amara');
  await slide(page, 120);
  await status(page, clock);
  // Not awaited yet: the watching has to start before the call ends. It runs inside the page so
  // that the click comes with the very change that removes the call screen, sooner than a tap sent
  // from outside.
  const onceItHasGone = page.evaluate(
    ([x, y]) =>
      new Promise<void>((resolve) => {
        const watching = new MutationObserver(() => {
          if (document.querySelector('[data-testid="call-screen"]')) return;
          watching.disconnect();
          const under = document.elementFromPoint(x, y);
          if (under instanceof HTMLElement) under.click();
          resolve();
        });
        watching.observe(document.body, { childList: true, subtree: true });
      }),
    [x, y] as const,
  );
  colleagueHangsUp(server, 'jonas');
  await onceItHasGone;
  // Gives a message sent by mistake the time to reach the server.
  await page.waitForTimeout(700);
  expect(sentTo('branch')).toBe(0);
  await leaveConversation(page);
  await openConversation(page, 'Jonas Lindqvist');
  // Here the button itself is meant, so the first tap counts and the second does not: one message,
  // not two.
  await tapTwice(allClear);
  expect(sentTo({ to: 'jonas' })).toBe(1);
  await leaveConversation(page);

  await openTab(page, 'Talk');
  await press(page, 'Join a channel to start talking');
  await press(page, 'Quick controls');
  await press(page, 'SOS');
  await sosIsOn(page);
  // Two ways for a call to go: she declines, or the caller gives up. They are functions because
  // each has to wait until the call is there.
  for (const ends of [() => press(page, 'Decline'), async () => colleagueHangsUp(server, 'mei')]) {
    colleagueCalls(server, 'mei', 'amara');
    await press(page, 'Open');
    await status(page, 'Incoming call');
    await ends();
    await page.getByTestId('call-screen').waitFor({ state: 'detached' });
    // A Back meant for the call arrives just after it has gone, and the alert must still stand in
    // the room.
    await page.goBack();
    await page.waitForTimeout(500);
    expect(server.signaling.roomFor('11').alerts.size).toBe(1);
  }
});

it('holds back neither a talk, nor a call for help, nor an answer', async () => {
  const { server } = here;
  const page = await here.newWindow(touchPhone);
  await comeOnTheChannel(page, server, 'amara');
  // A minute is longer than these steps should take. So a control that takes a tap is exempt from
  // the holding back, and does not just happen to be old enough.
  await staysNew(page, 60_000);
  const isCut = page.getByRole('switch', { name: /^Cut phone speaker/ });
  const opensASheet = async () => {
    await press(page, 'Audio');
    await isCut.waitFor();
    // The ordinary case to compare with: a switch in a sheet that has just opened is held back.
    expect(await takesATap(isCut)).toBe(false);
  };
  await press(page, 'Quick controls');
  expect(await takesATap(button(page, 'SOS'))).toBe(true);
  await opensASheet();
  await page.keyboard.press('Escape');
  await eventually(() => takesATap(talkButton(page))).toBe(true);
  await opensASheet();
  colleagueCalls(server, 'jonas', 'amara');
  await eventually(() => takesATap(button(page, 'Answer'))).toBe(true);
  // Nobody is turned down by a tap that was meant for what stood there.
  expect(await takesATap(button(page, 'Decline'))).toBe(false);
  // Sent straight to the button, as a tap on the screen would not reach it yet.
  await button(page, 'Decline').dispatchEvent('click');
  await page.getByTestId('call-screen').waitFor({ state: 'detached' });
  // The sheet that was open before the call is still there beneath it.
  await isCut.waitFor();
  await page.keyboard.press('Escape');
  const mei = await MemberInTest.join(server, 'mei');
  await openTab(page, 'Me');
  await press(page, 'Edit profile');
  await mei.ask('ptt-start-sos', { request_id: 'hers' });
  // A call for help must be within reach even while a page for editing is open.
  await eventually(() => takesATap(page.getByText('Mei Chen needs help.'))).toBe(true);
  await page.keyboard.press('Escape');
  mei.socket.disconnect();

  await openTab(page, 'Chat');
  await page
    .getByRole('button')
    .filter({ has: page.getByText('Jonas Lindqvist', { exact: true }) })
    .first()
    .tap();
  await composer(page).waitFor();
  expect(await takesATap(composer(page))).toBe(false);
  await page.goBack();

  await openTab(page, 'Talk');
  // Offline first, so that the app cannot come back by itself after the server hangs up and the
  // dialog stays.
  await page.context().setOffline(true);
  server.signaling.hangUp(personCalled(server.organisation, 'amara'));
  const lost = page.getByRole('dialog', { name: 'Reconnecting...' });
  await lost.waitFor();
  expect(await takesATap(lost.getByRole('button', { name: 'Disconnect' }))).toBe(false);
});
