import { hostLink, whatItSaid } from '../HostLink.ts';
import { readObject } from '../readers.ts';

/** Volume up and down, camera, search, mute. */
const codes = [24, 25, 27, 84, 164];

export const DeviceKeys = {
  /** For each key that a phone may have, whether this one has it. Null until the phone has told. */
  async deviceHasKeys(): Promise<Map<number, boolean> | null> {
    const answer = readObject(
      whatItSaid(await hostLink.call('key_capabilities', 'deviceHasKeys', { codes })),
    );
    return answer && new Map(codes.map((code) => [code, answer[code] === true]));
  },
};
