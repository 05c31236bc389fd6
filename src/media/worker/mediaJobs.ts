import { copyWithoutNotes } from './copyWithoutNotes.ts';
import { encodeJpeg, type JpegOrder } from './encodeJpeg.ts';
import { isSeenThrough } from './isSeenThrough.ts';
import { oneAtATime } from './oneAtATime.ts';

/** What a job has of the page that asked for it. */
export interface JobControls {
  readonly signal: AbortSignal;
  /** How far it has come, or whatever else it measures while it runs. */
  report(value: number): void;
}

const video = () => import('./videoJobs.ts');

/** All that the media worker does. The codec library is loaded by the first job that needs it. */
export const mediaJobs = {
  encodeJpeg: (order: JpegOrder) => oneAtATime(() => encodeJpeg(order)),
  isSeenThrough: (picture: Blob) => oneAtATime(() => isSeenThrough(picture)),
  copyWithoutNotes: (picture: Blob) => oneAtATime(() => copyWithoutNotes(picture)),
  videoFacts: async (file: Blob) => (await video()).factsOf(file),
  videoFrame: async (asked: { file: Blob; atMs: number }) => (await video()).frameOf(asked.file, asked.atMs),
  shrinkVideo: async (asked: { file: Blob; shortSide: number; bitrate: number }, controls: JobControls) =>
    (await video()).shrink(asked.file, asked, controls),
  copyWithoutTags: async (file: Blob, controls: JobControls) =>
    (await video()).copyWithoutTags(file, controls),
  encodeVoice: async (sound: ReadableStream<AudioData>, { report }: JobControls) =>
    (await import('../voice/recording/encodeVoice.ts')).encodeVoice(sound, report),
};

export type JobName = keyof typeof mediaJobs;
export type JobInput<Name extends JobName> = Parameters<(typeof mediaJobs)[Name]>[0];
export type JobResult<Name extends JobName> = Awaited<ReturnType<(typeof mediaJobs)[Name]>>;

/** A job comes with a port of its own. Whatever the page says on it cancels the job. */
export interface JobOrder {
  readonly name: JobName;
  readonly input: never;
  readonly port: MessagePort;
}

export type JobNews<Result> =
  | { readonly report: number }
  | { readonly result: Result | null }
  /** One of its scripts got lost. */
  | { readonly lacksCode: true };
