/*
 * Turns key presses into one stream of HwKeyEvent, from the phone's captured keys or from the
 * browser's keydown, and drops repeats and keys that can't be assigned.
 */
import { defer, filter, finalize, fromEvent, mergeMap, type Observable } from 'rxjs';
import type { HwKeyEvent } from '../host/channels/hardwareKeysChannel.ts';
import { inAndroidHost } from '../host/inAndroidHost.ts';
import { HardwareKeys } from './HardwareKeys.ts';
import { keyboardKeys } from './keyboardKeys.ts';
import { VolumeKeysControl } from './VolumeKeysControl.ts';

/** Each press of a key that can be chosen. Meanwhile it neither talks nor calls for help. */
export function captureKeyPresses(): Observable<HwKeyEvent> {
  return (inAndroidHost ? onThePhone() : onTheKeyboard()).pipe(
    filter(({ keyCode, repeat }) => repeat === 0 && HardwareKeys.isAssignable(keyCode)),
  );
}

function onThePhone(): Observable<HwKeyEvent> {
  // Interception starts at subscription, not at the call, and finalize restores the chosen keys
  // however the stream ends.
  return defer(() => {
    void VolumeKeysControl.interceptBoth();
    return HardwareKeys.captured.pipe(finalize(() => void VolumeKeysControl.apply()));
  });
}

function onTheKeyboard(): Observable<HwKeyEvent> {
  return fromEvent<KeyboardEvent>(window, 'keydown', { capture: true }).pipe(
    mergeMap((event) => {
      const key = keyboardKeys.find(({ code }) => code === event.code);
      if (!key || event.ctrlKey || event.altKey || event.metaKey) return [];
      event.preventDefault();
      // Caught at the window on the way down, the press never reaches the hotkeys' own keydown
      // listeners, which wait for it to bubble.
      event.stopPropagation();
      return [{ keyCode: key.keyCode, scanCode: 0, isDown: true, repeat: Number(event.repeat) }];
    }),
  );
}
