import { audioModeChannel } from '../host/channels/audioModeChannel.ts';
import { readObject, readText } from '../host/readers.ts';
import { readWhole } from '../network/readWhole.ts';
import type { HeadsetMicCheckResult } from './HeadsetMicCheckResult.ts';

/** What the phone has seen since the check began. */
export interface HeadsetMicCheckState {
  readonly linkUp: boolean;
  /** Presses of the headset's call button. */
  readonly seen: number;
}

const asked = 3;
const nothing: HeadsetMicCheckState = { linkUp: false, seen: 0 };

/**
 * Opens a headset's microphone and counts the presses of its call button: some headsets give up the one for the other.
 * A browser hears no such button, so there the check never starts.
 */
export class TheHeadsetMicCheck {
  static readonly instance = new TheHeadsetMicCheck();

  private isRunning = false;

  /** What is to be thought of a headset whose person was asked to tap three times, and then to keep still. */
  static judge(
    at: Date,
    linkUp: boolean,
    pressesPerTap: readonly number[],
    pressesWhileStill: number,
  ): HeadsetMicCheckResult {
    const why = reasonOf(linkUp, pressesPerTap, pressesWhileStill);
    return {
      ok: why === 'seen',
      why,
      seen: pressesPerTap.filter((presses) => presses > 0).length,
      asked,
      at,
    };
  }

  /** "ready" when the phone counts from now on. */
  async start(): Promise<string> {
    // At once: a channel that is joined before the phone has answered still stops it.
    this.isRunning = true;
    const answer = readText(await audioModeChannel.callButtonCheck('start')) ?? 'error';
    if (answer !== 'ready') this.isRunning = false;
    return answer;
  }

  /** Null once a channel or a call has taken the sound. */
  async state(): Promise<HeadsetMicCheckState | null> {
    const state = readState(await audioModeChannel.callButtonCheck('state'));
    return this.isRunning ? state : null;
  }

  /** Gives what was seen in the end; nothing when no check is running. */
  async stop(): Promise<HeadsetMicCheckState> {
    if (!this.isRunning) return nothing;
    this.isRunning = false;
    return readState(await audioModeChannel.callButtonCheck('stop'));
  }
}

function reasonOf(
  linkUp: boolean,
  pressesPerTap: readonly number[],
  pressesWhileStill: number,
): HeadsetMicCheckResult['why'] {
  if (!linkUp) return 'no_link';
  if (pressesWhileStill > 0) return 'closes_by_itself';
  if (pressesPerTap.some((presses) => presses > 1)) return 'not_one_per_tap';
  const taps = pressesPerTap.slice(0, asked);
  return taps.length === asked && taps.every((presses) => presses === 1) ? 'seen' : 'not_seen';
}

function readState(answer: unknown): HeadsetMicCheckState {
  const state = readObject(answer);
  return { linkUp: state?.link_up === true, seen: readWhole(state?.seen) ?? 0 };
}
