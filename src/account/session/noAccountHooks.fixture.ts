/*
 * Answers the account's hooks with nothing, false or null, so a test replaces only those it
 * watches.
 */
import type { AccountHooks } from './AccountHooks.ts';

export const noAccountHooks: AccountHooks = {
  startLiveLink() {},
  async recordAction() {},
  sendPendingReports() {},
  isOnTheAir: async () => false,
  isCarried: async () => false,
  async makeWay() {},
  async noteSignedOut() {},
  pushToken: async () => null,
  heardOfMe() {},
  async keepFixForLater() {},
};
