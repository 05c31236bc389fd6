export interface VoiceRecords {
  admissions: Admission[];
}

declare module '../organisation/records.ts' {
  interface Organisation extends VoiceRecords {}
}

/** Lets one person into the voice service, for one channel or for `presence`. */
export interface Admission {
  tokenHash: string;
  personId: number;
  fingerprintHash: string;
  channelId: string;
  expiresAt: Date;
  /** A connection was made with it. */
  isUsed?: boolean;
}
