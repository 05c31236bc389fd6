import { type HostArguments, hostLink } from '../HostLink.ts';

/** Which volume keys come to the app and change no volume meanwhile. A browser never hands them over. */
export const volumeKeysControlChannel = {
  async setInterceptVolumeKeys(which: { volumeUp: boolean; volumeDown: boolean } & HostArguments) {
    await hostLink.call('volume_keys_control', 'setInterceptVolumeKeys', which);
  },
};
