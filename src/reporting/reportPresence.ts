/*
 * Turns a lifecycle state of the app into a presence snapshot and passes it to the shared
 * reporter. Availability comes from the table and connectivity from the availability, so only
 * 'detached' is told as offline; the network itself isn't asked.
 */
import type { AppLifecycle } from '../host/appLifecycle.ts';
import { ClientPlatform } from '../host/ThisAppsPlatformDescriptor.ts';
import {
  type ClientAvailabilityState,
  ClientPresenceAvailabilityReporter,
} from './ClientPresenceAvailabilityReporter.ts';

/**
 * As a `Record` it must name each lifecycle state, so a new one without an entry fails the type
 * check.
 */
const availabilities: Record<AppLifecycle, ClientAvailabilityState> = {
  resumed: 'available',
  hidden: 'away',
  paused: 'background',
  detached: 'offline',
};

/** `force` sends it however short ago the last report was. */
export function reportPresence(lifecycle: AppLifecycle, reasonCode: string, force = false): Promise<unknown> {
  const availability = availabilities[lifecycle];
  const snapshot = {
    capturedAt: new Date(),
    availability,
    lifecycle,
    foreground: lifecycle === 'resumed',
    platformClass: ClientPlatform.customerPlatform,
    connectivityQuality: availability === 'offline' ? 'offline' : 'online',
    reasonCode,
  } as const;
  return ClientPresenceAvailabilityReporter.instance.report(snapshot, { force });
}
