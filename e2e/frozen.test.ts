/*
 * Freezes a phone's page for ten seconds between two rounds of listening to a colleague, and
 * checks that sound comes back and that a tap made meanwhile starts no talk. `speaker` reads the
 * server's view and is undefined when nobody talks.
 */
import { setTimeout as after } from 'node:timers/promises';
import { expect, it } from 'vitest';
import { freeze } from './freezing.ts';
import { countSound, hearsMore, sendsNothing } from './sound.ts';
import { eventually } from './steps.ts';
import { practice } from './support.ts';
import { comeOnTheChannel, hold } from './talking.ts';

const here = practice();
const speaker = () => here.server.signaling.roomFor('11').talk?.member.person.name;

it('hears colleagues again after a phone has frozen it, and opens no microphone for a tap from meanwhile', async () => {
  const [{ page, host }, colleague] = await Promise.all([here.newPhone(), here.newWindow()]);
  await Promise.all([countSound(page), countSound(colleague)]);
  await Promise.all([
    comeOnTheChannel(page, here.server, 'amara'),
    comeOnTheChannel(colleague, here.server, 'jonas'),
  ]);
  const { talkService } = host;
  await eventually(() => talkService.isRunning).toBe(true);

  async function hearsTheColleague() {
    const letGo = await hold(colleague);
    await hearsMore(page);
    await letGo();
    await eventually(speaker).toBeUndefined();
  }
  await hearsTheColleague();

  const thaw = await freeze(page);
  // Awaited only after `thaw`, because a frozen page runs no script that could answer the tap.
  const tap = talkService.press('pttToggle');
  await after(10_000);
  await thaw();
  await tap;
  await sendsNothing(page);
  expect(speaker()).toBeUndefined();

  await hearsTheColleague();
  // A fresh tap has to work again, which shows that only the old one was dropped.
  await talkService.press('pttToggle');
  await hearsMore(colleague);
});
