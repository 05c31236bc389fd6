/*
 * Sends pictures through a real ChatThread to a scripted server, and checks that they outlive the
 * page they were sent from, wait while the line is gone, and are not mistaken for messages that
 * are already listed. Each test sets chat.answer to decide by path what the server does, starts a
 * send, moves the fake clock and then compares the cards with the requests made. A send that waits
 * on a timer ends only once the clock is moved, which is why its promise is awaited after that.
 */
import axios, { type AxiosAdapter } from 'axios';
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { AccountInTest, answerWith, noNetwork } from '../../account/AccountInTest.fixture.ts';
import { MyAccount } from '../../account/profile/MyAccount.ts';
import { ImageCompressor } from '../../media/preparing/ImageCompressor.ts';
import { aMessage } from '../../messages/ChatMessage.fixture.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { ChatThread } from '../thread/ChatThread.ts';
import { unprotected } from './PhotoSendOptions.ts';
import { standsInFor } from './SendOnItsWay.ts';

const withBen = { scope: 'private', peer: 2 } as const;
let chat: AccountInTest;
let errors: ReturnType<typeof vi.fn>;

beforeEach(async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  chat = await AccountInTest.start();
  // The files hold a single letter and are no real images, so they are passed on as they are.
  vi.spyOn(ImageCompressor, 'compressFile').mockImplementation(async (picture) => picture);
  errors = vi.spyOn(AppNotifications.instance, 'error').mockImplementation(() => {});
});

function open(conversation: ChatThread['inputs']['conversation'] = withBen): ChatThread {
  const thread = new ChatThread(chat.visit, { conversation, mayRead: true, openPerson() {} });
  thread.open();
  return thread;
}
const sendFive = ({ attaching }: ChatThread) => {
  const items = [1, 2, 3, 4, 5].map((n) => ({ file: new File(['x'], `${n}.jpg`), isVideo: false }));
  return attaching.together.send({ items, caption: '' }, unprotected);
};
/**
 * One inner list for each card, with the state of each of its pictures: an album of five that
 * waits gives one list of five.
 */
const marks = ({ attaching }: ChatThread) =>
  attaching.together.cards.value.map(({ pictures }) => pictures.map(({ progress }) => progress));
const sends = () => chat.asked.filter(({ path }) => path === 'send');

it('lets an album wait for the line, whichever page is open, and somebody write meanwhile', async () => {
  let isThere = true;
  const arrived = new Set<unknown>();
  chat.answer = (path) => {
    if (!isThere) return noNetwork;
    // Notes a key only while the line is there, and a set holds each key once. A size of 5
    // therefore means that five different pictures got through, however often each was tried.
    if (path === 'send') arrived.add(sends().at(-1)?.body.client_key);
    return answerWith({ messages: [], id: 1 });
  };
  const thread = open();
  await vi.advanceTimersByTimeAsync(0);
  isThere = false;
  const sent = sendFive(thread);
  await vi.advanceTimersByTimeAsync(1000);
  // The album is still unsent, but it must not hold up the writing of texts.
  expect(thread.writing.state.value.sending).toBe(false);
  // Three had begun, and the other two have not been tried.
  expect([sends().length, marks(thread)]).toEqual([3, [Array(5).fill('waiting')]]);
  thread.close();

  const again = open();
  expect(marks(again)).toEqual([Array(5).fill('waiting')]);
  isThere = true;
  await vi.advanceTimersByTimeAsync(6000);
  await sent;
  expect([arrived.size, marks(again), errors.mock.calls]).toEqual([5, [], []]);
});

// The last number is how long the test lets the silence last before it expects the pictures to
// wait: 40 seconds when nothing has gone up, 70 when a part has.
it.each([
  ['before a picture', 0, 40_000],
  ['in the middle of one', 0.4, 70_000],
])('lets an album wait also for a line that is only silent, %s', async (_, progress, givesUpAfter) => {
  let isThere = false;
  const carry = axios.defaults.adapter as AxiosAdapter;
  axios.defaults.adapter = (request) => {
    // Reports the progress before the request is carried on. In the first row it is 0, so nothing
    // is reported.
    if (progress) request.onUploadProgress?.({ progress, loaded: 0, bytes: 0, lengthComputable: true });
    return carry(request);
  };
  chat.answer = (path) => {
    if (isThere) return answerWith({ messages: [], id: 1 });
    // A send that is never answered stands for the silent line, while other requests fail at once.
    return path === 'send' ? new Promise(() => {}) : noNetwork;
  };
  const thread = open();
  const sent = sendFive(thread);
  await vi.advanceTimersByTimeAsync(givesUpAfter);
  expect([sends().length, marks(thread)]).toEqual([3, [Array(5).fill('waiting')]]);
  isThere = true;
  await vi.advanceTimersByTimeAsync(20_000);
  await sent;
  // Three sends went unanswered and all five pictures went out once the line was back, which makes
  // 8.
  expect([sends().length, marks(thread), errors.mock.calls]).toEqual([8, [], []]);
});

it('keeps those that were refused where their conversation can be found again', async () => {
  // Here the server does answer, so the pictures end as refused and do not wait for the line.
  chat.answer = (path) => (path === 'send' ? { status: 507 } : answerWith({ messages: [] }));
  const thread = open();
  const sent = sendFive(thread);
  // Closed before any answer has come, so the refusals arrive while the conversation is not open.
  thread.close();
  await vi.advanceTimersByTimeAsync(1000);
  await sent;
  expect(marks(open())).toEqual([Array(5).fill('refused')]);
  expect(marks(open({ scope: 'private', peer: 3 }))).toEqual([]);
});

it('sends none to the next team of somebody who is moved meanwhile', async () => {
  const hear = (team: string) => MyAccount.instance.heard(chat.store, { team });
  const valley = open({ scope: 'team', name: 'Valley' });
  await hear('Valley');
  // No send is ever answered, so the promise awaited below can end only through the move to the
  // other team.
  chat.answer = (path) => (path === 'send' ? new Promise(() => {}) : answerWith({ messages: [] }));
  const sent = sendFive(valley);
  await vi.advanceTimersByTimeAsync(100);
  expect(sends()).toHaveLength(3);
  await hear('Medics');
  await sent;
  valley.close();
  const medics = open({ scope: 'team', name: 'Medics' });
  // Still the three requests from before the move: the two pictures that had not begun were never
  // sent. All five show as refused under the new team.
  expect([sends().length, marks(medics)]).toEqual([3, [Array(5).fill('refused')]]);
});

it('hides no picture that arrived while the conversation was left behind the next one on its way', async () => {
  chat.answer = (path) => {
    if (path !== 'send') return answerWith({ messages: [] });
    // The first picture arrives as message 7 and the second stays on its way, so one card is left
    // after reopening.
    return sends().length === 1 ? answerWith({ message: { id: 7 } }) : new Promise(() => {});
  };
  const thread = open();
  for (const name of ['first', 'next']) {
    const items = [{ file: new File(['x'], name), isVideo: false }];
    void thread.attaching.together.send({ items, caption: '' }, unprotected);
  }
  thread.close();
  await vi.advanceTimersByTimeAsync(0);
  const [next, ...others] = open().attaching.together.cards.value;
  // Both messages look like the picture on the card. Only 8 may be hidden behind it, since 7 is
  // known to have arrived.
  const listed = [7, 8].map((id) => aMessage({ id, mine: true, hasImage: true }));
  expect(others).toEqual([]);
  expect(listed.filter((one) => next && standsInFor(next, one)).map(({ id }) => id)).toEqual([8]);
});

it('hides no photo that was taken and has arrived while a picture is on its way', async () => {
  chat.answer = (path) => {
    if (path !== 'send') return answerWith({ messages: [] });
    // The other way round: the album's picture hangs, and the photo sent after it arrives as
    // message 8.
    return sends().length === 1 ? new Promise(() => {}) : answerWith({ message: { id: 8 } });
  };
  const { attaching } = open();
  const file = new File(['x'], 'photo.jpg');
  void attaching.together.send({ items: [{ file, isVideo: false }], caption: '' }, unprotected);
  // Lets the album's request go out first, as the answers above depend on the order.
  await vi.advanceTimersByTimeAsync(0);
  await attaching.startUpload({ kind: 'image', file, name: 'photo.jpg' });
  const listed = [8, 9].map((id) => aMessage({ id, mine: true, hasImage: true }));
  // Message 8 came from an upload of its own and must stay visible, while 9 may still be the
  // card's picture.
  expect(listed.filter((one) => attaching.isOnItsCard(one)).map(({ id }) => id)).toEqual([9]);
});
