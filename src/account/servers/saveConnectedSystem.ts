import { readObject } from '../../host/readers.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { CustomerAccountScope } from '../CustomerAccountScope.ts';
import { ConnectedSystem, connectedSystemKey } from './ConnectedSystem.ts';

/** Keeps the "integration" of an answer for the active account. An answer that names none says nothing new. */
export async function saveConnectedSystem(store: SharedPrefsStorageService, value: unknown): Promise<void> {
  if (!readObject(value)) return;
  const before = storedText(ConnectedSystem.of(store));
  const text = storedText(ConnectedSystem.fromJson(value));
  await CustomerAccountScope.writeForActiveAccount(store, connectedSystemKey, text);
  if (text !== before) ConnectedSystem.changes.countUp();
}

function storedText(system: ConnectedSystem): string {
  return JSON.stringify(ConnectedSystem.toJson(system));
}
