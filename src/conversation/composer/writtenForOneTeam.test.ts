/*
 * Checks that what was written for one team never reaches another unasked when the account's team
 * changes. The tests play the server in two ways: `hear` tells the account its team at once, and
 * `served` is what it learns when the app itself asks. Texts, waiting sends, stored drafts and
 * uploads are each begun for Valley, and mostly the team then becomes Medics. What went out is
 * read from the recorded requests, and what was held back from the thread's `left` list.
 */
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { AccountInTest, answerWith, noNetwork } from '../../account/AccountInTest.fixture.ts';
import { MyAccount } from '../../account/profile/MyAccount.ts';
import { CustomerAuthRemoteDataSource } from '../../account/session/CustomerAuthRemoteDataSource.ts';
import { ChatDrafts } from '../../chat/ChatDrafts.ts';
import { CustomerChatService } from '../../chat/CustomerChatService.ts';
import { resumeUnsent } from '../../chat/outbox/resumeUnsent.ts';
import { TeamAndBranch } from '../../chat/TeamAndBranch.ts';
import { SendsInFlight } from '../../chat/uploads/SendsInFlight.ts';
import { WaitingToSend } from '../../chat/WaitingToSend.ts';
import type { ConversationId } from '../../messages/ConversationId.ts';
import { conversationInFront } from '../../navigation/chatOnScreen.ts';
import { getIt } from '../../services.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { ChatThread } from '../thread/ChatThread.ts';

let chat: AccountInTest;
/** The team that the server names when it is asked; null while it can't be reached. */
let served: string | null;

// Each test starts with Valley as the known team and a server that can be reached and says the
// same.
beforeEach(async () => {
  chat = await AccountInTest.start();
  served = 'Valley';
  chat.answer = () => (served === null ? noNetwork : answerWith({ messages: [] }));
  const listChannels = async () => {
    if (served === null) throw new Error('no network');
    await hear(served);
  };
  // Made from the prototype, so the constructor does not run; `listChannels` is the one method
  // replaced.
  const remote = Object.assign(Object.create(CustomerAuthRemoteDataSource.prototype), { listChannels });
  getIt.lazySingleton(CustomerAuthRemoteDataSource, () => remote);
  vi.spyOn(AppNotifications.instance, 'show').mockImplementation(() => {});
  await MyAccount.instance.clear(chat.store);
  await hear('Valley');
});

/**
 * Changes what the account knows, but not `served`: a later question to the server may still name
 * another team.
 */
const hear = (team: string) => MyAccount.instance.heard(chat.store, { team, has_team: true });
const flush = () => WaitingToSend.of(chat.visit).flush();
/**
 * Counts from the last time that `chat.asked` was emptied.
 */
const sent = () => chat.asked.filter(({ path }) => path === 'send').map(({ body }) => body.body);

/** The conversation of the team that they are on, as the chat tab opens it. */
function openTeam(conversation: ConversationId = TeamAndBranch.of(chat.visit).conversation('team')) {
  // The default conversation is worked out at the call, so a thread opened after `hear` belongs to
  // the new team.
  const thread = new ChatThread(chat.visit, { conversation, mayRead: false, openPerson() {} });
  thread.open();
  chat.visit.add(() => thread.close());
  return thread;
}
const left = ({ writing }: ChatThread) => writing.left.value.map(({ name, text }) => `${name}: ${text}`);

it('keeps a half-written text for the team that it was meant for, until somebody sends it on', async () => {
  const valley = openTeam();
  valley.writing.text.set('Jonas is not fit');
  // The team changes between writing and sending, while the old thread is still open.
  await hear('Medics');
  await valley.writing.send();
  expect(sent()).toEqual([]);
  valley.close();

  const medics = openTeam();
  medics.writing.text.set('Hello');
  expect([medics.writing.text.value, left(medics)]).toEqual(['Hello', ['Valley: Jonas is not fit']]);
  const [draft = expect.fail('Nothing is left.')] = medics.writing.left.value;
  // Sending it on is a person's own choice, so it goes to Medics now. "Hello", half-written in the
  // same field, must survive that.
  await medics.writing.sendLeft(draft);
  expect([sent(), left(medics), medics.writing.text.value]).toEqual([['Jonas is not fit'], [], 'Hello']);
});

it('says so only where it does not stand before them, however far up they read there', async () => {
  onTestFinished(() => conversationInFront.next(null));
  const said = vi.spyOn(AppNotifications.instance, 'warning');
  const valley = openTeam();
  // The calls add up over both rounds, so the silent one has to come first.
  for (const [isOpen, times] of [
    [true, 0],
    [false, 1],
  ] as const) {
    conversationInFront.next(isOpen ? { scope: 'team', name: 'Medics' } : null);
    // Back to Valley before writing, so that the text is meant for Valley in the second round too.
    await hear('Valley');
    valley.writing.text.set(`Jonas is not fit ${times}`);
    await hear('Medics');
    await valley.writing.send();
    expect(said).toHaveBeenCalledTimes(times);
  }
});

it('sends what waited for the network only once the server has named the team, and lets it hold up nothing', async () => {
  const valley = openTeam();
  // With no network, both the team's text and the private one have to wait.
  served = null;
  valley.writing.text.set('Between us');
  await valley.writing.send();
  const { writing } = openTeam({ scope: 'private', peer: 2 });
  writing.text.set('Are you there?');
  await writing.send();
  valley.close();
  // Forgets the requests made so far, so that `sent` shows just what the flushes send.
  chat.asked.length = 0;

  // The chat can be reached again, but nobody can say yet which team it is.
  chat.answer = () => answerWith({});
  // The team is still unknown, and even the private text does not go out yet.
  await flush();
  expect(sent()).toEqual([]);
  served = 'Medics';
  await flush();
  // The team's text is held back for Valley, but the private one behind it goes out all the same.
  expect(sent()).toEqual(['Are you there?']);
  const medics = openTeam();
  expect(left(medics)).toEqual(['Valley: Between us']);
  medics.writing.left.value.map((draft) => medics.writing.removeLeft(draft));
  expect(left(medics)).toEqual([]);
});

it('sends it by itself where the team is still the same, and a call for help at once wherever they are', async () => {
  const valley = openTeam();
  served = null;
  valley.writing.text.set('At the hut');
  await valley.writing.send();
  served = 'Valley';
  await flush();
  // Looks at the last request only, as the try without a network may have been recorded before it.
  expect(sent().at(-1)).toBe('At the hut');

  await hear('Medics');
  const call = { clientKey: 'k', displayName: 'Ada', position: null };
  // The call is for Valley's conversation although the team is Medics by now, and is still not
  // held back.
  const result = await new CustomerChatService(chat.visit).callForHelp(valley.inputs.conversation, call);
  expect(result.kind).toBe('ok');
});

it('takes what an earlier version has stored for that of the team which was known last', async () => {
  await chat.store.setStringValue(
    `chat_drafts::${chat.visit.scopeId}`,
    JSON.stringify({ 'team:0': { text: 'Half a', at: new Date().toISOString() } }),
  );
  // Neither this nor the draft above names a team; `team:0` and a bare scope are all they say.
  const unsent = {
    kind: 'text',
    clientKey: 'old',
    conversation: { scope: 'team' },
    text: 'Waits',
    writtenAt: 1,
  };
  await chat.store.setStringValue(`chat_unsent_old::${chat.visit.scopeId}`, JSON.stringify(unsent));
  const drafts = ChatDrafts.of(chat.visit);
  // The server will name Medics, while the account still knows Valley from the setup. The old
  // texts must go by the latter.
  served = 'Medics';
  resumeUnsent(chat.visit);
  expect(drafts.read({ scope: 'team', name: 'Valley' })).toBe('Half a');
  const { writing } = openTeam();
  // `resumeUnsent` does not wait for its flush, so this is tried until it holds. The unsent text
  // and the draft end up as one, the unsent text first.
  await vi.waitFor(() =>
    expect(writing.left.value).toMatchObject([{ name: 'Valley', text: 'Waits\nHalf a' }]),
  );
  expect(sent()).toEqual([]);
});

it('stops an upload that would arrive at the next team', async () => {
  const conversation = TeamAndBranch.of(chat.visit).conversation('team');
  const uploads = SendsInFlight.of(chat.visit);
  // Holds the answer back, so that the team can change while the upload is under way.
  const hasBegun = chat.holdNextAnswer();
  const going = uploads.begin({ conversation, kind: 'file', file: new File(['x'], 'a.txt'), name: 'a.txt' });
  await hasBegun;
  await hear('Medics');
  expect(await going).toMatchObject({ failure: { error: 'notTheirs' } });
  const here = TeamAndBranch.of(chat.visit).conversation('team');
  // The stopped upload is listed in the new team's conversation, from where it can be sent again.
  const [upload = expect.fail('It has gone.')] = uploads.inConversation(here);
  chat.answer = () => answerWith({ id: 0 });
  await uploads.again(upload.id, here);
  // Two requests were made: the one that was stopped and the one sent again on purpose. Nothing
  // remains in the list.
  expect([uploads.uploads.value, sent().length]).toEqual([[], 2]);
});
