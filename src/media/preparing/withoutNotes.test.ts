/*
 * Checks that withoutNotes removes what a picture tells about its taking and leaves the picture
 * itself intact. One marker text is planted in every kind of note, so a plain search of the bytes
 * shows whether any survived. sharp then reads both versions, to compare colours, size, turn and
 * pixels. Moving, cut-off and unknown files have tests of their own.
 */
import sharp, { type Sharp } from 'sharp';
import { expect, it } from 'vitest';
import { sample } from '../../../server/chat/media/samples.ts';
import { withoutNotes } from './withoutNotes.ts';

const secret = 'HUT-47.05N';
const xmp = `<x:xmpmeta xmlns:x="adobe:ns:meta/"><rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#"><rdf:Description rdf:about="${secret}"/></rdf:RDF></x:xmpmeta>`;

/** The ford as a camera held on its side writes it, with the colour profile of its screen. */
const taken = (orientation: number) =>
  sharp(sample('ford.jpg'))
    .withIccProfile('p3')
    .withExif({ IFD0: { Make: secret }, IFD3: { GPSLatitude: '47/1 3/1 0/1', GPSMapDatum: secret } })
    .withXmp(xmp)
    .withMetadata({ orientation });

/**
 * PNG lengths are big-endian, so the bytes of a little-endian machine are swapped.
 */
const word = (value: number) => Buffer.from(Uint32Array.of(value).buffer).swap32();

function jpegSegment(marker: number, content: string): Buffer {
  // The length counts its own two bytes but not the marker. Its high byte is fixed at 0, so the
  // content may have 253 bytes at most.
  return Buffer.concat([Buffer.from([0xff, marker, 0, content.length + 2]), Buffer.from(content, 'latin1')]);
}

/** With all that phones and programs add to a JPEG, and a second picture behind its end. */
async function fromAPhone(picture: Sharp): Promise<Buffer> {
  const jpeg = await picture.toBuffer();
  const added = [
    jpegSegment(0xe2, `MPF\0${secret}`),
    jpegSegment(0xed, `Photoshop 3.0\0${secret}`),
    jpegSegment(0xfe, secret),
  ];
  // The segments go right behind the two bytes that start a JPEG. The whole file follows once
  // more, with notes of its own.
  return Buffer.concat([jpeg.subarray(0, 2), ...added, jpeg.subarray(2), jpeg]);
}

async function pngWithTexts(picture: Sharp): Promise<Buffer> {
  const png = await picture.png().toBuffer();
  const texts = ['tEXt', 'zTXt', 'iTXt', 'caBX'].map((name) =>
    Buffer.concat([word(secret.length), Buffer.from(name + secret), word(0)]),
  );
  // The first 33 bytes are the signature of 8 and the IHDR chunk of 25, which has to stay first.
  // The last text lies behind the end of the picture.
  return Buffer.concat([png.subarray(0, 33), ...texts, png.subarray(33), Buffer.from(secret)]);
}

it.each<[string, (picture: Sharp) => Promise<Buffer>]>([
  ['a JPEG', (picture) => fromAPhone(picture.jpeg())],
  ['a progressive JPEG', (picture) => fromAPhone(picture.jpeg({ progressive: true }))],
  ['a PNG', pngWithTexts],
  ['a WebP', (picture) => picture.webp().toBuffer()],
  ['a transparent WebP', (picture) => picture.ensureAlpha(0.5).webp().toBuffer()],
])('leaves of the notes in %s only how it was held, and its colours', async (_, make) => {
  // 6 needs a quarter turn to stand upright, 1 is upright already and needs no note.
  for (const orientation of [6, 1]) {
    const before = await make(taken(orientation));
    // Without this, a marker that never got into the file would let the next check pass.
    expect(before.includes(secret)).toBe(true);
    const after = Buffer.concat(withoutNotes(new Uint8Array(before)) ?? []);
    expect(after.includes(secret)).toBe(false);
    const [was, is] = await Promise.all([sharp(before).metadata(), sharp(after).metadata()]);
    expect(is).toMatchObject({ format: was.format, icc: was.icc, width: was.width, hasAlpha: was.hasAlpha });
    expect([is.orientation ?? 1, is.xmp]).toEqual([orientation, undefined]);
    // Upright leaves no EXIF at all. Otherwise there is room for the 26 bytes of a turnNote and a
    // short prefix, but not for much more.
    expect(is.exif?.length ?? 0).toBeLessThan(orientation === 1 ? 1 : 40);
    // rotate() without an angle follows the EXIF turn, so a lost note would show up as different
    // pixels.
    const pixels = (picture: Buffer) => sharp(picture).rotate().raw().toBuffer();
    expect((await pixels(after)).equals(await pixels(before))).toBe(true);
  }
});

it('keeps every frame of a moving picture', async () => {
  const frames = await Promise.all(
    ['red', 'blue'].map((background) =>
      sharp({ create: { width: 30, height: 20, channels: 3, background } })
        .png()
        .toBuffer(),
    ),
  );
  const moving = await sharp(frames, { join: { animated: true } })
    .withXmp(xmp)
    .webp()
    .toBuffer();
  const after = Buffer.concat(withoutNotes(new Uint8Array(moving)) ?? []);
  expect([moving.includes(secret), after.includes(secret)]).toEqual([true, false]);
  expect((await sharp(after, { animated: true }).metadata()).pages).toBe(2);
});

it('takes a picture that was cut off, and gives up on what it does not know', async () => {
  const photograph = new Uint8Array(await taken(6).jpeg().toBuffer());
  // No cut may make it throw; what it returns for one is left open.
  for (let length = 0; length < 3000; length += 7) withoutNotes(photograph.slice(0, length));
  expect(withoutNotes(new TextEncoder().encode('<svg xmlns="http://www.w3.org/2000/svg"/>'))).toBeNull();
});
