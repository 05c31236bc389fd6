/*
 * Keeps a record inside the page of each card's text and each sound's length, and compares it with
 * what colleagues did meanwhile. The record catches cards that come and go between two looks from
 * outside, and shows their order. `noteAnnouncements` has to run before the page is first opened,
 * as its script takes hold on loading. The test cuts off what arriving itself announced, and
 * clears the sounds before the part about messages.
 */
import type { Page } from 'playwright-core';
import { expect, it, onTestFinished } from 'vitest';
import { writes } from '../server/chat/verbs.fixture.ts';
import { settle } from '../server/invites/invitations.ts';
import { asksOnto } from '../server/invites/verbs.fixture.ts';
import { MemberInTest } from '../server/voice/MemberInTest.fixture.ts';
import { message, openConversation } from './chatting.ts';
import { eventually, press, sees } from './steps.ts';
import { practice } from './support.ts';
import { comeOnTheChannel } from './talking.ts';

declare global {
  interface Window {
    announced: { toasts: string[]; cueSeconds: number[] };
  }
}

const here = practice({ hard: true });

const noteAnnouncements = (page: Page) =>
  page.addInitScript(() => {
    window.announced = { toasts: [], cueSeconds: [] };
    const { start } = AudioBufferSourceNode.prototype;
    // The length is noted first, or 0 without a buffer, and then the real `start` is called, so
    // the sound still plays.
    AudioBufferSourceNode.prototype.start = function (...given) {
      window.announced.cueSeconds.push(this.buffer?.duration ?? 0);
      start.apply(this, given);
    };
    // The observer runs through all cards at each change of the page. This set makes an element
    // count once, while a card that comes back as a new element counts again.
    const seen = new WeakSet<Element>();
    new MutationObserver(() => {
      for (const toast of document.querySelectorAll('[aria-live="off"] [role="status"]')) {
        if (!seen.has(toast)) window.announced.toasts.push(toast.textContent);
        seen.add(toast);
      }
    }).observe(document, { childList: true, subtree: true });
  });

it("tells once what became of others' invitations, and of messages but for those on screen", async () => {
  const { server } = here;
  const page = await here.newWindow();
  const announced = () => page.evaluate(() => window.announced);
  await noteAnnouncements(page);
  await comeOnTheChannel(page, server, 'amara');
  await sees(page, 'Nobody is speaking.');
  const before = (await announced()).toasts.length;

  const invitation = asksOnto(server, 'priya', 'jonas', '11');
  settle(server, invitation, 'accepted');
  await sees(page, 'Jonas Lindqvist joined the channel');
  const jonas = await MemberInTest.join(server, 'jonas');
  onTestFinished(() => void jonas.socket.close());
  // The next card would take its place before its time, and it would come back.
  await page.getByText('Jonas Lindqvist joined the channel').waitFor({ state: 'detached' });
  await jonas.ask('ptt-hand-status', { status: true });
  await sees(page, 'Jonas Lindqvist raised their hand');
  expect(await page.getByRole('img', { name: /^happened/ }).count()).toBe(0);

  await openConversation(page, 'Team chat');
  // `splice(0)` empties the list in place, so the sounds of joining and of the raised hand don't
  // count below.
  await page.evaluate(() => window.announced.cueSeconds.splice(0));
  // Each look asks for the team's messages first, and for the private ones last.
  writes(server, 'jonas', 'team', 'Before her eyes');
  await message(page, 'Before her eyes').waitFor();
  await page.waitForRequest((request) => /"peek":true.*"team"/.test(request.postData() ?? ''));
  // The message was on screen when it came, so it may make no sound.
  expect((await announced()).cueSeconds).toEqual([]);
  writes(server, 'jonas', { to: 'amara' }, 'Just for you');
  await sees(page, 'Jonas Lindqvist sent you a message. Just for you');
  await press(page, 'Open');
  await message(page, 'Just for you').waitFor();

  // One sound in all: the private message made it, and the team's added none later.
  await eventually(async () => (await announced()).cueSeconds).toHaveLength(1);
  expect((await announced()).toasts.slice(before)).toEqual([
    'Priya Nair asked Jonas Lindqvist to join',
    'Jonas Lindqvist joined the channel',
    'Jonas Lindqvist raised their hand',
    'Jonas Lindqvist sent you a message. Just for you',
  ]);
}, 120_000);
