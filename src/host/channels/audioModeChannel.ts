import { hostLink } from '../HostLink.ts';

const name = 'corvane/audio_mode';

/** The phone's audio mode. A browser has none: the calls do nothing there. */
export const audioModeChannel = {
  async reset(): Promise<void> {
    await hostLink.call(name, 'reset');
  },

  /** Other apps are quiet from now on. */
  async soundComesFirst(): Promise<void> {
    await hostLink.call(name, 'soundComesFirst', { reason: 'voices' });
  },

  async soundGivesWay(): Promise<void> {
    await hostLink.call(name, 'soundGivesWay', { reason: 'voices' });
  },
};
