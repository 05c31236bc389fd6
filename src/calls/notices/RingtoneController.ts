import { ago } from '../../host/ago.ts';
import { inAndroidHost } from '../../host/inAndroidHost.ts';
import { traceOnDevice } from '../../host/traceOnDevice.ts';
import type { PlainKey } from '../../storage/StoredKey.ts';
import { AudioPlayerHelper } from '../../ui/sounds/AudioPlayerHelper.ts';

export type RingStopped =
  | 'answered'
  | 'declined'
  | 'theCallIsOver'
  | 'somebodyIsDealingWithIt'
  | 'somethingComesFirst'
  | 'soundWasTurnedOff'
  | 'nobodyIsSignedIn';

const trace = (text: string) => traceOnDevice('CorvaneRing', text);

/** The ringtone while the app is on screen: for which call it rings, since when, and why it stopped. */
export class RingtoneController {
  static readonly instance = new RingtoneController();

  private ring: { readonly callId: string; readonly startedAt: number } | null = null;

  /** Stays when the ring has ended by itself, after a minute. */
  get ringingFor(): string | null {
    return this.ring?.callId ?? null;
  }

  /** A browser keeps a page silent until somebody has touched it. */
  get ringsInVain(): boolean {
    return this.ring !== null && !inAndroidHost && navigator.userActivation?.hasBeenActive === false;
  }

  /** A call that rings already is not begun again. */
  ringFor(callId: string): void {
    const id = callId.trim();
    if (!id || id === this.ringingFor) return;
    this.ring = { callId: id, startedAt: Date.now() };
    trace(`ringing for ${id}`);
    AudioPlayerHelper.playCallRingtone();
  }

  /** Also silences a ring that a notification began. */
  stop(why: RingStopped): void {
    const { ring } = this;
    this.ring = null;
    if (ring) {
      const seconds = Math.trunc(ago(ring.startedAt) / 1000);
      trace(`stopped ringing for ${ring.callId} after ${seconds}s: ${why}`);
    }
    AudioPlayerHelper.stopCallRingtone();
  }

  /** Leaves the ring of another call alone. */
  stopIfItIsFor(callId: string, why: RingStopped): void {
    if (!this.ring || this.ring.callId === callId.trim()) this.stop(why);
  }

  /** `key` is the switch's. */
  soundWasTurnedOff(key: PlainKey): void {
    if (key === 'sounds' || key === 'sound_incoming_call') this.stop('soundWasTurnedOff');
    if (key === 'sound_call_ringback') AudioPlayerHelper.stopCallRingback();
  }
}
