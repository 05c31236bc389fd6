import { expect, it } from 'vitest';
import { colleagueCalls } from '../server/calls/verbs.fixture.ts';
import { writes } from '../server/chat/verbs.fixture.ts';
import { asksOnto } from '../server/invites/verbs.fixture.ts';
import { MemberInTest } from '../server/voice/MemberInTest.fixture.ts';
import { wakes } from '../server/wake/verbs.fixture.ts';
import { shakes } from './shaking.ts';
import { arriveAt, eventually, press, sees, signIn } from './steps.ts';
import { practice } from './support.ts';
import { comeOnTheChannel, sosIsOn, talkButton } from './talking.ts';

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
  await press(page, 'Ask on: Ask somebody onto this channel');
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
  await eventually(() => invitation.status).toBe('declined');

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

  // A chat that they opened over the call is no reason not to hang up, nor is stepping out of it.
  await keyguard.unlock();
  writes(here.server, 'mei', { to: 'amara' }, 'Where are you?');
  await press(page, 'Open');
  await page.getByTestId('chat-thread').waitFor();
  await keyguard.lock();
  await page.getByTestId('call-step-out').click();
  await press(page, 'End');
  await isCovered();

  await keyguard.unlock();
  await panel.waitFor({ state: 'detached' });
}, 120_000);

it('is over the lock screen from the countdown of an SOS on, and never gone in between', async () => {
  const { page, host } = await here.newPhone({ geolocation: { latitude: 60.39, longitude: 5.32 } });
  const { keyguard, talkService } = host;
  keyguard.hidesTheApp = true;
  await comeOnTheChannel(page, here.server, 'amara');
  await eventually(() => talkService.isRunning).toBe(true);
  await keyguard.lock();
  expect(host.inFront.isInFront).toBe(false);
  const refusals = () => host.told('corvane/over_keyguard', 'refuse').length;
  const before = refusals();
  await talkService.press('sosHotkey');
  await sosIsOn(page);
  await eventually(() => host.inFront.isInFront).toBe(true);
  expect(refusals()).toBe(before);
  // While somebody calls for help, the next test's phone would read nothing else aloud.
  await press(page, 'End SOS');
  await eventually(() => here.server.signaling.roomFor('11').alerts.size).toBe(0);
}, 120_000);

it('lets somebody ask for help and change to a channel, and says of a message only that it came', async () => {
  const { server } = here;
  const { page, host } = await here.newPhone({ geolocation: { latitude: 60.39, longitude: 5.32 } });
  const { keyguard } = host;
  const shake = await shakes(page);
  const asks = async () => {
    await shake(12);
    await page.getByTestId('ask-for-help-yes').waitFor();
    await shake(0);
  };
  await arriveAt(page, server);
  await signIn(page, 'amara');
  const joins = page.getByRole('button', { name: 'Join a channel to start talking' });
  await joins.waitFor();
  await keyguard.lock();
  await sees(page, 'Unlock your phone');

  // Nothing of the app shows around the question.
  await asks();
  expect(await joins.isVisible()).toBe(false);
  await eventually(() => keyguard.appMayShowOverIt).toBe(true);
  await press(page, 'Ask for help');
  await sees(page, 'Help is on its way');
  await press(page, 'Send it now');
  await sees(page, 'Unlock your phone');

  await keyguard.unlock();
  await joins.click();
  await talkButton(page).waitFor();
  const diego = await MemberInTest.join(server, 'diego');
  await keyguard.lock();
  const id = colleagueCalls(server, 'jonas', 'amara');
  await page.getByTestId('call-screen').waitFor();
  writes(server, 'mei', { group: 1 }, 'The gate code is 4711');
  wakes(server, 'amara', { kind: 'broadcast', title: 'Gate code', body: 'It is 4711.' });
  await sees(page, 'A notice from your branch');
  await diego.ask('ptt-message', { message: 'Try 4711' });
  await sees(page, 'You have a new message');
  expect(await page.getByText('4711').count()).toBe(0);
  expect(await page.getByRole('button', { name: 'Open', exact: true }).count()).toBe(0);

  await keyguard.pressOnThePanel({ kind: 'call', id, action: 'answer' });
  await eventually(() => host.speech.said.map(({ text }) => text)).toContainEqual(
    expect.stringMatching(/^Taking this call means leaving/),
  );
  await page.getByTestId('take-the-call').click();
  await asks();
  await press(page, 'Cancel');
  asksOnto(server, 'priya', 'amara', '12');
  await press(page, 'Join');
  await page.getByTestId('join-the-channel').click();
  await sees(page, 'Unlock your phone');
  await keyguard.unlock();
  await eventually(() => host.talkService.notice?.channelName).toBe('Valley team');
}, 120_000);
