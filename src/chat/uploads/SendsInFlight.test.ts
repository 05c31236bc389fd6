import axios, { type InternalAxiosRequestConfig } from 'axios';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { AccountInTest, answerWith, noNetwork } from '../../account/AccountInTest.fixture.ts';
import { AppPermissions } from '../../account/rights/AppPermissions.ts';
import { AppPermissionsController } from '../../account/rights/AppPermissionsController.ts';
import { ImageCompressor } from '../../media/preparing/ImageCompressor.ts';
import { type Preparation, VideoForSending } from '../../media/preparing/VideoForSending.ts';
import { answering } from '../../network/answering.fixture.ts';
import { SystemNotices } from '../../notifications/SystemNotices.ts';
import { memoryFiles } from '../../storage/memoryFiles.fixture.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { CustomerChatService } from '../CustomerChatService.ts';
import { pictureSendErrorMessage } from './ImageSendOutcome.ts';
import { PendingAttachment } from './PendingAttachment.ts';
import { SendsInFlight } from './SendsInFlight.ts';

let chat: AccountInTest;
let sends: SendsInFlight;
/**
 * The stored copies of files, held in memory, so that a test can see what is left behind.
 */
let kept: Map<string, File>;
/** The notices that show, by their "Stop", with what they say in place of numbers. */
const notices = new Map<string | undefined, string | undefined>();

// The account comes first, because the sends belong to its visit. The notices are kept in one map
// for all tests and have to be emptied by hand.
beforeEach(async () => {
  chat = await AccountInTest.start();
  chat.answer = () => answerWith({ message: { id: '77' } });
  sends = SendsInFlight.of(chat.visit);
  kept = memoryFiles();
  notices.clear();
  // Map.set returns the map, so Boolean makes this true: the notice counts as shown.
  vi.spyOn(SystemNotices.instance, 'sending').mockImplementation(async (_file, _key, transfer) =>
    Boolean(notices.set(transfer?.stopWith, transfer?.saying)),
  );
  vi.spyOn(SystemNotices.instance, 'sent').mockImplementation(
    async (id) => void notices.delete(`send-stop:${id}`),
  );
});
// The spies sit on objects that outlive a test, such as SystemNotices.instance, and would
// otherwise leak into the next one.
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const conversation = { scope: 'channel', channelId: '11' } as const;
const aFile = { conversation, kind: 'file', name: 'plan.pdf', file: new Blob(['plan']) } as const;
const aVideo = { ...aFile, kind: 'video', name: 'walk.mov' } as const;
/**
 * Gives the words that a person would read, or an empty string when the picture was sent. This
 * goes through CustomerChatService and not through sends.begin, so no upload is listed for it.
 */
async function sendsPicture(picture: Blob = aFile.file): Promise<string> {
  const terms = { allowSave: true, allowScreenshot: true, viewOnce: false, ttlSeconds: 0 };
  const image = { ...terms, picture, body: '', clientKey: '', groupKey: '' };
  const outcome = await new CustomerChatService(chat.visit).sendImage(conversation, image);
  return outcome.ok ? '' : pictureSendErrorMessage(outcome);
}
async function replacesPicture(): Promise<string> {
  const outcome = await new CustomerChatService(chat.visit).replacePhotoForOutcome(7, aFile.file);
  return outcome.ok ? '' : pictureSendErrorMessage(outcome);
}
const ids = () => sends.uploads.value.map(({ id }) => id);

/** Preparations that end when the test says so, or when they are stopped. */
function heldPreparations() {
  // One entry for each preparation that has really begun, in order. Its length therefore shows how
  // many have had their turn.
  const held: (Preparation & { finish(): void })[] = [];
  const shrunk = { file: new Blob(['sh']), shrunk: true, width: 4, height: 2, durationMs: 900 };
  vi.spyOn(VideoForSending, 'prepare').mockImplementation(
    (_file, preparation) =>
      new Promise((resolve) => {
        const finish = () => resolve({ ...shrunk, poster: new Blob(['p']), small: new Blob(['s']) });
        // A stopped preparation resolves too, as if it had finished; the code under test has to
        // notice the abort by itself.
        preparation.signal.addEventListener('abort', finish);
        held.push({ ...preparation, finish });
      }),
  );
  return held;
}

it('keeps what has arrived until its message is shown, and 12 seconds at most', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const landed = vi.fn();
  sends.landed.subscribe(landed);
  await sends.begin(aFile);
  // An upload that has arrived stays in the list at full progress, so that it doesn't vanish
  // before its message appears.
  expect(sends.inConversation(conversation).map(PendingAttachment.progress)).toEqual([1]);
  expect(sends.inConversation({ ...conversation, channelId: '12' })).toEqual([]);
  // The server named the message 77, so seeing 76 must leave the entry alone. Its notice is gone
  // already, since that ends with the arrival.
  sends.seen([76]);
  expect([ids().length, notices.size]).toEqual([1, 0]);
  sends.seen([77]);
  expect(ids()).toEqual([]);

  await sends.begin(aFile);
  // Nobody reports this one as seen; the 12 seconds alone must remove it.
  vi.advanceTimersByTime(12_000);
  // Without a message id there is nothing to wait for, so the entry goes at once. It still counts
  // as landed, which makes three.
  chat.answer = () => answerWith({});
  await sends.begin(aFile);
  expect(ids()).toEqual([]);
  expect(landed).toHaveBeenCalledTimes(3);
});

it('says why one stopped, and sends it once more however often that is pressed', async () => {
  chat.answer = () => noNetwork;
  const failed = await sends.begin(aFile);
  expect(failed && [PendingAttachment.message(failed), PendingAttachment.canRetry(failed)]).toEqual([
    "Couldn't reach the server. Check your connection and try again.",
    true,
  ]);
  chat.answer = () => answerWith({ id: 5 });
  // Each id is in the list twice, like a double press. The second call must not lead to another
  // request while the first is running.
  await Promise.all([...ids(), ...ids()].map((id) => sends.again(id, conversation)));
  const [first, ...more] = chat.asked.map(({ body }) => body.client_key);
  expect(first).toBeTruthy();
  // Exactly one more request, with the key of the first try, by which the server can tell that
  // both are the same send.
  expect(more).toEqual([first]);
  expect(sends.uploads.value).toMatchObject([{ arrived: true, failure: null }]);
});

it('still says that a file may have arrived when its next try meets the pause of the conversation', async () => {
  const errors = [];
  // The 502 leaves open whether the file arrived. The 429 refuses only the second try, so it must
  // not replace that doubt with 'tooFast'.
  for (const status of [502, 429]) {
    chat.answer = () => ({ status });
    // The list is empty in the first round, which therefore begins the upload; the second round
    // sends the same one again.
    const [id] = ids();
    await (id ? sends.again(id, conversation) : sends.begin(aFile));
    errors.push(sends.uploads.value[0]?.failure?.error);
  }
  expect(errors).toEqual(['unanswered', 'unanswered']);
});

it('asks nobody about what is over the limit, empty, or can no longer be read', async () => {
  // A general limit of 100 MB doesn't lift the one for voice messages: 12,000,000 bytes are still
  // refused against 10 MB.
  await chat.store.setIntValue('upload_limit_mb', 100);
  const gone = new Blob(['plan']);
  gone.arrayBuffer = () => Promise.reject(new Error('gone'));
  // Reading a part must fail as well as reading the whole, or the file would look readable to code
  // that only tries a slice.
  gone.slice = () => Object.assign(new Blob(), { arrayBuffer: gone.arrayBuffer });
  await sends.begin({ ...aFile, kind: 'voice', file: new Blob([new Uint8Array(12_000_000)]) });
  for (const file of [gone, new Blob()])
    for (const kind of ['file', 'image'] as const) await sends.begin({ ...aFile, kind, file });
  expect(sends.uploads.value.map(PendingAttachment.message)).toEqual([
    'You can send up to 10 MB. This voice message is 12 MB.',
    'The file was changed or removed before upload finished.',
    'The file was changed or removed before upload finished.',
    'This file is empty.',
    'This image is empty.',
  ]);
  expect(sends.uploads.value.some(PendingAttachment.canRetry)).toBe(false);
  // The same unreadable picture gets other words here, because this way of sending reports through
  // pictureSendErrorMessage.
  expect(await sendsPicture(gone)).toBe("That picture couldn't be read. Try a different one.");
  expect(chat.asked).toEqual([]);
});

describe('on Android', () => {
  beforeEach(() => {
    vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue(
      'Mozilla/5.0 (Linux; Android 14; K) Chrome/140.0',
    );
  });

  it('reads a document from a cloud only once, for all tries', async () => {
    const file = new File(['plan'], 'plan.pdf', { type: 'application/pdf' });
    // Both ways of reading are watched but still work, and their calls are added up: one reading
    // in total must serve two tries.
    const readings = [vi.spyOn(file, 'stream'), vi.spyOn(file, 'slice')];
    chat.answer = () => noNetwork;
    const failed = await sends.begin({ ...aFile, file });
    chat.answer = () => answerWith({ id: 5 });
    await sends.again(String(failed?.id), conversation);
    expect(readings.flatMap(({ mock }) => mock.calls)).toHaveLength(1);
    const sent = chat.asked.map(({ body }) => body.file as File);
    // The copy that is sent has to keep the name and type of the document, on the second try as
    // well as on the first.
    expect(sent.map(({ name, type }) => [name, type])).toEqual(
      Array(2).fill(['plan.pdf', 'application/pdf']),
    );
    expect(await Promise.all(sent.map((one) => one.text()))).toEqual(['plan', 'plan']);
  });

  it('stops reading one that nobody wants to send any more', async () => {
    const cancel = vi.fn();
    const file = new File(['plan'], 'plan.pdf');
    // This stream never delivers anything, so begin would hang until someone cancels the reading.
    vi.spyOn(file, 'stream').mockReturnValue(new ReadableStream({ cancel }));
    const ended = sends.begin({ ...aFile, file });
    // Stopping before the reading has begun would prove nothing about cancelling it.
    await vi.waitFor(() => expect(file.stream).toHaveBeenCalled());
    for (const id of ids()) sends.stop(id);
    await ended;
    expect(cancel).toHaveBeenCalledOnce();
    expect(chat.asked).toEqual([]);
  });
});

/**
 * begin resolves to the upload when it failed and to nothing when it went through.
 */
const sendsFile = async () => {
  const failed = await sends.begin(aFile);
  return failed ? PendingAttachment.message(failed) : '';
};

// Each number in `sent` is a report of progress, and `after` is the silence that is allowed to
// follow it. A file gets 15 seconds if nothing ever moves, 300 between steps, and 60 for the
// answer once all of it is out. Another picture gets 60 between steps. Silence before the end
// reads as "too slow", but silence at the very start or after the last byte as "timed out".
it.each([
  { what: 'a file', send: sendsFile, sent: [0], after: 15_000, words: 'timed out' },
  { what: 'a file', send: sendsFile, sent: [0.2, 0.5, 0.7], after: 300_000, words: 'too slow' },
  { what: 'a file', send: sendsFile, sent: [0.5, 1], after: 60_000, words: 'timed out' },
  { what: 'another picture', send: replacesPicture, sent: [0.2, 0.5, 0.7], after: 60_000, words: 'too slow' },
])(
  'gives $what up only while nothing moves, and says "$words": $sent',
  async ({ send, sent, after, words }) => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    const asked = new Promise<InternalAxiosRequestConfig>((hasCome) => {
      // The request stays open until it is aborted, so the end can only come from the sender's own
      // timer.
      axios.defaults.adapter = answering((request) => {
        hasCome(request);
        return new Promise((end) => request.signal?.addEventListener?.('abort', () => end(noNetwork)));
      });
    });
    const ended = send();
    const request = await asked;
    for (const progress of sent) {
      // A 0 stands for no report at all, not for a report of nothing sent.
      if (progress) request.onUploadProgress?.({ progress, loaded: 0, bytes: 0, lengthComputable: true });
      for (const upload of sends.uploads.value)
        expect(PendingAttachment.progressLabel(upload)).toBe(`${Math.round(progress * 4)} B of 4 B`);
      // One millisecond short of the limit the request must still be alive. The next report then
      // has to start the wait afresh, or the second round would run into the old timer.
      vi.advanceTimersByTime(after - 1);
      expect(request.signal?.aborted).toBe(false);
    }
    vi.advanceTimersByTime(1);
    expect(await ended).toContain(words);
  },
);

it.each<[string, () => unknown, () => unknown]>([
  [
    'its right is taken away',
    () => AppPermissions.store(chat.store, { send_file: false }),
    () => AppPermissions.store(chat.store, { send_file: true }),
  ],
  [
    'the limit is lowered below it',
    () => chat.store.setIntValue('upload_limit_mb', 1),
    () => chat.store.setIntValue('upload_limit_mb', 9),
  ],
])('ends at once when %s, and is kept', async (_, take, give) => {
  // The answer is held back so that the change of rights or limit meets a request that is already
  // under way.
  const hasBegun = chat.holdNextAnswer();
  const ended = sends.begin({ ...aFile, file: new Blob([new Uint8Array(2_000_000)]) });
  await hasBegun;
  await take();
  // Storing the new value isn't enough; the running upload looks at it again when this counter
  // moves.
  AppPermissionsController.instance.refreshes.countUp();
  const { id = '', failure } = (await ended) ?? {};
  expect(failure?.error).toMatch(/notAllowed|tooLarge/);
  // Still forbidden, so no second request may go out. After `give` the same id is sent, which
  // shows that the upload was kept.
  await sends.again(id, conversation);
  expect(chat.asked).toHaveLength(1);
  await give();
  await sends.again(id, conversation);
  expect(chat.asked).toHaveLength(2);
});

// The original has 2 MB against a limit of 1 MB and shrinks to 2 bytes. The rights are refreshed
// in the middle of the shrinking, when a check against the original would wrongly end the send.
it('makes a photo smaller that was just taken, and measures and tells of the smaller one alone', async () => {
  void chat.store.setIntValue('upload_limit_mb', 1);
  vi.spyOn(ImageCompressor, 'compressFile').mockImplementation(async () => {
    // Coming back from the camera asks for the rights.
    AppPermissionsController.instance.refreshes.countUp();
    return new Blob(['sm']);
  });
  // A failed send is what begin hands back, and so the way to look at the file it kept.
  chat.answer = () => noNetwork;
  const photo = {
    ...aFile,
    kind: 'image',
    name: 'photo.jpg',
    file: new Blob([new Uint8Array(2_000_000)]),
  } as const;
  expect((await sends.begin(photo))?.file.size).toBe(2);
  expect(chat.asked[0]?.body.image).toHaveProperty('size', 2);
});

it('refuses a picture that nobody could open, and sends nothing of it', async () => {
  // These bytes are the beginning of a HEIC file with no picture behind it.
  const heic = { ...aFile, kind: 'image', file: new Blob(['\0\0\0\x18ftypheic']) } as const;
  expect((await sends.begin(heic))?.failure).toEqual({ ok: false, error: 'unsupportedType' });
  expect(chat.asked).toEqual([]);
});

it('prepares one video at a time, and a stop cancels only its own', async () => {
  const held = heldPreparations();
  const all = [aVideo, aVideo, aVideo].map((video) => sends.begin(video));
  const [first, second] = ids();
  await vi.waitFor(() => expect(held).toHaveLength(1));
  held[0]?.onProgress(0.5);
  // Preparation fills the first 35 percent of the bar: half of it is 0.5 × 0.35 = 0.175, shown as
  // 18%.
  expect(notices.get(`send-stop:${first}`)).toBe('18%');

  // A press that isn't a "Stop" of an upload must be left for others to handle.
  expect(SendsInFlight.takePress('answer')).toBe(false);
  expect(SendsInFlight.takePress(`send-stop:${second}`)).toBe(true);
  // The second video was still waiting for its turn, so stopping it must not touch the first,
  // which is being prepared.
  expect(held[0]?.signal.aborted).toBe(false);
  SendsInFlight.takePress(`send-stop:${first}`);
  // With the first one stopped and the second gone from the line, the next to be prepared is the
  // third.
  await vi.waitFor(() => expect(held).toHaveLength(2));
  held[1]?.finish();
  await Promise.all(all);

  expect(chat.asked).toHaveLength(1);
  expect(chat.asked[0]?.body).toMatchObject({
    attachment_name: 'walk.mp4',
    duration_ms: '900',
    channel_id: '11',
  });
  // The files come last in the request, after all the plain fields, and the video itself is the
  // very last.
  expect(Object.keys(chat.asked[0]?.body ?? {}).slice(-3)).toEqual(['poster', 'small', 'video']);
  // One stored copy is left, the shrunk video that was sent; the stopped ones leave none.
  expect(await Promise.all([...kept.values()].map((file) => file.text()))).toEqual(['sh']);
  expect(notices.size).toBe(0);
});

it('lets the video of an album wait for a line, as its pictures do', async () => {
  const held = heldPreparations();
  chat.answer = () => noNetwork;
  const sent = sends.begin({ ...aVideo, groupKey: 'album' });
  await vi.waitFor(() => expect(held).toHaveLength(1));
  held[0]?.finish();
  // A single file would fail without a network, but one with a group key goes on waiting and shows
  // no failure.
  await vi.waitFor(() => expect(sends.uploads.value).toMatchObject([{ waits: true, failure: null }]));
  chat.answer = () => answerWith({ id: 5 });
  // Any answered request shows that the network is back, and that sets the waiting video going
  // again.
  await new CustomerChatService(chat.visit).unreadCounts('');
  await sent;
  expect(sends.uploads.value).toMatchObject([{ waits: false, arrived: true }]);
});

it.each([500, 403])(
  'sends a picture again until it is taken, though all else is answered meanwhile (%i)',
  async (status) => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    let isInTrouble = true;
    chat.answer = (path) => (path === 'send' && isInTrouble ? { status } : answerWith({}));
    const sent = sendsPicture();
    for (let seconds = 0; seconds < 90; seconds++) {
      // Sending fails for the first 60 seconds, while the unread counts are answered every second.
      // Those answers must not set off a try each time: four failed tries and the one that
      // succeeds make five.
      isInTrouble = seconds < 60;
      await new CustomerChatService(chat.visit).unreadCounts('');
      await vi.advanceTimersByTimeAsync(1_000);
    }
    expect(await sent).toBe('');
    expect(chat.asked.filter(({ path }) => path === 'send')).toHaveLength(5);
  },
);

it('ends with the account, and says so: nothing is posted in the name of the next', async () => {
  const said = vi.spyOn(AppNotifications.instance, 'warning');
  const held = heldPreparations();
  const ended = sends.begin(aVideo);
  await vi.waitFor(() => expect(held).toHaveLength(1));
  // The change of account comes while the video is still being prepared, so nothing has been
  // posted yet.
  await chat.switchTo('ben');
  // `sends` still belongs to the account that left, so even a new send through it must come to
  // nothing.
  await Promise.all([ended, sends.begin(aFile)]);
  expect([chat.asked, ids(), notices.size, held[0]?.signal.aborted]).toEqual([[], [], 0, true]);
  // Two sends came to nothing, yet the person is warned once.
  expect(said).toHaveBeenCalledOnce();
});
