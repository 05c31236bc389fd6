/*
 * Checks when a person handing the phone on is told that something may not have arrived, and what
 * they read on their return. The fake server holds its answers until answerAll lets them go, and
 * fake timers move the waits, so a test can send, make way, pass time and then read the toast
 * cards. The toasts are shared between tests, so whatever one leaves on show has to be taken back.
 */
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { AccountInTest, answerWith, noNetwork } from '../../account/AccountInTest.fixture.ts';
import { sayWhatWasCutOff } from '../../account/visit/sayIfCutOff.ts';
import { unprotected } from '../../conversation/attach/PhotoSendOptions.ts';
import { PicturesInFlight } from '../../conversation/attach/PicturesInFlight.ts';
import { conversation as subject } from '../../conversation/start.ts';
import { ImageCompressor } from '../../media/preparing/ImageCompressor.ts';
import type { FakeAnswer } from '../../network/answering.fixture.ts';
import '../../ui/texts/homeTexts.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { ChatDrafts } from '../ChatDrafts.ts';
import { Outbox } from '../outbox/Outbox.ts';
import { SendsInFlight } from './SendsInFlight.ts';

const conversation = { scope: 'private', peer: 2 } as const;
const staysBehind = ['What you were still sending may not have arrived.'];
const toasts = AppNotifications.instance;

let account: AccountInTest;
/** Answers all that is asked from now on, and what waits for an answer. */
let answerAll: (answer: FakeAnswer) => void;

beforeEach(async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  account = await AccountInTest.start();
  // One promise serves every request, so the first call of answerAll settles them all and a later
  // call changes nothing.
  const later = new Promise<FakeAnswer>((resolve) => (answerAll = resolve));
  account.answer = () => later;
  vi.spyOn(ImageCompressor, 'compressFile').mockImplementation(async (picture) => picture);
  const gone = toasts.hostIsPresent();
  onTestFinished(() => {
    for (const { key } of toasts.cards) toasts.takeBack(key);
    gone();
  });
});

const pass = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000);
const read = () => toasts.cards.map(({ message }) => message);
function makeWay() {
  toasts.somethingWasPressed();
  return subject.makingWay?.unsentWords?.();
}

const file = new File(['x'], 'plan.pdf');
const sends = {
  text: () => {
    const words = { text: 'On my way', reply: null, isPrepared: false, writtenAfter: 0 };
    void Outbox.of(account.visit, conversation).send(words);
  },
  file: () =>
    void SendsInFlight.of(account.visit).begin({ conversation, kind: 'file', file, name: file.name }),
  pictures() {
    const progress = 'waiting' as const;
    const pictures = ['a', 'b'].map((clientKey, place) => ({ file, clientKey, place, progress }));
    const send = { conversation, pictures, caption: '', groupKey: 'g', options: unprotected };
    void PicturesInFlight.of(account.visit).begin(send);
  },
};

it.each<[keyof typeof sends, string[]]>([
  // It goes out by itself.
  ['text', []],
  ['file', ['This may not have arrived: plan.pdf.']],
  ['pictures', ['This may not have arrived: 2 pictures.']],
])(
  'whoever hands the phone on reads that their %s may not have arrived, and again when they are back',
  async (what, whenBack) => {
    sends[what]();
    void makeWay();
    // Just past the 1,000 ms that sayWhatMayStayBehind gives the last tries. Nothing is answered
    // here, so that wait runs out before the card comes up.
    await pass(1.1);
    expect(read()).toEqual(staysBehind);
    // The visit that ends here still has the file among its uploads, so SendsInFlight asks for the
    // card again. The check for its dedupeKey keeps that to one card with a count of 1.
    await account.switchTo('ben');
    await pass(0);
    // The same card, and no second one of the same.
    expect(toasts.cards.map(({ repeatCount }) => repeatCount.value)).toEqual([1]);
    // It leads on to another account, and that one has sent nothing.
    void makeWay();
    await pass(2);
    expect(read()).toEqual(staysBehind);
    for (const { id } of toasts.showing.value) toasts.remove(id);

    sayWhatWasCutOff(account.visit);
    expect(read()).toEqual([]);
    // Once the visit is over, stopping an upload leaves its unfinished record in place, which is
    // how the file can still be named on return.
    await account.switchTo('ada');
    sayWhatWasCutOff(account.visit);
    expect(read()).toEqual(whenBack);
  },
);

it.each(['file', 'pictures'] as const)(
  'says nothing of what whoever looks has seen refused for good: %s',
  async (what) => {
    // Answered before anything is sent, so the refusal is in within the second that passes. While
    // somebody looks, a final refusal drops the file's unfinished record, which leaves nothing to
    // warn of later.
    answerAll({ status: 413 });
    sends[what]();
    await pass(1);
    for (const { key } of toasts.cards) toasts.takeBack(key);
    void makeWay();
    await pass(1.1);
    await account.switchTo('ben');
    await account.switchTo('ada');
    sayWhatWasCutOff(account.visit);
    expect(read()).toEqual([]);
  },
);

it('takes that back once all has arrived, or they would send it twice', async () => {
  for (const send of Object.values(sends)) send();
  void makeWay();
  await pass(1.1);
  expect(read()).toEqual(staysBehind);
  answerAll(answerWith({ id: 7, message: { id: 7 } }));
  // Shorter than the 12 seconds for which an arrived upload waits to be shown. The card goes
  // nonetheless, because landing drops the unfinished record at once and sayWhatMayStayBehind
  // follows those drops.
  await pass(10);
  expect(read()).toEqual([]);
});

it.each<[string, FakeAnswer, string[]]>([
  ['the moment that its last try finds no network', noNetwork, staysBehind],
  ['not at all where it is back in its draft', { status: 502 }, []],
])('says it of a text %s', async (_when, answer, said) => {
  answerAll(answer);
  sends.text();
  await pass(0.1);
  for (const { key } of toasts.cards) toasts.takeBack(key);
  // The answer is already there, so the last try can end without the clock being moved.
  await makeWay();
  await pass(0);
  expect(read()).toEqual(said);
  expect(ChatDrafts.of(account.visit).read(conversation)).toBe(said.length > 0 ? '' : 'On my way');
});
