import type { SessionState } from './SessionState.ts';
import type { VoiceSession } from './VoiceSession.ts';

/** One side of a session. The sides share its state, and reach each other through it. */
export abstract class SessionPart {
  protected readonly session: VoiceSession;

  constructor(session: VoiceSession) {
    this.session = session;
  }

  protected get state(): SessionState {
    return this.session.state;
  }
}
