import { AccountLocalDataSource } from '../account/saved/AccountLocalDataSource.ts';
import { AccountProfileEntity } from '../account/saved/AccountProfileEntity.ts';
import { SavedLoginStore } from '../account/saved/SavedLoginStore.ts';
import type {
  PasswordChangeOutcome,
  PasswordChangeResult,
} from '../account/session/PasswordChangeService.ts';
import { getIt } from '../services.ts';

/** Where the old password was remembered, the new one is. */
export async function rememberNewPassword(password: string): Promise<void> {
  const account = getIt.get(AccountLocalDataSource).getActiveAccount();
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
  const account = getIt.get(AccountLocalDataSource).getActiveAccount();
  const before = (await getIt.get(SavedLoginStore).logins()).find(
    ({ address, username }) =>
      account && username === account.loginEmail && AccountProfileEntity.addresses(account).includes(address),
  );
  if (before) await rememberNewPassword('');
  const result = await change();
  if (before && !mayBeSaved.includes(result.outcome)) await rememberNewPassword(before.password);
  return result;
}
