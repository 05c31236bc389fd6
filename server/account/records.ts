import type { Approval } from '../organisation/records.ts';

export interface AccountRecords {
  devices: Device[];
  sessions: Session[];
  /** How long a new session lasts, and for how many days its refresh token can take its place. */
  sessionMinutes: number;
  renewableDays: number;
}

declare module '../organisation/records.ts' {
  interface Organisation extends AccountRecords {}
}

export interface Device {
  /** `sha256:` and 64 hexadecimal digits, as the app names itself. */
  fingerprintHash: string;
  displayName: string;
  personId: number;
  approval: Approval;
}

/** Only the app has the tokens; here are their SHA-256 digests. */
export interface Session {
  personId: number;
  fingerprintHash: string;
  accessTokenHash: string;
  expiresAt: Date;
  /** A guest has none: the session ends with the visit. */
  refreshTokenHash: string | null;
  /** The one before. It goes on working until the new tokens are used: the answer that brought them may have got lost. */
  formerRefreshTokenHash?: string | null;
  renewableUntil: Date;
  /** Set, it ends the session, and the app tells its owner why. */
  endedBecause: SessionEnd | null;
}

export type SessionEnd =
  'password_reset' | 'password_changed' | 'account_switched_off' | 'device_removed' | 'access_removed';
