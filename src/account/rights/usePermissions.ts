import { useMemo } from 'react';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { useValue } from '../../ui/useValue.ts';
import { AppPermissions } from './AppPermissions.ts';

/** The account's rights, for a screen: the same object until they change. */
export function usePermissions(): AppPermissions {
  const changes = useValue(AppPermissions.changes);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the count says when the store is to be read again
  return useMemo(() => AppPermissions.of(prefs()), [changes]);
}
