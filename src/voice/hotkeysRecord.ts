/*
 * Lays the stored settings of two hotkeys side by side in one flat record for the host. Both go
 * through the same helper, which reads under one prefix and writes under another:
 * `sos_hotkey_code` becomes `sosHotkeyCode`. The prefixes differ, so neither half overwrites the
 * other.
 */
import type { HostArguments } from '../host/HostLink.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import type { PlainKey } from '../storage/StoredKey.ts';
import { isHotkeyInForce, type StoredHotkey } from './isHotkeyInForce.ts';

/** The keys that the person has chosen for talking and for an SOS, as the phone wants them. */
export const hotkeysRecord = (store: SharedPrefsStorageService): HostArguments => ({
  ...keyRecord(store, 'pttHotkey', 'hotkey'),
  ...keyRecord(store, 'sosHotkey', 'sos_hotkey'),
});

function keyRecord(store: SharedPrefsStorageService, name: string, stored: StoredHotkey): HostArguments {
  // A text that was never stored goes out as an empty one, so the record has the same fields
  // either way.
  const text = (key: PlainKey) => store.getStringValue(key) ?? '';
  return {
    [`${name}Enabled`]: isHotkeyInForce(store, stored),
    [`${name}Code`]: store.getIntValue(`${stored}_code`, -1),
    [`${name}Scan`]: store.getIntValue(`${stored}_scan`),
    [`${name}Transport`]: text(`${stored}_transport`),
    [`${name}Descriptor`]: text(`${stored}_device_descriptor`),
    [`${name}DeviceFingerprint`]: text(`${stored}_device_fingerprint`),
    [`${name}ButtonFingerprint`]: text(`${stored}_button_fingerprint`),
    [`${name}CanonicalButtonFingerprint`]: text(`${stored}_canonical_button_fingerprint`),
  };
}
