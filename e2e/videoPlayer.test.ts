/*
 * Plays a video that arrives slowly, and checks that seeking, changing the size and reloading
 * fetch no copy twice. The clip is built so that its last second lies behind six megabytes of
 * filler, which makes a seek there wait for the line. startsWhileItArrives sends it, slows the
 * storage down and leaves the video paused at second 1, where both tests take over. A source that
 * starts with blob: tells a kept copy from one that still streams.
 */
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { sample } from '../server/chat/media/samples.ts';
import { sampleFile, sendsVideo } from '../server/chat/media/verbs.fixture.ts';
import { emptyAllConversations } from '../server/chat/verbs.fixture.ts';
import { desktop, openConversation } from './chatting.ts';
import { arriveAt, eventually, press, sees, signIn } from './steps.ts';
import { keepsTheApp, practice } from './support.ts';

const app = practice();

/** The clip of four seconds, with six megabytes between its last second and the rest. */
function clipWithALateEnd(): File {
  const gap = 6_000_000;
  const clip = Buffer.from(sample('clip.mp4'));
  // The four bytes before the name of an MP4 box hold its size, which has to grow by the gap as
  // well.
  const data = clip.indexOf('mdat') - 4;
  // Looks for the chunk tables of two tracks, both ahead of the data. From the name, the count is
  // at 8 and the first offset at 12, with four bytes for each.
  const entries = [clip.indexOf('stco'), clip.lastIndexOf('stco', data)].flatMap((table) =>
    Array.from({ length: clip.readUInt32BE(table + 8) }, (_, entry) => table + 12 + 4 * entry),
  );
  const late = entries.filter((entry) => clip.readUInt32BE(entry) > clip.length * 0.75);
  // Taken before the offsets are moved, since the file is cut at the old position. An offset of
  // 350,000 becomes 6,350,000, where the same bytes then lie.
  const cut = Math.min(...late.map((entry) => clip.readUInt32BE(entry)));
  for (const field of [...late, data]) clip.writeUInt32BE(clip.readUInt32BE(field) + gap, field);
  return new File([clip.subarray(0, cut), new Uint8Array(gap), clip.subarray(cut)], 'Ridge.mp4', {
    type: 'video/mp4',
  });
}

const video = (page: Page) =>
  page.locator('video').evaluate(({ currentTime, paused, seeking, playbackRate, src }: HTMLVideoElement) => ({
    second: Math.trunc(currentTime),
    hasMoved: currentTime > 0,
    isKept: src.startsWith('blob:'),
    paused,
    seeking,
    playbackRate,
  }));

async function seekTo(page: Page, share: number): Promise<void> {
  const line = page.getByRole('slider', { name: 'Position' });
  const { width } = (await line.boundingBox()) ?? expect.fail('There is no seek line.');
  await line.click({ position: { x: width * share, y: 15 } });
}

/** Opens a colleague's video over a slow line. Gives the list of the copies that are fetched. */
async function startsWhileItArrives(page: Page): Promise<string[]> {
  const { server } = app;
  const downloads: string[] = [];
  // Adds "original" or "small" for an address that ends so, and nothing for others.
  page.on('request', (request) =>
    downloads.push(...(/\/(original|small)$/.exec(request.url())?.slice(1) ?? [])),
  );
  // Both tests use one server, and a video left by the other would make a second "Play this
  // video".
  emptyAllConversations(server);
  await sendsVideo(server, 'mei', { group: 1 }, { video: clipWithALateEnd(), small: sampleFile('clip.mp4') });
  await openConversation(page, 'Winter training');
  // Slowed only once the conversation is open. The gap alone now takes 40 seconds.
  server.organisation.chat.storage.bytesPerSecond = 150_000;
  await press(page, 'Play this video');
  await eventually(() => video(page)).toMatchObject({ hasMoved: true, paused: false, isKept: false });
  await page.mouse.dblclick(200, 300);
  await seekTo(page, 0.4);
  await eventually(() => video(page)).toMatchObject({ second: 1, seeking: false, paused: true });
  await sees(page, / \/ 5\.8 MB · \d\d?%/);
  return downloads;
}

it('a video plays and seeks while it arrives, goes on in another size, and is fetched once', async () => {
  const page = await app.newWindow({ ...keepsTheApp, ...desktop });
  await arriveAt(page, app.server);
  await signIn(page, 'amara');
  // Until a service worker controls the page, the page's requests do not pass through it.
  await page.waitForFunction(() => navigator.serviceWorker.controller);
  const downloads = await startsWhileItArrives(page);

  // 0.95 of four seconds is 3.8, behind the gap, so the seek has to hang until the line is faster.
  await seekTo(page, 0.95);
  expect(await video(page)).toMatchObject({ second: 3, seeking: true });
  app.server.organisation.chat.storage.bytesPerSecond = 0;
  await eventually(() => video(page)).toMatchObject({ second: 3, seeking: false, isKept: false });

  // 2.4 seconds, paused and at 1.5 times the speed: the other size has to take over all three.
  await seekTo(page, 0.6);
  await press(page, 'Settings');
  await press(page, '1.5x');
  await sees(page, '270p · 5.8 MB');
  await press(page, /^Data saver 360p/);
  await eventually(() => video(page)).toMatchObject({
    second: 2,
    paused: true,
    playbackRate: 1.5,
    isKept: true,
  });
  await press(page, 'Settings');
  await press(page, /^High 720p/);
  await eventually(() => page.getByTestId('video-badge').textContent()).toBe('0:04');

  await page.reload();
  await openConversation(page, 'Winter training');
  await press(page, 'Play this video');
  await eventually(() => video(page)).toMatchObject({ hasMoved: true, isKept: true });
  // Counted over the whole test: neither the seeks nor the reload have added a request.
  expect(downloads).toEqual(['original', 'small']);
});

it('a phone does so too, with a service worker that keeps none of the app’s files', async () => {
  const { page } = await app.newPhone(keepsTheApp);
  await arriveAt(page, app.server);
  await signIn(page, 'amara');
  await startsWhileItArrives(page);
  expect((await page.evaluate(() => caches.keys())).join()).not.toContain('corvane-app');
});
