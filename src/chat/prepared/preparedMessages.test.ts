import 'fake-indexeddb/auto';
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { AccountInTest, answerWith } from '../../account/AccountInTest.fixture.ts';
import { getIt } from '../../services.ts';
import { openBackends } from '../../storage/browserBackends.ts';
import { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { GlobalPreparedMessages } from './GlobalPreparedMessages.ts';
import { OperatorPreparedMessages } from './OperatorPreparedMessages.ts';
import { mergePreparedMessages, searchPreparedMessages } from './PreparedMessage.ts';
import { PreparedMessagesSettings } from './PreparedMessagesSettings.ts';

let chat: AccountInTest;

beforeEach(async () => {
  chat = await AccountInTest.start();
});

it('offers a group’s own texts first, and stores only the general ones', async () => {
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
  expect(offered()).toEqual(['On my way']);
});

it('keeps five tidy texts of one’s own, and the switches, for the next start', async () => {
  const own = new GlobalPreparedMessages();
  for (const text of ['one', ' x ', 'two  \n words', 'ONE', '🙂'.repeat(200), 'four', 'five', 'six']) {
    await own.add(text);
  }
  await own.reorder(0, 99);
  await own.reorder(5, 0);
  await own.removeAt(2);
  await new PreparedMessagesSettings().set('inPrivate', false);

  const [texts, settings] = [new GlobalPreparedMessages(), new PreparedMessagesSettings()];
  texts.load();
  settings.load();
  expect(texts.mine.value).toEqual(['two words', '🙂'.repeat(160), 'five', 'one']);
  expect(settings.choices.value).toEqual({ on: true, inPrivate: false, inGroups: true, mineToo: true });
});

it('adds to the texts and the switches that another window has changed meanwhile', async () => {
  const openWindow = () => new SharedPrefsStorageService(() => openBackends('prepared')).init();
  const [here, there] = [await openWindow(), await openWindow()];
  getIt.clear();
  getIt.lazySingleton(SharedPrefsStorageService, () => here);
  const [own, settings] = [new GlobalPreparedMessages(), new PreparedMessagesSettings()];
  const following = own.load();
  following.add(settings.load());
  onTestFinished(() => following.unsubscribe());

  await there.setStringValue('prepared_messages_global', '["On my way"]');
  await there.setBoolValue('prepared_messages_groups', false);
  await vi.waitFor(() => expect(settings.choices.value.inGroups).toBe(false));
  await own.add('Crane free');
  expect(here.getStringValue('prepared_messages_global')).toBe('["On my way","Crane free"]');
});

it('offers each text once, the operator’s first', () => {
  const merged = (mineToo: boolean) => mergePreparedMessages([' Yes ', 'yes', ''], mineToo, ['YES', 'No']);
  expect(merged(false)).toEqual([{ text: 'Yes', operator: true }]);
  expect(merged(true)).toEqual([...merged(false), { text: 'No', operator: false }]);
  expect(searchPreparedMessages(merged(true), ' yE')).toEqual(merged(false));
});
