import type { ChannelStay } from './ChannelStay.ts';
import type { Line } from './Line.ts';
import type { StayState } from './StayState.ts';
import type { VoiceSession } from './VoiceSession.ts';

/**
 * One side of a stay on a channel, which ends with it. The sides share its state, and reach each other through it. Their
 * timers and subscriptions hang on its `add`.
 */
export abstract class StayPart {
  protected readonly stay: ChannelStay;

  constructor(stay: ChannelStay) {
    this.stay = stay;
  }

  protected get session(): VoiceSession {
    return this.stay.session;
  }

  protected get line(): Line {
    return this.session.line;
  }

  protected get state(): StayState {
    return this.stay.state;
  }
}
