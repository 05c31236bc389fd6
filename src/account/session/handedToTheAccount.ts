import { Hooks } from '../../Hooks.ts';
import type { AccountHooks } from './AccountHooks.ts';

/** Where many have a last word, it is no hook of theirs but a step: `makingWay`, `signingOut`. */
export const handedToTheAccount = new Hooks<Omit<AccountHooks, 'makeWay' | 'noteSignedOut'>>({
  startLiveLink: null,
  recordAction: null,
  sendPendingReports: null,
  isOnTheAir: null,
  isCarried: null,
  pushToken: null,
  heardOfMe: null,
  keepFixForLater: null,
});
