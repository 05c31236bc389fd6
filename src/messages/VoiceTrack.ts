/** One voice note, as the player takes it. */
export interface VoiceTrack {
  /** The id of its message. */
  readonly id: number;
  readonly url: string;
  /** "You", or the sender's name. */
  readonly title: string;
  readonly senderId: number;
  /** The address of the sender's picture. */
  readonly avatar: string | null;
  readonly durationMs: number;
  readonly mine: boolean;
  readonly at: Date | null;
}
