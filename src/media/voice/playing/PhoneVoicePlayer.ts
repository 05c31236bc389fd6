/*
 * Hands a whole queue to the phone's player and turns its reports into moves, positions and
 * states. A handover describes the queue, passes it on and then lets reports through again. The
 * index last reported is kept, so that a move is told once and not with each report.
 */
import { Subject, type Subscription } from 'rxjs';
import type { AccountVisit } from '../../../account/visit/AccountVisit.ts';
import { voiceServiceChannel } from '../../../host/channels/voiceServiceChannel.ts';
import type { VoiceTrack } from '../../../messages/VoiceTrack.ts';
import { PhoneVoice } from './PhoneVoice.ts';
import type { PhoneVoiceState } from './PhoneVoiceState.ts';
import type { QueueEngine, VoiceEngineState } from './VoiceEngine.ts';
import { VoiceNotice } from './VoiceNotice.ts';

/** Plays in the phone's own player, which goes on while the app is away. */
export class PhoneVoicePlayer implements QueueEngine {
  readonly takesTheQueue = true;
  readonly positions = new Subject<number>();
  readonly states = new Subject<VoiceEngineState>();
  readonly moves = new Subject<number>();
  durationMs = 0;

  /**
   * The controls go straight to the channel. What comes of them shows in the next reports.
   */
  readonly play = voiceServiceChannel.play;
  readonly pause = voiceServiceChannel.pause;
  readonly seek = voiceServiceChannel.seek;
  readonly setSpeed = voiceServiceChannel.setSpeed;

  private readonly notice: VoiceNotice;
  private readonly listening: Subscription;
  /** As last reported. */
  private index: number | null = null;
  /** Until the player has taken a new queue, what it reports is about an earlier one. */
  private isHandingOver = false;

  constructor(visit: AccountVisit) {
    this.notice = VoiceNotice.of(visit);
    this.listening = PhoneVoice.heard().subscribe((state) => this.heard(state));
  }

  async takeTheQueue(queue: readonly VoiceTrack[], from: number, speed: number, signal: AbortSignal) {
    this.isHandingOver = true;
    const described = await PhoneVoice.describe(queue);
    // Broken off while the notes were being described, the queue must not reach the phone any
    // more.
    signal.throwIfAborted();
    // Set beforehand, so that the first report about the starting note does not count as a move.
    this.index = from;
    if (!(await voiceServiceChannel.playQueue(described, from, speed))) throw new Error('No player took it.');
    signal.throwIfAborted();
    // A start that was refused or broken off does not get here, and reports stay unheard until a
    // later queue is taken.
    this.isHandingOver = false;
    this.showTheSender(queue[from]);
  }

  dispose(): void {
    this.listening.unsubscribe();
    void voiceServiceChannel.stop();
  }

  /**
   * The order matters. Listeners read the length when a position comes, so it is set first; a move
   * sets the position back to 0, so it is told before the new position.
   */
  private heard({ queue, index, positionMs, durationMs, loading, playing }: PhoneVoiceState): void {
    if (this.isHandingOver) return;
    this.durationMs = durationMs;
    if (index !== this.index) {
      this.index = index;
      this.moves.next(index);
      this.showTheSender(queue[index]);
    }
    this.positions.next(positionMs);
    if (loading) this.states.next('loading');
    else this.states.next(playing ? 'playing' : 'paused');
  }

  private showTheSender(track: VoiceTrack | undefined): void {
    if (track) void this.notice.artFor(track);
  }
}
