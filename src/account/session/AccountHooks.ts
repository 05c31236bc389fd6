import type { JsonObject } from '../../network/contractReaders.ts';
import { quietly } from '../../network/quietly.ts';

export interface AuditedAction {
  category: 'login' | 'logout' | 'deviceRegistration' | 'configRefresh';
  outcome: 'requested' | 'succeeded' | 'denied' | 'failed';
  trigger?: string;
  reasonCode?: string;
}

/** A position of this device that the server could not be told of. */
export interface MissedFix {
  accountId: string;
  latitude: number;
  longitude: number;
  accuracy: number | null;
  source: string;
  /** When the device was there, unless that is now. */
  at?: Date;
}

/** What others do about the account. They live above it, so each fills in its share. */
export interface AccountHooks {
  /** The account may enter: its own live line opens. */
  startLiveLink(): void;
  recordAction(action: AuditedAction): Promise<unknown>;
  /** There is a session again that kept reports can be sent with. */
  sendPendingReports(): void;
  /** They call for help, are in a call or speak. */
  isOnTheAir(): Promise<boolean>;
  /** The channel has their call for help, or carries what they say. */
  isCarried(): Promise<boolean>;
  /** What others would go on waiting for ends, such as a call. */
  makeWay(): Promise<unknown>;
  /** The last word to the server before the session ends. */
  noteSignedOut(): Promise<unknown>;
  /** By which the server wakes this device. */
  pushToken(): Promise<string | null>;
  /** What the server says of the signed-in person. */
  heardOfMe(me: JsonObject): unknown;
  keepFixForLater(fix: MissedFix): Promise<unknown>;
}

/** The caller doesn't wait for it. */
export function audit(hooks: AccountHooks, action: AuditedAction): void {
  void quietly(() => hooks.recordAction(action));
}
