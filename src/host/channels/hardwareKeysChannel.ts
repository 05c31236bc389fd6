import { filter, map, type Observable } from 'rxjs';
import { type HostArguments, hostLink, saidYes } from '../HostLink.ts';
import { readInt, readObject, readText } from '../readers.ts';

/** One of the phone's own keys, or a key of something connected to it, went down or came up. */
export interface HwKeyEvent {
  /** Android's number for what the key means. */
  readonly keyCode: number;
  /** Tells keys apart that mean the same, or nothing. */
  readonly scanCode: number;
  readonly isDown: boolean;
  /** How often a key that stays down has told of it again. */
  readonly repeat: number;
  /** Only a phone tells. */
  readonly origin?: KeyOrigin;
}

/** Where a press came from. What the phone leaves out is empty, 0 or null. */
interface KeyOrigin {
  readonly deviceId: number;
  readonly deviceName: string;
  readonly source: number;
  readonly timestamp: number | null;
  readonly transport: string;
  readonly deviceDescriptor: string;
  readonly deviceFingerprint: string;
  readonly buttonFingerprint: string;
  readonly canonicalButtonFingerprint: string;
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
    return saidYes(await hostLink.call(name, 'rememberHotkeys', keys));
  },
};

function readKeyEvent(event: unknown): HwKeyEvent | null {
  const key = readObject(event);
  // 0 for down, 1 for up; of anything else it would be unknown when it ends.
  if (!key || (key.action !== 0 && key.action !== 1)) return null;
  const text = (field: string) => readText(key[field])?.trim() ?? '';
  return {
    keyCode: readInt(key.keyCode) ?? readInt(key.code) ?? 0,
    scanCode: readInt(key.scanCode) ?? 0,
    isDown: key.action === 0,
    repeat: readInt(key.repeat) ?? readInt(key.repeatCount) ?? 0,
    origin: {
      deviceId: readInt(key.runtimeDeviceId) ?? readInt(key.deviceId) ?? 0,
      deviceName: text('deviceName'),
      source: readInt(key.source) ?? 0,
      timestamp: readInt(key.timestamp),
      transport: text('transport'),
      deviceDescriptor: text('deviceDescriptor'),
      deviceFingerprint: text('deviceFingerprint'),
      buttonFingerprint: text('buttonFingerprint'),
      canonicalButtonFingerprint: text('canonicalButtonFingerprint'),
    },
  };
}
