import { hostLink, saidYes } from '../HostLink.ts';

const name = 'corvane/speech';

/** The phone's own screens about its voices. Each answers whether it was opened; a browser has none. */
export const speechSettingsChannel = {
  openVoiceInstaller: async (): Promise<boolean> => saidYes(await hostLink.call(name, 'installVoices')),
  openSettings: async (): Promise<boolean> => saidYes(await hostLink.call(name, 'openSettings')),
};
