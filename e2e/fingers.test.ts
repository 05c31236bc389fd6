/*
 * Touches the app the way slow, shaky or crossing fingers do, and checks on the page and in the
 * server's own state what came of it. A finger is put down at measured coordinates and lifted by a
 * separate step, so a test can let a toast, a new page or a channel arrive in between. Because of
 * that, the order of measuring, putting down, changing the screen and lifting is what each of
 * these tests is about. The last test turns to typing and sends by the Enter key.
 */
import type { Locator, Page } from 'playwright-core';
import { expect, it, onTestFinished } from 'vitest';
import { sendsPicture } from '../server/chat/media/verbs.fixture.ts';
import { messagesOf } from '../server/chat/verbs.fixture.ts';
import { MemberInTest } from '../server/voice/MemberInTest.fixture.ts';
import { composer, openConversation, touchPhone } from './chatting.ts';
import { putAFinger, restAFinger, tapAt, type } from './hands.ts';
import { middleOf } from './locating.ts';
import { arriveAt, eventually, fill, openTab, press, sees, signIn } from './steps.ts';
import { practice } from './support.ts';
import { comeOnTheChannel, hold, openParticipants, talkButton } from './talking.ts';

const here = practice();

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true });

/** A finger comes down on it, may tremble, and goes up after 0.8 s. */
async function rest(control: Locator, trembles = 0): Promise<void> {
  const page = control.page();
  // A trial click waits until the control is visible, still and uncovered, but doesn't press it.
  // Without it, the middle measured next could belong to a control that is still moving.
  await control.click({ trial: true });
  const finger = await putAFinger(page, await middleOf(control));
  if (trembles) finger.slideBy(trembles, 0);
  await page.waitForTimeout(800);
  await finger.lift();
}

it('takes a finger that rests for a press, once, from the first page on', async () => {
  const page = await here.newWindow(touchPhone);
  await page.goto(here.server.origin);
  await fill(page, { 'Server URL': here.server.origin });
  await rest(button(page, 'Next'));
  await fill(page, { Email: 'amara', Password: 'clearskies' });
  await rest(button(page, 'Sign in'));
  await openTab(page, 'Me');
  await rest(button(page, /^Settings/));
  const darkMode = page.getByRole('switch', { name: /^Dark mode/ });
  // Read beforehand, so the test doesn't depend on how the switch starts. A rest that counted as
  // two presses would bring it back to `wasDark`.
  const wasDark = await darkMode.isChecked();
  // The finger rests on the words beside the switch, where a browser may start to select text
  // instead of pressing.
  await rest(page.getByText('Dark mode', { exact: true }));
  await eventually(() => darkMode.isChecked()).toBe(!wasDark);
  expect(await page.evaluate(() => String(getSelection()))).toBe('');
});

it('presses nothing that has come up under a slow finger', async () => {
  const page = await here.newWindow(touchPhone);
  await comeOnTheChannel(page, here.server, 'amara');
  await openTab(page, 'Me');
  await press(page, /^Settings/);
  const sounds = button(page, /^Sounds/);
  await sounds.click({ trial: true });
  // Kept as coordinates, because the second tap has to land on whatever the new page shows in this
  // place, not on the button that led there.
  const place = await middleOf(sounds);
  await tapAt(page, place, 250);
  await page.waitForTimeout(120);
  // It comes down while the new page takes no press yet, and goes up when that is over.
  await tapAt(page, place, 600);
  await page.getByRole('switch').first().waitFor();
  // `count()` below looks once and doesn't wait, so a wrong press gets half a second to take
  // effect first. The check relies on the switches of this page being on at the start: one that
  // was pressed by mistake would be counted as off.
  await page.waitForTimeout(500);
  expect(await page.getByRole('switch', { checked: false }).count()).toBe(0);
});

it('closes a picture though a toast slides in under the finger', async () => {
  const { server } = here;
  await sendsPicture(server, 'mei', { group: 1 });
  const { page } = await here.newPhone();
  await arriveAt(page, server);
  await signIn(page, 'amara');
  await openConversation(page, 'Winter training');
  await button(page, /^Open this picture/).tap();
  const close = button(page, 'Close');
  await close.click({ trial: true });
  // A busy machine takes its time, so the toast counts as new for longer.
  await page.evaluate(() =>
    document.documentElement.style.setProperty('--not-yet-read', 'not-yet-read 1ms 10s backwards'),
  );
  // The saving is started before the finger comes down, so that its toast arrives while the finger
  // is resting on "Close".
  await button(page, 'Save to gallery').tap();
  const lift = await restAFinger(page, await middleOf(close));
  await sees(page, 'Saved to your gallery');
  await page.waitForTimeout(400);
  await lift();
  // The button goes away together with the picture, so its absence shows that the lift counted as
  // a press.
  await close.waitFor({ state: 'detached' });
});

it('calls for help by a finger that rests, trembles, or comes beside the one that talks', async () => {
  const { server } = here;
  const page = await here.newWindow(touchPhone);
  await comeOnTheChannel(page, server, 'amara');
  await press(page, 'Quick controls');
  const sos = button(page, 'SOS');
  // Asks the server, not the page, who is talking. It gives undefined while nobody is.
  const talks = () => server.signaling.roomFor('11').talk?.member.person.handle;
  // One finger talks while a second taps "SOS". The place is measured before the talk starts, and
  // the first finger lets go only once the timer shows, so the call for help can't be owed to the
  // end of the talk.
  async function besideTheTalk() {
    const place = await middleOf(sos);
    const letGo = await hold(page);
    await eventually(talks).toBe('amara');
    await tapAt(page, place);
    await page.getByRole('timer').waitFor();
    await letGo();
  }
  // Each round cancels while the timer runs and waits for the talk button, so the next one starts
  // from the same screen.
  for (const callForHelp of [() => rest(sos), () => rest(sos, 9), besideTheTalk]) {
    await callForHelp();
    await page.getByRole('timer').waitFor();
    await press(page, 'Cancel SOS');
    await talkButton(page).waitFor();
  }
  // In a conversation the call takes two presses, the button and then the "yes", and both have to
  // bear a trembling finger.
  await openConversation(page, 'Jonas Lindqvist');
  await rest(button(page, 'SOS: Ask for help'), 9);
  await rest(page.getByTestId('ask-for-help-yes'), 9);
  await page.getByTestId('sos-recording-seconds').waitFor();
});

it('talks for as long as a finger or the space bar is down, though other fingers touch the button meanwhile', async () => {
  const { server } = here;
  const page = await here.newWindow(touchPhone);
  await comeOnTheChannel(page, server, 'amara');
  const place = await middleOf(talkButton(page));
  // Gives the talk itself and not just its speaker, so that two talks of the same person can be
  // told apart.
  const talk = () => server.signaling.roomFor('11').talk;
  // Returns its release just as `hold` does, so the loop below can treat the space bar like a
  // finger.
  async function holdTheSpaceBar() {
    await page.keyboard.down('Space');
    return () => page.keyboard.up('Space');
  }
  // The second finger comes down before the first goes up, and the release handed back is that of
  // the second. The talk therefore has to survive the lifting of the finger that began it.
  async function changeHands() {
    const letGo = await hold(page, place);
    await eventually(() => talk()?.member.person.handle).toBe('amara');
    const other = await hold(page, place);
    await letGo();
    return other;
  }
  for (const begin of [() => hold(page, place), holdTheSpaceBar, changeHands]) {
    const letGo = await begin();
    await eventually(() => talk()?.member.person.handle).toBe('amara');
    const theirTalk = talk();
    await tapAt(page, place);
    await page.waitForTimeout(500);
    // Compared by identity: had the extra tap ended the talk and begun another, the speaker would
    // still be Amara, but the object would be a different one.
    expect(talk() === theirTalk).toBe(true);
    await letGo();
    await eventually(talk).toBeNull();
  }
});

it('calls for help though the channel comes while a finger rests on “SOS”, or goes under the mouse', async () => {
  const page = await here.newWindow(touchPhone);
  await arriveAt(page, here.server);
  await signIn(page, 'amara');
  const sos = button(page, 'SOS');
  const wayIn = button(page, 'Join a channel to start talking');
  await sos.click({ trial: true });
  const lift = await restAFinger(page, await middleOf(sos));
  // At its start, and after a break or a call, the app does the same by itself.
  await wayIn.dispatchEvent('click');
  await talkButton(page).waitFor();
  // This finger came down before the channel did. Lifting it must still start the call, although
  // the screen has changed around it.
  await lift();
  await page.getByRole('timer').waitFor();
  await press(page, 'Cancel SOS');

  await press(page, 'Quick controls');
  await sos.hover();
  await page.mouse.down();
  // Sent as a bare click event because the mouse is held down on "SOS". A real click would have to
  // move it away from there first.
  await button(page, 'Disconnect').dispatchEvent('click');
  await wayIn.waitFor();
  await page.mouse.up();
  // Whoever has left the channel asks a chat.
  await page.getByTestId('ask-for-help-yes').waitFor();
});

it('sends by “Send” on the keyboard, while that still underlines the last word', async () => {
  const { server } = here;
  const page = await here.newWindow(touchPhone);
  await comeOnTheChannel(page, server, 'amara');
  const jonas = await MemberInTest.join(server, 'jonas');
  onTestFinished(() => void jonas.socket.disconnect());
  const heard: unknown[] = [];
  jonas.socket.on('ptt-private-message', ({ message }) => heard.push(message));

  await openParticipants(page);
  await press(page, 'Private chat');
  await page.getByRole('textbox', { name: 'Type a message' }).tap();
  await type(page, 'On my way');
  await page.keyboard.press('Enter');
  // The whole list is compared, so words that arrived twice or in pieces would not match.
  await eventually(() => heard).toEqual(['On my way']);
  await page.goBack();
  await page.goBack();

  await openConversation(page, 'Jonas Lindqvist');
  await composer(page).tap();
  // The two texts differ, so in the second round the message left by the first can't pass for the
  // new one.
  for (const words of ['On my way', 'Ten minutes']) {
    await type(page, words);
    await page.keyboard.press('Enter');
    await eventually(() => messagesOf(server, 'jonas', { to: 'amara' }).at(-1)?.body).toBe(words);
    expect(await composer(page).inputValue()).toBe('');
  }
});
