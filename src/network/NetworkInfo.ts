import { Connectivity } from './Connectivity.ts';

export const NetworkInfo = {
  /** Whether there is any network at all. What can be reached over it is another question. */
  isConnected: (): boolean => Connectivity.current() !== 'none',
};
