/*
 * Runs ChatInformation against an account whose answers the test sets, and reads the outcome from
 * its state and from the tab labels. The first test covers the loading of a heading: what is
 * requested, in which order the result is held, and what is left after a repeat without a network.
 * The second follows a label's count as first the summary and then the member list arrive.
 */
import { expect, it } from 'vitest';
import { AccountInTest, answerWith, noNetwork } from '../../account/AccountInTest.fixture.ts';
import { CustomerChatService } from '../../chat/CustomerChatService.ts';
import { ChatInformation, withCount } from './ChatInformation.ts';
import { headingsOf } from './headings.ts';

it('asks only for what was shared with the colleague, and keeps it while it asks again and when that fails', async () => {
  const chat = await AccountInTest.start();
  const conversation = { scope: 'private', peer: 7 } as const;
  const information = new ChatInformation(new CustomerChatService(chat.visit), conversation);
  const listed = () => information.state.value.shared.links?.map(({ id }) => id);
  expect(headingsOf(conversation, true)[0]).toBe('pictures');
  chat.answer = () => answerWith({ messages: [{ id: 1 }, { id: 2 }] });
  // Three calls leave one request: askWhatItIs returns early for a private conversation, and the
  // second load finds 'links' under way already.
  await Promise.all([information.askWhatItIs(), information.load('links'), information.load('links')]);
  expect(chat.asked).toMatchObject([{ path: 'shared-media', body: { kind: 'links', recipient_user_id: 7 } }]);

  const held = chat.holdNextAnswer();
  const again = information.load('links');
  const answer = await held;
  // The messages came as 1, 2 and are held as 2, 1, also while the repeat still waits for its
  // answer.
  expect(listed()).toEqual([2, 1]);
  chat.answer = () => noNetwork;
  answer(noNetwork);
  await again;
  expect([listed(), information.state.value.loading]).toEqual([[2, 1], []]);
});

it('counts the members that it lists, and until then those that the server names', async () => {
  const chat = await AccountInTest.start();
  const information = new ChatInformation(new CustomerChatService(chat.visit), { scope: 'team' });
  const labels = () =>
    (['people', 'files', 'voice'] as const).map((one) => withCount(one, information.state.value));
  expect(headingsOf({ scope: 'team' }, false)).toEqual(['people']);
  chat.answer = () => answerWith({ people: 5, counts: { files: 2, voice: 0 }, members: [{ id: 1 }] });
  await information.askWhatItIs();
  // A count of 0 leaves the bare label.
  expect(labels()).toEqual(['Members 5', 'Files 2', 'Voice']);
  await information.load('people');
  // One member was listed, so 1 takes the place of the 5 that the server named.
  expect(labels()[0]).toBe('Members 1');
});
