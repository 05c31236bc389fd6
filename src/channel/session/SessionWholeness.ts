/*
 * Names the first gap between the session that is wanted and the one that stands. The checks go
 * from the outside in, so a later answer implies that the earlier parts are there.
 */
import { isSetUp, type VoicePhase } from './VoiceLifecycle.ts';

/** What a session consists of, at one moment. */
export interface SessionWholeness {
  readonly phase: VoicePhase;
  readonly connected: boolean;
  readonly currentRoom: string | null;
  readonly wantedRoom: string | null;
  readonly hasSendTransport: boolean;
  readonly hasReceiveTransport: boolean;
  readonly voiceAllowed: boolean;
  readonly producerLive: boolean;
}

export const SessionWholeness = {
  /** The first thing that is missing. */
  whatWasLost(now: SessionWholeness): string {
    const { phase, currentRoom, wantedRoom } = now;
    if (phase === 'leaving') return 'nothing_wanted';
    if (phase === 'idle') return wantedRoom ? 'session' : 'nothing_wanted';
    if (!now.connected) return 'connection';
    if (!currentRoom) return 'channel';
    // Comes after connection and channel: a setup that has lost either is not merely unfinished.
    if (isSetUp(phase)) return 'still_building';
    if (phase === 'degradedSend') return 'send';
    if (phase !== 'ready') return 'session';
    if (!now.hasSendTransport) return 'send_transport';
    if (!now.hasReceiveTransport) return 'receive_transport';
    // A missing producer counts only where voice is allowed; a mere listener has lost nothing.
    return !now.voiceAllowed || now.producerLive ? 'nothing' : 'stream';
  },

  lostNothing: (now: SessionWholeness): boolean =>
    ['nothing', 'nothing_wanted'].includes(SessionWholeness.whatWasLost(now)),
};
