/*
 * Turns an account's status into the failure that the sign-in page shows.
 */
import type { Failure } from '../../account/failure.ts';
import { AccountProfileEntity } from '../../account/saved/AccountProfileEntity.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';

/** Why an account that the server knows may not enter the app; null when it may. */
export function refusalOf(account: AccountProfileEntity): Failure | null {
  if (AccountProfileEntity.canEnterApp(account)) return null;
  const { status, errorState, reasonCode, statusMessage } = account;
  const message = statusMessage ?? t('signIn.cannotYet');
  // Any status but these two counts as waiting, also one unknown here.
  if (status !== 'rejected' && status !== 'blocked') return { kind: 'WaitingForApprovalFailure', message };
  // An empty reason code is replaced as well: a blocked account without one gets
  // "customer_account_disabled". An empty status message, though, is kept.
  return {
    kind: 'SignInRefusedFailure',
    message,
    reason: '',
    code: reasonCode || (status === 'rejected' ? 'customer_admin_rejected' : 'customer_account_disabled'),
    title: '',
    deviceRefused: errorState === 'approvalRejected' || errorState === 'deviceDisabled',
  };
}

export const isWaiting = ({ kind }: Failure): boolean => kind === 'WaitingForApprovalFailure';
