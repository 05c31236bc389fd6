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

    const reading = await readPosition({ accuracy: 'high', timeout: 15_000 });
    if (reading.why === 'refused') return { outcome: 'refused' };
    if (reading.why === 'unavailable') return { outcome: 'off' };
    const fix = reading.fix ?? (await lastKnownPosition());
    return fix ? { outcome: 'ok', latitude: fix.latitude, longitude: fix.longitude } : { outcome: 'failed' };
  },
};
