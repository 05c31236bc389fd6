import type { HwKeyEvent } from '../host/channels/hardwareKeysChannel.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';

type Store = SharedPrefsStorageService;

const inARow = (first: number, names: readonly string[]) =>
  names.map((name, index): [number, string] => [first + index, name]);

/** A browser's names for the keys of a keyboard, by the numbers under which a chosen key is stored: Android's. */
const keyboard = new Map([
  ...inARow(
    7,
    [...'0123456789'].map((digit) => `Digit${digit}`),
  ),
  ...inARow(
    29,
    [...'ABCDEFGHIJKLMNOPQRSTUVWXYZ'].map((letter) => `Key${letter}`),
  ),
  ...inARow(
    131,
    Array.from({ length: 12 }, (_, index) => `F${index + 1}`),
  ),
  ...inARow(
    144,
    [...'0123456789'].map((digit) => `Numpad${digit}`),
  ),
]);

/** The key that the person holds to talk, if they want one. */
export const talkKey = {
  /** By the browser's name. Whoever chose a key that only a phone has holds the space bar. */
  onTheKeyboard(store: Store): string | null {
    const code = chosen(store);
    return code === null ? null : (keyboard.get(code) ?? 'Space');
  },

  isOnThePhone(store: Store, { keyCode, scanCode }: HwKeyEvent): boolean {
    const scan = store.getIntValue('hotkey_scan');
    return keyCode === chosen(store) && (scan <= 0 || scan === scanCode);
  },
};

function chosen(store: Store): number | null {
  const code = store.getIntValue('hotkey_code', -1);
  return store.getBoolValue('hotkey_enabled') && code >= 0 ? code : null;
}
