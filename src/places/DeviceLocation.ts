import { PlatformPermissions } from '../account/permissions/PlatformPermissions.ts';
import { permissionsChannel } from '../host/channels/permissionsChannel.ts';
import type { PositionFix } from '../host/PositionFix.ts';
import { type PositionWish, readPosition } from '../host/readPosition.ts';
import { t } from '../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';

export type LocationReadiness = 'ready' | 'switchedOff' | 'refused' | 'refusedForGood' | 'alreadyAsking';

export type LocationReading =
  /** Without a position, the device finds none just now. */
  | { readonly outcome: 'ready'; readonly position: PositionFix | null }
  | { readonly outcome: Exclude<LocationReadiness, 'ready'>; readonly position: null };

type ReadingSettings = Omit<PositionWish, 'mayAsk'>;

let isReading = false;

/** The device's location and its switches. Nothing here fails. */
export const DeviceLocation = {
  /** One reading at a time in the whole app. Asks for the permission once. */
  async read(settings: ReadingSettings): Promise<LocationReading> {
    if (isReading) return { outcome: 'alreadyAsking', position: null };
    isReading = true;
    try {
      return await askAndRead(settings);
    } finally {
      isReading = false;
    }
  },

  /** Whether a position can be read. A phone lets an app ask twice at most, so only what a person does may ask. */
  async makeReady({ mayAsk = true } = {}): Promise<Exclude<LocationReadiness, 'alreadyAsking'>> {
    if (!(await DeviceLocation.isSwitchedOn())) return 'switchedOff';
    let status = await PlatformPermissions.status('location');
    if (status === 'denied' && mayAsk) status = await PlatformPermissions.request('location');
    if (status === 'permanentlyDenied' || status === 'restricted') return 'refusedForGood';
    return status === 'denied' ? 'refused' : 'ready';
  },

  /** A browser doesn't tell, so there it counts as on. */
  async isSwitchedOn(): Promise<boolean> {
    return (await permissionsChannel.isLocationOn()) ?? 'geolocation' in navigator;
  },

  /** Where the app can't open them, as in a browser, it says where to look. */
  async openTheLocationSwitch(): Promise<boolean> {
    const opened = await permissionsChannel.openLocationSettings();
    if (!opened) AppNotifications.instance.info(t('permission.locationSwitchElsewhere'));
    return opened;
  },

  openTheAppSettings: (): Promise<void> => PlatformPermissions.openSettings('location'),
};

async function askAndRead(settings: ReadingSettings): Promise<LocationReading> {
  const outcome = await DeviceLocation.makeReady();
  if (outcome !== 'ready') return { outcome, position: null };
  const { fix, why } = await readPosition(settings);
  return why === 'refused' ? { outcome: why, position: null } : { outcome, position: fix };
}
