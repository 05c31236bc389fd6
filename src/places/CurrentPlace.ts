import { lastKnownPosition, readPosition } from '../host/readPosition.ts';
import { DeviceLocation } from './DeviceLocation.ts';

export type CurrentPlace =
  | { readonly outcome: 'ok'; readonly latitude: number; readonly longitude: number }
  /** `refusedForGood`: only the settings can change that. `off`: location is switched off, or the device has none. */
  | { readonly outcome: 'refused' | 'refusedForGood' | 'off' | 'failed' };

export const CurrentPlace = {
  /** Where the device is, or else where it was found last. Asks for the permission once, and never fails. */
  async read(): Promise<CurrentPlace> {
    const readiness = await DeviceLocation.makeReady();
    if (readiness !== 'ready') return { outcome: readiness === 'switchedOff' ? 'off' : readiness };

    const { fix, why } = await readPosition({ accuracy: 'high', timeout: 15_000 });
    if (why === 'refused') return { outcome: 'refused' };
    const place = fix ?? (await lastKnownPosition());
    return place
      ? { outcome: 'ok', latitude: place.latitude, longitude: place.longitude }
      : { outcome: 'failed' };
  },
};
