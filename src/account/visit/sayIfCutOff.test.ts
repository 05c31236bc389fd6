/*
 * Kills the page during several kinds of sending and checks what the next one says about them. The
 * spy on `show` collects the texts in `said` and keeps the options of each call, through which
 * `read` plays the person who has seen the cards. The first test follows one sentence until it is
 * read, the second expects silence after every outcome that was known.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { SendsInFlight } from '../../chat/uploads/SendsInFlight.ts';
import { unprotected } from '../../conversation/attach/PhotoSendOptions.ts';
import { PicturesInFlight } from '../../conversation/attach/PicturesInFlight.ts';
import '../../ui/texts/homeTexts.ts';
import { ImageCompressor } from '../../media/preparing/ImageCompressor.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { AccountInTest, answerWith } from '../AccountInTest.fixture.ts';
import { sayIfCutOff } from './sayIfCutOff.ts';

const conversation = { scope: 'private', peer: 2 } as const;
let account: AccountInTest;
let said: string[];
/** They read all cards that they were shown. */
let read: () => void;

beforeEach(async () => {
  account = await AccountInTest.start();
  said = [];
  const show = vi.spyOn(AppNotifications.instance, 'show').mockImplementation((text) => void said.push(text));
  read = () => {
    // `wasSeen` comes from `untilRead` and drops the stored rows; until it is called they outlive
    // each page.
    for (const [, options] of show.mock.calls) options?.news?.wasSeen?.();
  };
  vi.spyOn(ImageCompressor, 'compressFile').mockImplementation(async (picture) => picture);
});

/** A file, an album and a report. */
function sendAll(work: () => Promise<unknown>) {
  const { visit } = account;
  const file = new File(['x'], 'plan.pdf');
  // Two pictures in one album, so that the sentence has to count them: `2 pictures`, where the
  // file goes by its own name.
  const pictures = ['a', 'b'].map((clientKey, place) => ({
    file,
    clientKey,
    place,
    progress: 'waiting' as const,
  }));
  return Promise.all([
    SendsInFlight.of(visit).begin({ conversation, kind: 'file', file, name: file.name }),
    PicturesInFlight.of(visit).begin({
      conversation,
      pictures,
      caption: '',
      groupKey: 'g',
      options: unprotected,
    }),
    sayIfCutOff(visit, { thing: 'report' }, work),
  ]);
}

it('names in one sentence what ended with a killed page, until they have read it', async () => {
  account.answer = () => new Promise(() => {});
  void sendAll(() => new Promise(() => {}));
  await account.killThePage();
  const sentences = ['This may not have arrived: plan.pdf, 2 pictures, your report.'];
  // The old page still says something here.
  expect(said.splice(0).slice(-1)).toEqual(sentences);
  // Nobody has read the card yet, so the rows are still stored and the same sentence is due again.
  await account.killThePage();
  expect(said.splice(0)).toEqual(sentences);
  read();
  await account.killThePage();
  expect(said).toEqual([]);
});

it('says nothing of what has arrived, was refused, or was stopped', async () => {
  account.answer = () => answerWith({ message: { id: 7 }, id: 7 });
  await sendAll(async () => {});
  // A refusal passes through to the caller, and the `finally` in `sayIfCutOff` drops the row all
  // the same.
  await expect(
    sayIfCutOff(account.visit, { thing: 'report' }, () => Promise.reject(new Error())),
  ).rejects.toThrow();
  account.answer = () => new Promise(() => {});
  const sends = SendsInFlight.of(account.visit);
  void sends.begin({ conversation, kind: 'voice', file: new File(['x'], 'a.m4a'), name: 'a.m4a' });
  // The server never answers here, so it is the stop that must leave nothing to report.
  for (const { id } of sends.uploads.value) sends.stop(id);
  said = [];
  await account.killThePage();
  expect(said).toEqual([]);
});
