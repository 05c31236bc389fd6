import { filter, firstValueFrom, fromEvent, timeout } from 'rxjs';
import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { perVisit } from '../../account/visit/perVisit.ts';
import { inAndroidHost } from '../../host/inAndroidHost.ts';
import { readObject, readText } from '../../host/readers.ts';
import { quietly } from '../../network/quietly.ts';
import { KeptVideos } from './KeptVideos.ts';
import { type ByteRange, rangeOf } from './rangeOf.ts';
import type { VideoSize } from './VideoState.ts';
import type { ArrivingPath, VideoAnswer, VideosOnly } from './workerWords.ts';

const arrivingPath: ArrivingPath = '/arriving-video/';
const videosOnly: VideosOnly = '?videos-only';
const pieceBytes = 262_144;
const longestSilence = 60_000;
const longestWorkerStart = 3_000;
const notFound: VideoAnswer = { status: 404, headers: {}, body: null };

interface Copy {
  readonly messageId: number;
  readonly size: VideoSize;
  readonly expectedBytes: number;
}

/**
 * Lets a player read a video that is still being downloaded. The service worker hands the player's requests to this
 * page, which answers from what has arrived and waits for the rest. The worker learns nothing of the session.
 */
export class VideoWhileItArrives {
  static readonly of = perVisit((visit) => new VideoWhileItArrives(visit));

  private readonly videos: KeptVideos;
  /** So that no address of one account's means anything in the time of the next. */
  private readonly secret = crypto.randomUUID();
  private readonly copies = new Map<string, Copy>();

  private constructor(visit: AccountVisit) {
    this.videos = KeptVideos.of(visit);
    navigator.serviceWorker?.addEventListener('message', (event) => void this.reply(event), {
      signal: visit.signal,
    });
  }

  /** Null where no service worker stands between this page and the network. */
  async addressFor(messageId: number, size: VideoSize, expectedBytes: number): Promise<string | null> {
    if (inAndroidHost) await quietly(startTheWorker, longestWorkerStart);
    if (!navigator.serviceWorker?.controller) return null;
    const path = `${arrivingPath}${this.secret}/${KeptVideos.slotFor(messageId, size)}`;
    this.copies.set(path, { messageId, size, expectedBytes });
    return path;
  }

  private async reply({ data, ports: [port] }: MessageEvent<unknown>): Promise<void> {
    const question = readObject(data);
    const path = readText(question?.videoPath);
    if (path === null || !port) return;
    const copy = this.copies.get(path);
    const answer = copy ? await this.answer(copy, readText(question?.range)) : notFound;
    port.postMessage(answer, answer.body ? [answer.body] : []);
  }

  private async answer(copy: Copy, rangeHeader: string | null): Promise<VideoAnswer> {
    const part = await this.videos.partFor(copy.messageId, copy.size);
    if (!part) return notFound;
    const total = this.videos.watch(copy.messageId, copy.size).value.total || copy.expectedBytes || part.size;
    const range = rangeOf(rangeHeader, total);
    const { first, last } = range ?? { first: 0, last: total - 1 };
    const headers = {
      'Content-Type': 'video/mp4',
      'Accept-Ranges': 'bytes',
      'Content-Length': String(last - first + 1),
      ...(range && { 'Content-Range': `bytes ${first}-${last}/${total}` }),
    };
    return { status: range ? 206 : 200, headers, body: this.bytesOf(copy, part, { first, last }) };
  }

  private bytesOf(copy: Copy, arrived: Blob, { first, last }: ByteRange): ReadableStream<Uint8Array> {
    let part = arrived;
    let at = first;
    return new ReadableStream({
      pull: async (out) => {
        if (at > last) return out.close();
        if (at >= part.size) part = await this.partBeyond(copy, at);
        const piece = await part.slice(at, Math.min(at + pieceBytes, last + 1)).arrayBuffer();
        at += piece.byteLength;
        out.enqueue(new Uint8Array(piece));
      },
    });
  }

  /** Fails when the download ends without that byte, or stands still. */
  private async partBeyond({ messageId, size }: Copy, at: number): Promise<Blob> {
    const states = this.videos.watch(messageId, size).pipe(timeout({ each: longestSilence }));
    await firstValueFrom(states.pipe(filter(({ here, got }) => here !== 'coming' || got > at)));
    const part = await this.videos.partFor(messageId, size);
    if (!part || part.size <= at) throw new Error('The video ends here.');
    return part;
  }
}

/** On a phone the app's files are part of the app, so no worker runs until a video needs one. */
async function startTheWorker(): Promise<void> {
  const workers = navigator.serviceWorker;
  if (workers.controller) return;
  const inControl = firstValueFrom(fromEvent(workers, 'controllerchange'));
  await workers.register(`/serviceWorker.js${videosOnly}`);
  await inControl;
}
