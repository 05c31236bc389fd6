import { Subject, Subscription } from 'rxjs';
import { type HwKeyEvent, hardwareKeysChannel } from '../host/channels/hardwareKeysChannel.ts';

let bridge = Subscription.EMPTY;

/** The keys of the phone itself and of what is connected to it. */
export const HardwareKeys = {
  events: new Subject<HwKeyEvent>(),

  async init(): Promise<void> {
    if (!bridge.closed) return;
    bridge = hardwareKeysChannel.events.subscribe((event) => HardwareKeys.events.next(event));
  },
};
