import { Subject, Subscription } from 'rxjs';
import { type HwKeyEvent, hardwareKeysChannel } from '../host/channels/hardwareKeysChannel.ts';
import { inAndroidHost } from '../host/inAndroidHost.ts';
import { keyboardKeyFor } from './keyboardKeys.ts';

const labels = new Map([
  [24, 'Volume Up'],
  [25, 'Volume Down'],
  [27, 'Camera'],
  [79, 'Headset Hook'],
  [84, 'Search'],
  [85, 'Play/Pause'],
  [86, 'Stop'],
  [87, 'Next'],
  [88, 'Previous'],
  [89, 'Rewind'],
  [90, 'Fast Forward'],
  [126, 'Media Play'],
  [127, 'Media Pause'],
  [130, 'Record'],
  [164, 'Mute'],
  [226, 'Headset Mic Toggle'],
]);

/** Home, back, power, menu, app switch, sleep and wake up. */
const systemKeys = [3, 4, 26, 82, 187, 223, 224];

let bridge = Subscription.EMPTY;

/** The keys of the phone itself and of what is connected to it. */
export const HardwareKeys = {
  events: new Subject<HwKeyEvent>(),
  /** While something listens here, a key that goes down is for that listener alone. Its coming up still ends a talk. */
  captured: new Subject<HwKeyEvent>(),

  async init(): Promise<void> {
    if (!bridge.closed) return;
    const { events, captured } = HardwareKeys;
    bridge = hardwareKeysChannel.events.subscribe((event) =>
      (event.isDown && captured.observed ? captured : events).next(event),
    );
  },

  isAssignable: (keyCode: number): boolean => !systemKeys.includes(keyCode),

  /** In a browser, the name of the keyboard's key that stands for it. */
  labelFor(keyCode: number, scanCode = 0): string {
    if (!inAndroidHost) return keyboardKeyFor(keyCode).label;
    return labels.get(keyCode) ?? `Key ${keyCode}${scanCode === 0 ? '' : ` (scan ${scanCode})`}`;
  },
};
