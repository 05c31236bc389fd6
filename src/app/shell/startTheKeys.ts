import { AccessoryControlService } from '../../keys/AccessoryControlService.ts';
import { HardwareKeys } from '../../keys/HardwareKeys.ts';
import { HotkeysOnThePhone } from '../../keys/HotkeysOnThePhone.ts';
import { SosHotkey } from '../../keys/SosHotkey.ts';
import { VolumeKeysControl } from '../../keys/VolumeKeysControl.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { startInTurn } from './starting.ts';

const volumeDown = 25;

export function startTheKeys(store: SharedPrefsStorageService): Promise<void> {
  return startInTurn('startup_deferred_init', {
    hardwareKeys: () => HardwareKeys.init(),
    firstTalkKey: () => chooseATalkKey(store),
    volumeKeys: () => VolumeKeysControl.apply(),
    sosHotkey: () => SosHotkey.instance.configure(),
    accessories: () => AccessoryControlService.instance.init(),
    hotkeysOnThePhone: () => HotkeysOnThePhone.remember(store),
  });
}

/** For whoever has never chosen one. */
async function chooseATalkKey(store: SharedPrefsStorageService): Promise<void> {
  if (store.hasKey('hotkey_code')) return;
  await store.setBoolValue('hotkey_enabled', true);
  await store.setIntValue('hotkey_code', volumeDown);
  await store.setIntValue('hotkey_scan', 0);
}
