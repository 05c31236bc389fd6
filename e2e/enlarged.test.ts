/*
 * Checks that what matters stays readable and reachable when a laptop page is enlarged to 300 %,
 * which leaves a window of a third of the width and height. The measure is what a person would see
 * at two points of an element, not whether it is in the document. The tests cover calls for help,
 * an open conversation that is enlarged midway, and toasts beside one's own SOS bar.
 */
import type { Locator } from 'playwright-core';
import { expect, it } from 'vitest';
import { writes } from '../server/chat/verbs.fixture.ts';
import { MemberInTest } from '../server/voice/MemberInTest.fixture.ts';
import { composer, openConversation, write } from './chatting.ts';
import { eventually, openTab, press } from './steps.ts';
import { practice } from './support.ts';
import { comeOnTheChannel, sosIsOn } from './talking.ts';

const here = practice();

/**
 * Divided by three, 1366 by 768 gives the 455 by 256 used below.
 */
const laptop = { width: 1366, height: 768 };
/** What is left of it at 300 %. */
const enlarged = { width: 455, height: 256 };

/** From its first line to its last, without scrolling. */
const isInSight = (element: Locator) =>
  element.evaluate((one) => {
    const { left, right, top, bottom } = one.getBoundingClientRect();
    // Tries two points, 2 pixels inside the top and the bottom edge. Outside the window there is
    // no element at the point, and under a cover there is a foreign one, so either makes this
    // false.
    return [top + 2, bottom - 2].every((y) => one.contains(document.elementFromPoint((left + right) / 2, y)));
  });

it('brings who needs help into sight on an enlarged page, where every button can be scrolled to', async () => {
  const page = await here.newWindow({ viewport: enlarged });
  await comeOnTheChannel(page, here.server, 'amara');
  const mei = await MemberInTest.join(here.server, 'mei');
  await mei.ask('ptt-start-sos', { location: { latitude: 54.6, longitude: -3.1 } });
  const caller = page.getByTestId('ptt-emergency').getByText('Mei Chen needs help');
  await eventually(() => isInSight(caller)).toBe(true);
  // A trial click scrolls to the button and checks that it would receive the click, but does not
  // press it. So the SOS and the channel stay as they are.
  for (const button of await page.getByRole('main').getByRole('button').all()) {
    await button.click({ trial: true });
  }

  // Also the next one, from wherever they have scrolled to.
  await page.getByRole('button', { name: 'Disconnect' }).click({ trial: true });
  const jonas = await MemberInTest.join(here.server, 'jonas');
  await jonas.ask('ptt-start-sos', {});
  // The later caller is named first, and the text has changed under a page that was scrolled down
  // to "Disconnect".
  const both = page.getByTestId('ptt-emergency').getByText('Jonas Lindqvist, Mei Chen needs help');
  await eventually(() => isInSight(both)).toBe(true);
  // Ends both calls before their sockets close, so that no emergency is still on when the next
  // test begins.
  await jonas.ask('ptt-end-sos', {});
  jonas.socket.close();
  await mei.ask('ptt-end-sos', {});
  mei.socket.close();
});

it('keeps messages and field in sight while somebody enlarges the page with an open conversation', async () => {
  const page = await here.newWindow({ viewport: laptop });
  await comeOnTheChannel(page, here.server, 'amara');
  await openConversation(page, 'Channel chat');
  // The layout changes from wide to narrow while the conversation is open, and the field has to
  // survive that.
  await page.setViewportSize(enlarged);
  await openTab(page, 'Chat');
  await eventually(() => isInSight(composer(page))).toBe(true);
  await write(page, 'On our way');
  const written = page.getByTestId('chat-messages').getByText('On our way');
  // Looks at both in one go. Checked one after the other, each could be in sight at a moment when
  // the other is not.
  await eventually(async () => [await isInSight(written), await isInSight(composer(page))]).toEqual([
    true,
    true,
  ]);

  // The page's head, below which toasts begin, is scrolled away.
  const mei = await MemberInTest.join(here.server, 'mei');
  await eventually(() => isInSight(page.getByText('Mei Chen joined the channel').last())).toBe(true);
  mei.socket.close();
  // The trial fails if something lies over the button, such as the toast that has just appeared.
  await page.getByRole('button', { name: 'SOS: Ask for help' }).click({ trial: true });
});

it('keeps toasts off the way back to one’s SOS, also where the head of an enlarged page is scrolled away', async () => {
  const page = await here.newWindow({ viewport: laptop });
  await comeOnTheChannel(page, here.server, 'amara');
  const mei = await MemberInTest.join(here.server, 'mei');
  await press(page, 'Quick controls');
  await press(page, 'SOS');
  await sosIsOn(page);
  // Its toast offers "Open", which leads her away from the talk page while her SOS is on.
  writes(here.server, 'jonas', { to: 'amara' }, 'We are coming');
  await press(page, 'Open');
  await composer(page).click();
  await page.setViewportSize(enlarged);
  const priya = await MemberInTest.join(here.server, 'priya');
  await eventually(() => isInSight(page.getByText('Priya Nair joined the channel').last())).toBe(true);
  // Asked once and without waiting, while the toast is in sight: the two must be visible together.
  expect(await isInSight(page.getByTestId('own-sos-bar'))).toBe(true);
  for (const { socket } of [mei, priya]) socket.close();
});
