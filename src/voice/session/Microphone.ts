import { SessionPart } from '../../channel/session/SessionPart.ts';

/** This person's voice: the microphone, and the producer that carries it to the others. */
export class Microphone extends SessionPart {
  /** Which route the microphone was opened for; less than any when it never was. */
  readonly captureRouteGeneration: number = -1;

  get wantsToBeHeard(): boolean {
    const { whispering, currentFloorState } = this.state;
    return whispering || (currentFloorState.local && currentFloorState.status === 'granted');
  }

  get localVoiceIsLive(): boolean {
    return false;
  }

  get captureOutlivedItsRoute(): boolean {
    return false;
  }

  get voiceIsUsable(): boolean {
    return false;
  }

  startRecord(): void {}

  stopRecord(): void {}

  /** Opens the microphone, unless it is open. */
  async startLocalVoice(): Promise<void> {}

  /** Makes the producer, unless there is one. */
  async produceAudio(): Promise<void> {}

  /** Makes ready for a press or a whisper whatever is not. */
  async ensureVoiceCaptureReady(): Promise<void> {}

  pauseLocalProducer(_reason: string): void {}

  resumeLocalProducer(_reason: string): void {}
}
