/** Where the sound goes, and what of it is cut. Nothing is decided yet: it goes where the browser sends it. */
export class AudioRouteController {
  static readonly instance = new AudioRouteController();

  /** Goes up whenever the microphone may have become another one. */
  readonly routeGeneration: number = 0;
  readonly speakerOutputMuted: boolean = false;

  /** A talk channel takes the sound over. */
  async resetToChannelDefault(): Promise<void> {}

  async leaveChannelAudio(): Promise<void> {}

  /** Sets again what should be in force. */
  async reapply(): Promise<void> {}
}
