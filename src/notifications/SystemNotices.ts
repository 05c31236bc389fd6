import { notBuiltYet } from '../notBuiltYet.ts';

/** The app's notices among those of the device. Not there yet: none is shown. */
export const SystemNotices = {
  instance: {
    /** Takes down the notices of messages. */
    clear(): void {
      notBuiltYet('notifications');
    },
    showOwnSos(_body: string, _title: string): void {
      notBuiltYet('notifications');
    },
    clearOwnSos(): void {
      notBuiltYet('notifications');
    },
  },
};
