import type { WhichAccount } from './AccountVisit.ts';

export const reasonsToLeave = ['switched', 'signedOut', 'endedByServer', 'removed'] as const;

/** Only `removed` takes the account's record, rows and offline queues off the device. */
export type WhyAnAccountLeaves = (typeof reasonsToLeave)[number];

/** What every subject is told when an account goes. */
export interface AccountLeaving extends WhichAccount {
  readonly why: WhyAnAccountLeaves;
  /** Only then is what lies in memory, and under the keys without a scope, this account's. */
  readonly wasInForce: boolean;
  /** It happened in another window, which has seen to what is stored: here only memory is left to clear. */
  readonly elsewhere: boolean;
}
