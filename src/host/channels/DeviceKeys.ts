import { hostLink } from '../HostLink.ts';
import { readObject } from '../readers.ts';

/** Volume up and down, camera, search, mute. */
const codes = [24, 25, 27, 84, 164];

export const DeviceKeys = {
  /** For each key that a phone may have, whether this one has it. None, where that can't be known. */
  async deviceHasKeys(): Promise<Map<number, boolean>> {
    const answer = readObject(await hostLink.call('key_capabilities', 'deviceHasKeys', { codes }));
    return new Map(codes.map((code) => [code, answer?.[code] === true]));
  },
};
