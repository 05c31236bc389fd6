import { hostLink } from '../HostLink.ts';

/** The phone's audio mode. A browser has none: the calls do nothing there. */
export const audioModeChannel = {
  async reset(): Promise<void> {
    await hostLink.call('corvane/audio_mode', 'reset');
  },
};
