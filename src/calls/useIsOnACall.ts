import { useValue } from '../ui/useValue.ts';
import { OngoingCall } from './OngoingCall.ts';

/** A button that calls somebody says then that it leads back into the call. `CallLauncher` sees to that. */
export const useIsOnACall = (): boolean => useValue(OngoingCall.instance.current) !== null;
