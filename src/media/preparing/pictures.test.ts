/*
 * Checks how pictures are recognised, measured, compressed and framed, mostly on real files that
 * sharp makes on the spot. The worker is replaced by small fakes handed to ImageCompressor, so
 * each test decides what encoding, the look at the pixels and the copying answer. The fake copy is
 * the very blob that was passed in, and so identity tells whether a picture kept its format or
 * became a JPEG.
 */
import sharp from 'sharp';
import { expect, it } from 'vitest';
import type { JpegOrder } from '../worker/encodeJpeg.ts';
import { ImageCompressor } from './ImageCompressor.ts';
import { ImageFacts } from './ImageFacts.ts';
import { clampCrop } from './PictureCrop.ts';
import { pictureSizeFromBytes } from './pictureSizeFromBytes.ts';

/** Where nothing else can be done to a picture than to encode it, and to cut its notes. */
const tools = (
  encodeJpeg: (order: JpegOrder) => Promise<Blob | null>,
  isSeenThrough: boolean | null = null,
) => ({
  encodeJpeg,
  // Null means that the pixels could not be looked at, and the compressor then treats a possibly
  // transparent picture as transparent.
  isSeenThrough: async () => isSeenThrough,
  copyWithoutNotes: async (picture: Blob) => picture,
});

/** The worker's script could not be fetched, or the browser can't open the picture. */
const nothingWorks = { ...tools(async () => null), copyWithoutNotes: async () => null };

const place = { IFD3: { GPSMapDatum: 'HUT' } };

const drawn = (channels: 3 | 4, background = '#2080c080') =>
  sharp({ create: { width: 300, height: 70, channels, background } });
/**
 * Two pictures of the same size joined as frames, for formats that can move.
 */
const twoFrames = async () =>
  sharp([await drawn(3).png().toBuffer(), await drawn(3, 'red').png().toBuffer()], {
    join: { animated: true },
  });

it.each([
  [
    'a JPEG',
    'jpeg',
    false,
    async () =>
      drawn(3)
        .withExif({ IFD0: { Make: 'Camera' } })
        .jpeg(),
  ],
  ['a progressive JPEG', 'jpeg', false, async () => drawn(3).jpeg({ progressive: true })],
  ['a PNG', 'png', false, async () => drawn(3).png()],
  ['a PNG with alpha', 'png', true, async () => drawn(4).png()],
  ['a PNG with a see-through palette', 'png', true, async () => drawn(4).png({ palette: true })],
  ['a WebP', 'webp', false, async () => drawn(3).webp()],
  ['a lossless WebP', 'webp', false, async () => drawn(3).webp({ lossless: true })],
  ['a WebP with alpha', 'webp', true, async () => drawn(4).webp()],
  ['a lossless WebP with alpha', 'webp', true, async () => drawn(4).webp({ lossless: true })],
  ['a moving WebP', 'webp', true, async () => (await twoFrames()).webp()],
  ['a moving GIF', 'gif', true, async () => (await twoFrames()).gif()],
])('reads the header of %s, and no cut-off one makes it throw', async (_, format, staysAsItIs, make) => {
  const bytes = new Uint8Array(await (await make()).toBuffer());
  expect(ImageFacts.read(bytes).format).toBe(format);
  expect(pictureSizeFromBytes(bytes)).toEqual({ width: 300, height: 70 });
  const picture = new Blob([bytes]);
  const sent = await ImageCompressor.compressFile(
    picture,
    tools(async () => new Blob(['j'])),
  );
  // The fake JPEG has one byte and would win on size against any of these, so the picture itself
  // comes back only where its header says that it moves or may be transparent.
  expect(sent === picture).toBe(staysAsItIs);
  // Only that nothing throws counts here. The lengths from 0 to 399 cut through the headers at
  // every byte.
  for (let length = 0; length < 400; length++) pictureSizeFromBytes(bytes.subarray(0, length));
});

it('makes a screenshot smaller, which could be transparent but is not', async () => {
  const screenshot = new Blob([new Uint8Array(await drawn(4, 'red').png().toBuffer())]);
  const jpeg = new Blob(['j']);
  const sent = (isSeenThrough: boolean | null) =>
    ImageCompressor.compressFile(
      screenshot,
      tools(async () => jpeg, isSeenThrough),
    );
  // Only a clear "no" from the pixels allows a JPEG. Null keeps the PNG just as true does.
  expect([await sent(false), await sent(true), await sent(null)]).toEqual([jpeg, screenshot, screenshot]);
});

it('sends no picture with its notes as long as it can be encoded', async () => {
  // Larger than the 600 KB picture, so it is sent only because the copy failed. The transparent
  // one is not encoded until then.
  const encoded = ofKb(700);
  const withoutACopy = { ...tools(async () => encoded), copyWithoutNotes: async () => null };
  const transparent = new Blob([new Uint8Array(await drawn(4).png().toBuffer())]);
  for (const picture of [ofKb(600), transparent])
    expect(await ImageCompressor.compressFile(picture, withoutACopy)).toBe(encoded);
});

it('sends no HEIC and no raw picture of a camera, which nobody could open, but an AVIF, which begins like one', async () => {
  const heic = new Blob(['\0\0\0\x18ftypheic']);
  const raw = new Blob([new Uint8Array(await drawn(3).withExif(place).tiff().toBuffer())]);
  for (const picture of [heic, raw])
    expect(await ImageCompressor.compressFile(picture, nothingWorks)).toBeNull();
  // Its header is of unknown format to ImageFacts, so it goes to the encoder like any plain
  // picture, and what the encoder opens is sent.
  const avif = new Blob([new Uint8Array(await drawn(3).avif().toBuffer())]);
  const opens = tools(async () => new Blob(['jpeg']));
  expect(await (await ImageCompressor.compressFile(avif, opens))?.text()).toBe('jpeg');
});

it('sends a photo also where nothing can be done to it, and still without its place', async () => {
  const photo = new Blob([new Uint8Array(await drawn(3).withExif(place).jpeg().toBuffer())]);
  const sent = await ImageCompressor.compressFile(photo, nothingWorks);
  expect([await photo.text(), await sent?.text()]).toEqual([
    expect.stringContaining('HUT'),
    expect.not.stringContaining('HUT'),
  ]);
  // The result must still open as a picture, not merely lack the text.
  expect((await sharp(await sent?.arrayBuffer()).metadata()).width).toBe(300);
});

/**
 * Zeros have no known format and so count as plain. A KB is 1000 bytes here, which puts the limit
 * of 921,600 between 800 and 940.
 */
const ofKb = (kb: number) => new Blob([new Uint8Array(kb * 1000)]);

// In the second row 700 is small enough but larger than the picked 600: compressFile keeps the
// 600, compressBytes takes the JPEG. In the third, null and 0 are passed over and 950 is the best
// of the rest. In the last, 950 is neither under the limit nor smaller than 940.
it.each([
  { picked: 5000, rungs: [1200, 800], asFile: 800, asBytes: 800 },
  { picked: 600, rungs: [700], asFile: 600, asBytes: 700 },
  { picked: 5000, rungs: [null, 0, 1000, 950, 990], asFile: 950, asBytes: 950 },
  { picked: 940, rungs: [2000, 1500, 1200, 1000, 950], asFile: 940, asBytes: 940 },
])('goes down the ladder no further than it must: %o', async ({ picked, rungs, asFile, asBytes }) => {
  const picture = ofKb(picked);
  const sides = [1600, 1280, 1080, 860, 640];
  const asked: number[] = [];
  const encode = async (order: JpegOrder) => {
    expect(order.picture).toBe(picture);
    asked.push(order.shortSide);
    const kb = rungs[sides.indexOf(order.shortSide)];
    return typeof kb === 'number' ? ofKb(kb) : null;
  };
  expect((await ImageCompressor.compressFile(picture, tools(encode)))?.size).toBe(asFile * 1000);
  // Has to come before compressBytes, which goes down the ladder again and adds to the same list.
  expect(asked).toEqual(sides.slice(0, rungs.length));
  expect((await ImageCompressor.compressBytes(picture, tools(encode))).size).toBe(asBytes * 1000);
});

// 800 by 400 covers a square of 100 at a scale of 0.25, as 200 by 100. That leaves (200 - 100) / 2
// = 50 to either side and nothing up or down; a quarter turn swaps the two. Zoom 7 is held at 5,
// which gives (1000 - 100) / 2 = 450 and (500 - 100) / 2 = 200.
it.each([
  [0.5, 0, { zoom: 1, offset: { x: 50, y: -0 } }],
  [1, 1, { zoom: 1, offset: { x: 0, y: -50 } }],
  [7, 2, { zoom: 5, offset: { x: 450, y: -200 } }],
])('keeps the square covered at zoom %d after %d turns', (zoom, quarterTurns, framed) => {
  const crop = { zoom, quarterTurns, offset: { x: 999, y: -999 } };
  expect(clampCrop(crop, { width: 800, height: 400 }, 100)).toEqual({ ...framed, quarterTurns });
});
