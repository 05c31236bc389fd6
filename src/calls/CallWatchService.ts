import { notBuiltYet } from '../notBuiltYet.ts';

/** Watches for calls while the app is away. */
export const CallWatchService = {
  async setForeground(_onScreen: boolean): Promise<void> {
    notBuiltYet('calls');
  },
};
