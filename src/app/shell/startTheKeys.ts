/*
 * Readies the hardware keys, the talk key, the volume keys, the SOS hotkey and accessories through
 * startInTurn. The object's order is the order of the start, and a failed step is reported without
 * stopping those after it. A default talk key is therefore stored before the controller given the
 * same store opens.
 */
import { AccessoryControlService } from '../../keys/AccessoryControlService.ts';
import { HardwareKeys } from '../../keys/HardwareKeys.ts';
import { HotkeyController } from '../../keys/HotkeyController.ts';
import { HotkeysOnThePhone } from '../../keys/HotkeysOnThePhone.ts';
import { SosHotkey } from '../../keys/SosHotkey.ts';
import { VolumeKeysControl } from '../../keys/VolumeKeysControl.ts';
import { getIt } from '../../services.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import type { Shell } from './Shell.ts';
import { startInTurn } from './starting.ts';

const volumeDown = 25;

/**
 * Outlives one run, so that the next can close the controller this one opened.
 */
let hotkeys: HotkeyController | undefined;

export function startTheKeys({ store, router }: Pick<Shell, 'store' | 'router'>): Promise<void> {
  return startInTurn('startup_deferred_init', {
    hardwareKeys: () => HardwareKeys.init(),
    firstTalkKey: () => chooseATalkKey(store),
    talkKey() {
      hotkeys?.close();
      hotkeys = new HotkeyController({
        store,
        session: getIt.get('SocketBloc'),
        participants: getIt.get('ParticipantsBloc'),
        channels: getIt.get('ChannelListBloc').state,
        // Asked anew at each call, so the answer follows the router.
        isTalkPageOpen: () => router.state.location.pathname === '/ptt',
      });
      hotkeys.open();
    },
    volumeKeys: () => VolumeKeysControl.apply(),
    sosHotkey: () => SosHotkey.instance.configure(),
    accessories: () => AccessoryControlService.instance.init(),
    hotkeysOnThePhone: () => HotkeysOnThePhone.remember(store),
  });
}

/** For whoever has never chosen one. */
async function chooseATalkKey(store: SharedPrefsStorageService): Promise<void> {
  // Any stored code ends it here, so a key somebody has chosen is not overwritten.
  if (store.hasKey('hotkey_code')) return;
  await store.setBoolValue('hotkey_enabled', true);
  await store.setIntValue('hotkey_code', volumeDown);
  await store.setIntValue('hotkey_scan', 0);
}
