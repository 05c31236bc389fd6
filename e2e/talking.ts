import type { Page } from 'playwright-core';
import type { PracticeServer } from '../server/PracticeServer.ts';
import { type Place, restAFinger } from './hands.ts';
import { middleOf } from './locating.ts';
import { arriveAt, press, signIn } from './steps.ts';

/** What people do on a talk channel. */

export const talkButton = (page: Page) => page.getByRole('button', { name: /^Push to talk/ });

/** Signs in, and goes onto the first channel of the list. */
export async function comeOnTheChannel(page: Page, server: PracticeServer, handle: string): Promise<void> {
  await arriveAt(page, server);
  await signIn(page, handle);
  await press(page, 'Join a channel to start talking');
  await talkButton(page).waitFor();
}

/** An SOS is on, and its page says so: whether anybody else is on the channel or not. */
export const sosIsOn = (page: Page) =>
  page.getByRole('heading', { name: /^(Speak Now|Nobody else is here)$/ }).waitFor({ timeout: 40_000 });

/** A finger on the talk button, or on a place where that is known to be. Gives what lifts it. */
export const hold = async (page: Page, place?: Place) =>
  restAFinger(page, place ?? (await middleOf(talkButton(page))));

/** No button leads to this page, and loading its address would end the connection. */
export async function openParticipants(page: Page): Promise<void> {
  await page.evaluate(() => {
    history.pushState({ idx: history.state.idx + 1 }, '', '/participants');
    dispatchEvent(new PopStateEvent('popstate'));
  });
  await page.getByRole('heading', { level: 1, name: 'Participants' }).waitFor();
}
