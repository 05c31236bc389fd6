import { SessionPart } from './SessionPart.ts';

/** One member speaks to another alone. */
export class Whispers extends SessionPart {
  /** Whether this person takes whispers from now on. */
  whisper(_status: boolean): void {}

  pttWhispering(_targetSocketId: string): void {}

  endPttWhispering(): void {}

  whisperArrived(_payload: unknown): void {}

  whisperWasEnded(_payload: unknown): void {}

  whisperStatusArrived(_payload: unknown): void {}

  /** What the service says of whispers when it is asked for everything. */
  applyWhisperFromState(_answer: unknown): void {}
}
