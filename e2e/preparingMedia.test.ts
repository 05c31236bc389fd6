/*
 * Runs the code that prepares pictures and videos inside a real Chromium, and examines the
 * resulting files from outside. A small page is built into a temporary folder, served by the
 * practice server and opened once; the tests call its window.mediaPage. Files go in and out as
 * base64, because evaluate passes plain values and not buffers. The last test opens a page of its
 * own, with a practice host that stands for the phone's files and its video encoder.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Browser, chromium, type Page } from 'playwright-core';
import sharp from 'sharp';
import { build } from 'vite';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { sample } from '../server/chat/media/samples.ts';
import { clipOf } from '../server/chat/media/verbs.fixture.ts';
import { PracticeServer } from '../server/PracticeServer.ts';
import { headlessChromium } from '../tools/chromium.ts';
import { hostsUserAgent, PracticeHost } from './host/PracticeHost.ts';

let folder: string;
let server: PracticeServer;
let browser: Browser;
let page: Page;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'corvane-media-'));
  // The page is built without the project's own Vite configuration, so what its workers need is
  // set here: as ES modules they may be split into chunks.
  await build({
    root: join(import.meta.dirname, 'pages/preparingMedia'),
    configFile: false,
    logLevel: 'error',
    worker: { format: 'es' },
    build: { outDir: folder, target: 'chrome120' },
  });
  // Port 0 lets the system choose a free port, so the address is read from the server afterwards.
  // The browser is launched later still, because it needs the hash of the server's certificate
  // key.
  server = await PracticeServer.start({ port: 0, appFolder: folder, voice: false });
  browser = await chromium.launch(await headlessChromium(server.identity.certificateKeyHash));
  page = await browser.newPage();
  await page.goto(server.origin);
});
afterAll(async () => {
  // The question marks cover a start that broke off before these were set.
  await browser?.close();
  await server?.stop();
  await rm(folder, { recursive: true, force: true });
});

const bytesOf = (base64: string) => Buffer.from(base64, 'base64');

/** Its size, and the colours at its top right and its bottom left. */
async function lookAt(picture: string): Promise<string> {
  const { data, info } = await sharp(bytesOf(picture)).raw().toBuffer({ resolveWithObject: true });
  const { width, height, channels } = info;
  // Raw pixels lie row by row with their channels side by side, so this reads the red one. Nine
  // pixels in from the edge, the colour is clear of any blur. sharp does not apply an orientation
  // tag by itself, so the pixels themselves have to be upright.
  const colourAt = (x: number, y: number) => ((data[(y * width + x) * channels] ?? 0) > 128 ? 'red' : 'blue');
  return `${width}x${height} ${colourAt(width - 9, 9)} over ${colourAt(9, height - 9)}`;
}

it('turns a photograph upright, and leaves behind where it was taken', async () => {
  // Stored as 4000x3000 with red on the left. Orientation 6 means a quarter turn clockwise to view
  // it, which brings red to the top of 3000x4000. Scaled to a width of 1600, the height is 4000 ×
  // 1600 / 3000 = 2133.
  const photograph = await sharp({ create: { width: 2000, height: 3000, channels: 3, background: 'red' } })
    .extend({ right: 2000, background: 'blue' })
    .withExif({ IFD3: { GPSLatitudeRef: 'N', GPSLatitude: '54/1 27/1 0/1' } })
    .withMetadata({ orientation: 6 })
    .jpeg()
    .toBuffer();
  // Without this, finding no EXIF data afterwards would prove nothing.
  expect((await sharp(photograph).metadata()).exif).toBeDefined();

  const shrunk = await page.evaluate((one) => window.mediaPage.compress(one), photograph.toString('base64'));
  expect(await lookAt(shrunk)).toBe('1600x2133 red over blue');
  expect((await sharp(bytesOf(shrunk)).metadata()).exif).toBeUndefined();

  const compress = (picture: Buffer) =>
    page.evaluate((one) => window.mediaPage.compress(one), picture.toString('base64')).then(bytesOf);
  // Measured by the browser, which does follow the orientation tag: the shape as somebody would
  // see it.
  const shapeOf = (picture: Buffer) =>
    page.evaluate(async (one) => {
      const { width, height } = await createImageBitmap(await (await fetch(`data:;base64,${one}`)).blob());
      return { width, height };
    }, picture.toString('base64'));
  // What gets no smaller is cut, and still shown upright.
  const small = sharp(sample('ford.jpg')).withExif({ IFD0: { Make: 'Hillcam' } });
  // The PNG is half transparent, so it has to stay a PNG. The opaque screenshot further down may
  // become a JPEG.
  for (const one of [
    small.clone().jpeg({ quality: 40 }),
    small.clone().ensureAlpha(0.5).png(),
    small.clone().webp(),
  ]) {
    const before = await one.withMetadata({ orientation: 6 }).toBuffer();
    const after = await compress(before);
    expect([before.includes('Hillcam'), after.includes('Hillcam')]).toEqual([true, false]);
    expect((await sharp(after).metadata()).format).toBe((await sharp(before).metadata()).format);
    expect(await shapeOf(after)).toEqual(await shapeOf(before));
  }
  const screenshot = await sharp(sample('hut.jpg')).ensureAlpha().png().toBuffer();
  expect((await sharp(await compress(screenshot)).metadata()).format).toBe('jpeg');

  // Cropped with a 2, the picture comes back square and with its colours the other way up.
  const square = await page.evaluate((one) => window.mediaPage.crop(one, 2), shrunk);
  expect(await lookAt(square)).toBe('512x512 blue over red');
});

it('shrinks a video upright and with its sound, without the place of filming', async () => {
  const place = '+54.4500-003.2100/';
  const sound = sample('note.m4a').toString('base64');
  const filmed = bytesOf(
    await page.evaluate(({ sound, place }) => window.mediaPage.film(sound, place), { sound, place }),
  );
  expect(filmed.includes(place)).toBe(true);
  const untagged = await page.evaluate(
    (video) => window.mediaPage.prepare({ video }),
    filmed.toString('base64'),
  );
  // Too light to be worth encoding again, the film keeps its size, yet the place must still go.
  expect(untagged).toMatchObject({ shrunk: false, width: 810, height: 1440 });
  expect(bytesOf(untagged.file).includes(place)).toBe(false);
  const shown = await page.evaluate((one) => window.mediaPage.play(one), untagged.file);
  expect(await lookAt(shown.frame)).toBe('810x1440 red over blue');

  // Zeros made into a "free" box of the MP4 format: four bytes of length, header included, then
  // the type. Players skip such a box, so the file grows by 3.2 MB, enough to be shrunk, while the
  // film stays the same.
  const padding = Buffer.alloc(3_200_000);
  padding.writeUInt32BE(padding.length);
  padding.write('free', 4);
  const video = Buffer.concat([filmed, padding]).toString('base64');

  // The second argument stops the work on its way. What comes back is the unshrunk video, after a
  // single report of progress.
  const stopped = await page.evaluate((video) => window.mediaPage.prepare({ video }, true), video);
  expect(stopped).toMatchObject({ shrunk: false, width: 810, height: 1440, progress: { length: 1 } });

  const prepared = await page.evaluate((video) => window.mediaPage.prepare({ video }), video);
  // 810x1440 and 720x1280 are both 9 to 16. A precision of -3 lets the length be off by less than
  // 500 ms.
  expect(prepared).toMatchObject({
    shrunk: true,
    width: 720,
    height: 1280,
    durationMs: expect.closeTo(4000, -3),
  });
  expect(prepared.progress.at(-1)).toBe(1);
  expect(await lookAt(prepared.poster)).toBe('480x854 red over blue');
  const copy = bytesOf(prepared.file);
  expect(copy.includes(place)).toBe(false);
  // With the index ahead of the media data, playing can start before the whole file has arrived.
  expect(copy.indexOf('moov')).toBeLessThan(copy.indexOf('mdat'));
  const played = await page.evaluate((one) => window.mediaPage.play(one), prepared.file);
  expect(await lookAt(played.frame)).toBe('720x1280 red over blue');
  const before = await page.evaluate((one) => window.mediaPage.play(one), filmed.toString('base64'));
  // A floor for the loudness, since otherwise silence would match silence in the comparison below.
  expect(played.peak).toBeGreaterThan(0.2);
  for (const { peak } of [played, shown]) expect(peak).toBeCloseTo(before.peak, 2);

  // Bytes that are no video give an answer without width or poster, and no exception.
  const unreadable = await page.evaluate(() => window.mediaPage.prepare({ video: btoa('no video') }));
  expect(unreadable).toMatchObject({ shrunk: false, width: 0, poster: '' });
});

it('leaves a video that lies on the phone to its encoder, and no copy behind', async () => {
  const host = new PracticeHost();
  const phone = await browser.newPage({ userAgent: hostsUserAgent });
  // Attached before the page loads, so that the app finds its host from the start.
  await host.attach(phone);
  await phone.goto(server.origin);
  const path = '/camera/walk 1.mp4';
  await host.phoneFiles.put(path, {
    bytes: Buffer.from(await clipOf(3_500_000).arrayBuffer()),
    type: 'video/mp4',
  });

  const prepared = await phone.evaluate((path) => window.mediaPage.prepare({ path }), path);
  expect(prepared).toMatchObject({ shrunk: true, width: 480, progress: [0.5] });
  expect(prepared.poster).toBe(sample('clip.jpg').toString('base64'));
  // The encoder is given the path, so the page does not have to hand over the bytes.
  expect(host.told('com.quenlo.corvane/video', 'shrink')).toMatchObject([
    { path, shortSide: 270, bitrate: 2_000_000 },
  ]);
  // The original is the one file left: what the encoder wrote has been cleared away.
  expect([...host.phoneFiles.byPath.keys()]).toEqual([path]);

  // An encoder that does not finish must not keep a stopped preparation from returning.
  host.videoEncoder.hangs = true;
  expect(await phone.evaluate((path) => window.mediaPage.prepare({ path }, true), path)).toMatchObject({
    shrunk: false,
  });
});
