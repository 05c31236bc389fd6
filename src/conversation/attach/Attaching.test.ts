/*
 * Checks how attachments leave a conversation: pictures and videos sent together, single uploads,
 * places, cards and voice notes. Each test opens a thread on a server fixture, replaces the
 * service's sending methods, and then reads three things: the requests made, the toasts shown and
 * the state of the composer. Many cases turn on timing, so answers are held back or the clock is
 * moved by hand while the conversation is left, the account ends or a right changes. Client keys
 * show whether a repeated send counts as the same one.
 */
import { firstValueFrom, Subject } from 'rxjs';
import { describe, expect, it, vi } from 'vitest';
import { AppPermissions, type Capability } from '../../account/rights/AppPermissions.ts';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { sayWhatWasCutOff } from '../../account/visit/sayIfCutOff.ts';
import { BlockedUsers } from '../../chat/BlockedUsers.ts';
import type { ChatFailure, ChatResult } from '../../chat/ChatResult.ts';
import { CustomerChatService } from '../../chat/CustomerChatService.ts';
import { LivePlaceKeeper } from '../../chat/LivePlaceKeeper.ts';
import { Outbox } from '../../chat/outbox/Outbox.ts';
import { ImageSendOutcome } from '../../chat/uploads/ImageSendOutcome.ts';
import { PendingAttachment } from '../../chat/uploads/PendingAttachment.ts';
import { chooseFiles } from '../../host/files/chooseFiles.ts';
import { LocationInTest } from '../../host/LocationInTest.fixture.ts';
import { ImageCompressor } from '../../media/preparing/ImageCompressor.ts';
import { VideoForSending } from '../../media/preparing/VideoForSending.ts';
import { aMessage } from '../../messages/ChatMessage.fixture.ts';
import { livePlaceFrom } from '../../messages/LivePlace.ts';
import { readPeerCard } from '../../messages/PeerCard.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { openModals } from '../../ui/layout/modals.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import type { ChatThread, ThreadInputs } from '../thread/ChatThread.ts';
import { answered, threadsInTest } from '../thread/threadsInTest.fixture.ts';
import type { Attaching } from './Attaching.ts';
import { unprotected } from './PhotoSendOptions.ts';
import { standsInFor } from './SendOnItsWay.ts';

// Without a factory each function of the module becomes an empty mock, so no file dialog opens; a
// test that needs chosen files queues them itself.
vi.mock('../../host/files/chooseFiles.ts');

/**
 * The content is only zeros: name, size and the identity of the file are what the tests look at.
 */
const picture = (name = 'a.jpg', bytes = 3) => ({
  file: new File([new Uint8Array(bytes)], name),
  isVideo: false,
});
const video = (name = 'a.mp4') => ({ ...picture(name), isVideo: true });
const offline = { ok: false, error: 'offline' } as const;
const noLine = "Couldn't reach the server. Check your connection and try again.";

/**
 * Opens a thread with the given rights turned off and the sending methods replaced. The
 * replacements are in place before the thread opens, so nothing it does on opening can get past
 * them. They accept everything by default; a test overrides the answers it cares about.
 */
async function opened(inputs: Partial<ThreadInputs> = {}, refused: Capability[] = []) {
  const { open, server } = await threadsInTest();
  void AppPermissions.store(prefs(), Object.fromEntries(refused.map((right) => [right, false])));
  await answered();
  // Gives back the same file, so a test can compare what was sent with what was picked by
  // identity.
  vi.spyOn(ImageCompressor, 'compressFile').mockImplementation(async (picture) => picture);
  // Preparing a video fails throughout these tests, and the video is still expected to be
  // uploaded.
  vi.spyOn(VideoForSending, 'prepare').mockRejectedValue(new Error('No encoder'));
  const service = CustomerChatService.prototype;
  const images = vi.spyOn(service, 'sendImage').mockResolvedValue({ ok: true });
  const uploads = vi.spyOn(service, 'sendAttachment').mockResolvedValue({ ok: true, messageId: 9 });
  // The toasts are read from the first argument of this method, and nothing is drawn.
  const shown = vi.spyOn(AppNotifications.instance, 'show').mockImplementation(() => {});
  const thread = open(inputs);
  await answered();
  return {
    ...{ thread, server, service, images, uploads, attaching: thread.attaching },
    together: thread.attaching.together,
    toasts: () => shown.mock.calls.map(([words]) => words),
    sent: () => images.mock.calls.map(([, image]) => image),
    uploaded: () => uploads.mock.calls.map(([upload]) => upload),
  };
}

describe('a send of pictures and videos', () => {
  // One video and eleven pictures make twelve items. The first ten are the video and nine
  // pictures, so two are left out; the nine bodies are the caption and eight empty ones. The
  // caption goes to the first picture although a video stands before it.
  it('is one album of ten at most, with the caption on its first picture and nothing that disappears', async () => {
    const { together, sent, uploaded, toasts, thread } = await opened();
    const items = [video(), ...Array.from({ length: 11 }, () => picture())];
    await together.send({ items, caption: 'Hut' }, { ...unprotected, viewOnce: true, allowSave: false });

    expect(sent().map(({ body }) => body)).toEqual(['Hut', ...Array(8).fill('')]);
    const groupKey = sent()[0]?.groupKey;
    expect(groupKey).toMatch(/^s\w+-\w+$/);
    // View once was asked for and is dropped in an album, while the ban on saving is kept.
    for (const one of sent()) expect(one).toMatchObject({ groupKey, viewOnce: false, allowSave: false });
    expect(uploaded()).toMatchObject([{ kind: 'video', groupKey, body: '' }]);
    expect(toasts()).toEqual(['Up to 10 pictures in one send. The rest were left out.']);
    expect([together.cards.value, thread.writing.state.value.sending]).toEqual([[], false]);
  });

  // With the picture gone, the caption moves to the first video that does go, so the words are not
  // lost with the refused kind.
  it('goes without the kind that is turned off, and says so', async () => {
    const { together, sent, uploaded, thread } = await opened({}, ['send_image']);
    await together.send({ items: [picture(), video(), video()], caption: 'Ford' }, unprotected);
    expect([sent(), uploaded().map(({ body }) => body)]).toEqual([[], ['Ford', '']]);
    expect(thread.writing.state.value.error).toBe('Sending pictures is turned off for your account.');
  });

  // The caption travels with picture 0. If that one is refused, its second try still carries
  // 'Hut'; if picture 1 is refused, the caption has already arrived and the second try has an
  // empty body.
  it.each([
    [0, 'Hut'],
    [1, ''],
  ])('keeps refused picture %i for another try, with a caption that has not gone', async (place, body) => {
    const { together, images, sent } = await opened();
    const items = [picture('a'), picture('b'), picture('c')];
    images.mockImplementation(async (_, { picture }) =>
      picture === items[place]?.file ? ImageSendOutcome.fail('network') : { ok: true },
    );
    await together.send({ items, caption: 'Hut' }, unprotected);
    const [card = expect.fail('It has no card.')] = together.cards.value;
    expect(card).toMatchObject({ pictures: [{ place, progress: 'refused' }] });

    // Kept to compare with the second try: the same key must be sent again, so that one picture is
    // not taken for two.
    const { clientKey } = sent()[place] ?? expect.fail('It was not sent.');
    images.mockClear().mockResolvedValue({ ok: true });
    // The right may come back.
    void AppPermissions.store(prefs(), { send_image: false });
    // While the right is off, another try makes no request and leaves the card as it was.
    await together.sendTheRestAgain(card);
    expect([sent(), together.cards.value]).toEqual([[], [card]]);
    void AppPermissions.store(prefs(), { send_image: true });
    // Two presses at once must lead to one request. The picture now goes alone, hence the empty
    // group key.
    await Promise.all([together.sendTheRestAgain(card), together.sendTheRestAgain(card)]);
    expect(sent()).toMatchObject([{ body, clientKey, groupKey: '' }]);
    expect(sent()[0]?.picture).toBe(items[place]?.file);
    expect(together.cards.value).toEqual([]);
  });

  it('waits as long as it is told, up to 20 seconds, and gives up at the third try', async () => {
    const { together, images, toasts } = await opened();
    images.mockResolvedValue(ImageSendOutcome.fail('tooFast'));
    images.mockResolvedValueOnce(ImageSendOutcome.fail('tooFast', { waitFor: 60 }));
    void together.send({ items: [picture()], caption: '' }, unprotected);
    const tries = [];
    // The first answer asks for 60 seconds, but the wait is cut to 20: nothing at 19,999 ms, the
    // second try one millisecond later. That answer names no time, so the third try follows after
    // 4 seconds, at 3,999 plus 1. Another minute brings no fourth.
    for (const ms of [19_999, 1, 3999, 1, 60_000]) {
      await vi.advanceTimersByTimeAsync(ms);
      tries.push(images.mock.calls.length);
    }
    expect(tries).toEqual([1, 2, 2, 3, 3]);
    expect(toasts()).toEqual([expect.stringContaining('asks for a moment between messages')]);
  });

  // The thread is closed right after the send began. The first video fails and the second is still
  // uploaded, and both the unreadable picture and the lost video are told by toast, as the
  // composer is no longer there to tell it.
  it('goes on when the conversation is left, and still tells what was refused', async () => {
    const { together, thread, images, uploads, uploaded, toasts } = await opened();
    images.mockResolvedValue(ImageSendOutcome.fail('badImage'));
    uploads.mockResolvedValueOnce(offline);
    const going = together.send({ items: [picture(), video('one'), video('two')], caption: '' }, unprotected);
    thread.close();
    await going;
    expect(uploaded().map(({ name }) => name)).toEqual(['one', 'two']);
    expect(toasts()).toEqual([
      "That picture couldn't be read. Try a different one.",
      `Video not sent. ${noLine}`,
    ]);
  });

  it('says so when it ends with the account', async () => {
    const { together, thread, images, toasts } = await opened();
    // The account ends while the first picture is under way. One general sentence is expected in
    // place of a network failure for each picture.
    images.mockImplementation(async () => {
      thread.visit.end();
      return ImageSendOutcome.fail('network');
    });
    await together.send({ items: [picture(), picture()], caption: '' }, unprotected);
    expect(toasts()).toEqual(['What you were still sending may not have arrived.']);
  });

  // While a picture is on its way, the list may already hold it, and showing both would double it.
  // Of the four listed messages, 1 was there before the send, 3 is somebody else's and 4 belongs
  // to another group, so only 2 is covered, and only by the first card.
  it('stands in for its own pictures only, while it goes', async () => {
    const { together, thread, server, images } = await opened();
    const earlier = aMessage({ id: 1, mine: true, hasImage: true });
    server.says = [earlier];
    await thread.loading.refresh();
    // An answer that never comes keeps both cards in place for the comparison.
    images.mockReturnValue(new Promise(() => {}));
    for (const name of ['first', 'next'])
      void together.send({ items: [picture(name)], caption: '' }, unprotected);
    await answered();
    const listed = [
      earlier,
      { ...earlier, id: 2 },
      { ...earlier, id: 3, mine: false },
      { ...earlier, id: 4, groupKey: 'x' },
    ];
    const [first, next] = together.cards.value.map((card) => listed.filter((one) => standsInFor(card, one)));
    expect([first?.map(({ id }) => id), next]).toEqual([[2], []]);
  });

  it('lets the next pictures wait with a card of their own, and a video keep nobody from writing', async () => {
    const { attaching, together, thread, images, uploads, sent } = await opened();
    const marks = () => together.cards.value.map(({ pictures }) => pictures.map(({ progress }) => progress));
    // The promise's function runs at once, so this already holds the real resolver when the send
    // starts.
    let arrive = (_: { ok: true }) => {};
    images.mockReturnValueOnce(new Promise((resolve) => (arrive = resolve)));
    uploads.mockReturnValue(new Promise(() => {}));
    void together.send({ items: [picture(), video()], caption: '' }, unprotected);
    const pasted = attaching.sendPasted([picture('pasted').file, picture('beside').file]);
    await answered();
    // The first card counts its picture alone, since the video is no part of it. The pasted pair
    // has its own waiting card, and only one picture has been requested so far.
    expect([marks(), sent().length]).toEqual([[['going'], ['waiting', 'waiting']], 1]);
    arrive({ ok: true });
    await pasted;
    // All three pictures have gone although the video's upload never ends, and the composer is
    // free again.
    expect([marks(), sent().length, uploads.mock.calls.length]).toEqual([[], 3, 1]);
    expect(thread.writing.state.value.sending).toBe(false);
  });
});

// The limit is set to 1 MB and the file has 1,200,000 bytes, which the message rounds up to 2 MB.
// The paste and the first replacement are stopped before any request; the second replacement has 3
// bytes and reaches the service, whose refusal gives the third toast.
it('refuses a picture over the limit without a request, also as a replacement', async () => {
  const { thread, attaching, images, service, toasts } = await opened();
  void prefs().setIntValue('upload_limit_mb', 1);
  await answered();
  const replaces = vi
    .spyOn(service, 'replacePhotoForOutcome')
    .mockResolvedValue(ImageSendOutcome.fail('unknown'));
  const { file } = picture('large.jpg', 1_200_000);
  await attaching.sendPasted([file]);
  vi.mocked(chooseFiles).mockResolvedValueOnce([file]).mockResolvedValueOnce([picture().file]);
  const mine = aMessage({ id: 5, mine: true, hasImage: true });
  await thread.actions.doWithMessage(mine, 'edit');
  await thread.actions.doWithMessage(mine, 'edit');

  const tooLarge = 'You can send up to 1 MB. This picture is 2 MB.';
  expect(toasts()).toEqual([tooLarge, tooLarge, 'Could not replace the picture']);
  expect([images.mock.calls.length, replaces.mock.calls.map(([id]) => id)]).toEqual([0, [5]]);
});

// With reading turned off, no message appears in a list to show that a send arrived, so success is
// told as well as failure.
it('tells somebody who may not read what came of each send', async () => {
  const { attaching, uploads, toasts } = await opened({ mayRead: false });
  const { file } = picture();
  await attaching.sendPasted([file]);
  await attaching.sendPicked({ kind: 'file', file });
  uploads.mockResolvedValue(offline);
  await attaching.sendPicked({ kind: 'file', file });
  expect(toasts()).toEqual(['Picture sent', 'File sent', `File not sent. ${noLine}`]);
});

// The message is listed while its upload is still unanswered, so for a moment both exist. The
// server then goes offline, which means the bubble can only be cleared by matching message id 9
// against the list that is already loaded.
it('lets an upload give way to its message, also when that was listed first', async () => {
  const { attaching, thread, server, uploads } = await opened();
  uploads.mockImplementation(async () => {
    server.says = [aMessage({ id: 9, mine: true })];
    await thread.loading.refresh();
    expect(attaching.uploads.value).toHaveLength(1);
    server.says = { kind: 'offline' };
    return { ok: true, messageId: 9 };
  });
  await attaching.sendPicked({ kind: 'file', file: picture().file });
  expect(attaching.uploads.value).toEqual([]);
});

// Zero seconds is a plain place and 900 a live one, and the same refusal has different words for
// each. Every reason is checked twice: in the composer while the thread is open, and as a toast
// when it was closed before the answer.
it.each<[number, ChatFailure, string]>([
  [0, { kind: 'refused', why: 'forbidden' }, 'Sending a place is turned off for your account.'],
  [900, { kind: 'refused', why: 'forbidden' }, 'Sharing where you are is turned off for your account.'],
  [0, { kind: 'refused', why: 'restricted' }, 'while your warning is in force'],
  [0, { kind: 'refused', why: 'notTheirs' }, 'You have been moved'],
  [0, { kind: 'refused', why: 'theyAreBlocked' }, 'You have blocked this person.'],
  [0, { kind: 'offline' }, 'That could not be sent. Try again in a moment.'],
])('says why a place for %i seconds did not go: %o', async (forSeconds, result, words) => {
  const { attaching, thread, service, toasts } = await opened();
  vi.spyOn(service, 'sendKind').mockResolvedValue(result);
  const send = () =>
    attaching.sendPicked({
      kind: 'place',
      place: { latitude: 47, longitude: 11, forSeconds, isPicked: false },
    });
  await send();
  expect(thread.writing.state.value.error).toContain(words);
  const going = send();
  thread.close();
  await going;
  expect(toasts()).toEqual([expect.stringContaining(words)]);
});

// A note of the send has to exist before its answer, or a page killed in between would leave no
// trace. A new visit built from the same account plays the next start. Once the answer is in, a
// further start must add no toast.
it('lets the next start name a place and a card over which the page was killed', async () => {
  const { attaching, thread, service, toasts } = await opened();
  let answer = (_result: ChatResult<number>) => {};
  // Each send puts its resolver here, so the test decides when the answer comes.
  vi.spyOn(service, 'sendKind').mockImplementation(() => new Promise((resolve) => (answer = resolve)));
  const card = readPeerCard({ user_id: 12, display_name: 'Mei' }) ?? expect.fail();
  const place = { latitude: 47, longitude: 11, forSeconds: 0, isPicked: true };
  const sends = [
    [{ kind: 'card', card }, "This may not have arrived: a colleague's card."],
    [{ kind: 'place', place }, 'This may not have arrived: a place.'],
  ] as const;
  for (const [picked, words] of sends) {
    const sending = attaching.sendPicked(picked);
    await answered();
    sayWhatWasCutOff(new AccountVisit(thread.visit));
    expect(toasts().at(-1)).toBe(words);
    answer({ kind: 'ok', value: 7 });
    await sending;
    const said = toasts().length;
    sayWhatWasCutOff(new AccountVisit(thread.visit));
    expect(toasts()).toHaveLength(said);
  }
});

// The first picture is held back, and an upload ends only when it is aborted. That leaves two
// videos and a picture open, then two videos once the picture has arrived.
it('lets the next start name a send’s videos once, also those whose turn had not come when the page or the account went', async () => {
  const { together, thread, images, uploads, toasts } = await opened();
  let arrive = (_: { ok: true }) => {};
  images.mockReturnValueOnce(new Promise((resolve) => (arrive = resolve)));
  uploads.mockImplementation(
    (_, watch) =>
      new Promise((resolve) =>
        watch?.signal?.addEventListener('abort', () => resolve({ ok: false, error: 'cancelled' })),
      ),
  );
  const saidLast = async () => {
    await answered();
    sayWhatWasCutOff(new AccountVisit(thread.visit));
    return toasts().at(-1);
  };
  void together.send({ items: [video(), picture(), video()], caption: '' }, unprotected);
  expect(await saidLast()).toContain(': 2 videos, a picture.');
  arrive({ ok: true });
  expect(await saidLast()).toContain(': 2 videos.');
  // The second video is named in the sentence although its request has not been made.
  expect(uploads).toHaveBeenCalledTimes(1);
  // The next person has read only that something stays behind.
  thread.visit.end();
  expect(await saidLast()).toContain(': 2 videos.');
});

// The number is how many toasts are expected. The composer holds the sentence in all three cases;
// a toast is added only where the person cannot see the composer.
it.each<[string, (thread: ChatThread) => void, number]>([
  ['in the composer alone to somebody who has it before their eyes', () => {}, 0],
  ['by a toast under a call', (thread) => thread.inFront.next(false), 1],
  ['by a toast after the conversation was left', (thread) => thread.close(), 1],
])('says that a place was not sent %s', async (_, goAway, told) => {
  const { attaching, thread, service, toasts } = await opened();
  vi.spyOn(service, 'sendKind').mockResolvedValue({ kind: 'offline' });
  const place = { latitude: 47, longitude: 11, forSeconds: 0, isPicked: true };
  const sending = attaching.sendPicked({ kind: 'place', place });
  goAway(thread);
  await sending;
  const words = 'That could not be sent. Try again in a moment.';
  expect([thread.writing.state.value.error, toasts()]).toEqual([words, Array(told).fill(words)]);
});

// Leaving the thread must not end the share, because the send belongs to the visit. Ten seconds
// after the answer the keeper has reported message 7 once, with its point.
it('keeps a live place moving although the conversation was left before the answer', async () => {
  const { attaching, thread, service } = await opened();
  const place = { latitude: 47, longitude: 11 };
  vi.spyOn(service, 'sendKind').mockResolvedValue({ kind: 'ok', value: 7 });
  new LocationInTest().now = place;
  const reports = vi.spyOn(service, 'stillSharing').mockResolvedValue({ kind: 'offline' });
  const going = attaching.sendPicked({
    kind: 'place',
    place: { ...place, forSeconds: 900, isPicked: false },
  });
  thread.close();
  await going;
  await vi.advanceTimersByTimeAsync(10_000);
  expect(reports.mock.calls).toEqual([[7, 47, 11]]);
});

// The block happens inside the request, after the place has left and before its id is known. The
// id must then be used to end the share: one stop for 7 and no report.
it('moves no live place for somebody who was blocked before the answer', async () => {
  const { attaching, thread, service } = await opened({ conversation: { scope: 'private', peer: 12 } });
  const place = { latitude: 47, longitude: 11 };
  vi.spyOn(service, 'sendKind').mockImplementation(async () => {
    BlockedUsers.of(thread.visit).letNobodyFollow([12]);
    return { kind: 'ok', value: 7 };
  });
  new LocationInTest().now = place;
  const reports = vi.spyOn(service, 'stillSharing');
  const ends = vi.spyOn(service, 'stopSharing').mockResolvedValue({ kind: 'ok', value: undefined });
  await attaching.sendPicked({ kind: 'place', place: { ...place, forSeconds: 900, isPicked: false } });
  await vi.advanceTimersByTimeAsync(10_000);
  expect([reports.mock.calls, ends.mock.calls]).toEqual([[], [[7]]]);
});

// The lost answer would have brought the message id, without which nothing can be reported. Once
// the thread lists a live place of one's own, its id 7 is taken from there and the reports begin.
it('moves a live place whose answer was lost, as soon as the conversation lists it', async () => {
  const { attaching, thread, service, server } = await opened();
  const place = { latitude: 47, longitude: 11 };
  vi.spyOn(service, 'sendKind').mockResolvedValue({ kind: 'offline', mayHaveArrived: true });
  new LocationInTest().now = place;
  const reports = vi.spyOn(service, 'stillSharing').mockResolvedValue({ kind: 'ok', value: true });
  await attaching.sendPicked({ kind: 'place', place: { ...place, forSeconds: 900, isPicked: false } });
  const liveLocation = livePlaceFrom({ sharing: true, seconds_left: 895, ...place });
  server.says = [aMessage({ id: 7, mine: true, liveLocation })];
  await thread.loading.refresh();
  await vi.advanceTimersByTimeAsync(10_000);
  expect(reports.mock.calls).toEqual([[7, 47, 11]]);
});

// The device has found itself somewhere else at each try.
it.each([
  // They may have gone on.
  ['Where they are', { forSeconds: 0, isPicked: false }, 'once for a minute', [0, 0, 2]],
  ['A live place', { forSeconds: 900, isPicked: false }, 'once', [0, 0, 0]],
  ['A point on the map', { forSeconds: 0, isPicked: true }, 'each time', [0, 1, 2]],
])('%s arrives %s when it is sent again after a lost answer', async (_, how, _times, sameAs) => {
  // The three tries are at 11, at 11.0001 at once, and at 11.01 a minute later.
  const { attaching, service, thread } = await opened();
  const sends = vi.spyOn(service, 'sendKind').mockResolvedValue({ kind: 'offline', mayHaveArrived: true });
  for (const [longitude, after] of [
    [11, 0],
    [11.0001, 0],
    [11.01, 60_000],
  ] as const) {
    vi.advanceTimersByTime(after);
    await attaching.sendPicked({ kind: 'place', place: { latitude: 47, longitude, ...how } });
  }
  const keys = sends.mock.calls.map(([, { clientKey }]) => clientKey);
  // Each key is replaced by the index of the first try that used it. So 0, 0, 2 means that the
  // second try repeated the first and the third was new, 0, 0, 0 that all were one send, and 0, 1,
  // 2 that each was its own.
  expect(keys.map((key) => keys.indexOf(key))).toEqual(sameAs);
  const promises = how.forSeconds > 0;
  expect(thread.writing.state.value.error).toMatch(promises ? /not arrive twice/ : /has not said whether/);
});

// A picked point and the person's own position mean different things, so the second send must get
// a new key although the answer to the first was lost.
it('takes where somebody is for no second try of a point that they have picked', async () => {
  const { attaching, service } = await opened();
  const sends = vi.spyOn(service, 'sendKind').mockResolvedValue({ kind: 'offline', mayHaveArrived: true });
  for (const [longitude, isPicked] of [
    [12, true],
    [11, false],
  ] as const) {
    const place = { latitude: 47, longitude, forSeconds: 0, isPicked };
    await attaching.sendPicked({ kind: 'place', place });
  }
  const [point, place] = sends.mock.calls.map(([, { clientKey }]) => clientKey);
  expect(place).not.toBe(point);
});

// After a lost answer a live place normally keeps its key. Here the first share was listed and
// then stopped, so reusing the key would point at a share that is over; the same place must start
// with a new one.
it('begins a new live place after one that was stopped, though the answer to that had been lost', async () => {
  const { attaching, thread, service, server } = await opened();
  const place = { latitude: 47, longitude: 11, forSeconds: 900, isPicked: false };
  const sends = vi.spyOn(service, 'sendKind').mockResolvedValue({ kind: 'offline', mayHaveArrived: true });
  vi.spyOn(service, 'stopSharing').mockResolvedValue({ kind: 'ok', value: undefined });
  await attaching.sendPicked({ kind: 'place', place });
  const liveLocation = livePlaceFrom({ sharing: true, seconds_left: 895, ...place });
  server.says = [aMessage({ id: 7, mine: true, liveLocation })];
  await thread.loading.refresh();
  await LivePlaceKeeper.of(thread.visit).stop([7]);
  vi.advanceTimersByTime(1000);
  await attaching.sendPicked({ kind: 'place', place });
  const [first, next] = sends.mock.calls.map(([, { clientKey }]) => clientKey);
  expect(next).not.toBe(first);
});

it('sends no live place that was ended before it left, as for somebody who was blocked', async () => {
  const { attaching, service, thread } = await opened({ conversation: { scope: 'private', peer: 2 } });
  const sends = vi.spyOn(service, 'sendKind');
  // Holds the send at the point where it waits for earlier lines. The person is blocked in that
  // gap, and only then is the send let go.
  const linesBefore = new Subject<undefined>();
  vi.spyOn(Outbox.prototype, 'sendWhatWaits').mockReturnValue(firstValueFrom(linesBefore));
  vi.spyOn(service, 'block').mockResolvedValue({ kind: 'ok', value: undefined });
  const place = { latitude: 47, longitude: 11, forSeconds: 900, isPicked: false };
  const sending = attaching.sendPicked({ kind: 'place', place });
  await BlockedUsers.of(thread.visit).block(2);
  linesBefore.next(undefined);
  await sending;
  // No request and no error: the person ended it themselves, so there is no failure to report.
  expect([sends.mock.calls, thread.writing.state.value.error]).toEqual([[], null]);
  expect(LivePlaceKeeper.of(thread.visit).isSharing).toBe(false);
});

// A send without an answer may have arrived. A later try that finds no network proves nothing
// about the first, so the careful wording has to outlast it.
describe('what may have arrived is not said to be missing after a second try without a network', () => {
  const comesOnce = 'No answer came. Try again: it will not arrive twice.';

  it('be it a voice note', async () => {
    const { attaching, thread, uploads, toasts } = await opened();
    // The plain network failure is the standing answer; the one queued after it is used first.
    uploads.mockResolvedValue(offline);
    uploads.mockResolvedValueOnce({ ok: false, error: 'unanswered' });
    await attaching.startUpload({ ...picture(), kind: 'voice', name: 'a.webm' });
    const upload = () => attaching.uploads.value[0] ?? expect.fail('It has no bubble.');
    await attaching.tryAgain(upload());
    expect(PendingAttachment.message(upload())).toBe(comesOnce);
    const again = attaching.tryAgain(upload());
    thread.close();
    await again;
    expect(toasts()).toEqual(['Voice message may not have been sent.']);
  });

  it('be it a picture', async () => {
    const { together, images, toasts } = await opened();
    images.mockResolvedValue(ImageSendOutcome.fail('network'));
    images.mockResolvedValueOnce(ImageSendOutcome.fail('unanswered'));
    await together.send({ items: [picture()], caption: '' }, unprotected);
    const card = () => together.cards.value[0] ?? expect.fail('It has no card.');
    // One send and two more tries give three toasts with the same careful words, and the card
    // still holds the first failure, not the later one.
    for (let tries = 0; tries < 2; tries++) await together.sendTheRestAgain(card());
    expect(toasts()).toEqual([comesOnce, comesOnce, comesOnce]);
    expect(card().pictures).toMatchObject([{ failure: { error: 'unanswered' } }]);
  });
});

/**
 * One entry for each way to attach; the tests below run for all of them, as a place, a picture and
 * a voice note take different paths to the server.
 */
const attachments: [string, (attaching: Attaching) => Promise<void>][] = [
  [
    'a place',
    (attaching) => {
      const place = { latitude: 47, longitude: 11, forSeconds: 0, isPicked: true };
      return attaching.sendPicked({ kind: 'place', place });
    },
  ],
  ['a picture', ({ together }) => together.send({ items: [picture()], caption: '' }, unprotected)],
  ['a voice note', (attaching) => attaching.startUpload({ ...picture(), kind: 'voice', name: 'a.webm' })],
];

describe.each(attachments)('%s', (_, attach) => {
  // Writes two lines, attaches something, writes a third, and gives back what arrived in the order
  // of arrival. The first line always succeeds; the given answer applies from the second on.
  async function betweenLines(answer: ChatResult) {
    const { thread, service, images, uploads, attaching } = await opened();
    const arrived: string[] = [];
    vi.spyOn(service, 'send').mockImplementation(async (_conversation, { text }) => {
      const result = arrived.length === 0 ? ({ kind: 'ok', value: undefined } as const) : answer;
      if (result.kind === 'ok') arrived.push(text);
      return result;
    });
    const kinds = vi.spyOn(service, 'sendKind').mockResolvedValue({ kind: 'ok', value: 8 });
    // One answer serves three methods with different results: sendKind is read by kind and value,
    // the other two by ok, and an upload also by its message id.
    for (const spy of [kinds, images, uploads])
      spy.mockImplementation(async () => {
        arrived.push('it');
        return { kind: 'ok', ok: true, value: 8, messageId: 8 };
      });
    const write = (text: string) => {
      thread.writing.text.set(text);
      void thread.writing.send();
    };
    for (const line of ['This is the one', 'who knows the way:']) write(line);
    await answered();
    // Not awaited, so that the last line is written while the attachment may still be waiting its
    // turn.
    void attach(attaching);
    write('Call her');
    await vi.advanceTimersByTimeAsync(4000);
    return arrived;
  }

  it('goes between the lines that were written before and after it', async () => {
    const arrived = await betweenLines({ kind: 'ok', value: undefined });
    expect(arrived).toEqual(['This is the one', 'who knows the way:', 'it', 'Call her']);
  });

  // The second line is held up by its answer and does not arrive. The attachment must go all the
  // same, and 'Call her' stays behind with the line before it.
  it.each<[string, ChatResult]>([
    ['the network', { kind: 'offline' }],
    ['the server', { kind: 'unavailable', cooldownSeconds: 20 }],
  ])('does not wait for lines that wait for %s', async (_what, answer) => {
    expect(await betweenLines(answer)).toEqual(['This is the one', 'it']);
  });
});

// All four rights that would leave something to attach are off. The clock is not moved between the
// two presses, so the second falls within the four seconds and adds no toast.
it('says once in four seconds that nothing may be attached, and opens nothing', async () => {
  const { attaching, toasts } = await opened({}, ['send_image', 'send_video', 'send_file', 'chat_send_text']);
  await attaching.attach();
  await attaching.attach();
  expect(toasts()).toEqual([expect.stringContaining('Your manager has turned off sending pictures')]);
  expect(openModals.value).toEqual([]);
});
