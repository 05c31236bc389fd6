/*
 * Takes calls through their whole course between pages that run side by side: ringing, declining,
 * answering by slide or notification, muting, a broken line, joining from a channel and hanging
 * up. Colleagues without a page are played by fixtures on the server, and the host of a phone
 * shows what happens outside the page, such as its ringtone and notifications. A call counts as
 * over when its screen, its bar and the open microphone are gone, which isOver waits for.
 */
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { colleagueCalls, colleagueHangsUp, isRung, nobodyAnswers } from '../server/calls/verbs.fixture.ts';
import { writes } from '../server/chat/verbs.fixture.ts';
import { personCalled } from '../server/organisation/people.ts';
import { clock, isOver, slide, status } from './calling.ts';
import { desktop, openConversation } from './chatting.ts';
import { countSound, hearsMore, sendsNothing } from './sound.ts';
import { arriveAt, eventually, press, sees, signIn, tab } from './steps.ts';
import { practice } from './support.ts';
import { talkButton } from './talking.ts';
import { turn } from './visibility.ts';

const here = practice({ hard: true });

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });

async function comeIn(page: Page, handle: string): Promise<void> {
  await countSound(page);
  await arriveAt(page, here.server);
  await signIn(page, handle);
  await tab(page, 'Me').waitFor();
}

it('lets two people talk, keeps a muted one silent through a break, and leads back by the bar', async () => {
  const { server } = here;
  // Gives the caller a conversation to open by name further down.
  writes(server, 'mei', { to: 'jonas' }, 'Ring me when you can');
  const [jonas, { page: mei, host }] = await Promise.all([here.newWindow(desktop), here.newPhone()]);
  await Promise.all([comeIn(jonas, 'jonas'), comeIn(mei, 'mei')]);
  await openConversation(jonas, 'Mei Chen');
  // Comes back once both sides show the call and the phone rings, so what follows acts on a
  // ringing call.
  const call = async () => {
    await jonas.getByTestId('chat-call').click();
    await jonas.getByRole('dialog', { name: 'Call Mei Chen?' }).getByRole('button', { name: 'Call' }).click();
    await Promise.all([status(jonas, 'Calling…'), status(mei, 'Incoming call')]);
    await eventually(() => host.ringer.tone).toBe('corvane_ring_two_note');
  };

  await call();
  // Escape must not put a ringing call away: the buttons pressed next are still on its screen.
  await mei.keyboard.press('Escape');
  await press(mei, 'Decline and say why');
  await press(mei, 'I cannot take a call right now.');
  await sees(jonas, 'Mei Chen: I cannot take a call right now.');
  expect(host.ringer.tone).toBeNull();
  await Promise.all([isOver(jonas), isOver(mei)]);

  await call();
  // Too short a slide: 110 pixels leave it ringing, 120 answer it.
  await slide(mei, 110);
  expect([isRung(server, 'mei'), host.ringer.tone]).toEqual([true, 'corvane_ring_two_note']);
  await slide(mei, 120);
  await Promise.all([status(jonas, clock), status(mei, clock), hearsMore(jonas), hearsMore(mei)]);
  expect(host.ringer.tone).toBeNull();

  await button(mei, 'Mute').click();
  await sendsNothing(mei);
  // Both connections break at once, so that the mute has to outlast the reconnection.
  for (const one of ['mei', 'jonas']) server.signaling.hangUp(personCalled(server.organisation, one));
  await status(mei, 'Reconnecting…');
  await status(mei, clock);
  // Sound coming in proves that the line works again, so the silence checked next comes from the
  // mute.
  await hearsMore(mei);
  await sendsNothing(mei);

  await press(mei, 'Back to the app, keeping the call');
  // Nothing takes the account from under a call.
  const payload = '{"to":"talkScreen","acct":"another"}';
  await host.callTheApp('corvane/notifications', 'pressed', { payload });
  await sees(mei, /^That is for another account/);
  await tab(mei, 'Me').click();
  await press(mei, 'Add account');
  await sees(mei, 'Finish the call you are on first.');
  await press(mei, /Jonas Lindqvist · microphone off/);
  await button(mei, 'Muted').click();
  await hearsMore(jonas);

  await mei.keyboard.press('Escape');
  await mei.getByTestId('ongoing-call-hang-up').click();
  await status(jonas, 'Call ended');
  await Promise.all([isOver(jonas), isOver(mei)]);
  expect(host.callService.notice).toBeNull();
});

it('brings three into one call, from a channel and from a notification, and gives the channel back', async () => {
  const { server } = here;
  const [diego, tomasz, { page: leila, host }] = await Promise.all([
    here.newWindow(),
    here.newWindow(desktop),
    here.newPhone(),
  ]);
  const all = [diego, tomasz, leila];
  await Promise.all([comeIn(diego, 'diego'), comeIn(tomasz, 'tomasz'), comeIn(leila, 'leila')]);
  await press(diego, 'Join a channel to start talking');
  await sees(diego, 'Nobody is speaking.');
  // With the app hidden, she has to learn of a call by notification.
  await turn(leila, 'hidden');
  const shade = () => host.notifications.shown.map(({ title }) => title);

  colleagueCalls(server, 'amara', 'leila');
  await eventually(shade).toEqual(['Amara Okafor']);
  nobodyAnswers(server);
  // The missed call takes the place of the ringing one, since the list is compared as a whole.
  await eventually(shade).toEqual(['Missed call from Amara Okafor']);
  expect(host.ringer.tone).toBeNull();

  colleagueCalls(server, 'amara', 'diego', 'tomasz', 'leila');
  await sees(diego, /^Answering leaves /);
  // Answering asks first, because a channel is open. Staying closes the question and leaves the
  // call ringing, so the same slide works again.
  await slide(diego, 120);
  await press(diego, 'Stay on the channel');
  await diego.getByRole('dialog').waitFor({ state: 'detached' });
  await slide(diego, 120);
  await press(diego, 'Take the call');
  await sees(diego, /^Left .* to take this call/);
  await button(tomasz, 'Answer').click();
  // Not compared as a whole, since the missed call may still be listed.
  await eventually(shade).toContain('Amara Okafor');
  expect(host.ringer.tone).not.toBeNull();
  await host.notifications.press('Amara Okafor', 'Answer');
  await turn(leila, 'visible');
  await Promise.all(all.map((page) => status(page, '4 on the call')));
  expect(host.ringer.tone).toBeNull();
  // Four are on the call, but the caller is a fixture that adds no voice: each page hears the
  // other two.
  await eventually(() =>
    Promise.all(all.map((page) => page.evaluate(() => window.sound.voicesHeard()))),
  ).toEqual([2, 2, 2]);

  await button(diego, 'End').click();
  // The offer stands for some seconds only.
  await press(diego, 'Rejoin');
  await talkButton(diego).waitFor();
  await sees(diego, 'Nobody is speaking.');

  // Three of the four are gone after this, and the call ends for the last one without a press.
  colleagueHangsUp(server, 'amara');
  await host.callService.press('hangUp');
  await Promise.all([isOver(leila), isOver(tomasz)]);
});

it('opens on the call that rings, and takes a decline from the notification', async () => {
  const { server } = here;
  const { page, host } = await here.newPhone();
  await comeIn(page, 'jonas');
  const ringWhileAway = async () => {
    // Hidden before the call comes in, so that it arrives as a notification. A count of 1 also
    // needs the earlier one to be gone.
    await turn(page, 'hidden');
    colleagueCalls(server, 'mei', 'jonas');
    await eventually(() => host.notifications.shown.length).toBe(1);
  };

  await ringWhileAway();
  await host.notifications.press('Mei Chen', 'Decline');
  await eventually(() => [isRung(server, 'jonas'), host.ringer.tone]).toEqual([false, null]);

  await ringWhileAway();
  await turn(page, 'visible');
  // Opened at the root, the app has to find the ringing call by itself.
  await page.goto(server.origin);
  await status(page, 'Incoming call');
  expect(page.url()).toBe(`${server.origin}/ptt/ringing`);
  colleagueHangsUp(server, 'mei');
  await isOver(page);
  await tab(page, 'Me').click();
  expect([page.url(), host.ringer.tone, host.notifications.shown]).toEqual([
    `${server.origin}/ptt`,
    null,
    [],
  ]);
});
