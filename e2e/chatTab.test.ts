/*
 * Drives the chat list in a browser against a practice server, while fixtures write on that server
 * what other people say. The first test takes one window through failed polls, pinning, searching,
 * the loss of a group and a deletion. Its steps build on the list that the earlier ones left, so
 * their order matters. The second fills the list with forty writers and measures whether a row
 * keeps its height on the screen while others write.
 */
import { expect, it } from 'vitest';
import { changeGroup, messagesOf, writes } from '../server/chat/verbs.fixture.ts';
import { personCalled } from '../server/organisation/people.ts';
import { addVolunteers } from '../server/people/verbs.fixture.ts';
import { arriveAt, eventually, openTab, press, sees, signIn } from './steps.ts';
import { practice } from './support.ts';
import { comeOnTheChannel } from './talking.ts';

const here = practice();

it('the chat tab lists, counts, finds and empties conversations, and outlasts a failed poll', async () => {
  const { server } = here;
  // Granted before she signs in, for the deletion on both sides that ends this test.
  personCalled(server.organisation, 'amara').permissions.chat_clear_both = true;
  // The tags are part of the words. Were they taken for markup, the text of the row read below
  // would lack them.
  writes(server, 'mei', { to: 'amara' }, 'The <b>splints</b> have come.');
  writes(server, 'jonas', { group: 1 }, 'Who has the splints?');
  writes(server, 'jonas', { group: 1 }, 'Found them.');
  const page = await here.newWindow({ hasTouch: true });
  const rows = page.getByTestId('conversation-tile');
  const rowOf = (name: string) => rows.filter({ hasText: name });
  const names = () => rows.locator('bdi').allTextContents();
  const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });
  await comeOnTheChannel(page, server, 'amara');

  // A thousand failures are more than the polls of this step, so the outage lasts until the
  // returned function is called.
  const isBack = server.disturb('/chat/conversations', { status: 502, times: 1000 });
  await openTab(page, 'Chat');
  await sees(page, 'Could not load your conversations');
  isBack();
  await eventually(names).toEqual(['System messages', 'Mei Chen', 'Jonas Lindqvist']);
  // The text of the row runs straight on into its badge, hence no space between "come." and "1
  // waiting".
  expect(await rowOf('Mei').textContent()).toContain('The <b>splints</b> have come.1 waiting');
  expect(await rowOf('Jonas').textContent()).toContain('You: Good work up there today.');
  for (const card of [/^Channel chat Live/, /^Winter training.* 2 waiting$/, /^Duty roster/])
    await button(card).waitFor();

  // This outage comes with a list already on the screen, which has to stay there instead of giving
  // way to the error.
  const isBackAgain = server.disturb('/chat/conversations', { status: 502, times: 1000 });
  // Without waiting for a poll that really failed, the count of three could pass before anything
  // went wrong.
  await page.waitForResponse((answer) => answer.url().endsWith('/chat/conversations') && !answer.ok());
  await rowOf('Jonas').click({ button: 'right' });
  expect(await names()).toHaveLength(3);
  await page.getByTestId('conversation-pin').click();
  // Polls still fail here, so the new order cannot have come with a fresh list: the pin has to
  // move the row by itself.
  await eventually(names).toEqual(['System messages', 'Jonas Lindqvist', 'Mei Chen']);
  isBackAgain();

  const search = page.getByRole('searchbox', { name: 'Search people and messages' });
  await search.fill('no such words');
  await sees(page, 'Nobody by that name, and nothing said');
  await search.fill('kofi');
  await page.getByRole('button', { name: /Kofi.*Message$/ }).waitFor();
  await search.fill('SPLINTS');
  await press(page, 'Messages 2');
  // The marks keep the spelling of the message, not of the query. "SPLINTS" finds one word in what
  // Mei wrote and one in the question by Jonas.
  expect(await page.locator('mark').allTextContents()).toEqual(['splints', 'splints']);
  // The hit opens inside its conversation, where the message written after it can be read too.
  await page.getByRole('button', { name: /^Who has the splints/ }).click();
  await page.getByRole('region', { name: 'Winter training' }).getByText('Found them.').waitFor();
  await page.goBack();
  // What was said on another channel opens there, and not on the one that is joined.
  await search.fill('forest road');
  await page.getByRole('button', { name: /^The gate on the forest road/ }).click();
  await page
    .getByRole('region')
    .filter({ has: page.getByTestId('page-back') })
    .getByText('The key is in the truck.')
    .waitFor();
  await page.goBack();
  // The card of the group, pressed next, belongs to the list that the search results had replaced.
  await press(page, 'Clear what you typed');
  await button(/^Winter training/).click();
  await page.getByRole('region', { name: 'Winter training' }).getByText('Found them.').waitFor();
  const others = server.organisation.people.filter(({ handle }) => handle !== 'amara');
  // Takes her out of the group while she has it open. Both the open conversation and its card have
  // to go without her doing anything.
  changeGroup(server, 1, { members: others.map(({ id }) => id) });
  await page.getByRole('region', { name: 'Winter training' }).waitFor({ state: 'detached' });
  await button(/^Winter training/).waitFor({ state: 'detached' });

  // A wide window opens a conversation beside the list.
  await page.setViewportSize({ width: 1100, height: 800 });
  await sees(page, 'Pick a conversation to read it here.');
  await rowOf('Mei').click();
  await page.getByRole('region', { name: 'Mei Chen' }).getByText('Two boxes.').waitFor();
  await rowOf('Mei').getByTestId('unread-badge').waitFor({ state: 'detached' });
  await rowOf('Mei').click({ button: 'right' });
  await page.getByTestId('conversation-delete').click();
  await press(page, 'Delete for both of us');
  await sees(page, 'Pick a conversation to read it here.');
  // The row is gone from her list, and the conversation is empty on the server as well when read
  // as Mei.
  expect(await names()).toEqual(['System messages', 'Jonas Lindqvist']);
  expect(messagesOf(server, 'mei', { to: 'amara' })).toEqual([]);
});

it('the rows that one looks at stay in place, whoever writes', async () => {
  const { server } = here;
  addVolunteers(server.organisation, 40);
  const volunteers = server.organisation.people.slice(-40);
  for (const { handle } of volunteers) writes(server, handle, { to: 'amara' }, 'Good morning');
  const page = await here.newWindow({ hasTouch: true });
  await arriveAt(page, server);
  await signIn(page, 'amara');
  await openTab(page, 'Chat');
  const row = (name = '') => page.getByTestId('conversation-tile').filter({ hasText: name });
  // They wrote in this order, so the first of them stands lowest. Places 19 and 20 are neighbours:
  // the row that is watched, and the one that is opened and read.
  const [lowest, looked, read] = volunteers.filter((_, place) => [0, 19, 20].includes(place));
  await row(read?.name).tap();
  await page.goBack();
  // Measuring while the thread is still there could catch the list before it is back in place.
  await page.getByTestId('chat-thread').waitFor({ state: 'detached' });

  const place = async () => (await row(looked?.name).boundingBox())?.y;
  const before = await place();
  // The lowest writer comes from below the watched row, so a plain jump to the top would put one
  // more row above it and push it down.
  for (const writer of [lowest, read]) {
    writes(server, writer?.handle ?? '', { to: 'amara' }, 'I am at the hut');
    // The message has to be in the list first, or the comparison would pass on the old drawing.
    await row(writer?.name).getByText('I am at the hut').waitFor({ state: 'attached' });
    expect(await place()).toBe(before);
  }
});
