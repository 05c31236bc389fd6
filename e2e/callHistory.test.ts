/*
 * Fills the server with past calls before the page signs in, then walks through the history: down
 * to the oldest call, into its details, and back out to call somebody. The order of the calls
 * matters, because the group call made first has to end up last in the list, behind more rows than
 * the page shows at the start.
 */
import { it } from 'vitest';
import {
  colleagueCalls,
  colleagueDeclines,
  colleagueHangsUp,
  isRung,
  nobodyAnswers,
} from '../server/calls/verbs.fixture.ts';
import { openConversation } from './chatting.ts';
import { arriveAt, eventually, openTab, press, sees, signIn } from './steps.ts';
import { practice } from './support.ts';

const here = practice();

it('lists past calls page by page, calls back from one, and calls a team from its chat', async () => {
  const { server } = here;
  colleagueCalls(server, 'amara', 'mei', 'diego');
  colleagueHangsUp(server, 'amara');
  nobodyAnswers(server);
  // Enough calls to keep the first one out of sight until the list is scrolled.
  for (let call = 0; call < 70; call++) {
    colleagueCalls(server, 'amara', 'priya');
    colleagueDeclines(server, 'priya', 'I am on a call.');
  }
  colleagueCalls(server, 'jonas', 'amara');
  nobodyAnswers(server);

  const page = await here.newWindow();
  await arriveAt(page, server);
  await signIn(page, 'amara');
  await openTab(page, 'Me');
  await press(page, 'Call history');
  await sees(page, 'Today');
  const oldest = page.getByRole('button', { name: /^Mei Chen and Diego Fuentes/ });
  // Each try scrolls to the last row there is, which brings in further rows until the oldest
  // shows.
  await eventually(async () => {
    await page.getByRole('listitem').last().scrollIntoViewIfNeeded();
    return oldest.count();
  }).toBe(1);
  await oldest.click();
  await sees(page, 'On this call');
  await page.keyboard.press('Escape');

  await press(page, 'Call Jonas Lindqvist back');
  await page.getByRole('dialog').getByRole('button', { name: 'Call', exact: true }).click();
  await eventually(() => isRung(server, 'jonas')).toBe(true);
  colleagueDeclines(server, 'jonas');
  await page.getByRole('button', { name: /^Jonas Lindqvist Declined/ }).waitFor();

  await page.goBack();
  await openConversation(page, 'Branch chat');
  await press(page, 'Call your branch');
  await page.getByRole('dialog').getByRole('button', { name: 'Call', exact: true }).click();
  await eventually(() => isRung(server, 'jonas') && isRung(server, 'mei')).toBe(true);
}, 120_000);
