import { filter, fromEvent, type Observable, type Subscription, tap, throttleTime } from 'rxjs';
import { inAndroidHost } from '../host/inAndroidHost.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { sosKey } from './chosenKeys.ts';
import { HardwareKeys } from './HardwareKeys.ts';
import { isFreeForAHotkey } from './isFreeForAHotkey.ts';

interface SosHotkeyServices {
  readonly store: SharedPrefsStorageService;
  /** On any other page the space bar scrolls. */
  readonly isTalkPageOpen: () => boolean;
  readonly openSOS: () => void;
}

const atMostEvery = 2000;

/** Press a key and call for help. Which key, the store is asked at each press: a new choice holds at once. */
export const SosHotkey = {
  listen(services: SosHotkeyServices): Subscription {
    const presses = inAndroidHost ? onThePhone(services) : onTheKeyboard(services);
    return presses.pipe(throttleTime(atMostEvery)).subscribe(() => services.openSOS());
  },
};

function onThePhone({ store }: SosHotkeyServices): Observable<unknown> {
  return HardwareKeys.events.pipe(
    filter((event) => event.isDown && event.repeat === 0 && sosKey.isOnThePhone(store, event)),
  );
}

function onTheKeyboard({ store, isTalkPageOpen }: SosHotkeyServices): Observable<unknown> {
  return fromEvent<KeyboardEvent>(window, 'keydown').pipe(
    filter((event) => event.code === sosKey.onTheKeyboard(store) && isFreeForAHotkey(event)),
    filter(({ code }) => code !== 'Space' || isTalkPageOpen()),
    // Also while it stays down: F5 would reload the page under the countdown.
    tap((event) => event.preventDefault()),
    filter(({ repeat }) => !repeat),
  );
}
