import { hostLink, saidYes } from '../HostLink.ts';
import { readInt, readList } from '../readers.ts';

const channel = 'corvane/app_task';

/** The app's entry in the phone's list of recent apps. A browser has none. */
export const appTaskChannel = {
  /** The app runs on behind the phone's home screen. False where it can't. */
  async moveToBackground(): Promise<boolean> {
    return saidYes(await hostLink.call(channel, 'moveToBackground'));
  },

  /** From now on the host notes when the app is swept away. */
  async watchForLeaving(): Promise<void> {
    await hostLink.call(channel, 'watchForLeaving');
  },

  async stopWatchingForLeaving(): Promise<void> {
    await hostLink.call(channel, 'stopWatchingForLeaving');
  },

  /** When it was swept away, in milliseconds since the epoch. The host tells each time once. */
  async takeSweptAway(): Promise<number[]> {
    const times = readList(await hostLink.takeKept(channel, 'takeSweptAway'));
    return times.map((at) => readInt(at) ?? 0).filter((at) => at >= 1);
  },
};
