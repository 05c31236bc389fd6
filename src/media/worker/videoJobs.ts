import {
  BlobSource,
  BufferTarget,
  CanvasSink,
  Conversion,
  type ConversionOptions,
  Input,
  type InputFormat,
  type InputVideoTrack,
  MATROSKA,
  MkvOutputFormat,
  MovOutputFormat,
  MP4,
  Mp4OutputFormat,
  Output,
  type OutputFormat,
  QTFF,
  Quality,
  WEBM,
  WebMOutputFormat,
} from 'mediabunny';
import type { VideoFacts, VideoRung } from '../../host/channels/CorvaneVideo.ts';
import type { JobControls } from './mediaJobs.ts';

const posterShortSide = 480;

export function factsOf(file: Blob): Promise<VideoFacts | null> {
  return withVideo(file, async (track, input) => {
    const seconds = await input.computeDuration();
    return {
      width: await track.getDisplayWidth(),
      height: await track.getDisplayHeight(),
      durationMs: Math.round(seconds * 1000),
      bitrate: seconds > 0 ? Math.round((file.size * 8) / seconds) : 0,
      bytes: file.size,
    };
  });
}

/** A video that ends before then gives its last frame. */
export function frameOf(file: Blob, atMs: number): Promise<Blob | null> {
  return withVideo(file, async (track) => {
    const sink = new CanvasSink(track, await sizeWithin(track, posterShortSide));
    const frame = await sink.getCanvas((await track.getFirstTimestamp()) + atMs / 1000);
    if (!(frame?.canvas instanceof OffscreenCanvas)) return null;
    return frame.canvas.convertToBlob({ type: 'image/jpeg', quality: 0.8 });
  });
}

export function shrink(file: Blob, rung: VideoRung, controls: JobControls): Promise<Blob | null> {
  return withVideo(file, async (track, input) => {
    const size = await sizeWithin(track, rung.shortSide);
    const quality = new Quality({ bitrate: rung.bitrate });
    const video = { ...size, codec: 'avc', quality, forceTranscode: true } as const;
    return convert(input, { format: asMp4, video }, controls);
  });
}

/** The same tracks in a file of the same kind. Null where they can't be copied, or the copy can't be opened. */
export function copyWithoutTags(file: Blob, controls: JobControls): Promise<Blob | null> {
  return withVideo(file, async (_, input) => {
    const format = formatLike.get(await input.getFormat());
    const copy =
      format && (await convert(input, { format, copy: { mode: 'forced', shiftTolerance: 1 } }, controls));
    if (!copy) return null;
    // Some a device can't open before either.
    const isSound = (await opens(copy)) || !(await opens(file));
    return isSound ? new Blob([copy], { type: file.type }) : null;
  });
}

const opens = (file: Blob) => frameOf(file, 0).then(Boolean, () => false);

// With its index in front it plays while it arrives.
const asMp4 = new Mp4OutputFormat({ fastStart: 'in-memory' });
const formatLike = new Map<InputFormat, OutputFormat>([
  [MP4, asMp4],
  [QTFF, new MovOutputFormat({ fastStart: 'in-memory' })],
  [WEBM, new WebMOutputFormat()],
  [MATROSKA, new MkvOutputFormat()],
]);

async function convert(
  input: Input,
  { format, ...how }: Pick<ConversionOptions, 'video' | 'copy'> & { format: OutputFormat },
  { signal, report }: JobControls,
): Promise<Blob | null> {
  const target = new BufferTarget();
  const conversion = await Conversion.init({
    input,
    output: new Output({ target, format }),
    ...how,
    // Otherwise they are copied, and the place of filming is among them.
    tags: {},
  });
  // A copy that has lost its sound or its picture still counts as valid.
  const lost = conversion.discardedTracks.map((discarded) => discarded.track);
  const needed = [await input.getPrimaryVideoTrack(), await input.getPrimaryAudioTrack()];
  if (signal.aborted || lost.some((one) => needed.some((track) => track === one))) return null;
  signal.addEventListener('abort', () => void conversion.cancel());
  conversion.onProgress = (progress) => report(progress);
  await conversion.execute();
  return target.buffer && new Blob([target.buffer], { type: 'video/mp4' });
}

async function withVideo<T>(
  file: Blob,
  work: (track: InputVideoTrack, input: Input) => Promise<T | null>,
): Promise<T | null> {
  const input = new Input({ source: new BlobSource(file), formats: [MP4, QTFF, WEBM, MATROSKA] });
  try {
    const track = await input.getPrimaryVideoTrack();
    return track && (await work(track, input));
  } finally {
    input.dispose();
  }
}

/** As it is seen, so upright. The encoder takes even sides only. */
async function sizeWithin(track: InputVideoTrack, shortSide: number) {
  const [width, height] = [await track.getDisplayWidth(), await track.getDisplayHeight()];
  const scale = Math.min(1, shortSide / Math.min(width, height));
  const even = (side: number) => Math.max(2, 2 * Math.round((side * scale) / 2));
  return { width: even(width), height: even(height), fit: 'fill' as const };
}
