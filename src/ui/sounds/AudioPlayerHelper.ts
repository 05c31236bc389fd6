/** The app's short sounds. Silent until it has its recordings; each play returns at once and never fails. */
export const AudioPlayerHelper = {
  /** Makes the sounds ready, so that the first one is not late. */
  async warmUp(): Promise<void> {},
  /** Whether the sounds go right into somebody's ears. */
  setHeadsetOn(_isOn: boolean): void {},
  /** The talk button went down, or came up. */
  playPress(): void {},
  playRelease(): void {},
  /** Somebody calls for help. */
  playAlert(): void {},
  playWhisper(): void {},
  playSent(): void {},
  playChannelMessage(): void {},
  playPrivateMessage(): void {},
  /** Somebody came onto the channel or left it. */
  playChannelPresence(): void {},
  /** While somebody may speak, the sounds go the way of the voices. */
  setInVoiceSession(_isInOne: boolean): void {},
};
