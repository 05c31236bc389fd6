import { CorvaneVideo, type VideoFacts, type VideoRung } from '../../host/channels/CorvaneVideo.ts';
import { PhoneFiles } from '../../host/PhoneFiles.ts';
import { inTheMediaWorker } from '../worker/inTheMediaWorker.ts';

export interface VideoCopy {
  readonly file: Blob;
  readonly facts: VideoFacts | null;
}

/** What can be learnt from one video, and made of it. Null is the answer to whatever fails. */
export interface VideoTools {
  facts(): Promise<VideoFacts | null>;
  frame(atMs: number): Promise<Blob | null>;
  shrink(rung: VideoRung, onProgress: (done: number) => void, signal: AbortSignal): Promise<VideoCopy | null>;
  /** The same, but for where and with what it was filmed. */
  copyWithoutTags(signal: AbortSignal): Promise<Blob | null>;
}

/** The phone's encoder for a video that the host can reach, the media worker for any other. */
export function videoToolsFor(file: Blob): VideoTools {
  const path = PhoneFiles.pathOf(file);
  const worker = inTheWorker(file);
  return path === null ? worker : { ...worker, ...onThePhone(path) };
}

function inTheWorker(file: Blob): VideoTools {
  return {
    facts: () => inTheMediaWorker('videoFacts', file),
    frame: (atMs) => inTheMediaWorker('videoFrame', { file, atMs }),
    async shrink(rung, onReport, signal) {
      const copy = await inTheMediaWorker('shrinkVideo', { file, ...rung }, { onReport, signal });
      return copy && { file: copy, facts: await inTheMediaWorker('videoFacts', copy) };
    },
    copyWithoutTags: (signal) => inTheMediaWorker('copyWithoutTags', file, { signal }),
  };
}

function onThePhone(path: string): Omit<VideoTools, 'copyWithoutTags'> {
  return {
    facts: () => CorvaneVideo.facts(path),
    frame: (atMs) => CorvaneVideo.frame(path, atMs),
    async shrink(rung, onProgress, signal) {
      const progress = CorvaneVideo.progress.subscribe(onProgress);
      signal.addEventListener('abort', CorvaneVideo.cancel);
      const written = await CorvaneVideo.shrink(path, `send_${Date.now()}000_${rung.shortSide}.mp4`, rung);
      signal.removeEventListener('abort', CorvaneVideo.cancel);
      progress.unsubscribe();
      if (!written) return null;
      const [file, facts] = await Promise.all([PhoneFiles.read(written), CorvaneVideo.facts(written)]);
      await PhoneFiles.remove(written, file);
      return file && { file, facts };
    },
  };
}
