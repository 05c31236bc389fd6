/*
 * Checks that the app never claims a live voice while none gets through, once because the voice
 * service refuses it and once because the network lets no packet pass. Both tests record every
 * text of the floor's card from before the app loads, hold the talk button, and compare what was
 * said with who has the floor on the server. Then the obstacle goes away, and the app has to
 * recover without being reloaded.
 */
import type { Page } from 'playwright-core';
import { expect, it, onTestFinished, vi } from 'vitest';
import { MemberInTest } from '../server/voice/MemberInTest.fixture.ts';
import { VoiceRouter } from '../server/voice/VoiceRouter.ts';
import { firewallStops } from './firewall.ts';
import { eventually, sees } from './steps.ts';
import { practice } from './support.ts';
import { comeOnTheChannel, hold } from './talking.ts';

const here = practice();

/**
 * Undefined while nobody has the floor.
 */
const speaker = () => here.server.signaling.rooms.get('11')?.talk?.member.name;

/** Gives everything that the floor's card has said since it was last asked. */
async function readAlong(page: Page): Promise<() => Promise<string>> {
  let said = '';
  await page.exposeFunction('floorSays', (words: string) => {
    said += `${words}\n`;
  });
  // Runs at the start of each page that is loaded from now on, so this has to be set up before the
  // app is opened. A text that shows only for a moment is caught as well.
  await page.addInitScript(`new MutationObserver(() =>
    floorSays(document.querySelector('[data-testid=ptt-floor-status]')?.textContent ?? '')
  ).observe(document, { subtree: true, childList: true, characterData: true })`);
  return async () => {
    // An empty call from the page itself comes after those already under way, so their words are
    // in before the text is read and emptied.
    await page.evaluate(`floorSays('')`);
    const all = said;
    said = '';
    return all;
  };
}

/** Whoever is alone is never told that their voice is live. */
async function aColleagueIsThere(): Promise<void> {
  const { socket } = await MemberInTest.join(here.server, 'jonas');
  onTestFinished(() => void socket.disconnect());
}

it('says that no voice goes out while the service refuses it, and leaves the floor to the others', async () => {
  // Set on the prototype, so it holds for every router, also one that is made later.
  const produce = vi.spyOn(VoiceRouter.prototype, 'produce').mockRejectedValue(new Error('No room.'));
  onTestFinished(() => produce.mockRestore());
  vi.spyOn(here.server.signaling, 'report').mockReturnValue();
  await aColleagueIsThere();
  const page = await here.newWindow();
  const said = await readAlong(page);
  await comeOnTheChannel(page, here.server, 'amara');
  const lift = await hold(page);
  await sees(page, 'Your voice does not go out.');
  // The button is still held here: the floor has to become free for others without waiting for the
  // finger to lift.
  await eventually(speaker).toBeUndefined();
  await lift();
  expect(await said()).not.toMatch(/Voice is live|Reconnecting/);

  // Only the service changes. The app has to try again by itself, for which it gets up to 30
  // seconds.
  produce.mockRestore();
  await page.getByText('Nobody is speaking.').waitFor({ timeout: 30_000 });
  await hold(page);
  await sees(page, 'Voice is live on this channel.');
});

it('says that no voice gets through for as long as no packet does', async () => {
  const firewall = await firewallStops();
  await aColleagueIsThere();
  const page = await here.newWindow();
  const said = await readAlong(page);
  await comeOnTheChannel(page, here.server, 'mei');
  const lift = await hold(page);
  await page
    .getByTestId('ptt-floor-status')
    .getByText('This network lets no voice through yet.')
    .waitFor({ timeout: 10_000 });
  await page.getByRole('dialog').getByText('This network lets no voice through yet.').waitFor();
  await eventually(speaker).toBeUndefined();
  await lift();
  expect(await said()).not.toContain('Voice is live');

  // The next join is answered too, and is no better.
  await expect.poll(firewall.attempts, { timeout: 45_000 }).toBeGreaterThan(3);
  await firewall.nextKnock();
  // Covers only what was said since the last reading, so the further attempts must not have looked
  // like success even briefly.
  expect(await said()).not.toMatch(/Nobody is speaking|Voice is live/);

  firewall.opens();
  await page.getByText('Nobody is speaking.').waitFor({ timeout: 60_000 });
  await page.getByTestId('ptt-reconnecting-disconnect').waitFor({ state: 'detached' });
  await hold(page);
  await sees(page, 'Voice is live on this channel.');
}, 150_000);
