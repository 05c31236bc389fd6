import type { VideoFacts, VideoRung } from '../../host/channels/CorvaneVideo.ts';
import { type VideoCopy, type VideoTools, videoToolsFor } from './videoToolsFor.ts';

export interface PreparedVideo {
  /** The shrunk copy, or else the same video without its notes. */
  readonly file: Blob;
  readonly shrunk: boolean;
  /** 0 where it is not known. */
  readonly width: number;
  readonly height: number;
  readonly durationMs: number;
  readonly poster: Blob | null;
  /** Goes beside a large video, for receivers on a slow line. */
  readonly small: Blob | null;
}

export interface Preparation {
  /** The video as it was picked, as soon as its size and its poster are known. */
  readonly onFirstFacts: (video: PreparedVideo) => void;
  /** From 0 to 1, over both copies. */
  readonly onProgress: (done: number) => void;
  /** For what the server would not take. */
  readonly isTooLarge: (file: Blob) => boolean;
  readonly signal: AbortSignal;
}

const MB = 1_048_576;
const neverShrunkUpTo = 3 * MB;
const smallCopyAbove = 4 * MB;
const largestExpected = 56 * MB;
const soundBitrate = 128_000;
const posterAtMs = 1000;
/** Of the progress, where a small copy follows. */
const mainCopysShare = 0.72;

const highest: VideoRung = { shortSide: 720, bitrate: 2_000_000 };
const lowest: VideoRung = { shortSide: 360, bitrate: 500_000 };
const ladder: readonly VideoRung[] = [
  highest,
  { shortSide: 720, bitrate: 1_400_000 },
  { shortSide: 480, bitrate: 1_100_000 },
  { shortSide: 480, bitrate: 700_000 },
  lowest,
];

export const VideoForSending = {
  /** What to shrink it to; null for one that is small enough. */
  targetFor(facts: VideoFacts): VideoRung | null {
    if (facts.bytes > 0 && facts.bytes <= neverShrunkUpTo) return null;
    for (const rung of ladder) {
      const isCalm = facts.bitrate >= 1 && facts.bitrate <= rung.bitrate * 1.25;
      if (fits(facts, rung) && isCalm) return null;
      if (facts.durationMs < 1 || expectedBytes(facts, rung) <= largestExpected) return noLarger(facts, rung);
    }
    return noLarger(facts, lowest);
  },

  /** It never fails: what can't be made is left out, and the video then goes without being made smaller. */
  async prepare(
    file: Blob,
    { onFirstFacts, onProgress, isTooLarge, signal }: Preparation,
    tools: VideoTools = videoToolsFor(file),
  ): Promise<PreparedVideo> {
    const facts = await tools.facts();
    const poster = await tools.frame(posterAtMs);
    let video: PreparedVideo = { file, shrunk: false, ...shapeOf(facts), poster, small: null };
    onFirstFacts(video);

    const encode = async (rung: VideoRung, from: number, to: number): Promise<VideoCopy | null> => {
      if (signal.aborted) return null;
      const made = await tools.shrink(rung, (done) => onProgress(from + done * (to - from)), signal);
      return made?.file.size ? made : null;
    };
    // An encoder takes a bitrate as a wish only.
    const isSmaller = (copy: VideoCopy | null) => copy !== null && copy.file.size < video.file.size;

    const rung = facts && VideoForSending.targetFor(facts);
    const wantsSmall = facts !== null && expectedBytes(facts, rung) > smallCopyAbove;
    const share = rung ? (wantsSmall ? mainCopysShare : 1) : 0;
    const shrunk = rung && (await encode(rung, 0, share));
    // It gets no smaller, and a copy without its notes would be made in memory.
    if (!isSmaller(shrunk) && isTooLarge(file)) return video;
    const untagged = isSmaller(shrunk) ? null : await tools.copyWithoutTags(signal);
    const anew = untagged || !facts ? null : (shrunk ?? (await encode(noLarger(facts, highest), 0, share)));
    if (untagged) video = { ...video, file: untagged };
    if (anew) {
      const durationMs = anew.facts?.durationMs ?? video.durationMs;
      video = { ...video, file: anew.file, shrunk: true, ...shapeOf(anew.facts), durationMs };
    }
    const goesOut = !isTooLarge(video.file);
    const small = wantsSmall && goesOut ? await encode(noLarger(facts, lowest), share, 1) : null;
    return { ...video, small: small && isSmaller(small) ? small.file : null };
  },
};

function shapeOf(facts: VideoFacts | null) {
  return { width: facts?.width ?? 0, height: facts?.height ?? 0, durationMs: facts?.durationMs ?? 0 };
}

function fits({ width, height }: VideoFacts, { shortSide }: VideoRung): boolean {
  const short = Math.min(width, height);
  return short >= 1 && short <= shortSide;
}

/** A video is never asked to grow. */
function noLarger(facts: VideoFacts, rung: VideoRung): VideoRung {
  return fits(facts, rung) ? { ...rung, shortSide: Math.min(facts.width, facts.height) } : rung;
}

function expectedBytes({ durationMs, bytes }: VideoFacts, rung: VideoRung | null): number {
  return rung && durationMs >= 1 ? Math.round(((rung.bitrate + soundBitrate) * durationMs) / 8000) : bytes;
}
