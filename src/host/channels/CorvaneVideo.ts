import { map } from 'rxjs';
import { readJpeg } from '../files/readJpeg.ts';
import { hostLink, whatItSaid } from '../HostLink.ts';
import { readInt, readObject, readText } from '../readers.ts';

const channel = 'com.quenlo.corvane/video';
/** `docs/host.md` promises hosts these times. */
const longestLook = 30_000;
const longestShrinking = 60 * 60_000;

/** What is not known is 0. The size is that of the upright picture. */
export interface VideoFacts {
  readonly width: number;
  readonly height: number;
  readonly durationMs: number;
  readonly bitrate: number;
  readonly bytes: number;
}

export interface VideoRung {
  readonly shortSide: number;
  readonly bitrate: number;
}

/** The phone's own video encoder, for files that lie on the phone. Null is the answer to whatever fails. */
export const CorvaneVideo = {
  /** Of the shrinking that runs, from 0 to 1. */
  progress: hostLink
    .events('com.quenlo.corvane/video/progress')
    .pipe(map((one) => (readInt(one) ?? 0) / 100)),

  async facts(path: string): Promise<VideoFacts | null> {
    const said = readObject(whatItSaid(await hostLink.call(channel, 'facts', { path }, longestLook)));
    const whole = (value: unknown) => (typeof value === 'number' ? Math.trunc(value) : 0);
    return (
      said && {
        width: whole(said.width),
        height: whole(said.height),
        durationMs: whole(said.durationMs),
        bitrate: whole(said.bitrate),
        bytes: whole(said.bytes),
      }
    );
  },

  async frame(path: string, atMs: number): Promise<Blob | null> {
    return readJpeg(whatItSaid(await hostLink.call(channel, 'frame', { path, atMs }, longestLook)));
  },

  /** Gives the path of the file that was written. */
  async shrink(path: string, toPath: string, { shortSide, bitrate }: VideoRung): Promise<string | null> {
    const asked = { path, toPath, shortSide, bitrate };
    return readText(whatItSaid(await hostLink.call(channel, 'shrink', asked, longestShrinking))) || null;
  },

  async cancel(): Promise<void> {
    await hostLink.call(channel, 'cancel');
  },
};
