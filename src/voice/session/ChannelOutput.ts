import { SessionPart } from '../../channel/session/SessionPart.ts';
import { AudioRouteController } from '../AudioRouteController.ts';

/** How the channel is heard: loud, quiet or not at all. */
export class ChannelOutput extends SessionPart {
  /** Follows what the person cuts off, until `dispose`. */
  start(): void {}

  dispose(): void {}

  configureAudioOutput(): void {
    void AudioRouteController.instance.reapply();
  }

  setChannelAudioMuted(_muted: boolean): void {}

  /** Tells the others whether this person hears the channel, and takes whispers. */
  publishOwnListenStatus(): void {}

  async setVoicesVolume(_volume: number): Promise<void> {}

  /** After a whisper, everybody is heard again. */
  resumeAllConsumers(): void {}

  stopRemoteAudio(_producerId: string): void {}

  stopAllRemoteAudio(): void {}
}
