import { useSyncExternalStore } from 'react';
import { share } from 'rxjs';
import { Connectivity } from '../network/Connectivity.ts';
import { follow } from './useValue.ts';

// Many faces ask at once.
const changes = Connectivity.changes.pipe(share());
const subscribe = (changed: () => void) => follow(changes, changed);

/** Whether this device has no network. Who else is online can't be known then. */
export const useIsOffline = (): boolean =>
  useSyncExternalStore(subscribe, () => Connectivity.current() === 'none');
