/*
 * Runs the chat service against a practice server instead of prepared answers, so that both sides
 * have to agree on each request and reply. One server serves all tests, while each test signs
 * jonas in anew, hands his session to a fresh account and builds the service on that visit. What a
 * test writes stays on the server for the next ones, which is why texts and keys have to differ
 * between them.
 */
import { afterAll, beforeAll, beforeEach, expect, it, onTestFinished } from 'vitest';
import { AppInTest } from '../../server/account/AppInTest.fixture.ts';
import { closeChatMenu, restrict, writes } from '../../server/chat/verbs.fixture.ts';
import { PracticeServer } from '../../server/PracticeServer.ts';
import { AccountInTest } from '../account/AccountInTest.fixture.ts';
import { aMessage } from '../messages/ChatMessage.fixture.ts';
import type { ConversationId } from '../messages/ConversationId.ts';
import { DirectoryNames } from '../messages/DirectoryNames.ts';
import { ChatCache } from './ChatCache.ts';
import type { ChatResult } from './ChatResult.ts';
import { ChatUnreadStore } from './ChatUnreadStore.ts';
import { CustomerChatService } from './CustomerChatService.ts';
import { GroupChats } from './GroupChats.ts';
import { OperatorPreparedMessages } from './prepared/OperatorPreparedMessages.ts';

let server: PracticeServer;
let chat: AccountInTest;
let service: CustomerChatService;

beforeAll(async () => {
  // Port 0 lets the system pick a free one, so that parallel runs don't collide.
  server = await PracticeServer.start({ port: 0 });
});
afterAll(() => server.stop());

beforeEach(async () => {
  const jonas = new AppInTest(server);
  await jonas.signIn('jonas');
  chat = await AccountInTest.start();
  await jonas.handOverTo(chat.store);
  service = new CustomerChatService(chat.visit);
});

async function got<T>(asked: Promise<ChatResult<T>>): Promise<T> {
  const result = await asked;
  // Throws the whole result, so that a failing test shows why the server said no instead of a
  // missing value further on.
  if (result.kind !== 'ok') throw new Error(JSON.stringify(result));
  return result.value;
}

const amara = 1;
const team = { scope: 'team' } as const;
const training = { scope: 'group', groupId: 1 } as const;
const latestIn = async (conversation: ConversationId) => (await got(service.history(conversation))).at(-1);

it.each<ConversationId>([
  { scope: 'channel', channelId: '11' },
  { scope: 'private', peer: amara },
  { scope: 'branch' },
  training,
])('writes, edits, marks, finds, forwards and takes back a message in %j', async (conversation) => {
  // The scope makes the text differ from row to row, such as 'Zither branch', so that a search
  // doesn't hit what an earlier row left behind.
  const text = `Zither ${conversation.scope}`;
  await got(service.send(conversation, { text: 'Zit', clientKey: text }));
  const id = (await latestIn(conversation))?.id ?? 0;
  // Sent as 'Zit' and completed by this edit, so the searches below find it only if they know the
  // edited text.
  await got(service.editForOutcome(id, text));
  expect(await got(service.react(id, '👍'))).toMatchObject([{ emoji: '👍', mine: true }]);
  expect(await got(service.whoReacted(id))).toHaveLength(1);
  await got(service.pin(id, true));
  expect(await latestIn(conversation)).toMatchObject({ id, body: text, edited: true, pinned: true });
  expect((await got(service.info(id))).receipts[0]).toMatchObject({ read: false });
  expect(await got(service.window(conversation, id))).toMatchObject({ foundAskedFor: true, hasNewer: false });
  expect(await got(service.searchMessages(conversation, text))).toMatchObject([{ id }]);
  // Expects exactly one hit, so this has to come before the message is forwarded: the copy has the
  // same text.
  expect(await got(service.searchEverywhere(text))).toMatchObject([
    { foundIn: { hitScope: conversation.scope } },
  ]);

  await got(service.forward(team, id, `forward ${text}`));
  const copy = await latestIn(team);
  expect(copy?.body).toBe(text);
  // Hiding takes the copy out of this person's history altogether, whereas removing for everyone,
  // below, leaves the message in place with its id, marked as deleted.
  await got(service.hideForMe([copy?.id ?? 0]));
  expect((await latestIn(team))?.id).not.toBe(copy?.id);
  await got(service.removeForEveryone([id]));
  expect(await latestIn(conversation)).toMatchObject({ id, deleted: true });
});

it('knows the groups, their members and what is unread in each', async () => {
  const groups = GroupChats.of(chat.visit);
  const prepared = OperatorPreparedMessages.of(chat.visit);
  const unread = ChatUnreadStore.of(chat.visit);
  // Written before anything is fetched, so that the unread count has it. Its link is also what the
  // search for shared links finds at the end.
  writes(server, 'amara', { group: 1 }, 'See https://example.org/plan');
  await Promise.all([groups.ensureFresh(), prepared.ensureFresh(), unread.refresh()]);

  expect(unread.unreadByGroup.value.get(1)).toBe(1);
  expect(prepared.general.value).toEqual(server.organisation.chat.prepared.texts);
  const { name, people } = await got(service.chatAbout(training));
  expect(groups.withId(1)).toMatchObject({ name, people });
  // Members get their names and roles from this directory, so it has to be filled before the group
  // and the receipts are read. It is shared beyond this test and is therefore cleared afterwards.
  DirectoryNames.instance.rememberAll([{ id: amara, name: 'Amara Okafor', handle: '', role: 'Guest' }]);
  onTestFinished(() => DirectoryNames.instance.clear());
  const { members } = await got(service.chatGroup(training));
  expect(members).toHaveLength(people);
  expect(members.map(({ personName }) => personName)).toContain('Amara Okafor (Guest)');
  await got(service.send(training, { text: 'Seen?', clientKey: 'seen' }));
  const { receipts } = await got(service.info((await latestIn(training))?.id ?? 0));
  expect(receipts.map(({ memberName }) => memberName)).toContain('Amara Okafor (Guest)');
  expect(await got(service.sharedMedia(training, 'links'))).not.toEqual([]);
});

it('finds a colleague, and pins and clears the conversation with her', async () => {
  // The spaces around the name must not keep the search from finding her.
  const [card] = await got(service.searchRecipients(' amara '));
  expect(await got(service.peerProfile(amara))).toEqual(card);
  await got(service.pinConversation(amara, true));
  expect(await got(service.conversations())).toContainEqual(
    expect.objectContaining({ userId: amara, pinned: true }),
  );
  const withHer = { scope: 'private', peer: amara } as const;
  // Puts a message into the local cache first, since clearing has to empty that as well as the
  // history on the server.
  ChatCache.of(chat.visit).write(withHer, [aMessage()]);
  await got(service.clearConversation(amara, false));
  expect(await latestIn(withHer)).toBeUndefined();
  expect(ChatCache.of(chat.visit).read(withHer)).toEqual([]);
});

it('understands why the server refuses', async () => {
  expect(await service.block(amara)).toMatchObject({ why: 'outranked' });
  // The limits are set on the server while jonas stays signed in, so each call has to learn of
  // them from its own refusal. The menu is closed last, after the narrower limit on writing was
  // seen.
  restrict(server, 'jonas');
  expect(await service.send(team, { text: 'Hello', clientKey: 'k' })).toMatchObject({ why: 'restricted' });
  closeChatMenu(server, 'jonas');
  expect(await service.conversations()).toMatchObject({ why: 'menuClosed' });
});
