import type { VoiceTrack } from '../../../messages/VoiceTrack.ts';

/** Where the player of voice notes stands. */
export interface Playback {
  readonly queue: readonly VoiceTrack[];
  /** Of the current note; -1 without one. */
  readonly index: number;
  readonly positionMs: number;
  /** The note's length as the engine found it. */
  readonly measuredMs: number;
  readonly playing: boolean;
  readonly loading: boolean;
  readonly speed: number;
  /** The fraction to which the person is dragging. */
  readonly heldAt: number | null;
  /** Why the current note did not play. */
  readonly problem: string | null;
}

export function currentOf({ queue, index }: Playback): VoiceTrack | null {
  return queue[index] ?? null;
}

/** The length of the current note, in milliseconds. */
export function wholeOf(playback: Playback): number {
  const own = currentOf(playback)?.durationMs ?? 0;
  return own > 0 ? own : playback.measuredMs;
}

/** How much of it has played, from 0 to 1. */
export function throughOf(playback: Playback): number {
  const whole = wholeOf(playback);
  return playback.heldAt ?? (whole > 0 ? Math.min(Math.max(playback.positionMs / whole, 0), 1) : 0);
}
