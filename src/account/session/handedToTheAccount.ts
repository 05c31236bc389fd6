import { Hooks } from '../../Hooks.ts';
import type { AccountHooks } from './AccountHooks.ts';

/** Many have a last word before a sign-out, so that one is no hook of theirs but a step: `signingOut`. */
export const handedToTheAccount = new Hooks<Omit<AccountHooks, 'noteSignedOut'>>({
  startLiveLink: null,
  recordAction: null,
  sendPendingReports: null,
  pushToken: null,
  heardOfMe: null,
  keepFixForLater: null,
});
