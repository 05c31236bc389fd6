import { Subject } from 'rxjs';
import type { HwKeyEvent } from '../host/channels/hardwareKeysChannel.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { isHotkeyInForce, type StoredHotkey } from '../voice/isHotkeyInForce.ts';
import { keyboardKeyFor } from './keyboardKeys.ts';

type Store = SharedPrefsStorageService;

/** The key that the person holds to talk, if they want one. */
export const talkKey = chosenKey('hotkey');

/** The key that calls for help. */
export const sosKey = chosenKey('sos_hotkey');

export type ChosenKey = ReturnType<typeof chosenKey>;

function chosenKey(stored: StoredHotkey) {
  function chosen(store: Store): number | null {
    const code = store.getIntValue(`${stored}_code`, -1);
    return code >= 0 && isHotkeyInForce(store, stored) ? code : null;
  }

  return {
    stored,
    /** Tells that the person has chosen anew, or that their organisation has switched it off or on. */
    changes: new Subject<void>(),
    /** Null also while it is switched off. */
    codeInForce: chosen,

    /** By the browser's name. */
    onTheKeyboard(store: Store): string | null {
      const code = chosen(store);
      return code === null ? null : keyboardKeyFor(code).code;
    },

    isOnThePhone(store: Store, { keyCode, scanCode }: HwKeyEvent): boolean {
      const scan = store.getIntValue(`${stored}_scan`);
      return keyCode === chosen(store) && (scan <= 0 || scan === scanCode);
    },
  };
}
