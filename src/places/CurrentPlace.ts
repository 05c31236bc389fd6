import type { PositionFix } from '../host/PositionFix.ts';
import { lastKnownPosition, readPosition } from '../host/readPosition.ts';
import { DeviceLocation } from './DeviceLocation.ts';

export type CurrentPlace =
  /** `isFound`: the device answers, be it only to say less than what was known. */
  | { readonly outcome: 'ok'; readonly fix: PositionFix; readonly isFound: boolean }
  /** `refusedForGood`: only the settings can change that. `off`: location is switched off, or the device has none. */
  | { readonly outcome: 'refused' | 'refusedForGood' | 'off' | 'failed' };

export const CurrentPlace = {
  /** Where the device is, or else where it was found last: `fix.at` says when. Never fails. */
  async read({ mayAsk = true } = {}): Promise<CurrentPlace> {
    const readiness = await DeviceLocation.makeReady({ mayAsk });
    if (readiness !== 'ready') return { outcome: readiness === 'switchedOff' ? 'off' : readiness };

    const { fix, why } = await readPosition({ accuracy: 'high' });
    if (why === 'refused') return { outcome: 'refused' };
    const known = fix ?? (await lastKnownPosition());
    return known ? { outcome: 'ok', fix: known, isFound: fix !== null } : { outcome: 'failed' };
  },
};
