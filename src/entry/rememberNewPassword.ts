import { AccountLocalDataSource } from '../account/saved/AccountLocalDataSource.ts';
import { AccountProfileEntity } from '../account/saved/AccountProfileEntity.ts';
import { SavedLoginStore } from '../account/saved/SavedLoginStore.ts';
import type {
  PasswordChangeOutcome,
  PasswordChangeResult,
} from '../account/session/PasswordChangeService.ts';
import { getIt } from '../services.ts';

const accountInForce = () => getIt.get(AccountLocalDataSource).getActiveAccount();

/** Where the old password was remembered, the new one is. */
export async function rememberNewPassword(password: string, account = accountInForce()): Promise<void> {
  if (!account?.loginEmail) return;
  for (const address of AccountProfileEntity.addresses(account)) {
    await getIt.get(SavedLoginStore).updatePasswordForHost(address, password, account.loginEmail);
  }
}

const mayBeSaved: readonly PasswordChangeOutcome[] = ['changed', 'unanswered', 'savedBefore'];

/** Until the answer is there, and the phone may end the page before that, nobody knows which password to remember. */
export async function rememberNoneDuring(
  change: () => Promise<PasswordChangeResult>,
): Promise<PasswordChangeResult> {
  const account = accountInForce();
  const before = (await getIt.get(SavedLoginStore).logins()).findLast(
    ({ address, username }) =>
      account && username === account.loginEmail && AccountProfileEntity.addresses(account).includes(address),
  );
  if (before) await rememberNewPassword('');
  const result = await change();
  // Once somebody else is in, its answer is lost. Where nobody is, the server has ended the session.
  const isAnswered = (accountInForce() ?? account)?.id === account?.id;
  if (before && isAnswered && !mayBeSaved.includes(result.outcome)) {
    await rememberNewPassword(before.password, account);
  }
  return result;
}
