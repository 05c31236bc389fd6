import { ConnectedSystem } from '../../account/servers/ConnectedSystem.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { useValue } from '../../ui/useValue.ts';

export function useConnectedSystem(): ConnectedSystem {
  // Subscribes for the new render alone; the value itself is read from the store below.
  useValue(ConnectedSystem.changes);
  return ConnectedSystem.of(prefs());
}
