/** Which microphone a desktop build was told to use. Phones and browsers choose for themselves. */
export class SoundDevices {
  static readonly instance = new SoundDevices();

  readonly microphoneId: string | null = null;
}
