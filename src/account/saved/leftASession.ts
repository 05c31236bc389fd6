import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { CustomerAccountScope } from '../CustomerAccountScope.ts';
import type { AccountProfileEntity } from './AccountProfileEntity.ts';

/** Whether an account that is not in force can go on where it was put away. */
export function leftASession(
  store: SharedPrefsStorageService,
  { id, serverId }: AccountProfileEntity,
): boolean {
  const scopeId = CustomerAccountScope.scopeId(id, serverId);
  return store.getBoolValue(CustomerAccountScope.scopedKey('api_refresh_session_present', scopeId));
}
