import { PlatformPermissions } from '../account/permissions/PlatformPermissions.ts';
import { permissionsChannel } from '../host/channels/permissionsChannel.ts';
import { lastKnownPosition, readPosition } from '../host/readPosition.ts';

export type CurrentPlace =
  | { readonly outcome: 'ok'; readonly latitude: number; readonly longitude: number }
  /** `refusedForGood`: only the settings can change that. `off`: location is switched off, or the device has none. */
  | { readonly outcome: 'refused' | 'refusedForGood' | 'off' | 'failed' };

export const CurrentPlace = {
  /** Where the device is, or else where it was found last. Asks for the permission once, and never fails. */
  async read(): Promise<CurrentPlace> {
    if ((await permissionsChannel.isLocationOn()) === false) return { outcome: 'off' };
    let status = await PlatformPermissions.status('location');
    if (status === 'denied') status = await PlatformPermissions.request('location');
    if (status === 'denied') return { outcome: 'refused' };
    if (status === 'permanentlyDenied' || status === 'restricted') return { outcome: 'refusedForGood' };

    const reading = await readPosition({ accuracy: 'high', timeout: 15_000 });
    if (reading.why === 'refused') return { outcome: 'refused' };
    if (reading.why === 'unavailable') return { outcome: 'off' };
    const fix = reading.fix ?? (await lastKnownPosition());
    return fix ? { outcome: 'ok', latitude: fix.latitude, longitude: fix.longitude } : { outcome: 'failed' };
  },
};
