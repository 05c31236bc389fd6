import { filter, map, type Observable } from 'rxjs';
import { type HostArguments, hostLink } from '../HostLink.ts';
import { readInt, readObject } from '../readers.ts';

/** One of the phone's own keys, or a key of something connected to it, went down or came up. */
export interface HwKeyEvent {
  /** Android's number for what the key means. */
  readonly keyCode: number;
  /** Tells keys apart that mean the same, or nothing. */
  readonly scanCode: number;
  readonly isDown: boolean;
  /** How often a key that stays down has told of it again. */
  readonly repeat: number;
}

const name = 'hardware_keys';

const events: Observable<HwKeyEvent> = hostLink.events(name).pipe(
  map(readKeyEvent),
  filter((event) => event !== null),
);

/** The keys that only a phone can hear. In a browser there are none. */
export const hardwareKeysChannel = {
  events,

  /** Which keys are the app's, for when it is away. Gives whether the phone took it. */
  async rememberHotkeys(keys: HostArguments): Promise<boolean> {
    return (await hostLink.call(name, 'rememberHotkeys', keys)) === true;
  },
};

function readKeyEvent(event: unknown): HwKeyEvent | null {
  const key = readObject(event);
  // 0 for down, 1 for up; of anything else nobody could tell when it ends.
  if (!key || (key.action !== 0 && key.action !== 1)) return null;
  return {
    keyCode: readInt(key.keyCode) ?? readInt(key.code) ?? 0,
    scanCode: readInt(key.scanCode) ?? 0,
    isDown: key.action === 0,
    repeat: readInt(key.repeat) ?? readInt(key.repeatCount) ?? 0,
  };
}
