/*
 * Runs VideoForSending.prepare with fake tools and checks which copies it asks for and which file
 * it sends. The tables go through one helper, which records each requested rung and each progress
 * value. The facts choose the rungs while tiny blobs stand for the files, so their sizes need not
 * agree.
 */
import { expect, it } from 'vitest';
import type { VideoFacts } from '../../host/channels/CorvaneVideo.ts';
import { VideoForSending } from './VideoForSending.ts';

/**
 * The width is the short side that rungs are compared with. By default 10 seconds at 8e6 bits a
 * second make 10,000,000 bytes.
 */
const clip = (
  width: number,
  seconds: number,
  bitrate: number,
  bytes = (bitrate * seconds) / 8,
): VideoFacts => ({
  width,
  height: width * 2,
  durationMs: seconds * 1000,
  bitrate,
  bytes,
});

const ofSize = (bytes: number) => new Blob([new Uint8Array(bytes)]);

/** The picked file has 100 bytes here, the one without its tags 99, and each smaller one as many as `sizes` says. */
async function prepare(
  facts: VideoFacts | null,
  sizes: number[],
  stopping?: AbortController,
  untagged: Blob | null = ofSize(99),
  mostBytes = Infinity,
) {
  const asked: string[] = [];
  const progress: number[] = [];
  const { signal } = stopping ?? new AbortController();
  const video = await VideoForSending.prepare(
    ofSize(100),
    {
      onFirstFacts() {},
      onProgress: (done) => progress.push(done),
      isTooLarge: ({ size }) => size > mostBytes,
      signal,
    },
    {
      facts: async () => facts,
      frame: async () => ofSize(1),
      // A list that has run out gives an empty file, which prepare takes for a failed encoding.
      async shrink({ shortSide, bitrate }, onProgress) {
        asked.push(`${shortSide}@${bitrate / 1000}`);
        onProgress(0.5);
        stopping?.abort();
        return { file: ofSize(sizes[asked.length - 1] ?? 0), facts: null };
      },
      copyWithoutTags: async () => untagged,
    },
  );
  return { asked, progress, sizes: [video.file.size, video.small?.size], durationMs: video.durationMs };
}

// Where a small copy follows, the main one fills 0.72 of the progress: halfway is 0.36, and
// halfway through the small one 0.72 + 0.14 = 0.86.
it.each([
  ['a small one', clip(1080, 2, 10e6), [], []],
  ['one that nothing is known of', null, [], []],
  ['a calm one', clip(720, 60, 1.8e6), ['360@500'], [0.5]],
  ['a short one', clip(1080, 10, 8e6), ['720@2000'], [0.5]],
  ['a long one', clip(1080, 600, 8e6), ['360@500', '360@500'], [0.36, 0.86]],
  ['one that is too long for every rung', clip(240, 6000, 8e6), ['240@500', '240@500'], [0.36, 0.86]],
  ['a busy one of few pixels', clip(480, 30, 6e6), ['480@2000', '360@500'], [0.36, 0.86]],
  ['one without a length', clip(1080, 0, 0, 5e6), ['720@2000', '360@500'], [0.36, 0.86]],
])('makes the copies that %s needs', async (_, facts, asked, progress) => {
  expect(await prepare(facts, [50, 20])).toMatchObject({
    asked,
    progress,
    durationMs: facts?.durationMs ?? 0,
  });
});

// 120 loses to the picked 100, so the untagged 99 goes, and 60 is then measured against that.
it.each([
  { made: [50, 20], sent: [50, 20] },
  { made: [120, 60], sent: [99, 60] },
  { made: [50, 60], sent: [50, undefined] },
  { made: [0, 0], sent: [99, undefined] },
])('sends no copy that is empty or no smaller: %o', async ({ made, sent }) => {
  expect((await prepare(clip(1080, 60, 8e6), made)).sizes).toEqual(sent);
});

// The limit is 60, so the untagged 55 would pass: a sent 100 shows that prepare returned before
// asking for it.
it.each([
  ['is calm', clip(720, 60, 1.8e6), [], [], 100],
  ['gets no smaller', clip(1080, 60, 8e6), [120], ['720@2000'], 100],
  ['gets too little smaller', clip(1080, 60, 8e6), [70, 20], ['720@2000'], 70],
  ['gets smaller', clip(1080, 60, 8e6), [50, 20], ['720@2000', '360@500'], 50],
])('wastes no copy on one that is too large, where it %s', async (_, facts, made, asked, sent) => {
  const prepared = await prepare(facts, made, undefined, ofSize(55), 60);
  expect([prepared.asked, prepared.sizes[0]]).toEqual([asked, sent]);
});

it('does not go on to the small copy once it is stopped', async () => {
  expect((await prepare(clip(1080, 60, 8e6), [50, 20], new AbortController())).asked).toEqual(['720@2000']);
});

// 130 is sent though the picked file has 100, since a larger copy is accepted when the tags can't
// be cut.
it.each([
  ['a small one', clip(1080, 2, 10e6), [130], 130],
  ['one that got no smaller', clip(1080, 10, 8e6), [120], 120],
  ['one that no encoder takes', clip(1080, 2, 10e6), [], 100],
])('encodes %s anew where its tags could not be left out', async (_, facts, made, sent) => {
  expect((await prepare(facts, made, undefined, null)).sizes).toEqual([sent, undefined]);
});
