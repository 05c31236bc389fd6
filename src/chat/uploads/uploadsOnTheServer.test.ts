/*
 * Runs the chat service of one signed-in customer against a practice server and checks uploads
 * from both ends: what comes back, what is kept once, what is refused and in which words. Before
 * each test a fresh server starts, jonas signs in, and his session is handed to the account on
 * which the service is built. Tests send through the service, while messages from others, limits
 * and blocks are set on the server directly. The helpers fill in a plain file or picture, so that
 * a test names just the terms it is about.
 */
import axios from 'axios';
import sharp from 'sharp';
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { AppInTest } from '../../../server/account/AppInTest.fixture.ts';
import { sample } from '../../../server/chat/media/samples.ts';
import { uploadOf } from '../../../server/chat/media/uploadsKept.ts';
import {
  agePicture,
  clipOf,
  sampleFile,
  sendsAlbum,
  sendsPicture,
} from '../../../server/chat/media/verbs.fixture.ts';
import { messagesOf, removes, writes } from '../../../server/chat/verbs.fixture.ts';
import { personCalled } from '../../../server/organisation/people.ts';
import { PracticeServer } from '../../../server/PracticeServer.ts';
import { AccountInTest } from '../../account/AccountInTest.fixture.ts';
import { fetchMedia } from '../../account/requests/fetchMedia.ts';
import { BlockedUsers } from '../BlockedUsers.ts';
import { valueOrNull } from '../ChatResult.ts';
import { CustomerChatService } from '../CustomerChatService.ts';
import { attachmentErrorMessage } from './AttachmentSendError.ts';
import { pictureSendErrorMessage } from './ImageSendOutcome.ts';
import type { OutgoingAttachment } from './sendAttachment.ts';
import type { OutgoingImage } from './sendImage.ts';

let server: PracticeServer;
let jonas: AppInTest;
let service: CustomerChatService;
let blockedUsers: BlockedUsers;

beforeEach(async () => {
  // Port 0 asks the system for any free port, so the address has to be read from `server.origin`.
  server = await PracticeServer.start({ port: 0, voice: false });
  jonas = new AppInTest(server);
  await jonas.signIn('jonas');
  const { store, visit } = await AccountInTest.start();
  await jonas.handOverTo(store);
  service = new CustomerChatService(visit);
  blockedUsers = BlockedUsers.of(visit);
});
afterEach(() => server.stop());

/**
 * Peer 1 is amara: what goes here turns up on the server among the messages from jonas to her.
 */
const conversation = { scope: 'private', peer: 1 } as const;
const toJonas = { to: 'jonas' };
/**
 * History runs from oldest to newest, so the last one is the latest. Undefined when the history is
 * empty or could not be had.
 */
const latest = async () => valueOrNull(await service.history(conversation))?.at(-1);

/** The bytes, or the server's code for why not. */
async function fetched(address?: string | null) {
  const answer = await fetchMedia(address ?? '');
  if (answer.kind === 'fetched') return Buffer.from(await answer.bytes.arrayBuffer());
  return answer.kind === 'refused' ? answer.code : answer.kind;
}
/**
 * A refusal arrives here as a code, which sharp takes for the path of a file. It then rejects, so
 * a picture that was not served fails the test instead of giving a width.
 */
const widthAt = async (address?: string) => (await sharp((await fetched(address)) ?? '').metadata()).width;

const attach = (more: Partial<OutgoingAttachment> = {}) =>
  service.sendAttachment({
    conversation,
    kind: 'file',
    name: 'Plan ü.txt',
    file: new Blob(['plan']),
    ...more,
  });

/**
 * `more` is spread last, so that a test can override any of these defaults.
 */
const sendPicture = (more: Partial<OutgoingImage> = {}) =>
  service.sendImage(conversation, {
    ...{ picture: sampleFile('ridge.jpg'), body: '', clientKey: '', groupKey: '', ttlSeconds: 0 },
    ...{ allowSave: true, allowScreenshot: true, viewOnce: false, ...more },
  });

it('sends a file, a voice note and a video, which come back as they went', async () => {
  const outcome = await attach({ body: 'The plan' });
  const file = await latest();
  expect(outcome).toEqual({ ok: true, messageId: file?.id });
  expect(file).toMatchObject({
    body: 'The plan',
    attachment: { kind: 'file', name: 'Plan ü.txt', bytes: 4 },
  });
  expect(String(await fetched(`/chat/attachment/${file?.id}`))).toBe('plan');

  // The duration goes out as 4000.4 and comes back as the whole number 4000.
  await attach({ kind: 'voice', name: '', file: sampleFile('note.m4a'), durationMs: 4000.4, levels: '159' });
  expect((await latest())?.attachment).toMatchObject({ kind: 'voice', durationMs: 4000, levels: '159' });

  const small = sampleFile('clip.mp4');
  // Three files travel in one message: the original, a smaller clip and a poster. Each has its own
  // address below, and the poster is compared byte for byte, the clips by their length.
  await attach({ kind: 'video', file: clipOf(5_000_000), small, poster: sampleFile('ford.jpg') });
  const media = (await latest())?.media;
  expect(media).toMatchObject({ kind: 'video', width: 480, height: 270, smallBytes: small.size });
  expect(await fetched(media?.url)).toHaveLength(5_000_000);
  expect(await fetched(media?.smallUrl)).toHaveLength(small.size);
  expect(await fetched(media?.posterUrl)).toEqual(sample('ford.jpg'));
});

// The client key is what marks a repeat. Six sends with the keys a, a, b and c, c, d leave four
// messages: two files and two pictures. They are counted on the server, past those that stood
// there before.
it('arrives once when it is sent again because its answer was lost', async () => {
  const messages = () => messagesOf(server, 'jonas', { to: 'amara' });
  const before = messages().length;
  for (const clientKey of ['a', 'a', 'b']) await attach({ clientKey });
  for (const clientKey of ['c', 'c', 'd']) await sendPicture({ clientKey });
  const kinds = messages()
    .slice(before)
    .map((message) => uploadOf(message)?.kind);
  expect(kinds).toEqual(['file', 'file', 'image', 'image']);
});

it('knows why nothing goes to somebody whom they have blocked, whatever they send', async () => {
  const { organisation } = server;
  // The block is written straight into the server's data, so the client has to refresh its own
  // list before it can name the reason.
  organisation.chat.blocked[personCalled(organisation, 'jonas').id] = [conversation.peer];
  await blockedUsers.refresh();
  const card = { kind: 'contact', body: 'Mei', clientKey: 'c' } as const;
  // The sends run one after another, in this order. The first three answer with `kind` and `why`,
  // the two uploads with `ok` and `error`, hence the two shapes expected.
  expect([
    await service.send(conversation, { text: 'Hello', clientKey: 'a' }),
    await service.sendKind(conversation, card),
    await service.forward(conversation, 1, 'b'),
    await attach(),
    await sendPicture(),
  ]).toMatchObject([
    ...Array.from({ length: 3 }, () => ({ kind: 'refused', why: 'theyAreBlocked' })),
    ...Array.from({ length: 2 }, () => ({ ok: false, error: 'theyAreBlocked' })),
  ]);
});

it('tells a refusal from an answer that never came, or that gives no reason', async () => {
  // Replaces the whole navigator with one that says it is online, and puts the real one back when
  // this test ends, whether it passes or not.
  vi.stubGlobal('navigator', { onLine: true });
  onTestFinished(() => void vi.unstubAllGlobals());
  const outcomes = [];
  for (const befalls of [
    { answers: 0 },
    { code: 'service_unavailable' },
    { code: 'customer_chat_attachment_no_room' },
  ] as const) {
    // Set anew before each send, so that each outcome belongs to one disturbance. A code that
    // gives no reason counts as no answer, because the file may have arrived all the same; "no
    // room" is a reason and is kept.
    server.disturb('/chat/send', befalls);
    outcomes.push(await attach());
  }
  // A send that went through would stand in this list as false, and fail the comparison.
  const errors = outcomes.map((outcome) => !outcome.ok && outcome.error);
  expect(errors).toEqual(['unanswered', 'unanswered', 'serverFull']);
});

it('sends a picture with its terms, and replaces it under a new address', async () => {
  expect(await sendPicture({ allowSave: false, groupKey: 'walk' })).toMatchObject({ ok: true });
  const sent = await latest();
  expect(sent).toMatchObject({ hasImage: true, imageWidth: 960, canSave: false, groupKey: 'walk' });
  expect(await widthAt(sent?.media?.thumbUrl)).toBe(640);
  // `sent` was read before the replacement and so still holds the old address, which is asked for
  // below. The message keeps its id and its terms, while the width goes from 960 to 600.
  expect(await service.replacePhotoForOutcome(sent?.id ?? 0, sampleFile('hut.jpg'))).toMatchObject({
    ok: true,
  });
  expect(await latest()).toMatchObject({ id: sent?.id, imageWidth: 600, canSave: false });
  expect(await fetched(sent?.media?.url)).toBe('customer_chat_media_gone');

  await sendPicture({ ttlSeconds: 10, viewOnce: true, allowScreenshot: false });
  expect(await latest()).toMatchObject({
    photoTtlSeconds: 10,
    canCapture: false,
    media: { protection: 'viewOnce' },
  });
});

it('says each refusal in its own words', async () => {
  const { organisation } = server;
  const toFile = async (more?: Partial<OutgoingAttachment>) => {
    const outcome = await attach(more);
    // True for what went, otherwise the words that a person would read.
    return outcome.ok || attachmentErrorMessage(outcome, more?.kind ?? 'file');
  };
  const toPicture = async (more?: Partial<OutgoingImage>) => {
    const outcome = await sendPicture(more);
    return outcome.ok || pictureSendErrorMessage(outcome);
  };
  // The limits, rights and stores changed from here on are not put back within this test, so later
  // steps run under the earlier ones too.
  organisation.uploadLimitMb = 1;
  const large = clipOf(2_500_000);
  expect(await toFile({ file: large })).toBe('You can send up to 1 MB. This file is 3 MB.');
  expect(await toPicture({ picture: large })).toBe('You can send up to 1 MB. This picture is 3 MB.');
  expect(await toFile({ kind: 'video' })).toBe('This file type is not supported.');
  const drawing = new Blob(['<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>']);
  expect(await toPicture({ picture: drawing })).toMatch(/couldn't be read/);

  Object.assign(personCalled(organisation, 'jonas').permissions, { send_file: false, send_view_once: false });
  expect(await toFile()).toBe('You do not have permission to send files.');
  expect(await toPicture({ viewOnce: true })).toMatch(/not have permission/);

  organisation.chat.pauseSeconds = 30;
  // Pictures of one group don't wait for each other: both go within the 30 seconds. The next one,
  // without a group, is held back.
  expect([await toPicture({ groupKey: 'a' }), await toPicture({ groupKey: 'a' })]).toEqual([true, true]);
  // With a precision of -1 the wait may be up to 5 seconds off 28, which leaves room for the time
  // the sends took.
  expect(await sendPicture()).toMatchObject({ error: 'tooFast', waitFor: expect.closeTo(28, -1) });
  for (const words of [await toPicture(), await toFile({ kind: 'voice' })])
    expect(words).toMatch(/asks for a moment/);

  // `send_file` is still off and the pause still runs, yet the answer is about storage: a lack of
  // room is told ahead of both. With the branch at 0 as well, the branch is named before the
  // server.
  organisation.chat.storage.serverMb = 0;
  expect(await toFile()).toMatch(/^The server does not have enough storage/);
  organisation.chat.storage.branchMb = 0;
  for (const words of [await toFile(), await toPicture()]) expect(words).toMatch(/^Your branch has used all/);
});

it('spends a one-look picture on its original only, and not in a browser', async () => {
  await sendsPicture(server, 'amara', toJonas, { protection: 'view_once' });
  const { url, thumbUrl } = (await latest())?.media ?? {};
  // Neither the 16 pixel preview nor the refused browser uses up the one look: the original still
  // comes at its full width of 960 afterwards. Just the second request for it is turned away, so
  // the order of these steps matters.
  expect(await widthAt(thumbUrl)).toBe(16);
  // Asked with the same token but as a browser. Without a status check axios doesn't throw on a
  // refusal, and its code can be read.
  const inABrowser = await axios(`${server.origin}/api/customer/v1${url}`, {
    headers: { Authorization: `Bearer ${jonas.token}`, 'User-Agent': 'Mozilla/5.0' },
    validateStatus: null,
  });
  expect(inABrowser.data.error.code).toBe('customer_chat_media_not_on_web');
  expect(await widthAt(url)).toBe(960);
  expect(await fetched(url)).toBe('customer_chat_media_already_opened');
  expect(await latest()).toMatchObject({
    rights: { forward: false },
    media: { refused: 'customer_chat_media_already_opened' },
  });
});

it('counts a timed picture from its opening', async () => {
  const message = await sendsPicture(server, 'amara', toJonas, { photo_ttl: 60 });
  const address = `/chat/image/${message.id}`;
  expect(await latest()).toMatchObject({ isTimed: true, photoExpiresAt: null });
  // Opening it twice is fine while the time runs. Before the first opening there was no end to
  // show; after it there is one.
  expect([await widthAt(address), await widthAt(address)]).toEqual([960, 960]);
  expect((await latest())?.photoExpiresAt?.getTime()).toBeGreaterThan(Date.now());
  // Ages the picture by its full 60 seconds, so that the test need not wait for them.
  agePicture(message, 60);
  expect(await latest()).toMatchObject({ hasImage: false, photoExpired: true });
  expect(await fetched(address)).toBe('customer_chat_media_expired');
});

it('serves and lists only what stands in a conversation of the reader', async () => {
  const ofOthers = await sendsPicture(server, 'amara', { to: 'mei' });
  const removed = await sendsPicture(server, 'amara', toJonas);
  removes(server, 'amara', removed);
  // A picture between others and one that was removed get the same answer, so it doesn't tell
  // which of the two it was.
  for (const { id } of [ofOthers, removed])
    expect(await fetched(`/chat/image/${id}`)).toBe('customer_chat_media_gone');
  await sendsAlbum(server, 'amara', toJonas, 'The walk', ['ridge.jpg', 'clip.mp4', 'hut.jpg']);
  const shared = valueOrNull(await service.sharedMedia(conversation, 'pictures'));
  // The newest comes first. The clip of the album is left out of the pictures, and so is the
  // removed picture.
  expect(shared?.map(({ media }) => media?.name)).toEqual(['hut.jpg', 'ridge.jpg']);
});

it("takes a voice for one's own call for help only", async () => {
  const voice = { file: sampleFile('note.m4a'), durationMs: 4000, levels: '55' };
  const hers = writes(server, 'amara', toJonas, 'Help', { kind: 'sos' });
  const his = writes(server, 'jonas', { to: 'amara' }, 'Help', { kind: 'sos' });
  // Signed in as jonas, so her call refuses the voice and his takes it. It joins the message that
  // is there, which stays an `sos`.
  expect((await service.attachSosVoice(hers.id, voice)).kind).toBe('refused');
  expect((await service.attachSosVoice(his.id, voice)).kind).toBe('ok');
  expect(await latest()).toMatchObject({ kind: 'sos', attachment: { kind: 'voice', levels: '55' } });
});
