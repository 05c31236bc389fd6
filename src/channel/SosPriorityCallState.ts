export type SosPriorityStatus = 'idle' | 'requesting' | 'granted' | 'denied' | 'timeout' | 'ended';

/** How an SOS on the channel stands. */
export interface SosPriorityCallState {
  readonly status: SosPriorityStatus;
  readonly room: string | null;
  /** Who is in distress. */
  readonly name: string | null;
  readonly socketId: string | null;
  readonly requestId: string | null;
  readonly reasonCode: string | null;
  /** It is this person's own. */
  readonly local: boolean;
}

const idle: SosPriorityCallState = {
  status: 'idle',
  room: null,
  name: null,
  socketId: null,
  requestId: null,
  reasonCode: null,
  local: false,
};

export const SosPriorityCallState = { idle };
