import type { PlainKey } from '../../storage/StoredKey.ts';
import { CustomerAccountScope } from '../CustomerAccountScope.ts';
import { CustomerBootstrapConfigModel } from '../contract/CustomerBootstrapConfigModel.ts';
import type { CustomerLoginResponseModel } from '../contract/CustomerLoginResponseModel.ts';
import { AppPermissions } from '../rights/AppPermissions.ts';
import { CustomerFeaturePolicySnapshot } from '../rights/CustomerFeaturePolicySnapshot.ts';
import { saveConnectedSystem } from '../servers/saveConnectedSystem.ts';
import { audit } from './AccountHooks.ts';
import type { AccountParts } from './AccountParts.ts';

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

/**
 * For the account in force, with its session of that moment: after a change of account, a token from before it would
 * go to another server. The app can do without the configuration, so nothing fails when it can't be had.
 */
export async function loadConfig({ store, remote, hooks }: AccountParts): Promise<void> {
  const scopeId = CustomerAccountScope.activeScopeId(store);
  const write = (key: PlainKey, value: string) =>
    CustomerAccountScope.writeForActiveAccount(store, key, value);
  try {
    const config = await remote.loadBootstrapConfig();
    if (scopeId !== CustomerAccountScope.activeScopeId(store)) return;
    await Promise.all([
      write('customer_bootstrap_config', JSON.stringify(CustomerBootstrapConfigModel.toJson(config))),
      write('customer_bootstrap_config_cached_at', new Date().toISOString()),
    ]);
    CustomerFeaturePolicySnapshot.changes.countUp();
  } catch (error) {
    const reasonCode = error instanceof Error ? error.name : 'unknown';
    const trigger = 'bootstrap_config_optional';
    audit(hooks, { category: 'configRefresh', outcome: 'failed', trigger, reasonCode });
    console.debug('Optional runtime bootstrap config was skipped.', error);
  }
}
