import { SessionPart } from './SessionPart.ts';

/** Cries for help on the channel: this person's own, and the others'. */
export class SosCalls extends SessionPart {
  async sosStart(): Promise<void> {}

  async sosEnd(): Promise<void> {}

  alertStarted(_payload: unknown): void {}

  alertEnded(_payload: unknown): void {}
}
