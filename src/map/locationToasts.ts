/*
 * Tells the person why their own place can't be shown, with one toast for each reason. The two
 * that the device's settings can mend carry a button leading there; the others only inform. Each
 * has its own dedupe key, so one reason is not taken for another.
 */
import { DeviceLocation } from '../places/DeviceLocation.ts';
import { t } from '../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';

/** Why the map can't show where the person is. */
export const locationToasts = {
  switchedOff: (): void =>
    AppNotifications.instance.show(t('permission.locationServiceOff'), {
      type: 'warning',
      dedupeKey: 'location-switched-off',
      waitsForThem: false,
      actionLabel: t('action.turnOnLocation'),
      // The result is dropped: the toast does not wait for the switch to be turned on.
      onAction: () => void DeviceLocation.openTheLocationSwitch(),
    }),

  blocked: (): void =>
    AppNotifications.instance.show(t('permission.locationBlocked'), {
      type: 'error',
      dedupeKey: 'location-blocked',
      actionLabel: t('action.openSettings'),
      onAction: () => void DeviceLocation.openTheAppSettings(),
    }),

  notFoundYet: (): void =>
    AppNotifications.instance.warning('Could not work out where you are just yet. Try again in a moment.', {
      dedupeKey: 'location-not-found-yet',
      waitsForThem: false,
    }),

  // Offers no button, since the account sets this and not the device.
  closedByPolicy: (): void =>
    AppNotifications.instance.warning('Using where you are is turned off for this account.', {
      dedupeKey: 'location-closed-by-policy',
    }),
};
