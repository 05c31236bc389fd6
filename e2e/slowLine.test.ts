/*
 * Checks on a throttled line that urgent things still get through: a colleague's call rings and a
 * call for help reaches the server while big transfers compete for the same bandwidth. The first
 * test times both on the empty slow line, fills that line with uploads and times them again, so
 * the limits come from the same machine and the same speed. The second slows downloads too and
 * looks at which faces a long list requests. Both drive the browser page and read the practice
 * server's state, which they share through `here`.
 */
import { randomBytes } from 'node:crypto';
import {
  BufferSource,
  BufferTarget,
  EncodedPacketSink,
  EncodedVideoPacketSource,
  Input,
  MP4,
  Mp4OutputFormat,
  Output,
} from 'mediabunny';
import type { Page } from 'playwright-core';
import sharp from 'sharp';
import { expect, it } from 'vitest';
import { colleagueCalls, colleagueHangsUp } from '../server/calls/verbs.fixture.ts';
import { sample } from '../server/chat/media/samples.ts';
import { uploadOf } from '../server/chat/media/uploadsKept.ts';
import { messagesOf, writes } from '../server/chat/verbs.fixture.ts';
import { addVolunteers } from '../server/people/verbs.fixture.ts';
import { type FileOnDisk, pickFromTheGallery, sendPictures } from './attaching.ts';
import { status } from './calling.ts';
import { openConversation } from './chatting.ts';
import { arriveAt, eventually, openTab, press, signIn, tab } from './steps.ts';
import { practice } from './support.ts';

const here = practice();

const place = { geolocation: { latitude: 47, longitude: 11 }, permissions: ['microphone', 'geolocation'] };
const training = { group: 1 };

/** In bytes a second. */
async function slowDown(page: Page, { down = -1, up = -1, latency = 0 }): Promise<void> {
  // Goes through the browser's debugging protocol, where -1 switches the limit for that direction
  // off. Latency is in milliseconds.
  const devTools = await page.context().newCDPSession(page);
  const line = { offline: false, latency, downloadThroughput: down, uploadThroughput: up };
  await devTools.send('Network.emulateNetworkConditions', line);
}

/** Noise can't be made smaller, and what is transparent is sent as it is. */
async function aPicture(_: unknown, number: number): Promise<FileOnDisk> {
  const side = { width: 433, height: 433, channels: 4 } as const;
  // 433 × 433 pixels of 4 random bytes are 749,956 bytes, and PNG can't squeeze noise. Ten such
  // pictures are about 7.5 MB, or some 50 seconds at 150,000 bytes a second.
  const buffer = await sharp(randomBytes(433 * 433 * 4), { raw: side })
    .png()
    .toBuffer();
  return { name: `${number}.png`, mimeType: 'image/png', buffer };
}

/** The sample over and over: nearly as much as a video may have that is not shrunk. */
async function aVideo(name: string): Promise<FileOnDisk> {
  const clip = new Input({ source: new BufferSource(sample('clip.mp4')), formats: [MP4] });
  const track = await clip.getPrimaryVideoTrack();
  const decoderConfig = await track?.getDecoderConfig();
  if (!track || !decoderConfig) throw new Error('The sample has no picture.');
  const target = new BufferTarget();
  const output = new Output({ target, format: new Mp4OutputFormat() });
  const frames = new EncodedVideoPacketSource('avc');
  output.addVideoTrack(frames);
  await output.start();
  // A new sink reads the sample's packets from the start in each round. Timestamps are in seconds,
  // so round 0 begins at 0 and round 33 at 132. The encoded packets are copied without encoding
  // them again.
  for (let round = 0; round < 34; round++)
    for await (const packet of new EncodedPacketSink(track).packets())
      await frames.add(packet.clone({ timestamp: packet.timestamp + 4 * round }), { decoderConfig });
  // The target has its buffer only once the output is finalized.
  await output.finalize();
  return { name, mimeType: 'video/mp4', buffer: Buffer.from(target.buffer ?? new ArrayBuffer()) };
}

async function timed(work: () => Promise<unknown>): Promise<number> {
  const began = performance.now();
  await work();
  return Math.round(performance.now() - began);
}

/** Until a colleague's call rings. */
async function untilItRings(page: Page): Promise<number> {
  // The call starts inside the timed work, so the way from server to screen is counted. Hanging up
  // and waiting for the call screen to go come after the clock has stopped, and leave the next try
  // a page without a call.
  const took = await timed(async () => {
    colleagueCalls(here.server, 'mei', 'jonas');
    await status(page, 'Incoming call');
  });
  colleagueHangsUp(here.server, 'mei');
  await page.getByTestId('call-screen').waitFor({ state: 'detached' });
  return took;
}

/** Until the server has the call for help. */
async function untilHelpIsAsked(page: Page): Promise<number> {
  const calls = () =>
    messagesOf(here.server, 'jonas', training).filter(({ content }) => content.kind === 'sos').length;
  // Earlier calls for help stay among the messages, so the new one is recognised by the count
  // going up by one.
  const before = calls();
  await press(page, 'SOS: Ask for help');
  // The clock starts at the confirming click, not when the question opens. Asking every 10 ms
  // keeps the polling from adding much to the time.
  const took = await timed(async () => {
    await page.getByTestId('ask-for-help-yes').click();
    await expect.poll(calls, { timeout: 60_000, interval: 10 }).toBe(before + 1);
  });
  await page.getByTestId('sos-recording-send').click();
  await page.getByTestId('sos-recording-ring').waitFor({ state: 'detached' });
  return took;
}

/** In milliseconds: the app asks so often who calls, and the next time may have just begun or be nearly over. */
const asksWhoCalls = 3000;

/** Three of each. */
async function howLongTheyTake(page: Page) {
  const calls: number[] = [];
  const help: number[] = [];
  // The two take turns, so each is measured at three moments spread over the transfer.
  for (let tries = 0; tries < 3; tries++) {
    calls.push(await untilItRings(page));
    help.push(await untilHelpIsAsked(page));
  }
  return { calls, help };
}

/** A machine that is busy itself must not pass for a full line. */
const twice = (usual: readonly number[], atLeast = 1000) => 2 * Math.max(atLeast, ...usual);

it('a call rings and a call for help goes out while pictures and videos fill the line', async () => {
  const page = await here.newWindow(place);
  page.setDefaultTimeout(120_000);
  await arriveAt(page, here.server);
  await signIn(page, 'jonas');
  await openConversation(page, 'Winter training');
  // Uploads alone are limited here. The usual times are taken at this speed too, so what differs
  // later is the load and not the line.
  await slowDown(page, { up: 150_000 });
  // The first of each also loads its page.
  await untilItRings(page);
  await untilHelpIsAsked(page);
  const usual = await howLongTheyTake(page);

  // Messages from before the uploads are cut off by position, and of the rest those count whose
  // upload has the wanted kind.
  const before = messagesOf(here.server, 'jonas', training).length;
  const arrived = (kind: string) =>
    messagesOf(here.server, 'jonas', training)
      .slice(before)
      .filter((message) => uploadOf(message)?.kind === kind).length;
  await pickFromTheGallery(page, await Promise.all(['a.mp4', 'b.mp4'].map(aVideo)));
  // `Array.from` hands over an empty value and then the index, hence the ignored first parameter
  // of `aPicture`. The files are 0.png to 9.png.
  await sendPictures(page, await Promise.all(Array.from({ length: 10 }, aPicture)));
  await page
    .getByTestId('chat-send-on-its-way')
    .getByText(/^[1-3] of 10/)
    .waitFor();
  const busy = await howLongTheyTake(page);
  console.info('Milliseconds until a call rings, and until help is asked for:', { usual, busy });
  // Proves that the line was still full when the last measurement ended. If all ten pictures had
  // arrived by then, the busy times would say nothing.
  expect(arrived('image')).toBeLessThan(10);
  // With usual times of 800, 1500 and 2900 ms the floor of 3000 counts, and the slowest call must
  // stay under 6000. A usual time of 3500 would allow 7000. For help the floor is 1000, so at
  // least 2000 ms are allowed.
  expect(Math.max(...busy.calls)).toBeLessThan(twice(usual.calls, asksWhoCalls));
  expect(Math.max(...busy.help)).toBeLessThan(twice(usual.help));
  // Urgent things may overtake the uploads but must not cost any: all ten pictures and both videos
  // still arrive.
  await expect.poll(() => [arrived('image'), arrived('video')], { timeout: 120_000 }).toEqual([10, 2]);
}, 400_000);

it('a call rings while the faces of a long list come, of which only those near the screen are fetched', async () => {
  const { server } = here;
  const { people } = server.organisation;
  const known = people.length;
  addVolunteers(server.organisation, 100);
  // The length was noted before the volunteers were added, so this takes just the new ones, at
  // places 0 to 99.
  const volunteers = people.slice(known);
  for (const { handle, profile } of volunteers) {
    // 100 faces of 34,000 random bytes are 3.4 MB, which is 17 seconds at 200,000 bytes a second.
    profile.photographs.push({ id: 1, state: 'approved', showing: true, jpeg: randomBytes(34_000) });
    writes(server, handle, { to: 'jonas' }, 'Good morning');
  }
  const page = await here.newWindow();
  await arriveAt(page, server);
  await signIn(page, 'jonas');
  await tab(page, 'Chat').waitFor();
  // Rings once at full speed, so that loading the call's page isn't part of the time measured
  // below.
  await untilItRings(page);
  await slowDown(page, { down: 200_000, up: 200_000, latency: 150 });

  await openTab(page, 'Chat');
  const rows = page.getByTestId('conversation-tile');
  await rows.first().waitFor();
  // All faces together take 17 seconds.
  expect(await untilItRings(page)).toBeLessThan(6000);
  // Gives the places, 0 to 99, of the volunteers whose face was requested at least once.
  const fetched = () =>
    volunteers.flatMap(({ id }, place) =>
      server.requestsTo(`/profile/avatar/${id}`).length > 0 ? place : [],
    );
  await eventually(() => fetched()).toContain(99);
  // The volunteer at place 99 wrote last and stands near the top. At first no face from place 60
  // or below may be requested.
  expect(Math.min(...fetched())).toBeGreaterThan(60);
  await rows.last().scrollIntoViewIfNeeded();
  await eventually(() => fetched()).toContain(0);
  // Even after the jump to the far end fewer than half are fetched: the faces passed over on the
  // way are left out.
  expect(fetched().length).toBeLessThan(50);
}, 120_000);
