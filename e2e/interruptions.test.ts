/*
 * Plays what becomes of one person's talk, sheet, message or voice note when a call, an invitation
 * or an SOS breaks in on it. Colleagues act through the server's fixtures, without a page of their
 * own, while the checks read the person's page, the host of the phone and the messages kept on the
 * server. The tests have one practice in common, so those that compare a whole conversation empty
 * it first. With the phone locked or hidden, the talk service and the call notice tell what goes
 * on without the page.
 */
import { setTimeout as after } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import {
  colleagueAnswers,
  colleagueCalls,
  colleagueHangsUp,
  isRung,
  nobodyAnswers,
} from '../server/calls/verbs.fixture.ts';
import { uploadOf } from '../server/chat/media/uploadsKept.ts';
import { emptyAllConversations, messagesOf, writes } from '../server/chat/verbs.fixture.ts';
import { asksOnto } from '../server/invites/verbs.fixture.ts';
import { clock, slide, status } from './calling.ts';
import { composer, openConversation, touchPhone } from './chatting.ts';
import { speak } from './recording.ts';
import { countSound, sendsMore } from './sound.ts';
import { arriveAt, eventually, openTab, press, sees, signIn } from './steps.ts';
import { practice } from './support.ts';
import { comeOnTheChannel, hold, sosIsOn, talkButton } from './talking.ts';
import { turn } from './visibility.ts';

const here = practice();

const quay = { latitude: 60.39, longitude: 5.32 };

const callPage = (page: Page) => page.getByTestId('call-screen');
const declines = (page: Page) => press(page, 'Decline');

it('lets an SOS and a talk go on, shows a call beside them without a sound, and rings when they are over', async () => {
  const { server } = here;
  const { page, host } = await here.newPhone({ geolocation: quay });
  await countSound(page);
  await comeOnTheChannel(page, server, 'amara');
  await eventually(() => host.talkService.isRunning).toBe(true);
  async function isOnlyShown(who = 'Jonas Lindqvist') {
    await sees(page, `${who} is calling`);
    // Read once, without polling. The line seen just before proves that the call has reached the
    // page, so a tone or a call page would count as a failure from here on.
    expect([host.ringer.tone, await callPage(page).count()]).toEqual([null, 0]);
  }
  // The call that was only a line until now gets its own page and a tone. The line has to go as
  // well, or the same call would be shown twice.
  async function rings() {
    await status(page, 'Incoming call');
    await eventually(() => host.ringer.tone).not.toBeNull();
    await page.getByText('is calling').waitFor({ state: 'detached' });
  }

  // The button stays down until lift is called, so the call below comes in the middle of a talk.
  const lift = await hold(page);
  await sees(page, 'You are speaking');
  colleagueCalls(server, 'jonas', 'amara');
  await isOnlyShown();
  // The talk has to go on sending with the call on display, which is why this comes before the
  // button is let go.
  await sendsMore(page);
  await lift();
  await rings();
  await declines(page);
  await callPage(page).waitFor({ state: 'detached' });

  await host.talkService.press('sosHotkey');
  await page.getByRole('timer').waitFor();
  colleagueCalls(server, 'jonas', 'amara');
  await isOnlyShown();
  await press(page, 'Open');
  await status(page, 'Incoming call');
  // The next page of the SOS covers the call's.
  await sosIsOn(page);
  await sees(page, 'Jonas Lindqvist is calling');
  // Opened from its line on a locked phone, the call gets its page but still no tone, as the SOS
  // is not over.
  await host.keyguard.lock();
  await press(page, 'Open');
  await status(page, 'Incoming call');
  expect(host.ringer.tone).toBeNull();
  await declines(page);
  await callPage(page).waitFor({ state: 'detached' });
  await host.keyguard.unlock();
  // Who is turned down a third time would not ring.
  colleagueCalls(server, 'mei', 'amara');
  await isOnlyShown('Mei Chen');
  await sendsMore(page);
  // Nobody calls anew here. Mei's call has been waiting since before, and the end of the SOS alone
  // has to make it ring.
  await press(page, 'End SOS');
  await rings();
  await declines(page);
}, 120_000);

it('brings a half-written sheet back after an invitation, a call and an SOS', async () => {
  const { server } = here;
  const { page, host } = await here.newPhone({ geolocation: quay });
  await comeOnTheChannel(page, server, 'amara');
  await openTab(page, 'Me');
  await press(page, 'Edit profile');
  // A locator looks its element up at each use, so this one also finds the field of a sheet that
  // was taken away and built again.
  const words = page.getByLabel('A few words about you');
  await words.fill('Gate two, night shift.');
  async function isThereAgain() {
    await page.getByRole('dialog', { name: 'Edit profile' }).waitFor();
    expect(await words.inputValue()).toBe('Gate two, night shift.');
  }

  asksOnto(server, 'priya', 'amara', '12');
  await sees(page, 'is asking you to join');
  // The sheet must be seen to go first. Otherwise isThereAgain would also pass with a sheet that
  // had never left.
  await words.waitFor({ state: 'hidden' });
  await press(page, 'No thanks');
  await isThereAgain();

  colleagueCalls(server, 'jonas', 'amara');
  await status(page, 'Incoming call');
  await press(page, 'Decline and say why');
  await press(page, 'I cannot take a call right now.');
  await isThereAgain();

  await host.talkService.press('sosHotkey');
  await page.getByRole('timer').waitFor();
  // Cancelled while the timer is still there, so the sheet has to come back from an SOS that was
  // only begun.
  await press(page, 'Cancel SOS');
  await isThereAgain();
  // Saving shows that the sheet that came back still works, and does not merely look as it did.
  await press(page, 'Save');
  await sees(page, 'Gate two, night shift.');
}, 120_000);

it('loses no word of somebody who writes while another one calls and a third invites', async () => {
  const { server } = here;
  // The check below compares the full list of bodies, so messages left by another test would break
  // it.
  emptyAllConversations(server);
  const { page, host } = await here.newPhone();
  await arriveAt(page, server);
  await signIn(page, 'amara');
  await openConversation(page, 'Team chat');
  const words = composer(page);
  const lines = [
    'One at gate two',
    'Two at gate three',
    'Three at the quay',
    'Four on the way',
    'All are well',
  ];
  // The first three letters are typed before anybody interrupts, so the call and the invitation
  // fall into the middle of a line.
  await words.pressSequentially('One', { delay: 50 });
  colleagueCalls(server, 'jonas', 'amara');
  asksOnto(server, 'priya', 'amara', '12');
  // slice(3) takes off the "One" that is already typed, so this goes on with " at gate two". A
  // line break is typed as Enter and sends the line; the one added at the end sends "All are
  // well". That makes 78 keys at 100 ms, nearly eight seconds in which both interruptions can do
  // harm.
  await words.pressSequentially(`${lines.join('\n').slice(3)}\n`, { delay: 100 });
  // Read right after the last key and without waiting, so the call has to have rung while the
  // typing went on.
  expect(host.ringer.tone).not.toBeNull();
  await eventually(() => messagesOf(server, 'amara', 'team').map(({ body }) => body)).toEqual(lines);
  // The two came in together, but they are shown one after the other: the invitation is looked for
  // once the call is declined.
  await status(page, 'Incoming call');
  await declines(page);
  await sees(page, 'is asking you to join');
  await press(page, 'No thanks');
});

it('keeps a voice note that is being spoken while somebody calls and another one invites', async () => {
  const { server } = here;
  emptyAllConversations(server);
  const page = await here.newWindow(touchPhone);
  await countSound(page);
  await arriveAt(page, server);
  await signIn(page, 'amara');
  await openConversation(page, 'Team chat');
  // The pattern takes 0:01 to 0:09 but not 0:00, so something has been recorded by then. The
  // finger stays down until letGo.
  const finger = await speak(page, /^0:0[1-9]$/);
  asksOnto(server, 'priya', 'amara', '12');
  colleagueCalls(server, 'jonas', 'amara');
  await sees(page, 'Jonas Lindqvist is calling');
  await finger.letGo();
  await status(page, 'Incoming call');
  // Mapping keeps one entry for each message, so a length of 1 also rules out that the note was
  // sent twice.
  await eventually(() => messagesOf(server, 'amara', 'team').map(uploadOf)).toHaveLength(1);
  await declines(page);
  await sees(page, 'is asking you to join');
  await press(page, 'No thanks');
});

it('tells of a call that rang on a locked phone for nobody, and goes back to the channel after one that was taken there', async () => {
  const { server } = here;
  const { page, host } = await here.newPhone();
  await comeOnTheChannel(page, server, 'amara');
  await eventually(() => host.talkService.isRunning).toBe(true);
  // A function and not a list, so that eventually reads the titles afresh whenever it tries again.
  const shade = () => host.notifications.shown.map(({ title }) => title);
  async function ringsOverTheLockScreen() {
    // Hidden before the call comes, so that the notification has to announce it. Only then does
    // the page become visible and show the call.
    await turn(page, 'hidden');
    colleagueCalls(server, 'jonas', 'amara');
    await eventually(shade).toContain('Jonas Lindqvist');
    await turn(page, 'visible');
    await status(page, 'Incoming call');
  }

  await host.keyguard.lock();
  await ringsOverTheLockScreen();
  nobodyAnswers(server);
  await eventually(shade).toContain('Missed call from Jonas Lindqvist');

  await ringsOverTheLockScreen();
  await slide(page, 120);
  await press(page, 'Take the call');
  await status(page, clock);
  colleagueHangsUp(server, 'jonas');
  // Both are compared in one try: the talk service has to run again and the call notice has to be
  // gone at the same time. The phone is still locked here.
  await eventually(() => [host.talkService.isRunning, host.callService.notice]).toEqual([true, null]);
  await callPage(page).waitFor({ state: 'detached' });
  await host.keyguard.unlock();
  await talkButton(page).waitFor();
  await sees(page, 'Nobody is speaking.');
  // A count does not wait, so it comes after the channel's own words are on the page.
  expect(await page.getByRole('button', { name: 'Rejoin' }).count()).toBe(0);
}, 120_000);

it('leads back from a pocket to the channel, whatever call was under way when the phone was put there', async () => {
  const { server } = here;
  // Gives the two a conversation, which is opened further down to call Jonas from it.
  writes(server, 'jonas', { to: 'amara' }, 'Ring me when you can');
  const { page, host } = await here.newPhone();
  const { callService, keyguard, talkService } = host;
  await comeOnTheChannel(page, server, 'amara');
  await eventually(() => talkService.isRunning).toBe(true);
  /** By then, the phone lets nothing begin. */
  const putAway = async () => {
    await turn(page, 'hidden');
    // Real time has to pass here, as there is no state to poll for. Both uses together take 12 of
    // the test's 120 seconds.
    await after(6_000);
  };
  const isBack = () => eventually(() => [talkService.isRunning, callService.notice]).toEqual([true, null]);

  colleagueCalls(server, 'jonas', 'amara');
  await slide(page, 120);
  await press(page, 'Take the call');
  await status(page, clock);
  colleagueHangsUp(server, 'jonas');
  await sees(page, /^Go back to /);
  colleagueCalls(server, 'priya', 'amara');
  await status(page, 'Incoming call');
  // This call is put away while it still rings and is never answered. Its end has to lead back to
  // the channel with the page hidden.
  await putAway();
  colleagueHangsUp(server, 'priya');
  await isBack();

  await turn(page, 'visible');
  await talkButton(page).waitFor();
  await openConversation(page, 'Jonas Lindqvist');
  // Longer than the six seconds in putAway, so the start of the call is still under way when the
  // phone has been put away.
  server.disturb('/calls/start', { after: 7_000 });
  await page.getByTestId('chat-call').click();
  await press(page, 'Call');
  await press(page, 'Leave and call');
  await sees(page, 'Calling…');
  await keyguard.lock();
  await putAway();
  await eventually(() => isRung(server, 'jonas')).toBe(true);
  colleagueAnswers(server, 'jonas');
  // The page is hidden, so the notice has to show that the call was answered: its line turns into
  // a running clock.
  await eventually(() => callService.notice?.line).toMatch(clock);
  colleagueHangsUp(server, 'jonas');
  await isBack();
  await keyguard.unlock();
}, 120_000);
