export interface CallRecords {
  calls: Calls;
}

declare module '../organisation/records.ts' {
  interface Organisation extends CallRecords {}
}

export interface Calls {
  /** Oldest first. None is ever taken out. */
  all: Call[];
  /** How long a phone rings before the call counts as missed. */
  ringSeconds: number;
  /** How long somebody's app may stay silent before they are taken off a call. */
  silenceSeconds: number;
  /** How many calls a page of the history holds. */
  pageSize: number;
  /** Whether that also names to a caller the calls which still ring or go on, as some servers do. */
  historyNamesRunning: boolean;
}

export type Ending = 'ended' | 'declined' | 'missed' | 'cancelled' | 'dropped';

export interface Call {
  /** Its place in the history. */
  number: number;
  /** Also the name of its room on the voice service. */
  id: string;
  isGroup: boolean;
  caller: Party;
  callees: Party[];
  startedAt: Date;
  /** When the first callee answered. */
  answeredAt: Date | null;
  end: { how: Ending; at: Date } | null;
}

/** Somebody's part in a call. The caller has joined from the start. */
export interface Party {
  personId: number;
  state: 'joined' | 'ringing' | 'declined' | 'missed' | 'left';
  joinedAt: Date | null;
  leftAt: Date | null;
  declineReason: string;
  /** How their app says that it is connected. */
  linkQuality: string | null;
  /** When their app asked about the call last. Null for a colleague who has no app: they never fall silent. */
  heardAt: Date | null;
  /** They have been seen in the call's room. */
  hadVoice: boolean;
}

export const partiesOf = ({ caller, callees }: Call): Party[] => [caller, ...callees];

export const partyOf = (call: Call, personId: number): Party | undefined =>
  partiesOf(call).find((party) => party.personId === personId);

export const isOnOrRung = ({ state }: Party): boolean => state === 'joined' || state === 'ringing';
