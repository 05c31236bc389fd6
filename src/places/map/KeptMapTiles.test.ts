import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { KeptMapTiles } from './KeptMapTiles.ts';
import { nightMapTileBuilder } from './tileLooks.ts';

const kept = new Map<string, Response>();
const service = vi.fn<(address: string) => Promise<Response>>();
const serves = (picture: string) => service.mockImplementation(async () => new Response(picture));
const settled = () => new Promise(setImmediate);

beforeEach(() => {
  kept.clear();
  vi.useFakeTimers({ toFake: ['Date'] });
  vi.stubGlobal('location', { origin: 'https://app.example' });
  vi.stubGlobal('fetch', service);
  vi.stubGlobal('createImageBitmap', async (bytes: Blob) => {
    const text = await bytes.text();
    if (text.startsWith('<html')) throw new Error('No picture.');
    return text;
  });
  const cache = {
    match: async (url: string) => kept.get(url)?.clone(),
    put: async (url: string, response: Response) => kept.set(url, response),
    delete: async (url: string) => kept.delete(url),
    keys: async () => [...kept.keys()].map((url) => ({ url })),
  };
  vi.stubGlobal('caches', { open: async () => cache });
});
afterEach(() => {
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
  const daysLater = (days: number) => vi.advanceTimersByTime(days * 86_400_000);
  serves('<html>Sign in to this network');
  await expect(get(tiles, 0)).rejects.toThrow();
  expect(kept.size).toBe(0);
  serves('old');
  await get(tiles, 0);
  serves('new');
  daysLater(29);
  expect(await get(tiles, 0)).toBe('old');
  daysLater(2);
  service.mockResolvedValueOnce(new Response('busy', { status: 503 }));
  expect(await get(tiles, 0)).toBe('old');
  expect(await get(tiles, 0)).toBe('new');
});

it('drops the longest unused tile when it is full, those of an earlier run included', async () => {
  serves('tile');
  for (const x of [0, 1]) await get(new KeptMapTiles(2), x);
  const tiles = new KeptMapTiles(2);
  for (const x of [0, 2]) await get(tiles, x);
  expect([...kept.keys()].map((url) => new URL(url).pathname)).toEqual(['/3/0/1.png', '/3/2/1.png']);
});

it('turns white almost black and black a light grey at night', () => {
  const pixels = Uint8ClampedArray.of(255, 255, 255, 255, 0, 0, 0, 128);
  nightMapTileBuilder(pixels);
  expect([...pixels]).toEqual([0, 5, 0, 255, 213, 222, 210, 128]);
});
