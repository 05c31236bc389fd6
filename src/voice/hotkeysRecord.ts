import type { HostArguments } from '../host/HostLink.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';

/** The keys that the person has chosen for talking and for an SOS, as the phone wants them. */
export const hotkeysRecord = (store: SharedPrefsStorageService): HostArguments => ({
  ...keyRecord(store, 'pttHotkey', 'hotkey'),
  ...keyRecord(store, 'sosHotkey', 'sos_hotkey'),
});

function keyRecord(store: SharedPrefsStorageService, name: string, stored: string): HostArguments {
  const text = (what: string) => store.getStringValue(`${stored}_${what}`) ?? '';
  return {
    [`${name}Enabled`]: store.getBoolValue(`${stored}_enabled`),
    [`${name}Code`]: store.getIntValue(`${stored}_code`, -1),
    [`${name}Scan`]: store.getIntValue(`${stored}_scan`),
    [`${name}Transport`]: text('transport'),
    [`${name}Descriptor`]: text('device_descriptor'),
    [`${name}DeviceFingerprint`]: text('device_fingerprint'),
    [`${name}ButtonFingerprint`]: text('button_fingerprint'),
    [`${name}CanonicalButtonFingerprint`]: text('canonical_button_fingerprint'),
  };
}
