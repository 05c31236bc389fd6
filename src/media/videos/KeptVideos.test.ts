/*
 * Runs KeptVideos against a media server made for tests, following downloads through their states,
 * the blobs they resolve to and the file names left in storage. Most cases start with halfOf,
 * which leaves a download hanging after 4 of 8 bytes, so that a stop, a closing player or a second
 * request can meet it midway. Sizes are tiny on purpose: the room is 12 bytes, and a later answer
 * is the 5 bytes of 'bytes'.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { MediaServerInTest, slowly } from '../MediaServerInTest.fixture.ts';
import { media } from '../start.ts';
import { HowFastIsThis } from './HowFastIsThis.ts';
import { KeptVideos, type WantedVideo } from './KeptVideos.ts';
import { notHere } from './VideoState.ts';

let server: MediaServerInTest;
let videos: KeptVideos;
beforeEach(async () => {
  server = await MediaServerInTest.start();
  videos = new KeptVideos(server.visit(), 12);
});

const video = (messageId: number, more: Partial<WantedVideo> = {}): WantedVideo => ({
  messageId,
  size: 'high',
  address: `/chat/attachment/${messageId}`,
  bytes: 8,
  keep: true,
  ...more,
});
const stateOf = (id: number) => videos.watch(id, 'high').value;

/**
 * Resolves once 4 bytes have been noted; the caller then sends more or ends the body. The promise
 * of the download is wrapped in an object, since returning it bare from an async function would
 * wait for its end.
 */
async function halfOf(wanted: WantedVideo) {
  const body = slowly();
  server.answer = () => body.response;
  body.send('half');
  const result = videos.want(wanted);
  await expect
    .poll(() => stateOf(wanted.messageId))
    .toEqual({ here: 'coming', got: 4, total: 8, failed: false });
  // The hanging download keeps its own response; requests from here on, also one that begins anew,
  // get 5 bytes at once.
  server.answer = () => new Response('bytes');
  return { ...body, result };
}

it('downloads a video once, and keeps it for its account alone until the person signs out', async () => {
  const download = await halfOf(video(500));
  // Joining gives the very same promise, not a second request.
  expect(videos.want(video(500))).toBe(download.result);
  expect(await (await videos.partFor(500, 'high'))?.text()).toBe('half');
  expect(await videos.fileFor(500, 'high')).toBeNull();
  download.send('rest');
  download.end();
  await download.result;

  const visit = server.visit();
  // A new instance has no slots yet, so look must find the file in storage to turn the state to
  // 'yes'.
  const nextRun = KeptVideos.of(visit);
  await nextRun.look(500, 'high');
  expect(nextRun.watch(500, 'high').value).toEqual({ here: 'yes', got: 8, total: 8, failed: false });
  expect(await (await nextRun.want(video(500)))?.text()).toBe('halfrest');
  expect(server.asked).toHaveLength(1);
  expect(await KeptVideos.of(server.visit('other')).eitherSizeOf(500, 'small')).toBeNull();

  const leaving = { ...visit, wasInForce: true };
  for (const why of ['switched', 'endedByServer'] as const)
    await media.forget?.({ ...leaving, why }, prefs());
  expect(await nextRun.bytesHeld()).toBe(8);
  await media.forget?.({ ...leaving, why: 'signedOut' }, prefs());
  expect(server.fileNames).toEqual([]);
});

it.each([
  ['a part', () => new Response('bytes', { status: 206 })],
  ['a refusal', () => new Response('no', { status: 404 })],
  ['nothing', () => new Response('')],
])('fails when the answer is %s', async (_, answer) => {
  server.answer = answer;
  expect(await videos.want(video(1))).toBeNull();
  // The announced 8 bytes stay as the total, so a failed video can still tell its size.
  expect([stateOf(1), server.fileNames]).toEqual([{ ...notHere, total: 8, failed: true }, []]);
});

it('lets the video that somebody opens go before those whose players have closed, and gets them later', async () => {
  const closed = [await halfOf(video(1)), await halfOf(video(2))];
  // letGo takes both out of waitedFor, so their canWait turns true and want(3) can call for a
  // turn.
  for (const id of [1, 2]) videos.letGo(id);
  // What went before says nothing about how fast a video comes that begins anew.
  const now = performance.now() + 60_000;
  // The clock stands still a minute ahead: a start time left from the first attempt would give
  // about 60,000 ms below instead of 0.
  vi.spyOn(performance, 'now').mockReturnValue(now);
  const sample = vi.spyOn(HowFastIsThis.instance, 'sample');
  expect((await videos.want(video(3)))?.size).toBe(5);
  expect((await closed[1]?.result)?.size).toBe(5);
  expect(sample.mock.calls).toEqual([
    [5, 0],
    [5, 0],
  ]);
  vi.restoreAllMocks();
  // The second gave way and came anew with 5 bytes; the first kept its turn and still hangs at its
  // half.
  expect([stateOf(1).here, stateOf(2).here]).toEqual(['coming', 'yes']);
  closed[0]?.end();
  await closed[0]?.result;
});

it('does not call a stop a failure, and lets the next download begin at once', async () => {
  const stopped = await halfOf(video(1));
  videos.stopAnySize(1);
  expect(stateOf(1)).toEqual({ ...notHere, total: 8 });
  // Asked for before the stopped download has settled, whose late end must not clear the new one
  // from the slot.
  const again = videos.want(video(1));
  expect([await stopped.result, (await again)?.size]).toEqual([null, 5]);
  expect([server.asked[0]?.signal.aborted, stateOf(1).here]).toEqual([true, 'yes']);
});

it('never writes a video that may not be kept, and drops it when its player closes', async () => {
  await videos.want(video(3, { keep: false }));
  expect([(await videos.fileFor(3, 'high'))?.size, server.fileNames]).toEqual([5, []]);
  const [fleeting, lasting] = [await halfOf(video(1, { keep: false })), await halfOf(video(2))];
  for (const id of [1, 2, 3]) videos.letGo(id);
  // Video 1 was stopped midway and video 3 dropped from memory; video 2 may be kept, so it goes on
  // without its player.
  expect([1, 2, 3].map((id) => stateOf(id).here)).toEqual(['no', 'coming', 'no']);
  lasting.end();
  expect([await fleeting.result, await videos.partFor(3, 'high')]).toEqual([null, null]);
  await lasting.result;
  expect(server.fileNames).toEqual(['2.mp4']);
});

it('makes room by removing what was used longest ago, gives up what was taken back, and can be emptied', async () => {
  let now = Date.now();
  // Each reading is one higher, so no two uses tie when the oldest is looked for.
  vi.spyOn(Date, 'now').mockImplementation(() => now++);
  await videos.adopt(1, new Blob(['sixsix']));
  await videos.adopt(2, new Blob(['sixsix']));
  expect(await videos.bytesHeld()).toBe(12);
  // Reading counts as use, which makes video 2 the oldest.
  await videos.fileFor(1, 'high');
  await videos.want(video(3, { size: 'small' }));
  // 6 + 6 + 5 = 17 bytes exceed 12, and removing video 2 leaves 11. Polled, because want does not
  // wait for the room to be made.
  await expect.poll(() => [server.fileNames, stateOf(2)]).toEqual([['1.mp4', '3s.mp4'], notHere]);
  // Asks for room one byte below the 11 held, so exactly one file, the older, has to go.
  expect(await videos.giveWay()).toBe(true);
  expect(server.fileNames).toEqual(['3s.mp4']);
  await videos.clear();
  expect([server.fileNames, stateOf(1)]).toEqual([[], notHere]);
});
