/*
 * Runs the prepared messages through account switches, to show what is stored per account, what is
 * stored per device and what lives only as long as a visit. Each test starts with a fresh account
 * fixture, and the chat's answers come from `chat.answer`. The last test needs no storage, only
 * the pure merge and search.
 */
import { beforeEach, expect, it } from 'vitest';
import { AccountInTest, answerWith } from '../../account/AccountInTest.fixture.ts';
import { GlobalPreparedMessages } from './GlobalPreparedMessages.ts';
import { OperatorPreparedMessages } from './OperatorPreparedMessages.ts';
import { mergePreparedMessages, searchPreparedMessages } from './PreparedMessage.ts';
import { PreparedMessagesSettings } from './PreparedMessagesSettings.ts';

let chat: AccountInTest;

beforeEach(async () => {
  chat = await AccountInTest.start();
});

it('offers a group’s own texts first, and stores only the general ones', async () => {
  // The blank text and the bare string are both dropped, so one general text remains.
  const messages = [{ text: ' On my way ' }, { text: ' ' }, 'Loose'];
  chat.answer = () =>
    answerWith({ messages, by_group: { 4: [{ text: 'Crane free' }], x: [{ text: 'No' }] } });
  const offered = () =>
    OperatorPreparedMessages.of(chat.visit).forConversation({ scope: 'group', groupId: 4 });
  await OperatorPreparedMessages.of(chat.visit).ensureFresh();
  expect(offered()).toEqual(['Crane free', 'On my way']);
  await chat.switchTo('ben');
  expect(offered()).toEqual([]);
  await chat.switchTo('ada');
  // Back with ada the list comes from storage, so the group's text is gone until the next fetch.
  expect(offered()).toEqual(['On my way']);
});

it('keeps five tidy texts of one’s own for the account, and the switches for the device', async () => {
  const own = GlobalPreparedMessages.of(chat.visit);
  // `x` is too short, `ONE` repeats `one`, the emoji are cut to 160, and `six` would be a sixth
  // text.
  for (const text of ['one', ' x ', 'two  \n words', 'ONE', '🙂'.repeat(200), 'four', 'five', 'six']) {
    await own.add(text);
  }
  await own.reorder(0, 99);
  // There are five texts, so place 5 is empty and nothing moves. `removeAt(2)` then takes out
  // `four`, as `one` has gone to the end.
  await own.reorder(5, 0);
  await own.removeAt(2);
  await new PreparedMessagesSettings().set('inPrivate', false);

  await chat.switchTo('ben');
  expect(GlobalPreparedMessages.of(chat.visit).mine.value).toEqual([]);
  await chat.switchTo('ada');
  const settings = new PreparedMessagesSettings();
  settings.load();
  expect(GlobalPreparedMessages.of(chat.visit).mine.value).toEqual([
    'two words',
    '🙂'.repeat(160),
    'five',
    'one',
  ]);
  expect(settings.choices.value).toEqual({ on: true, inPrivate: false, inGroups: true, mineToo: true });
});

it('offers each text once, the operator’s first', () => {
  // `YES` counts as a repeat of `Yes`, so `No` is the only text of one's own that is added.
  const merged = (mineToo: boolean) => mergePreparedMessages([' Yes ', 'yes', ''], mineToo, ['YES', 'No']);
  expect(merged(false)).toEqual([{ text: 'Yes', operator: true }]);
  expect(merged(true)).toEqual([...merged(false), { text: 'No', operator: false }]);
  expect(searchPreparedMessages(merged(true), ' yE')).toEqual(merged(false));
});
