/*
 * Checks in which order WaitingToSend sends what it holds, and when one failing text lets the
 * others pass. Texts are single letters, so the letters of all requests joined together show every
 * try in its order: 'aab' is two tries of a, then one of b. The tests change what the server
 * answers between flushes, which decides whether a flush stops, passes over a text or drops it.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { AccountInTest, answerWith, noNetwork } from '../account/AccountInTest.fixture.ts';
import { refusal } from '../account/session/FakeCustomerServer.fixture.ts';
import type { FakeAnswer } from '../network/answering.fixture.ts';
import { ChatUnreadStore } from './ChatUnreadStore.ts';
import { CustomerChatService } from './CustomerChatService.ts';
import { pollUnreadChat } from './pollUnreadChat.ts';
import { WaitingToSend } from './WaitingToSend.ts';

let chat: AccountInTest;
let waiting: WaitingToSend;

beforeEach(async () => {
  chat = await AccountInTest.start();
  waiting = WaitingToSend.of(chat.visit);
});

function hold(text: string, key = text): void {
  const service = new CustomerChatService(chat.visit);
  // The callback ignores whether it has failed often, so a refusal by a gateway stays a passing
  // failure here, however many there were.
  waiting.hold(key, () => service.send({ scope: 'team' }, { text, clientKey: key }));
}

const tried = () => chat.asked.flatMap(({ body }) => body.body ?? []).join('');

it('keeps its order through passing failures, and lets a refused one hold up nothing', async () => {
  for (const text of 'abc') hold(text);
  // The first three answers each end a flush at a. The fourth is a real refusal, which removes a
  // and lets b and c go out in the same flush.
  const answers = [noNetwork, { status: 429 }, { status: 503 }, refusal(403, 'not_allowed')];
  chat.answer = () => answers.shift() ?? answerWith({});
  for (const expected of ['a', 'aa', 'aaa', 'aaaabc', 'aaaabc']) {
    await waiting.flush();
    expect(tried()).toBe(expected);
  }
});

it.each<[string, FakeAnswer]>([
  ['in JSON', { status: 403, data: { message: 'Forbidden' } }],
  ['with a page', { status: 403, data: '<title>Blocked</title>' }],
  ['by hanging up', noNetwork],
])('is not held up for good by texts that a gateway refuses %s, each time', async (_how, refused) => {
  for (const text of 'xyab') hold(text);
  const isBlocked = () => ['x', 'y'].includes(String(chat.asked.at(-1)?.body.body));
  chat.answer = () => (isBlocked() ? refused : answerWith({}));
  for (let times = 0; times < 11; times++) {
    // This request has no text and is answered, so the account is in reach when the flush begins.
    // Without that, hanging up would not count as a failure, and x would hold up the rest for
    // good.
    await ChatUnreadStore.of(chat.visit).refresh();
    await waiting.flush();
  }
  // x fails alone five times. From its sixth failure on it is passed over, and y has its own six
  // to go through, so a and b go out in the eleventh flush.
  expect(tried()).toBe(`xxxxx${'xy'.repeat(6)}ab`);
});

it.each<[string, FakeAnswer, string]>([
  ['refuses in JSON', { status: 403, data: { message: 'Forbidden' } }, 'ab'],
  ['refuses with a page', { status: 403, data: '<title>Blocked</title>' }, 'ab'],
  ['has no time for', { status: 429, data: { message: 'Too many' } }, ''],
])(
  'where the account is about to go and a gateway %s a text, sends what may go without it',
  async (...row) => {
    const [, answer, sent] = row;
    for (const text of 'xab') hold(text);
    const isBlocked = () => chat.asked.at(-1)?.body.body === 'x';
    chat.answer = () => (isBlocked() ? answer : answerWith({}));
    await waiting.flush();
    expect(tried()).toBe('x');
    // The last flush passes over what may be a refusal after a single try. A 429 leaves no such
    // doubt, so it still stops the queue.
    await waiting.flushAtLast();
    expect(tried()).toBe(`xx${sent}`);
  },
);

it('keeps its order on a line that only comes back for moments, however often it was tried', async () => {
  for (const text of 'ab') hold(text);
  chat.answer = () => noNetwork;
  // Failures without a network are not counted; otherwise b would overtake a from the sixth flush
  // on.
  for (let times = 0; times < 10; times++) await waiting.flush();
  const answers = [noNetwork];
  chat.answer = () => answers.shift() ?? answerWith({});
  for (let times = 0; times < 2; times++) await waiting.flush();
  expect(tried()).toBe(`${'a'.repeat(11)}ab`);
});

it('sends what was held again under its key while the older one was under way, and nothing twice', async () => {
  hold('a', 'edit:1');
  hold('b');
  hold('c');
  const held = chat.holdNextAnswer();
  const flushed = waiting.flush();
  const answer = await held;
  // The new text takes the place of a under the same key and goes to the back. When a is answered,
  // it is removed by identity and not by key, so d stays: a, c, d.
  hold('d', 'edit:1');
  waiting.drop('b');
  await waiting.flush();
  answer(answerWith({}));
  await flushed;
  expect(tried()).toBe('acd');
});

it('sends nothing of one account as the next', async () => {
  hold('a');
  await chat.switchTo('ben');
  // The first queue belongs to the visit that is over and stops before its first try; the second
  // is the new account's own, and empty.
  await Promise.all([waiting.flush(), WaitingToSend.of(chat.visit).flush()]);
  expect(chat.asked).toEqual([]);
});

it('goes out with no conversation open, once the server answers again', async () => {
  hold('a');
  // Nothing here calls flush, so the polling has to bring it about.
  pollUnreadChat(chat.visit);
  await vi.waitFor(() => expect(tried()).toBe('a'));
});
