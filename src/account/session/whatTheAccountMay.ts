/*
 * Stores what comes along with a session: the rights in the server's answer, and the
 * configuration, which is asked for separately. The rights are written for whichever account is
 * active, so a caller must put the account in force first. A failed write of rights reaches the
 * caller, while a failed configuration ends in an audit entry.
 */
import { CustomerAccountScope } from '../CustomerAccountScope.ts';
import type { CustomerLoginResponseModel } from '../contract/CustomerLoginResponseModel.ts';
import { AppPermissions } from '../rights/AppPermissions.ts';
import { saveConnectedSystem } from '../servers/saveConnectedSystem.ts';
import { audit } from './AccountHooks.ts';
import type { AccountParts } from './AccountParts.ts';
import { keepTheConfig } from './keepTheConfig.ts';

/** What comes with every session, for the account in force. */
export function keepRights({ store }: AccountParts, answer: CustomerLoginResponseModel): Promise<unknown> {
  return Promise.all([
    CustomerAccountScope.writeUploadLimitForActiveAccount(store, answer.uploadLimit),
    AppPermissions.store(store, answer.appPermissions),
    saveConnectedSystem(store, answer.integration),
    answer.passwordFromGiven &&
      CustomerAccountScope.writeForActiveAccount(store, 'password_from', answer.passwordFrom),
  ]);
}

/** The app can do without the configuration, so nothing fails when it can't be had. */
export async function loadConfig({ store, hooks }: AccountParts): Promise<void> {
  try {
    // Awaited here so that a rejection lands in the catch below instead of reaching the caller.
    await keepTheConfig(store);
  } catch (error) {
    // The audit gets only the error's name; something thrown that is no Error counts as 'unknown'.
    const reasonCode = error instanceof Error ? error.name : 'unknown';
    const trigger = 'bootstrap_config_optional';
    audit(hooks, { category: 'configRefresh', outcome: 'failed', trigger, reasonCode });
    console.debug('Optional runtime bootstrap config was skipped.', error);
  }
}
