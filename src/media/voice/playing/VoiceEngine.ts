import type { Observable } from 'rxjs';
import type { VoiceTrack } from '../../../messages/VoiceTrack.ts';

export type VoiceEngineState = 'loading' | 'playing' | 'paused' | 'ended' | 'failed';

interface Controls {
  /** Of what it plays, as it last heard; 0 before that. */
  readonly durationMs: number;
  readonly positions: Observable<number>;
  readonly states: Observable<VoiceEngineState>;
  play(): Promise<unknown>;
  pause(): void;
  seek(ms: number): void;
  setSpeed(speed: number): void;
  dispose(): void;
}

/** Moves through the queue by itself. */
export interface QueueEngine extends Controls {
  readonly takesTheQueue: true;
  /** The index of the note that it has gone on to; below 0 when it has stopped. */
  readonly moves: Observable<number>;
  takeTheQueue(queue: readonly VoiceTrack[], from: number, speed: number, signal: AbortSignal): Promise<void>;
}

/** Plays one note at a time. */
export interface FileEngine extends Controls {
  readonly takesTheQueue: false;
  open(track: VoiceTrack, signal: AbortSignal): Promise<void>;
  fetchAhead(track: VoiceTrack): void;
}

/** What makes the sound of a voice note. */
export type VoiceEngine = QueueEngine | FileEngine;
