import { Connectivity } from './Connectivity.ts';

const words = { wifi: 'wifi', mobile: 'mobile data', ethernet: 'a cable', bluetooth: 'bluetooth' };

export const DeviceNetwork = {
  /** Null when the browser doesn't tell. A page never learns of a tunnel, so nothing is said of one. */
  describe(kind = Connectivity.current()): string | null {
    return kind === 'none' || kind === 'other' ? null : `This app is on ${words[kind]}`;
  },
};
