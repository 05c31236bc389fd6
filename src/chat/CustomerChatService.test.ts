/*
 * Pins down what CustomerChatService sends and how it reads what comes back. `chat.answer` decides
 * the reply and `chat.asked` records the requests, so a test can look at either side alone. The
 * tables cover the wording of requests and the meaning of failures. The later tests cover answers
 * that are empty or partly unreadable, a change of account during a request, and the notice shown
 * during a long wait.
 */
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { AccountInTest, answerWith, noNetwork } from '../account/AccountInTest.fixture.ts';
import { PersonPictureStore } from '../account/pictures/PersonPictureStore.ts';
import type { FakeAnswer } from '../network/answering.fixture.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';
import { valueOrNull } from './ChatResult.ts';
import { CustomerChatService } from './CustomerChatService.ts';

let chat: AccountInTest;
let service: CustomerChatService;

beforeEach(async () => {
  chat = await AccountInTest.start();
  service = new CustomerChatService(chat.visit);
});

const team = { scope: 'team' } as const;
const hello = { text: 'Hello', clientKey: 'k1' };
/**
 * The status is separate from `ok: false`, because a refusal can also come with status 200.
 */
const refusal = (status: number, error: object): FakeAnswer => ({ status, data: { ok: false, error } });
const file = new File(['voice'], 'voice.m4a');

// Values that say nothing are left out of the body: a reply to 0, a blank quote, an empty client
// key, a duration of 0. A latitude of 0 is a real place and stays. The text keeps its spaces,
// while the quote is trimmed from ' b ' to 'b'. A blank display name becomes "Somebody", and a
// position that isn't live is sent as `last_known`.
it.each<[string, (service: CustomerChatService) => Promise<unknown>, object]>([
  [
    'send',
    (s) => s.send({ scope: 'channel', channelId: '11' }, { ...hello, replyToId: 0, quotedText: ' ' }),
    { body: 'Hello', client_key: 'k1', scope: 'channel', channel_id: '11' },
  ],
  [
    'send',
    (s) =>
      s.send({ scope: 'group', groupId: 4 }, { text: ' a ', clientKey: '', replyToId: 3, quotedText: ' b ' }),
    { body: ' a ', reply_to: 3, quoted_text: 'b', scope: 'group', group_id: 4 },
  ],
  [
    'send',
    (s) => s.sendKind(team, { kind: 'location', body: 'x', clientKey: 'k', latitude: 0, longitude: 2 }),
    { kind: 'location', body: 'x', client_key: 'k', latitude: 0, longitude: 2, scope: 'team' },
  ],
  [
    'send',
    (s) =>
      s.callForHelp(team, {
        clientKey: 'k',
        displayName: ' ',
        position: { latitude: 1, longitude: 2, isLive: false, at: null },
      }),
    {
      kind: 'sos',
      client_key: 'k',
      body: 'CORVANE-SOS\nSomebody asked for help.',
      latitude: 1,
      longitude: 2,
      position_source: 'last_known',
      scope: 'team',
    },
  ],
  [
    'sos/voice',
    (s) => s.attachSosVoice(7, { file, durationMs: 0, levels: '12' }),
    { message_id: '7', levels: '12', voice: file },
  ],
  [
    'history',
    (s) => s.history({ scope: 'private', peer: 'system' }, { peek: true }),
    { peek: true, scope: 'private', peer: 'system', one_system_thread: 1 },
  ],
  ['history', (s) => s.window({ scope: 'private', peer: 5 }, 0), { scope: 'private', recipient_user_id: 5 }],
  [
    'clear',
    (s) => s.clearConversation('system', true),
    { scope: 'private', peer: 'system', one_system_thread: 1, both_sides: false },
  ],
  ['group', (s) => s.chatGroup({ scope: 'group', groupId: 42 }), { scope: 'group', room: '42' }],
  ['group', (s) => s.chatGroup(team), { scope: 'team', room: '' }],
])('words its request %# to %s, whichever channel the person is on by now', async (path, ask, body) => {
  // The person is on channel 12, while the first row writes to 11. The body must name the
  // conversation it was given, or a message would land in the wrong channel after a switch.
  await chat.store.setStringValue('room_name', '12');
  await ask(service);
  expect(chat.asked).toEqual([{ path, body: { session_token: 'cvses_ada', ...body } }]);
});

it('sends nothing that is blank or about nobody', async () => {
  const results = await Promise.all([
    service.send(team, { ...hello, text: ' \n' }),
    service.editForOutcome(3, ' '),
    service.forward(team, 0, 'k'),
    service.block(0),
    service.peerProfile(0),
  ]);
  // These refusals are made on the device: the kind is `refused`, though no request went out.
  expect(new Set(results.map(({ kind }) => kind))).toEqual(new Set(['refused']));
  expect(chat.asked).toEqual([]);
});

// A cooldown is read for 429 alone: 502 with a header of 7 gives 0. 2.5 is rounded up to 3, so
// nobody tries too early, and the text '9' is passed over for the number 4 beside it. A 403 is a
// refusal when it carries one of the chat's codes. With a bare message it is `unavailable`, and as
// an HTML page `offline` and in doubt. `menuClosed` takes a 403 with its code; a similar code
// under 422 is `other`.
it.each<[FakeAnswer, object]>([
  [noNetwork, { kind: 'offline' }],
  [{ status: 408 }, { kind: 'unavailable', cooldownSeconds: 0 }],
  [{ status: 425 }, { kind: 'unavailable' }],
  [
    { status: 502, headers: { 'Retry-After': '7' } },
    { kind: 'unavailable', cooldownSeconds: 0 },
  ],
  [refusal(429, { retry_after: 2.5 }), { kind: 'unavailable', cooldownSeconds: 3 }],
  [{ status: 429, data: { error: { retry_after: '9' }, retry_after: 4 } }, { cooldownSeconds: 4 }],
  [{ status: 429, headers: { 'Retry-After': '7' } }, { cooldownSeconds: 7 }],
  [refusal(403, { code: 'customer_chat_menu_off_now' }), { kind: 'refused', why: 'menuClosed' }],
  [refusal(403, { code: 'customer_chat_restricted' }), { why: 'restricted' }],
  [refusal(403, { code: 'password_change_required' }), { kind: 'offline' }],
  [
    refusal(403, { code: 'customer_chat_block_outranked', because: 'team' }),
    { why: 'outranked', because: 'team' },
  ],
  [refusal(403, { code: 'customer_chat_not_yours' }), { why: 'forbidden' }],
  [{ status: 403, data: { message: 'Forbidden' } }, { kind: 'unavailable' }],
  [
    { status: 403, data: '<html>' },
    { kind: 'offline', mayHaveArrived: true },
  ],
  [{ data: '<html>' }, { kind: 'offline', mayHaveArrived: true }],
  [refusal(422, { code: 'customer_chat_menu_off' }), { kind: 'refused', why: 'other' }],
  [refusal(200, {}), { kind: 'refused', why: 'other' }],
])('tells what %j means, to a read as to a write', async (answer, meaning) => {
  // `toMatchObject` compares just the fields that a row names, so some rows leave out the kind.
  chat.answer = () => answer;
  expect(await service.history(team)).toMatchObject(meaning);
  expect(await service.send(team, hello)).toMatchObject(meaning);
});

it('takes 201 without a word for a sent text, but neither for an edit nor for an empty conversation', async () => {
  // An empty body is enough for a new text, because 201 itself says that something was created. An
  // edit creates nothing, and a history without messages must not pass for an empty one.
  chat.answer = () => ({ status: 201, data: '' });
  expect((await service.send(team, hello)).kind).toBe('ok');
  expect((await service.editForOutcome(1, 'a')).kind).toBe('refused');
  expect((await service.history(team)).kind).toBe('unavailable');
});

it('takes an answer without data for nothing found, but never for nobody blocked or an empty conversation', async () => {
  // `ok: true` with no data. For a search the worst outcome is an empty result, but an empty block
  // list or history would be shown as fact, so those reads fail in a way that can be tried again.
  chat.answer = () => ({ data: { ok: true } });
  const nothing = { kind: 'ok', value: [] };
  expect(await service.searchMessages(team, 'a')).toEqual(nothing);
  expect(await service.whoReacted(3)).toEqual(nothing);
  expect((await service.block(3)).kind).toBe('ok');
  for (const read of [service.blockedUsers(), service.history(team), service.conversations()])
    expect((await read).kind).toBe('unavailable');
});

it('skips a message that it cannot read, and notes who has a new picture', async () => {
  // Of the three entries only the last has a usable id. Its picture version 50 becomes the stamp
  // 50 × 1000 = 50,000.
  chat.answer = () => answerWith({ messages: [{ id: 'x' }, 3, { id: 2, sender_id: 9, avatar_version: 50 }] });
  expect(valueOrNull(await service.history(team))).toMatchObject([{ id: 2 }]);
  expect(PersonPictureStore.instance.stampFor(9)).toBe(50_000);
});

it('reads unread counts leniently', async () => {
  // '3' is read as 3, while -2, 1.5 and '-1' become 0. A null leaves its scope out, so that it is
  // not taken for a count of 0, and the group key `x` is skipped because it is no number.
  chat.answer = () =>
    answerWith({
      unread: { private: '3', team: -2, group: 1.5, branch: null },
      groups: { 12: 4, x: 9, 7: '-1' },
    });
  expect(valueOrNull(await service.unreadCounts(''))).toEqual({
    byScope: { private: 3, team: 0, group: 0 },
    byGroup: new Map([
      [12, 4],
      [7, 0],
    ]),
  });
});

it('shares one request for the conversations, but not with the next account', async () => {
  // The two services are separate objects of one visit, and still share a request. It is held
  // until Ben has taken over, so Ada's answer arrives too late and both her callers get `dropped`.
  const held = chat.holdNextAnswer();
  const adas = [service.conversations(), new CustomerChatService(chat.visit).conversations()];
  const answer = await held;
  await chat.switchTo('ben');
  const bens = new CustomerChatService(chat.visit).conversations();
  answer(answerWith({ conversations: [{ user_id: 3 }] }));

  expect(await Promise.all(adas)).toMatchObject([{ kind: 'dropped' }, { kind: 'dropped' }]);
  expect(await bens).toEqual({ kind: 'ok', value: [] });
  // `service` still belongs to Ada's visit. Its message is dropped before it is sent, which is why
  // only two requests are recorded below.
  expect(await service.send(team, hello)).toMatchObject({ kind: 'dropped' });
  expect(chat.asked.map(({ body }) => body.session_token)).toEqual(['cvses_ada', 'cvses_ben']);
});

it('says that it is still trying what somebody has pressed, while the server asks for time', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const toasts = AppNotifications.instance;
  // What `hostIsPresent` returns is called when the test ends, so the shared toasts do not keep a
  // host for later tests.
  onTestFinished(toasts.hostIsPresent());
  const said = () => toasts.showing.value.map(({ message }) => message);
  chat.answer = () => ({ status: 503, headers: { 'retry-after': '100' } });
  const pinning = service.pin(3, true);
  // 90 of the 100 seconds have passed, so the call is still waiting and the notice is up. The
  // answer is changed before the last 10 seconds run out; then the retry succeeds and the notice
  // goes.
  await vi.advanceTimersByTimeAsync(90_000);
  expect(said()).toEqual(['The server needs a moment. Still trying…']);
  chat.answer = () => answerWith({});
  await vi.advanceTimersByTimeAsync(10_000);
  expect([(await pinning).kind, said()]).toEqual(['ok', []]);
});
