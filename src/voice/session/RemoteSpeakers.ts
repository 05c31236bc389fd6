import { SessionPart } from '../../channel/session/SessionPart.ts';

/** The others' voices: fetches each one, plays it, and lets it go. */
export class RemoteSpeakers extends SessionPart {
  /** Goes on trying for as long as the voice is there. */
  consume(_producerId: string): void {}

  closeConsumers(): void {}

  /** Only this voice is heard until `ChannelOutput.resumeAllConsumers`. */
  focusOnProducer(_producerId: string): void {}

  producerAppeared(_payload: unknown): void {}

  producerClosed(_payload: unknown): void {}

  stopListening(_payload: unknown): void {}

  listenStatusArrived(_payload: unknown): void {}
}
