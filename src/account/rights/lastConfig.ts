import { rememberingTheLast } from '../../storage/rememberingTheLast.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { CustomerBootstrapConfigModel } from '../contract/CustomerBootstrapConfigModel.ts';

export const configIn = rememberingTheLast((text) => CustomerBootstrapConfigModel.fromJson(JSON.parse(text)));

/** What the server said last to the account in force; null when there is nothing that can be read. */
export function lastConfig(store: SharedPrefsStorageService): CustomerBootstrapConfigModel | null {
  try {
    return configIn(store.getStringValue('customer_bootstrap_config') ?? '');
  } catch {
    return null;
  }
}
