import type { HandStatusMessage } from './HandStatusMessage.ts';
import type { MicStatus } from './MicStatus.ts';
import type { Participant } from './Participant.ts';
import type { SentName } from './SentName.ts';
import type { WhisperStatusModel } from './WhisperStatusModel.ts';

/** Who took the floor or gave it back. */
export interface ProducerInfo {
  readonly room: string;
  readonly name: SentName;
}

/** Who was on the channel when something was told of one of them. */
interface OnTheChannel {
  readonly participants: readonly Participant[];
}

export interface HandStatusEvent extends OnTheChannel {
  readonly message: HandStatusMessage;
}

export interface MicStatusEvent extends OnTheChannel {
  readonly status: MicStatus;
}

export interface WhisperStatusEvent extends OnTheChannel {
  readonly status: WhisperStatusModel;
}

export interface PttReactionEvent {
  /** Its id, as it was sent. */
  readonly reaction: string;
  /** Whose it is; empty when that is unknown. */
  readonly name: SentName;
  readonly socketId: string;
}
