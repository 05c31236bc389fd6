/*
 * Runs the tile store against a stubbed tile service and a `Map` in place of the browser's cache.
 * Pictures are plain strings, so a test can tell which version of a tile it got. The date is faked
 * to age tiles and the server's trust, and each `get` waits for the background writes before the
 * next step looks at `kept`.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { signedInPrefs, trustServer } from '../../account/signedInPrefs.fixture.ts';
import { getIt } from '../../services.ts';
import { prefs, SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { KeptMapTiles, NoSuchTile } from './KeptMapTiles.ts';
import { nightMapTileBuilder } from './tileLooks.ts';

const day = 86_400_000;
const kept = new Map<string, Response>();
const service = vi.fn<(address: string, request: RequestInit) => Promise<Response>>();
const serves = (picture: string) => service.mockImplementation(async () => new Response(picture));
/**
 * Storing a tile and noting its use go on after `getImage` has returned; one turn of the event
 * loop lets them finish.
 */
const settled = () => new Promise(setImmediate);

beforeEach(async () => {
  kept.clear();
  service.mockClear();
  // Only the date is faked, because `settled` needs a real `setImmediate`.
  vi.useFakeTimers({ toFake: ['Date'] });
  const store = await signedInPrefs();
  await trustServer(store, 'harbour', 60 * day);
  getIt.lazySingleton(SharedPrefsStorageService, () => store);
  vi.stubGlobal('location', { origin: 'https://app.example' });
  vi.stubGlobal('fetch', service);
  // Stands in for decoding: it refuses a web page as a browser would and gives back the text as
  // the picture.
  vi.stubGlobal('createImageBitmap', async (bytes: Blob) => {
    const text = await bytes.text();
    if (text.startsWith('<html')) throw new Error('No picture.');
    return text;
  });
  const cache = {
    // A body can be read only once, so each match hands out a copy.
    match: async (url: string) => kept.get(url)?.clone(),
    put: async (url: string, response: Response) => kept.set(url, response),
    delete: async (url: string) => kept.delete(url),
    keys: async () => [...kept.keys()].map((url) => ({ url })),
  };
  vi.stubGlobal('caches', { open: async () => cache });
});
afterEach(() => {
  getIt.clear();
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

async function get(tiles: KeptMapTiles, x: number) {
  const image = await tiles.getImage({ z: 3, x, y: 1 });
  await settled();
  return image;
}

it('keeps a tile for 30 days, and longer while nothing better comes', async () => {
  const tiles = new KeptMapTiles();
  const daysLater = (days: number) => vi.advanceTimersByTime(days * day);
  serves('<html>Sign in to this network');
  // The sign-in page comes with status 200, so only the failed decoding keeps it out of the store.
  await expect(get(tiles, 0)).rejects.toThrow();
  expect(kept.size).toBe(0);
  serves('old');
  await get(tiles, 0);
  serves('new');
  daysLater(29);
  expect(await get(tiles, 0)).toBe('old');
  // Now 31 days old, the tile is stale and is asked for again. The 503 leaves the old one
  // standing, and the next request brings the new one.
  daysLater(2);
  service.mockResolvedValueOnce(new Response('busy', { status: 503 }));
  expect(await get(tiles, 0)).toBe('old');
  expect(await get(tiles, 0)).toBe('new');
});

it.each([
  { status: 404, isForGood: true },
  { status: 403, isForGood: true },
  { status: 429, isForGood: false },
  { status: 503, isForGood: false },
])('says whether a tile may still come after a $status', async ({ status, isForGood }) => {
  service.mockResolvedValueOnce(new Response('', { status }));
  // Turns the rejection into a value, so that its class can be checked.
  const error = await get(new KeptMapTiles(), 0).catch((error) => error);
  expect(error instanceof NoSuchTile).toBe(isForGood);
});

it('waits for a tile as long as anything of it comes, and gives it up after 20 silent seconds', async () => {
  // Now the timeouts are faked instead, and `setImmediate` stays real for `settled`.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const { readable, writable } = new TransformStream();
  const line = writable.getWriter();
  service.mockImplementationOnce(async (_, { signal }) => {
    // Breaks the body off on abort, as a real `fetch` does; otherwise the reader would wait for
    // ever.
    signal?.addEventListener('abort', () => line.abort());
    return new Response(readable);
  });
  const givenUp = vi.fn();
  get(new KeptMapTiles(), 0).catch(givenUp);
  // Four pauses of 15 seconds add up to a minute, yet each piece restarts the 20 seconds of
  // allowed silence.
  for (let seconds = 0; seconds < 60; seconds += 15) {
    await settled();
    vi.advanceTimersByTime(15_000);
    await line.write(new Uint8Array(9));
  }
  await settled();
  expect(givenUp).not.toHaveBeenCalled();
  vi.advanceTimersByTime(20_000);
  await settled();
  expect(givenUp).toHaveBeenCalledOnce();
});

it('asks for no tile while the server is not proven, and shows what is kept', async () => {
  const tiles = new KeptMapTiles();
  serves('old');
  await get(tiles, 0);
  // Ends the trust given in `beforeEach` and makes the tile stale too, so that only the missing
  // trust prevents a download.
  vi.advanceTimersByTime(60 * day);
  expect(await get(tiles, 0)).toBe('old');
  await expect(get(tiles, 1)).rejects.toThrow();
  expect(service).toHaveBeenCalledTimes(1);
  await trustServer(prefs(), 'harbour');
  serves('new');
  expect(await get(tiles, 0)).toBe('new');
});

it('drops the longest unused tile when it is full, those of an earlier run included', async () => {
  serves('tile');
  for (const x of [0, 1]) await get(new KeptMapTiles(2), x);
  // A new store reads its order from the cache: 0, 1. Using 0 moves it behind 1, so adding 2 drops
  // 1.
  const tiles = new KeptMapTiles(2);
  for (const x of [0, 2]) await get(tiles, x);
  expect([...kept.keys()].map((url) => new URL(url).pathname)).toEqual(['/3/0/1.png', '/3/2/1.png']);
});

it('turns white almost black and black a light grey at night', () => {
  const pixels = Uint8ClampedArray.of(255, 255, 255, 255, 0, 0, 0, 128);
  // Works on the array in place and leaves every fourth byte, the opacity, as it was.
  nightMapTileBuilder(pixels);
  expect([...pixels]).toEqual([0, 5, 0, 255, 213, 222, 210, 128]);
});
