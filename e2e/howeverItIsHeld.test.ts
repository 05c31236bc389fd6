/*
 * Takes one member through a channel, a lost connection, calls for help and a phone call, and
 * checks at each stop that a finger could reach the buttons on a low screen. `isInReach` sets each
 * size, waits for the named buttons and polls `outOfReach` until it finds none. One page and one
 * server carry through the whole test, so a stop relies on the one before having been ended.
 */
import type { Locator } from 'playwright-core';
import { it } from 'vitest';
import { colleagueCalls } from '../server/calls/verbs.fixture.ts';
import { personCalled } from '../server/organisation/people.ts';
import { MemberInTest } from '../server/voice/MemberInTest.fixture.ts';
import { clock, slide, status } from './calling.ts';
import { openConversation } from './chatting.ts';
import { eventually, press, sees } from './steps.ts';
import { practice } from './support.ts';
import { comeOnTheChannel, sosIsOn, talkButton } from './talking.ts';

const here = practice();

/** A phone on its side, as in a car's holder, and half a screen beside another app, on a small phone and on a tall one. */
const heldLow = [
  { width: 800, height: 304 },
  { width: 390, height: 420 },
  { width: 390, height: 500 },
];

/** Those of its buttons that a finger doesn't reach from edge to edge, without scrolling. */
const outOfReach = (place: Locator) =>
  place.getByRole('button').evaluateAll((buttons) =>
    buttons
      .filter((button) => {
        const { left, right, top, bottom } = button.getBoundingClientRect();
        const [x, y] = [(left + right) / 2, (top + bottom) / 2];
        // The middles of the four sides, one pixel in: a button from 0 to 100 across and 0 to 40
        // down is tried at (50, 1), (50, 39), (1, 20) and (99, 20).
        const edges = [
          [x, top + 1],
          [x, bottom - 1],
          [left + 1, y],
          [right - 1, y],
        ] as const;
        // `contains` also accepts an icon or label inside the button. A point outside the viewport
        // gives null, for which it answers false, so a button that needs scrolling counts as out
        // of reach.
        return !edges.every((edge) => button.contains(document.elementFromPoint(...edge)));
      })
      .map((button) => button.ariaLabel ?? button.textContent),
  );

it('has every button of a call and of a call for help in reach, on a phone on its side and in half a screen', async () => {
  const { server } = here;
  const page = await here.newWindow();
  const call = page.getByTestId('call-screen');
  const isInReach = async (place: Locator, ...names: string[]) => {
    for (const size of heldLow) {
      await page.setViewportSize(size);
      // Waited for first, since a place without buttons has none out of reach and would pass.
      for (const name of names) await place.getByRole('button', { name, exact: true }).waitFor();
      // The size stands on both sides so that a failure tells which one it was.
      await eventually(async () => [size, ...(await outOfReach(place))]).toEqual([size]);
    }
  };
  await comeOnTheChannel(page, server, 'amara');
  await sees(page, 'Nobody is speaking.');
  await isInReach(page.getByRole('main'), 'Quick controls', 'Who is on this channel');
  await page.setViewportSize({ width: 915, height: 332 });
  await eventually(() => outOfReach(page.getByRole('navigation'))).toEqual([]);

  // Offline before the hang-up, so that the page can't connect again while the dialog is measured
  // at all three sizes.
  await page.context().setOffline(true);
  server.signaling.hangUp(personCalled(server.organisation, 'amara'));
  const reconnecting = page.getByRole('dialog', { name: 'Reconnecting...' });
  await isInReach(reconnecting, 'SOS', 'Disconnect');
  await page.context().setOffline(false);
  await reconnecting.waitFor({ state: 'hidden' });

  await press(page, 'Quick controls');
  await press(page, 'SOS');
  await sosIsOn(page);
  await isInReach(page.getByRole('main'), 'End SOS');
  await press(page, 'End SOS');
  // The talk button's return shows that this SOS is over before Mei starts hers.
  await talkButton(page).waitFor();

  // The call may end theirs, which takes two lines more.
  const mei = await MemberInTest.join(server, 'mei');
  await mei.ask('ptt-start-sos', {});
  colleagueCalls(server, 'jonas', 'amara');
  await call.getByText('Mei Chen needs help').waitFor();
  await isInReach(call, 'Decline', 'Answer', 'Decline and say why');
  await mei.ask('ptt-end-sos', {});
  mei.socket.close();
  await slide(page, 120);
  await press(page, 'Take the call');
  await status(page, clock);
  await isInReach(call, 'End', 'Mute', 'Back to the app, keeping the call');
  await press(page, 'End');
  await call.waitFor({ state: 'detached' });

  await openConversation(page, 'Branch chat');
  await press(page, 'SOS: Ask for help');
  await isInReach(page.getByRole('dialog'), 'Cancel', 'Ask for help');
  await page.getByTestId('ask-for-help-yes').click();
  await page.getByTestId('sos-recording-ring').waitFor();
  await isInReach(page.getByRole('main'), 'Send it now');
  await press(page, 'Send it now');
});
