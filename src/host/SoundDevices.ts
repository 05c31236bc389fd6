/** Which microphone is to be opened; null for the one that the device prefers. */
export class SoundDevices {
  static readonly instance = new SoundDevices();

  microphoneId: string | null = null;
}
