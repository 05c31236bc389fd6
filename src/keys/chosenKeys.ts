import { Subject } from 'rxjs';
import type { HwKeyEvent } from '../host/channels/hardwareKeysChannel.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { keyboardKeyFor } from './keyboardKeys.ts';

type Store = SharedPrefsStorageService;

/** The key that the person holds to talk, if they want one. */
export const talkKey = chosenKey('hotkey');

/** The key that calls for help. */
export const sosKey = chosenKey('sos_hotkey');

export type ChosenKey = ReturnType<typeof chosenKey>;

function chosenKey(stored: 'hotkey' | 'sos_hotkey') {
  function chosen(store: Store): number | null {
    const code = store.getIntValue(`${stored}_code`, -1);
    return store.getBoolValue(`${stored}_enabled`) && code >= 0 ? code : null;
  }

  return {
    /** How its stored keys begin. */
    stored,
    /** Tells that the person has chosen anew. */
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
