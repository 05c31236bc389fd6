/*
 * Answers what the app may use, from a table that a test can change. A request moves a status on
 * only from `denied`, by what `personAllows` says at that moment.
 */
import type { AppPermission } from '../../src/account/permissions/AppPermission.ts';
import type { PermissionStatus } from '../../src/host/channels/permissionsChannel.ts';
import type { HostWire, Values } from './HostWire.ts';

/** What the phone lets the app use: everything, until a test says otherwise. */
export function permissions(wire: HostWire) {
  const status: Record<AppPermission, PermissionStatus> = {
    location: 'granted',
    microphone: 'granted',
    notifications: 'granted',
    nearbyDevices: 'granted',
    camera: 'granted',
    photos: 'granted',
  };
  const phone = {
    status,
    /** What the person says when the phone asks. */
    personAllows: true,
    isLocationOn: true,
  };
  // Names are never taken out: if a test sets `denied` again after an earlier no, the next no is
  // already permanent.
  const refusedBefore = new Set<AppPermission>();
  // `Object.hasOwn` keeps inherited names such as `toString` from passing as permissions.
  const isKnown = (name: unknown): name is AppPermission => Object.hasOwn(status, String(name));

  function nameIn({ permission }: Values): AppPermission {
    if (isKnown(permission)) return permission;
    // Recorded as well as thrown, so that the fault remains even if the caller swallows the error.
    wire.faults.push(`The phone has no permission ${permission}.`);
    throw new Error('unknown_permission');
  }

  wire.answer('corvane/permissions', {
    status: (values) => status[nameIn(values)],
    request(values) {
      const name = nameIn(values);
      if (status[name] !== 'denied') return status[name];
      // After the second no, a phone asks no more.
      if (phone.personAllows) status[name] = 'granted';
      else if (refusedBefore.has(name)) status[name] = 'permanentlyDenied';
      else refusedBefore.add(name);
      return status[name];
    },
    openSettings: () => true,
    isLocationOn: () => phone.isLocationOn,
    openLocationSettings: () => true,
  });
  return phone;
}
