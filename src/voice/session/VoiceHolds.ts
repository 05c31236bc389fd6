import { SessionPart } from '../../channel/session/SessionPart.ts';

/** While somebody is heard or speaks, the app's own sounds and announcements wait. */
export class VoiceHolds extends SessionPart {
  /** Follows what the session tells, until `dispose`. */
  start(): void {}

  dispose(): void {}
}
