import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { sample } from '../server/chat/media/samples.ts';
import { sampleFile, sendsVideo } from '../server/chat/media/verbs.fixture.ts';
import { emptyAllConversations } from '../server/chat/verbs.fixture.ts';
import { desktop, openConversation } from './chatting.ts';
import { arriveAt, eventually, press, sees, signIn } from './steps.ts';
import { practice } from './support.ts';

const app = practice();

/** The clip of four seconds, with many megabytes between its last second and the rest. */
function clipWithALateEnd(): File {
  const gap = 16_000_000;
  const clip = Buffer.from(sample('clip.mp4'));
  const data = clip.indexOf('mdat') - 4;
  const entries = [clip.indexOf('stco'), clip.lastIndexOf('stco', data)].flatMap((table) =>
    Array.from({ length: clip.readUInt32BE(table + 8) }, (_, entry) => table + 12 + 4 * entry),
  );
  const late = entries.filter((entry) => clip.readUInt32BE(entry) > clip.length * 0.75);
  const cut = Math.min(...late.map((entry) => clip.readUInt32BE(entry)));
  for (const field of [...late, data]) clip.writeUInt32BE(clip.readUInt32BE(field) + gap, field);
  return new File([clip.subarray(0, cut), new Uint8Array(gap), clip.subarray(cut)], 'Ridge.mp4', { type: 'video/mp4' });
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

const openThePlayer = (page: Page) => page.evaluate('openIt()'); //TMP
const shot = (page: Page, n: string) => page.waitForTimeout(500).then(() => page.screenshot({ path: `/tmp/team/shots/viewers/${n}${page.viewportSize()?.width}.png` })); //TMP

it.each([
  ['a browser', () => app.newWindow(desktop)],
  ['a phone', async () => (await app.newPhone()).page],
])('in %s a video plays and seeks while it arrives, and is fetched once', async (_, newPage) => {
  const { server } = app;
  const { storage } = server.organisation.chat;
  emptyAllConversations(server);
  const sent = await sendsVideo(server, 'mei', { group: 1 }, { video: clipWithALateEnd(), small: sampleFile('clip.mp4') });
  const page = await newPage();
  const downloads: string[] = [];
  page.on('request', (request) => downloads.push(...(/\/(original|small)$/.exec(request.url())?.slice(1) ?? [])));
  await arriveAt(page, server);
  await signIn(page, 'amara');
  await openConversation(page, 'Winter training');
  // A phone starts its worker for the first video.
  if (page.viewportSize()?.width === desktop.viewport.width) await page.waitForFunction(() => navigator.serviceWorker.controller);
  await page.evaluate((v) => { (window as any).openIt = () => void (window as any).P.open({...v, actions: [{label: 'Save to gallery', icon: () => null, action() {}}]}) }, { messageId: sent.id, title: 'Ridge.mp4', from: `/chat/media/${storage.lastId}/original`, totalBytes: 16062858, smallFrom: `/chat/media/${storage.lastId}/small`, smallBytes: 62858 }); //TMP

  storage.bytesPerSecond = 200_000;
  await openThePlayer(page);
  await shot(page, 'a'); //TMP
  await eventually(() => video(page)).toMatchObject({ hasMoved: true, paused: false });
  await page.mouse.dblclick(200, 300);
  await seekTo(page, 0.4);
  await eventually(() => video(page)).toMatchObject({ second: 1, seeking: false });
  await seekTo(page, 0.95);
  await sees(page, / \/ 15\.3 MB · \d\d?%/);
  await shot(page, 'b'); //TMP
  expect(await video(page)).toMatchObject({ second: 3, seeking: true, isKept: false });
  storage.bytesPerSecond = 0;
  await eventually(() => video(page)).toMatchObject({ second: 3, seeking: false, isKept: false });

  await seekTo(page, 0.6);
  await press(page, 'Settings');
  await press(page, '1.5x');
  await sees(page, '270p · 15.3 MB');
  await shot(page, 'c'); //TMP
  await press(page, /^Data saver 360p/);
  await eventually(() => video(page)).toMatchObject({ second: 2, paused: true, playbackRate: 1.5, isKept: true });
  await press(page, 'Settings');
  await press(page, /^High 720p/);
  await press(page, 'Back');

  await openThePlayer(page);
  await eventually(() => video(page)).toMatchObject({ hasMoved: true, isKept: true });
  expect(downloads).toEqual(['original', 'small']);
});
