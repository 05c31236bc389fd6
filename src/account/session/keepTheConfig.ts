import { CustomerHttpPolicy } from '../../network/CustomerHttpPolicy.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import type { PlainKey } from '../../storage/StoredKey.ts';
import { CustomerAccountScope } from '../CustomerAccountScope.ts';
import { CustomerBootstrapConfigModel } from '../contract/CustomerBootstrapConfigModel.ts';
import { askTheServer } from '../requests/askTheServer.ts';
import { CustomerFeaturePolicySnapshot } from '../rights/CustomerFeaturePolicySnapshot.ts';
import { readServerAnswer } from './customerAnswers.ts';

/**
 * Asks what the organisation has switched on, among other things. For the account in force, with its session of that
 * moment: after a change of account, a token from before it would go to another server. Fails without an answer.
 */
export async function keepTheConfig(store: SharedPrefsStorageService): Promise<void> {
  const scopeId = CustomerAccountScope.activeScopeId(store);
  const { timeout } = CustomerHttpPolicy.baseOptions();
  const question = { method: 'GET', token: 'both', needsSession: false, retries: true, timeout } as const;
  const config = await readServerAnswer(
    askTheServer('/config', { ...question, store }),
    CustomerBootstrapConfigModel.fromJson,
    'malformed_bootstrap_config',
  );
  if (scopeId !== CustomerAccountScope.activeScopeId(store)) return;
  const write = (key: PlainKey, value: string) =>
    CustomerAccountScope.writeForActiveAccount(store, key, value);
  await Promise.all([
    write('customer_bootstrap_config', JSON.stringify(CustomerBootstrapConfigModel.toJson(config))),
    write('customer_bootstrap_config_cached_at', new Date().toISOString()),
  ]);
  CustomerFeaturePolicySnapshot.changes.countUp();
}
