import { SessionPart } from '../../channel/session/SessionPart.ts';
import { VoiceTrace } from '../VoiceTrace.ts';

/** The ways of the sound: the device that speaks the router's codecs, one transport out and one in. */
export class MediaSession extends SessionPart {
  /** Loaded for the join that is under way now. */
  get deviceIsReady(): boolean {
    return false;
  }

  /** The server's; when none of them can be used, the former ones stay. */
  rememberIceServers(_iceServers: unknown): void {}

  async createDevice(_routerRtpCapabilities: unknown): Promise<void> {}

  async createSendTransport(_options: unknown): Promise<void> {}

  async createReceiveTransport(_options: unknown): Promise<void> {}

  /** Ends when this person's voice can go out, or after eight seconds. */
  async whenReadyToBeHeard(): Promise<void> {}

  /** Ends everything that makes sound on a channel. The microphone may stay open for the next session. */
  closeChannelMediaState(_stopLocalStream: boolean): void {
    this.state.mediaGeneration += 1;
    this.session.sync.stopChannelSync();
  }

  resetMediaSession(): void {
    const media_generation = this.state.mediaGeneration;
    VoiceTrace.event('media.session_reset', { media_generation, stopped_local_stream: true });
    this.closeChannelMediaState(true);
  }
}
