/*
 * Measures in one conversation what it costs to send ten pictures, to send a video and to open
 * fifty pictures. For the sending, material is made in a temporary folder, long tasks are counted
 * while the app works, and what reached the server is checked, so that a failed sending can't pass
 * for a cheap one. For the looking, somebody else sends the pictures, and object addresses and
 * heap are compared over the openings. The three share a page and a conversation, which has to be
 * empty at the start because the pictures are counted in it.
 */
import { mkdtemp, rm, stat } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Browser, chromium, type LaunchOptions, type Page } from 'playwright-core';
import sharp from 'sharp';
import { pickFromTheGallery } from '../../e2e/attaching.ts';
import { openConversation } from '../../e2e/chatting.ts';
import { arriveAt, press, signIn } from '../../e2e/steps.ts';
import { sample } from '../../server/chat/media/samples.ts';
import { uploadOf } from '../../server/chat/media/uploadsKept.ts';
import { sendsPicture } from '../../server/chat/media/verbs.fixture.ts';
import { emptyAllConversations, messagesOf } from '../../server/chat/verbs.fixture.ts';
import type { PracticeServer } from '../../server/PracticeServer.ts';
import { heapMegabytes } from './heapMegabytes.ts';
import type { Measurement } from './Measurement.ts';
import { phone } from './pages.ts';

/**
 * The conversation that the page opens as "Winter training". Both have to mean the same one.
 */
const training = { group: 1 };
const opened = 50;

declare global {
  interface Window {
    /** Those that were made and not let go of. */
    objectAddresses: Set<string>;
  }
}

/** What sending costs the page's thread, and what looking at pictures leaves behind. */
export async function measureMedia(server: PracticeServer, options: LaunchOptions): Promise<Measurement[]> {
  emptyAllConversations(server);
  const folder = await mkdtemp(join(tmpdir(), 'corvane-media-'));
  const browser = await chromium.launch(options);
  try {
    const app = await browser.newPage({ viewport: phone, permissions: ['microphone'] });
    // Has to be there before the app loads, so that no address is made uncounted.
    await app.addInitScript(countObjectAddresses);
    await arriveAt(app, server);
    await signIn(app, 'amara');
    await openConversation(app, 'Winter training');
    // Three minutes for every wait from here on, since large files are shrunk and sent within
    // them.
    app.setDefaultTimeout(180_000);
    // The entries are worked out in order, each with its material first. The film is thus recorded
    // after the pictures have been sent and before the video is measured, and its encoding
    // disturbs neither.
    return [
      await measurePictures(server, app, await takePhotos(folder)),
      await measureVideo(server, app, await film(browser, folder)),
      ...(await measureLooking(server, app)),
    ];
  } finally {
    // The browser goes first, as it was given files from the folder.
    await browser.close();
    await rm(folder, { recursive: true });
  }
}

const uploads = (server: PracticeServer) => messagesOf(server, 'amara', training).map(uploadOf);

async function measurePictures(server: PracticeServer, app: Page, photos: string[]): Promise<Measurement> {
  await pickFromTheGallery(app, photos);
  // Picking is over before the counting begins, so the figure covers the press and what follows
  // until the bubble is there.
  const value = await longTasksDuring(app, async () => {
    await press(app, 'Send 10 pictures');
    // Playwright accepts only one match here: the ten pictures have to come as a single bubble in
    // a conversation without any other.
    await app.getByRole('article').waitFor();
  });
  if (uploads(server).length !== photos.length) throw new Error('Not every picture arrived.');
  return { name: 'Tasks over 50 ms while sending ten 12-megapixel pictures', unit: 'tasks', value, aim: 0 };
}

async function measureVideo(server: PracticeServer, app: Page, video: string): Promise<Measurement> {
  await pickFromTheGallery(app, [video]);
  const value = await longTasksDuring(app, () => app.getByTestId('video-badge').waitFor());
  const sent = uploads(server).at(-1)?.bytes.length ?? 0;
  // A video that went as it is would have the size of the file, and the count would then say
  // nothing about shrinking.
  if (sent >= (await stat(video)).size) throw new Error('The video went without being shrunk.');
  return { name: 'Tasks over 50 ms while shrinking and sending a video', unit: 'tasks', value, aim: 0 };
}

async function measureLooking(server: PracticeServer, app: Page): Promise<Measurement[]> {
  const ids: number[] = [];
  for (let count = 0; count < opened; count++) {
    // Each has a group_key that no other has, and is sent only when the one before is through.
    ids.push((await sendsPicture(server, 'mei', training, { group_key: `alone-${count}` })).id);
  }
  const pictures = ids.map((id) =>
    app.locator(`[data-row="${id}"]`).getByRole('button', { name: 'Open this picture' }),
  );
  // The bubbles have addresses of their own, for as long as they are listed.
  for (const picture of pictures) {
    await picture.scrollIntoViewIfNeeded();
    await picture.locator('img[src^="blob:"]').waitFor();
  }
  // Counted when every bubble has its address, or those would look like leftovers of the viewer.
  const unusedBefore = await unusedAddresses(app);
  const heaps: number[] = [];
  for (const picture of pictures) {
    await picture.click();
    const viewer = app.getByTestId('picture-viewer');
    await viewer
      .getByRole('img', { name: /^Picture from/ })
      .first()
      .waitFor();
    await viewer.getByRole('button', { name: 'Close', exact: true }).click();
    await viewer.waitFor({ state: 'detached' });
    // Taken after the first and the last opening, not before the first, so that what the viewer
    // loads only once is left out. With 40 MB after the first and 43 after the fiftieth, the row
    // says 3.
    if (picture === pictures[0] || picture === pictures.at(-1)) heaps.push(await heapMegabytes(app));
  }
  const [first = 0, last = 0] = heaps;
  const left = (await unusedAddresses(app)) - unusedBefore;
  return [
    { name: `Object addresses left by opening ${opened} pictures`, unit: 'addresses', value: left, aim: 0 },
    { name: `Heap added by opening ${opened} pictures`, unit: 'MB', value: last - first },
  ];
}

function unusedAddresses(page: Page): Promise<number> {
  return page.evaluate(() => {
    // An address that an image on the page still shows is in use, and so not left over.
    const shown = new Set([...document.images].map(({ src }) => src));
    return [...window.objectAddresses].filter((address) => !shown.has(address)).length;
  });
}

async function longTasksDuring(page: Page, work: () => Promise<void>): Promise<number> {
  // The array stays in the page and only a handle comes back. The observer goes on filling it
  // while the work runs, and the same array is read at the end.
  const tasks = await page.evaluateHandle(() => {
    const seen: PerformanceEntry[] = [];
    new PerformanceObserver((list) => seen.push(...list.getEntries())).observe({ type: 'longtask' });
    return seen;
  });
  await work();
  return tasks.evaluate((seen) => seen.length);
}

/**
 * Runs in the page. Playwright sends its source there, so it can use nothing from this module.
 */
function countObjectAddresses(): void {
  const { createObjectURL, revokeObjectURL } = URL;
  window.objectAddresses = new Set();
  URL.createObjectURL = (bytes) => {
    const address = createObjectURL(bytes);
    window.objectAddresses.add(address);
    return address;
  };
  // Releasing an address twice does no harm to the count, as a set ignores what it doesn't hold.
  URL.revokeObjectURL = (address) => {
    window.objectAddresses.delete(address);
    revokeObjectURL(address);
  };
}

function takePhotos(folder: string): Promise<string[]> {
  const take = async (number: number) => {
    const path = join(folder, `${number}.jpg`);
    // 4000 by 3000 are the 12 megapixels in the name of the row. The hue turns by 30 degrees from
    // one to the next, from 0 to 270, which makes ten different files of one sample.
    await sharp(sample('ridge.jpg'))
      .resize(4000, 3000)
      .modulate({ hue: 30 * number })
      .jpeg({ quality: 97 })
      .toFile(path);
    return path;
  };
  return Promise.all(Array.from({ length: 10 }, (_, number) => take(number)));
}

/** Restless 1080p, until it is well past the size up to which a video goes as it is. */
async function film(browser: Browser, folder: string): Promise<string> {
  const page = await browser.newPage();
  // Waits for the download before the script that starts it, or the event could pass unheard. It
  // isn't awaited yet, as that would block the recording.
  const download = page.waitForEvent('download', { timeout: 120_000 });
  await page.evaluate(async () => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 1920, height: 1080 });
    const pen = canvas.getContext('2d');
    const recorder = new MediaRecorder(canvas.captureStream(), {
      mimeType: 'video/mp4;codecs=avc1',
      videoBitsPerSecond: 16_000_000,
    });
    const parts: Blob[] = [];
    recorder.ondataavailable = ({ data }) => parts.push(data);
    // Hands over a part every half second. Without that the data would come only at the end, and
    // the loop below would never see the size grow.
    recorder.start(500);
    while (pen && new Blob(parts).size < 6_000_000) {
      // Random squares in random colours compress badly, so the size is reached soon.
      for (let count = 0; count < 600; count++) {
        pen.fillStyle = `hsl(${Math.random() * 360} 60% 50%)`;
        pen.fillRect(Math.random() * 1920, Math.random() * 1080, 40, 40);
      }
      await new Promise((resolve) => setTimeout(resolve, 33));
    }
    recorder.stop();
    // The last part is delivered before this event, so the blob is complete afterwards. The event
    // comes in a later task, which is why listening after the call to stop is early enough.
    await new Promise((resolve) => recorder.addEventListener('stop', resolve));
    const href = URL.createObjectURL(new Blob(parts));
    Object.assign(document.createElement('a'), { href, download: 'film.mp4' }).click();
  });
  const path = join(folder, 'film.mp4');
  // Waits until the file is wholly written, and has to come before the page that gives it is
  // closed.
  await (await download).saveAs(path);
  await page.close();
  return path;
}
