import {
  BehaviorSubject,
  distinctUntilChanged,
  filter,
  first,
  map,
  Subscription,
  takeUntil,
  timer,
} from 'rxjs';
import { AccountVisit } from '../../../account/visit/AccountVisit.ts';
import { inAndroidHost } from '../../../host/inAndroidHost.ts';
import { onceQuietFor } from '../../../host/onceQuietFor.ts';
import type { VoiceTrack } from '../../../messages/VoiceTrack.ts';
import { OnTheAir, settleTime } from '../../../voice/OnTheAir.ts';
import { BrowserVoicePlayer } from './BrowserVoicePlayer.ts';
import { PhoneVoice } from './PhoneVoice.ts';
import { PhoneVoicePlayer } from './PhoneVoicePlayer.ts';
import { currentOf, type Playback, wholeOf } from './Playback.ts';
import type { VoiceEngine, VoiceEngineState } from './VoiceEngine.ts';

const startsWithin = 20_000;
/** From here on, play means from the beginning. */
const nearTheEnd = 250;
const wouldNotPlay = 'That message would not play.';
const tookTooLong = `${wouldNotPlay} It may not have finished uploading, or the connection dropped.`;

/** Later, nobody expects a sound from their pocket any more. */
const goesOnWithin = 120_000;

const freshNote = { positionMs: 0, measuredMs: 0, heldAt: null, problem: null };
const silent = { playing: false, loading: false };
const closed = { ...freshNote, ...silent, queue: [], index: -1 };

/** The one player of voice notes: it plays those of a conversation one after the other, whatever is on screen. */
export class VoicePlayback {
  static readonly instance = new VoicePlayback((visit) =>
    inAndroidHost ? new PhoneVoicePlayer(visit) : new BrowserVoicePlayer(visit),
  );

  readonly state = new BehaviorSubject<Playback>({ ...closed, speed: 1 });
  private readonly makeEngine: (visit: AccountVisit) => VoiceEngine;
  private engine: VoiceEngine | null = null;
  private following = Subscription.EMPTY;
  /** Set while a note is on its way to sounding. */
  private starting: AbortController | null = null;
  /** The engine does not hold the current note, because its start failed or was broken off. */
  private mustStartAnew = false;
  /** Runs until the note sounds or is paused. The phone's player has no word for a note that it can't load. */
  private deadline: ReturnType<typeof setTimeout> | undefined;
  /** Those of the queue that were taken back since it was made. */
  private readonly takenBack = new Set<number>();
  /** Plays the note on once the microphone has closed. */
  private goingOn = Subscription.EMPTY;

  constructor(makeEngine: (visit: AccountVisit) => VoiceEngine) {
    this.makeEngine = makeEngine;
    this.makeWayForTheMicrophone(OnTheAir.instance);
  }

  /** The play button of a note, with all the notes of its conversation in their order. */
  async pressed(track: VoiceTrack, notes: readonly VoiceTrack[]): Promise<void> {
    if (currentOf(this.state.value)?.id === track.id) return this.toggle();
    const queue = notes.length > 0 ? [...notes] : [track];
    const index = queue.findIndex(({ id }) => id === track.id);
    return this.start(Math.max(index, 0), queue);
  }

  async toggle(): Promise<void> {
    const now = this.state.value;
    if (!currentOf(now) || this.starting) return;
    if (now.playing) return this.pause();
    if (this.mustStartAnew) return this.start(now.index);
    if (this.isAtItsEnd) this.seekTo(0);
    this.update({ playing: true });
    const { engine } = this;
    await engine?.play().catch(() => engine === this.engine && this.giveUp(wouldNotPlay));
  }

  /** Also keeps a note that is still loading from beginning. */
  pause(): void {
    this.breakOffTheStart();
    this.update(silent);
    this.engine?.pause();
  }

  setSpeed(speed: number): void {
    this.update({ speed });
    this.engine?.setSpeed(speed);
  }

  /** Shows the place to which the person is dragging. The sound goes there with `letGo`. */
  holdAt(fraction: number): void {
    this.update({ heldAt: Math.min(Math.max(fraction, 0), 1) });
  }

  /** They were not dragging after all. */
  keepItsPlace(): void {
    this.update({ heldAt: null });
  }

  letGo(): void {
    const { heldAt } = this.state.value;
    if (heldAt === null) return;
    const whole = wholeOf(this.state.value);
    this.update({ heldAt: null });
    if (whole > 0) this.seekTo(whole * heldAt);
  }

  close(): void {
    this.following.unsubscribe();
  }

  /** Taken back from everybody, it is heard no more, be it now or when its turn comes. */
  messageWasDeleted(messageId: number): void {
    const now = this.state.value;
    if (currentOf(now)?.id === messageId) this.close();
    else if (now.queue.some(({ id }) => id === messageId)) this.takenBack.add(messageId);
  }

  /** The phone's player may still be playing what an earlier page gave it. */
  async pickUpWhatIsPlaying(): Promise<void> {
    const visit = AccountVisit.current.value;
    const found = await PhoneVoice.whatIsPlaying();
    if (!found?.queue[found.index] || this.engine || visit?.isOver || !this.readyEngine()) return;
    const { durationMs: measuredMs, ...playback } = found;
    this.update({ ...playback, measuredMs });
  }

  private get isAtItsEnd(): boolean {
    const whole = wholeOf(this.state.value);
    return whole > 0 && this.state.value.positionMs >= whole - nearTheEnd;
  }

  private seekTo(positionMs: number): void {
    this.update({ positionMs });
    this.engine?.seek(positionMs);
  }

  private async start(index: number, queue = this.state.value.queue): Promise<void> {
    const track = queue[index];
    const engine = this.readyEngine();
    if (!track || !engine) return;
    this.breakOffTheStart();
    const starting = new AbortController();
    const { signal } = starting;
    this.starting = starting;
    this.update({ ...freshNote, queue, index, loading: true, playing: false });

    this.startTheDeadline();
    try {
      if (engine.takesTheQueue) await engine.takeTheQueue(queue, index, this.state.value.speed, signal);
      else {
        await engine.open(track, signal);
        signal.throwIfAborted();
        engine.setSpeed(this.state.value.speed);
        await engine.play();
      }
      signal.throwIfAborted();
    } catch {
      if (!signal.aborted) this.giveUp(wouldNotPlay);
      return;
    }
    // The phone's player has only taken the queue so far.
    if (!engine.takesTheQueue) this.endTheDeadline();
    this.starting = null;
    this.mustStartAnew = false;
    this.update({ playing: true, loading: false });
    const next = queue[this.nextFrom(index + 1)];
    if (next && !engine.takesTheQueue) engine.fetchAhead(next);
  }

  private startTheDeadline(): void {
    this.deadline ??= setTimeout(() => this.giveUp(tookTooLong), startsWithin);
  }

  private endTheDeadline(): void {
    clearTimeout(this.deadline);
    this.deadline = undefined;
  }

  /** From a loudspeaker, everybody would hear it. It goes on as reading aloud does: once nobody is heard any more. */
  private makeWayForTheMicrophone(air: OnTheAir): void {
    const isOpen = air.changes.pipe(
      map(() => air.held().has('microphoneOpen')),
      distinctUntilChanged(),
    );
    const isQuiet = air.changes.pipe(
      onceQuietFor(settleTime),
      first(() => air.held().size === 0),
      takeUntil(timer(goesOnWithin)),
    );
    isOpen.pipe(filter(Boolean)).subscribe(() => {
      const { playing, loading } = this.state.value;
      if (!playing && !loading) return;
      this.pause();
      this.goingOn = isQuiet.subscribe(() => this.goOn());
    });
  }

  /** Whoever began to talk as it ended has heard it. */
  private goOn(): void {
    if (this.state.value.playing) return;
    if (this.isAtItsEnd) this.finishTheNote();
    else void this.toggle();
  }

  private breakOffTheStart(): void {
    this.goingOn.unsubscribe();
    this.endTheDeadline();
    if (!this.starting) return;
    this.starting.abort();
    this.starting = null;
    this.mustStartAnew = true;
  }

  private giveUp(problem: string): void {
    this.pause();
    this.mustStartAnew = true;
    this.update({ problem });
  }

  /** An engine lasts until the player is closed, and no longer than the account whose notes it plays. */
  private readyEngine(): VoiceEngine | null {
    const visit = AccountVisit.current.value;
    if (this.engine || !visit || visit.isOver) return this.engine;
    const engine = this.makeEngine(visit);
    const following = new Subscription();
    this.engine = engine;
    this.following = following;
    following.add(
      engine.positions.subscribe((positionMs) => this.update({ positionMs, measuredMs: engine.durationMs })),
    );
    following.add(engine.states.subscribe((state) => this.heard(state)));
    if (engine.takesTheQueue) following.add(engine.moves.subscribe((index) => this.movedTo(index)));
    following.add(() => this.release(engine));
    visit.add(following);
    return engine;
  }

  private release(engine: VoiceEngine): void {
    this.breakOffTheStart();
    this.mustStartAnew = false;
    this.takenBack.clear();
    this.engine = null;
    this.update(closed);
    engine.dispose();
  }

  private heard(state: VoiceEngineState): void {
    if (state === 'loading') this.waitForTheNote();
    else if (state === 'playing') this.settle({ playing: true, loading: false, problem: null });
    else if (state === 'failed') this.giveUp(wouldNotPlay);
    else if (state === 'ended') this.finishTheNote();
    else if (!this.starting) this.settle(silent);
  }

  private waitForTheNote(): void {
    // The phone's player goes on trying after the note was given up.
    if (this.state.value.problem) return;
    this.startTheDeadline();
    this.update({ loading: true });
  }

  private settle(how: Partial<Playback>): void {
    this.endTheDeadline();
    this.update(how);
  }

  private movedTo(index: number): void {
    const now = this.state.value;
    const next = this.nextFrom(index);
    if (index < 0) this.close();
    else if (!now.queue[index] || index === now.index) return;
    else if (next === index) this.update({ ...freshNote, index });
    else if (next > index) void this.start(next);
    else this.close();
  }

  private finishTheNote(): void {
    const next = this.nextFrom(this.state.value.index + 1);
    if (next >= 0) void this.start(next);
    else {
      this.pause();
      this.seekTo(0);
    }
  }

  /** Below 0 for none. */
  private nextFrom(index: number): number {
    return this.state.value.queue.findIndex(({ id }, at) => at >= index && !this.takenBack.has(id));
  }

  private update(change: Partial<Playback>): void {
    this.state.next({ ...this.state.value, ...change });
  }
}
