import type { Page, Route } from 'playwright-core';
import { it } from 'vitest';
import { press } from './steps.ts';
import { practice } from './support.ts';
import { comeOnTheChannel, talkButton } from './talking.ts';

const here = practice();

const isElsewhere = (page: Page) => page.getByText('Corvane is open in another window.').waitFor();

/** The app on a channel in the first, and a second window of the same browser that waits. */
async function twoWindows() {
  const first = await here.newWindow();
  const second = await first.context().newPage();
  await comeOnTheChannel(first, here.server, 'amara');
  await second.goto(here.server.origin);
  await isElsewhere(second);
  return { first, second };
}

const late = async (route: Route) => {
  await new Promise((resolve) => setTimeout(resolve, 8_000));
  await route.continue().catch(() => {});
};

it('goes on after some seconds in the window that waits when its own is closed, with a call for help that counts down', async () => {
  const { first, second } = await twoWindows();
  await press(first, 'Quick controls');
  await press(first, 'SOS');
  await first.getByRole('timer').waitFor();
  await first.close();
  await second
    .getByRole('heading', { name: /^(Speak Now|Nobody else is here)$/ })
    .waitFor({ timeout: 15_000 });
  await press(second, 'End SOS');
});

it('stays in the window to which the person has taken it while its own was loading again', async () => {
  const { first, second } = await twoWindows();
  await first.route('**/assets/index-*.js', late);
  await first.reload({ waitUntil: 'commit' });
  await press(second, 'Use it here');
  await talkButton(second).waitFor();
  await isElsewhere(first);
  await talkButton(second).waitFor();
});
