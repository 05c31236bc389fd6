import { CustomerFeaturePolicySnapshot } from '../account/rights/CustomerFeaturePolicySnapshot.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';

/** How the stored keys of the talk key begin, and those of the SOS key. */
export type StoredHotkey = 'hotkey' | 'sos_hotkey';

/** An organisation can take the talk key away. Whoever chose a key to call for help with keeps it. */
export const isHotkeyInForce = (store: SharedPrefsStorageService, stored: StoredHotkey): boolean =>
  store.getBoolValue(`${stored}_enabled`) &&
  !(stored === 'hotkey' && CustomerFeaturePolicySnapshot.fromPrefs(store).isSwitchedOff('pttHotkeys'));
