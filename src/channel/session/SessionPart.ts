import type { ChannelStay } from './ChannelStay.ts';
import type { Line } from './Line.ts';
import type { StayState } from './StayState.ts';
import type { VoiceSession } from './VoiceSession.ts';

/** One side of an account's session. It goes on from one channel to the next, so it keeps no stay. */
export abstract class SessionPart {
  protected readonly session: VoiceSession;

  constructor(session: VoiceSession) {
    this.session = session;
  }

  protected get line(): Line {
    return this.session.line;
  }

  /** The present one. After a wait it may be another. */
  protected get stay(): ChannelStay {
    return this.session.stay;
  }

  protected get state(): StayState {
    return this.stay.state;
  }
}
