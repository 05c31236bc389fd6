import { BehaviorSubject, filter, firstValueFrom, fromEvent, map, merge, takeUntil } from 'rxjs';
import type { AccountVisit } from '../../../account/visit/AccountVisit.ts';
import { appLifecycle } from '../../../host/appLifecycle.ts';
import { objectAddressOf } from '../../../host/files/objectAddressOf.ts';
import { KeptVideos, type WantedVideo } from '../../../media/videos/KeptVideos.ts';
import { VideoQuality, type VideoSizeChoice } from '../../../media/videos/VideoQuality.ts';
import type { VideoSize, VideoState } from '../../../media/videos/VideoState.ts';
import { VideoWhileItArrives } from '../../../media/videos/VideoWhileItArrives.ts';
import { quietly } from '../../../network/quietly.ts';
import { prefs } from '../../../storage/SharedPrefsStorageService.ts';
import { OnTheAir } from '../../../voice/OnTheAir.ts';
import { hasSmallCopy, type VideoToPlay } from './VideoToPlay.ts';

export interface PlaybackState {
  readonly size: VideoSize;
  /** The element has a picture, and can be played and sought. */
  readonly isReady: boolean;
  /** Shown in the video's place; empty while all is well. */
  readonly error: string;
  readonly isPlaying: boolean;
  /** In seconds. */
  readonly position: number;
  readonly duration: number;
  readonly buffered: number;
  /** Of the picture, in pixels; 0 while it is not known. */
  readonly shorterSide: number;
  readonly speed: number;
  readonly loops: boolean;
}

const errors = {
  nowhere: 'That video could not be played here.',
  notFetched: 'That video could not be fetched. Try again.',
  stopped: 'That video stopped playing. Try again.',
  slow: 'That video is taking a long time to arrive.',
  notPlayed: 'That video could not be played. Try again.',
};

const enoughToStart = 327_680;
const longestStall = 40_000;
const movements = ['play', 'pause', 'timeupdate', 'seeking', 'durationchange', 'progress', 'resize'];

/** Plays one video in one element, from whatever is nearest: a file that is here, or the download while it grows. */
export class VideoPlayback {
  readonly state: BehaviorSubject<PlaybackState>;
  private readonly video: VideoToPlay;
  private readonly visit: AccountVisit | null;
  private readonly kept: KeptVideos;
  private element: HTMLVideoElement | null = null;
  /** Ended by the next attempt and by closing, and with it all that it waits for and holds. */
  private attempt = new AbortController();
  private hasRetried = false;
  private resumeAt = 0;
  /** Outlasts an attempt, so that a paused video does not start by itself with the next. */
  private playsWhenReady = true;

  constructor(video: VideoToPlay, visit: AccountVisit | null) {
    this.video = video;
    this.visit = visit;
    this.kept = KeptVideos.of(visit);
    this.state = new BehaviorSubject<PlaybackState>({
      size: VideoQuality.instance.sizeFor(hasSmallCopy(video)),
      isReady: false,
      error: '',
      isPlaying: false,
      position: 0,
      duration: 0,
      buffered: 0,
      shorterSide: 0,
      speed: 1,
      loops: false,
    });
  }

  /** How much of the copy in use is here. */
  get arrival(): BehaviorSubject<VideoState> {
    return this.kept.watch(this.video.messageId, this.state.value.size);
  }

  /** Begins to play there. Gives what ends it; the download of a video that may be kept goes on. */
  readonly playIn = (element: HTMLVideoElement): (() => void) => {
    this.element = element;
    const following = merge(...movements.map((name) => fromEvent(element, name))).subscribe(() =>
      this.update(factsOf(element)),
    );
    following.add(fromEvent(element, 'error').subscribe(() => this.broke()));
    // From a loudspeaker, everybody would hear it.
    const air = OnTheAir.instance;
    following.add(air.changes.subscribe(() => air.held().has('microphoneOpen') && this.pause()));
    // And from a pocket. In a browser, whoever looks at another tab may go on listening.
    following.add(appLifecycle.subscribe((state) => state === 'paused' && this.pause()));
    this.begin();
    return () => {
      following.unsubscribe();
      this.endTheAttempt();
      this.element = null;
      this.kept.letGo(this.video.messageId);
    };
  };

  tryAgain(): void {
    this.hasRetried = false;
    this.playsWhenReady = true;
    this.begin();
  }

  /** An element that is played at its end starts over by itself. */
  playOrPause(): void {
    if (!this.state.value.isReady) return;
    if (this.element?.paused) {
      this.playsWhenReady = true;
      void quietly(() => this.element?.play());
    } else this.pause();
  }

  /** Also keeps a video that is still on its way from starting by itself. */
  pause(): void {
    this.playsWhenReady = false;
    if (this.state.value.isReady) this.element?.pause();
  }

  seekTo(seconds: number): void {
    const { isReady, duration } = this.state.value;
    if (!this.element || !isReady) return;
    this.element.currentTime = Math.min(Math.max(seconds, 0), duration);
    this.update(factsOf(this.element));
  }

  seekBy(seconds: number): void {
    this.seekTo((this.element?.currentTime ?? 0) + seconds);
  }

  setSpeed(speed: number): void {
    if (this.element) this.element.playbackRate = speed;
    this.update({ speed });
  }

  setLoops(loops: boolean): void {
    if (this.element) this.element.loop = loops;
    this.update({ loops });
  }

  /** Another copy goes on where this one is, and stays paused if it was. */
  chooseSize(choice: VideoSizeChoice): void {
    void quietly(() => VideoQuality.instance.choose(prefs(), choice));
    const size = VideoQuality.instance.sizeFor(hasSmallCopy(this.video));
    const now = this.state.value;
    if (size === now.size) return;
    if (now.isReady) {
      this.resumeAt = now.position;
      this.playsWhenReady = now.isPlaying;
    }
    this.update({ size });
    this.hasRetried = false;
    this.begin();
  }

  private begin(): void {
    this.endTheAttempt();
    if (!this.element) return;
    this.attempt = new AbortController();
    const { signal } = this.attempt;
    this.update({ isReady: false, isPlaying: false, error: '', shorterSide: 0 });

    // The attempt goes on behind this sentence, and takes it away if it succeeds.
    const stall = setTimeout(() => {
      this.update({ error: this.arrival.value.here === 'coming' ? errors.slow : errors.notPlayed });
    }, longestStall);
    signal.addEventListener('abort', () => clearTimeout(stall));

    void this.load(signal).then((error) => {
      clearTimeout(stall);
      if (signal.aborted) return;
      if (error) this.update({ error });
      else this.start();
    });
  }

  /** Gives the sentence for why nothing could be loaded, or null. */
  private async load(signal: AbortSignal): Promise<string | null> {
    const wanted = this.wanted();
    let file = this.video.localFile ?? (await this.kept.fileFor(wanted.messageId, wanted.size));
    if (signal.aborted) return null;
    if (!file) {
      if (!wanted.address) return errors.nowhere;
      const whole = this.kept.want(wanted);
      if (await this.loadWhileItArrives(wanted, whole, signal)) return null;
      file = await whole;
    }
    if (!file || signal.aborted) return errors.notFetched;
    const { address, release } = objectAddressOf(file);
    signal.addEventListener('abort', release);
    return (await this.loadFrom(address, signal)) ? null : errors.notPlayed;
  }

  private async loadWhileItArrives(wanted: WantedVideo, whole: Promise<unknown>, signal: AbortSignal) {
    const { messageId, size, bytes } = wanted;
    const address = await VideoWhileItArrives.of(this.visit).addressFor(messageId, size, bytes);
    if (!address) return false;
    const hasEnough = this.kept.watch(messageId, size).pipe(
      // A short video, and one of no known size, is played from its file.
      filter(({ here, got, total }) => here === 'coming' && got >= enoughToStart && got < total),
      map(() => true),
      takeUntil(whole),
    );
    return (await firstValueFrom(hasEnough, { defaultValue: false })) && this.loadFrom(address, signal);
  }

  private async loadFrom(address: string, signal: AbortSignal): Promise<boolean> {
    const { element } = this;
    if (!element || signal.aborted) return false;
    const outcome = firstValueFrom(
      merge(fromEvent(element, 'loadeddata'), fromEvent(element, 'error'), fromEvent(signal, 'abort')),
    );
    element.src = address;
    return (await outcome).type === 'loadeddata';
  }

  private start(): void {
    const { element } = this;
    if (!element) return;
    element.playbackRate = this.state.value.speed;
    if (this.resumeAt > 0) element.currentTime = this.resumeAt;
    if (this.playsWhenReady) void quietly(() => element.play());
    this.resumeAt = 0;
    this.update({ ...factsOf(element), isReady: true, error: '' });
  }

  /** An error before the first picture is the loading's own business. */
  private broke(): void {
    if (!this.state.value.isReady) return;
    if (this.hasRetried) {
      this.endTheAttempt();
      this.update({ isReady: false, isPlaying: false, error: errors.stopped });
    } else {
      this.hasRetried = true;
      this.begin();
    }
  }

  private endTheAttempt(): void {
    this.attempt.abort();
    this.element?.removeAttribute('src');
    this.element?.load();
  }

  private wanted(): WantedVideo {
    const { messageId, from = '', totalBytes = 0, smallFrom = '', smallBytes = 0, keep = true } = this.video;
    const { size } = this.state.value;
    const copy =
      size === 'small' ? { address: smallFrom, bytes: smallBytes } : { address: from, bytes: totalBytes };
    return { messageId, size, keep, ...copy };
  }

  private update(change: Partial<PlaybackState>): void {
    this.state.next({ ...this.state.value, ...change });
  }
}

function factsOf({ paused, currentTime, duration, buffered, videoWidth, videoHeight }: HTMLVideoElement) {
  return {
    isPlaying: !paused,
    position: currentTime,
    duration: Number.isFinite(duration) ? duration : 0,
    buffered: buffered.length > 0 ? buffered.end(buffered.length - 1) : 0,
    shorterSide: Math.min(videoWidth, videoHeight),
  };
}
