/*
 * Follows invitations from both sides at once, with Amara asking in a window and Jonas answering
 * on a phone. He refuses with a reason, then joins, and at last accepts another channel from a
 * notification while his page is hidden. Who is on a channel is read from the server's rooms, so a
 * page that merely looks joined is not enough.
 */
import { expect, it } from 'vitest';
import { asksOnto } from '../server/invites/verbs.fixture.ts';
import { arriveAt, eventually, isIn, openTab, press, sees, signIn } from './steps.ts';
import { practice } from './support.ts';
import { comeOnTheChannel } from './talking.ts';
import { turn } from './visibility.ts';

const here = practice();

const whoIsOn = (id: string) =>
  [...here.server.signaling.roomFor(id).members.values()].map(({ person }) => person.handle);

it('asks a colleague, who says no and why, then joins, and is asked onto another channel by a notification', async () => {
  const amara = await here.newWindow();
  const { page: jonas, host } = await here.newPhone();
  await Promise.all([
    comeOnTheChannel(amara, here.server, 'amara'),
    arriveAt(jonas, here.server).then(() => signIn(jonas, 'jonas')),
  ]);
  await isIn(jonas, 'Jonas Lindqvist');
  await press(amara, 'Quick controls');
  async function ask() {
    await press(amara, 'Ask on: Ask somebody onto this channel');
    await amara.getByTestId('ask-on-list').waitFor();
    await amara.getByPlaceholder('Search by name or ID').fill('jon');
    await press(amara, 'Ask Jonas Lindqvist');
    await amara.getByRole('img', { name: 'Asked Jonas Lindqvist' }).waitFor();
    // Closes the list, so that the second round can press the same control again.
    await amara.keyboard.press('Escape');
    await sees(jonas, 'is asking you to join');
  }

  await ask();
  expect(await jonas.getByTestId('invite-channel-name').textContent()).toBe('All stations');
  await press(jonas, 'No, and say why');
  await press(jonas, 'I am on a call.');
  await sees(amara, 'Jonas Lindqvist said no: I am on a call.');

  await openTab(jonas, 'Me');
  await ask();
  await press(jonas, 'Join');
  // The members come in the order in which they joined, so Amara stands first.
  await eventually(() => whoIsOn('11')).toEqual(['amara', 'jonas']);
  await sees(amara, 'Jonas Lindqvist joined the channel');
  await sees(jonas, 'Nobody is speaking.');

  await turn(jonas, 'hidden');
  // The record is kept because its status is checked below, together with the room.
  const invitation = asksOnto(here.server, 'priya', 'jonas', '12');
  await eventually(() => host.notifications.shown).toMatchObject([
    { body: 'Priya Nair would like you to join.' },
  ]);
  await host.notifications.press('Join Valley team?', 'Join');
  await turn(jonas, 'visible');
  await eventually(() => [invitation.status, whoIsOn('12')]).toEqual(['accepted', ['jonas']]);
  // Answered in the notification, the question must not be put again by the page that has just
  // become visible.
  expect(await jonas.getByText('is asking you to join').count()).toBe(0);
}, 120_000);
