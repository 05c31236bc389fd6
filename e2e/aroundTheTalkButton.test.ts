/*
 * Checks what surrounds the talk button while things happen on the channel: reactions and
 * messages, a lost connection, and the note about somebody else's voice. Some of this is gone too
 * soon to be caught by asking now and then, so two of the tests leave a recorder in the page that
 * looks at each animation frame and tells what it saw when asked. Colleagues who need no screen
 * take part through a socket.
 */
import { expect, it } from 'vitest';
import { personCalled } from '../server/organisation/people.ts';
import { MemberInTest } from '../server/voice/MemberInTest.fixture.ts';
import { eventually, openTab, press, sees } from './steps.ts';
import { practice } from './support.ts';
import { comeOnTheChannel, talkButton } from './talking.ts';

const here = practice();

it('lets a reaction rise once on both screens, and shows what is written to the channel', async () => {
  const [amara, jonas] = [await here.newWindow(), await here.newWindow()];
  await Promise.all([
    comeOnTheChannel(amara, here.server, 'amara'),
    comeOnTheChannel(jonas, here.server, 'jonas'),
  ]);
  // A reaction is gone in seconds, so each page notes for itself what it drew.
  const [hers, his] = await Promise.all(
    [amara, jonas].map((page) =>
      page.evaluateHandle(() => {
        // Keyed by element, so a reaction drawn a second time makes a second entry and fails the
        // comparison with a list of one.
        const heights = new Map<Element, number[]>();
        const look = () => {
          for (const one of document.querySelectorAll('[data-testid="ptt-rising-reaction"]')) {
            heights.set(one, [...(heights.get(one) ?? []), one.getBoundingClientRect().top]);
          }
          requestAnimationFrame(look);
        };
        look();
        // Stays in the page behind a handle and reads the map anew on each call. Tops are noted
        // only while the element is in the document, so one that went from 700 to 450 before it
        // left has risen by 250, which is over 200.
        return () =>
          [...heights].map(([{ textContent, isConnected }, tops]) => ({
            shows: textContent,
            hasRisen: Math.max(...tops) - (tops.at(-1) ?? 0) > 200,
            isGone: !isConnected,
          }));
      }),
    ),
  );
  await press(amara, 'React');
  await press(amara, 'Well done');
  const flown = { hasRisen: true, isGone: true };
  await eventually(() => his?.evaluate((drawn) => drawn())).toEqual([{ shows: '👏Amara Okafor', ...flown }]);
  await eventually(() => hers?.evaluate((drawn) => drawn())).toEqual([{ shows: '👏You', ...flown }]);
  expect(await amara.getByRole('group', { name: 'Reactions' }).count()).toBe(0);

  const mei = await MemberInTest.join(here.server, 'mei');
  await mei.ask('ptt-message', { message: 'At the north gate' });
  await sees(amara, /^mei.*: At the north gate$/i);
  mei.socket.disconnect();
});

it('says that it is reconnecting until the channel is back or given up, and never over an SOS', async () => {
  const { server } = here;
  const { page, host } = await here.newPhone();
  await comeOnTheChannel(page, server, 'diego');
  const dialog = page.getByRole('dialog', { name: 'Reconnecting...' });
  // Hanging up ends the connection on the server's side, and going offline first keeps the page
  // from coming straight back.
  const loseTheChannel = async () => {
    await page.context().setOffline(true);
    server.signaling.hangUp(personCalled(server.organisation, 'diego'));
  };

  const talkArea = await talkButton(page).boundingBox();
  await loseTheChannel();
  await dialog.getByText('Reconnecting to your channel…').waitFor();
  // Whoever presses to talk again must not call for help.
  const sos = await dialog.getByRole('button', { name: 'SOS' }).boundingBox();
  // With a talk area at y 500 and 200 high, SOS must start below 700. A missing talk area makes
  // the bound NaN, and no number is greater than that, so the check fails instead of passing by
  // chance.
  expect(sos?.y).toBeGreaterThan((talkArea?.y ?? 0) + (talkArea?.height ?? Number.NaN));
  await page.mouse.click(5, 300);
  // A trial click waits until the button could be pressed but does not press it, which shows that
  // the click beside the dialog has not closed it.
  await dialog.getByRole('button', { name: 'Disconnect' }).click({ trial: true });
  await page.context().setOffline(false);
  await dialog.waitFor({ state: 'hidden' });
  await sees(page, 'Nobody is speaking.');

  await openTab(page, 'Map');
  await loseTheChannel();
  const inPassing = page.getByRole('status', { name: 'Reconnecting to your channel…' });
  await inPassing.waitFor();
  await page.context().setOffline(false);
  await page.getByTestId('ptt-floor-status').getByText('Nobody is speaking.').waitFor({ state: 'attached' });
  await inPassing.waitFor({ state: 'hidden' });
  await openTab(page, 'Talk');

  await press(page, 'Quick controls');
  await press(page, 'SOS');
  await page.waitForURL('**/sos');
  await page.getByRole('button', { name: /cancel/i }).waitFor();
  await loseTheChannel();
  // The talk screen lies behind the SOS page, so its status is waited for as attached, not as
  // visible. Once it is there the app knows of the loss, and a count of zero dialogs means
  // something.
  await page.getByTestId('ptt-floor-status').getByText('Reconnecting...').waitFor({ state: 'attached' });
  expect(await dialog.count()).toBe(0);
  await page.goBack();

  await dialog.getByRole('button', { name: 'Disconnect' }).click();
  await dialog.waitFor({ state: 'hidden' });
  await sees(page, 'Join a channel to start talking');
  await eventually(() => host.audio.mode).toBe('normal');
});

it('takes away what it said of the voice that has ended, and shows nothing else in its place', async () => {
  const page = await here.newWindow();
  await comeOnTheChannel(page, here.server, 'amara');
  const jonas = await MemberInTest.join(here.server, 'jonas');
  const seen = await page.getByTestId('ptt-button-blocked-message').evaluateHandle((bubble) => {
    const texts = new Set<string>();
    const look = () => {
      // A text left over in a hidden bubble does not count, but a different one that is visible
      // when a frame is drawn does, and it would make the list longer than one.
      if (bubble.checkVisibility({ visibilityProperty: true })) texts.add(String(bubble.textContent));
      requestAnimationFrame(look);
    };
    look();
    return () => [...texts];
  });
  await jonas.ask('user-pushed-ptt-button', { request_id: 'r' });
  await sees(page, /^Your rank is higher than Jonas Lindqvist/);
  await jonas.ask('user-released-ptt-button', { request_id: 'r' });
  await sees(page, 'Hold to talk');
  expect(await seen.evaluate((texts) => texts())).toEqual([expect.stringMatching(/^Your rank is higher/)]);
  jonas.socket.disconnect();
});
