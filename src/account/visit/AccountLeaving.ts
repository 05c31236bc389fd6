import type { WhichAccount } from './AccountVisit.ts';

/** Only `removed` takes the account's record, rows and offline queues off the device. */
export type WhyAnAccountLeaves = 'switched' | 'signedOut' | 'endedByServer' | 'removed';

/** What every subject is told when an account goes. */
export interface AccountLeaving extends WhichAccount {
  readonly why: WhyAnAccountLeaves;
  /** Only then is what lies in memory, and under the keys without a scope, this account's. */
  readonly wasInForce: boolean;
}

/**
 * The person may have handed the device on, so nothing that they received or were writing stays readable. After a
 * switch, or a session that the server has ended, they find it again.
 */
export const hasSignedOut = ({ why }: AccountLeaving): boolean => why === 'signedOut' || why === 'removed';
