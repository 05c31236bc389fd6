import type { LiveEvent } from './contract/LiveEvent.ts';

export type LiveStateAction =
  | 'channelGained'
  | 'channelLost'
  | 'channelUpdated'
  | 'accountUpdated'
  | 'membersUpdated'
  | 'messageArrived'
  | 'readStateMoved'
  | 'refillNeeded'
  | 'alertRaised'
  | 'channelInviteMoved'
  | 'preparedMessagesMoved'
  | 'groupChatsMoved'
  | 'noticeStopped';

/** Something of this account changed on the server while the app is connected. */
export interface LiveStateChange {
  readonly action: LiveStateAction;
  readonly event: LiveEvent;
  /** The channel that it is about. */
  readonly channelId: string | null;
}
