import { hostLink, saidYes } from '../HostLink.ts';
import { inAndroidHost } from '../inAndroidHost.ts';
import type { LocalNotification } from '../notifications/LocalNotification.ts';
import { look } from './notificationsChannel.ts';

const name = 'corvane/background_service';

/** The foreground service that keeps the call watch running. A browser has none. */
export const backgroundServiceChannel = {
  /** Fails where a phone does not take it. */
  async configure(notice: LocalNotification): Promise<void> {
    const answer = await hostLink.call(name, 'configure', {
      notification: { ...notice, ...look, showsTime: false },
      serviceType: 'specialUse',
    });
    // One that is late keeps it all the same, and does what it is asked in turn.
    if (answer.kind === 'notAvailable' && inAndroidHost)
      throw new Error('The phone did not set the call watch up.');
  },

  isRunning: async (): Promise<boolean> => saidYes(await hostLink.call(name, 'isRunning')),

  async start(): Promise<void> {
    await hostLink.call(name, 'start');
  },

  async stop(): Promise<void> {
    await hostLink.call(name, 'stop');
  },
};
