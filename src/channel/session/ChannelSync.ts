import { SessionPart } from './SessionPart.ts';

export type SyncReason =
  'joined' | 'periodic' | 'resumed' | 'no_stream' | 'speaker_restored' | 'voice_not_arriving';

/** Asks the service how the channel really stands, since events get lost on the way. */
export class ChannelSync extends SessionPart {
  async syncChannelState(_reason: SyncReason): Promise<void> {}

  /** Every twenty seconds, until the channel is left. */
  startChannelSync(): void {}

  stopChannelSync(): void {}
}
