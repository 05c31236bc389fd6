import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import type { PlainKey } from '../../storage/StoredKey.ts';
import { CustomerAccountScope } from '../CustomerAccountScope.ts';
import { storedAccounts } from './storedAccounts.ts';

/** What earlier versions kept for whoever held the device. */
const keptForTheDevice: readonly PlainKey[] = [
  'prepared_messages_global',
  'sos_countdown_active',
  'sos_countdown_deadline_utc',
  'sos_countdown_started_utc',
  'whisper',
];

/**
 * To the account in force, or else to the one that was signed in last. Before anybody can sign in: afterwards nothing
 * tells any more whose they were.
 */
export async function handToTheOwner(store: SharedPrefsStorageService): Promise<void> {
  // A guest doesn't come back.
  const isGuest = store.getStringValue('auth_mode') === 'guest';
  const owner = (!isGuest && CustomerAccountScope.activeScopeId(store)) || lastSignedIn(store);
  const found = keptForTheDevice.filter((key) => store.hasKey(key));
  const given = found.flatMap((key) => {
    if (!owner) return [];
    const [own, text] = [CustomerAccountScope.scopedKey(key, owner), store.getStringValue(key)];
    return text === null ? store.setBoolValue(own, store.getBoolValue(key)) : store.setStringValue(own, text);
  });
  await Promise.all([...given, store.removeKeys(found)]);
}

function lastSignedIn(store: SharedPrefsStorageService): string | undefined {
  const [last] = storedAccounts
    .read(store)
    .filter(({ authMode, status }) => authMode === 'user' && status !== 'guest')
    .toSorted((one, other) => Number(other.createdAt) - Number(one.createdAt));
  return last && CustomerAccountScope.scopeId(last.id, last.serverId);
}
