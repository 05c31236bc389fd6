/*
 * Plays one voice note at a time through an audio element. Opening a note lets go of the former
 * one, fetches the new file from the visit's store and gives the element an object address for it.
 * The element's events become the states, and those states in turn switch the timer behind the
 * positions on and off.
 */
import { EMPTY, filter, fromEvent, interval, map, merge, type Observable, switchMap } from 'rxjs';
import type { AccountVisit } from '../../../account/visit/AccountVisit.ts';
import { objectAddressOf } from '../../../host/files/objectAddressOf.ts';
import type { VoiceTrack } from '../../../messages/VoiceTrack.ts';
import type { FileEngine, VoiceEngineState } from './VoiceEngine.ts';
import { VoiceStore } from './VoiceStore.ts';

/** The browser's own reports come too seldom for the bars to fill smoothly. */
const reportsEvery = 80;

/** Plays in the page. An audio element can't present the session, so each note is fetched whole first. */
export class BrowserVoicePlayer implements FileEngine {
  readonly takesTheQueue = false;
  readonly states: Observable<VoiceEngineState>;
  readonly positions: Observable<number>;
  private readonly audio = new Audio();
  private readonly store: VoiceStore;
  private releaseTheFile = () => {};

  constructor(visit: AccountVisit) {
    const { audio } = this;
    const on = (event: string, state: VoiceEngineState) => fromEvent(audio, event).pipe(map(() => state));
    this.store = VoiceStore.of(visit);
    this.states = merge(
      on('playing', 'playing'),
      on('pause', 'paused'),
      on('ended', 'ended'),
      on('error', 'failed'),
    );
    // The element counts as paused at once, while its pause event comes later. The filter drops
    // ticks that fall in between.
    this.positions = this.states.pipe(
      switchMap((state) => (state === 'playing' ? interval(reportsEvery) : EMPTY)),
      filter(() => !audio.paused),
      map(() => audio.currentTime * 1000),
    );
  }

  /**
   * The element's duration is NaN until it knows the file, and may be infinite. Both are told as
   * 0.
   */
  get durationMs(): number {
    return Number.isFinite(this.audio.duration) ? this.audio.duration * 1000 : 0;
  }

  async open(track: VoiceTrack, signal: AbortSignal): Promise<void> {
    this.unload();
    const file = await this.store.fetch(track);
    // The start may have been broken off during the fetch. Without this check a late file would
    // replace the note opened since.
    signal.throwIfAborted();
    if (!file) throw new Error('The voice note could not be fetched.');
    const { address, release } = objectAddressOf(file);
    this.releaseTheFile = release;
    this.audio.src = address;
  }

  fetchAhead(track: VoiceTrack): void {
    void this.store.fetch(track);
  }

  /**
   * Also resolves when the start was interrupted, so a caller has to look at its own signal before
   * it takes the note for playing.
   */
  async play(): Promise<void> {
    await this.audio.play().catch((error: unknown) => {
      // A pause or another note came before the sound did.
      if (!(error instanceof DOMException && error.name === 'AbortError')) throw error;
    });
  }

  pause(): void {
    this.audio.pause();
  }

  seek(ms: number): void {
    this.audio.currentTime = ms / 1000;
  }

  setSpeed(speed: number): void {
    this.audio.playbackRate = speed;
  }

  dispose(): void {
    this.unload();
  }

  private unload(): void {
    this.releaseTheFile();
    this.audio.removeAttribute('src');
    // Taking the address away does not unload the element by itself; loading without one does.
    this.audio.load();
  }
}
