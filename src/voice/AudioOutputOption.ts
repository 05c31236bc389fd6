import type { AudioRoute, PhoneAccessory } from '../host/channels/audioModeChannel.ts';

/** One place where the sound can go. */
export interface AudioOutputOption {
  readonly route: AudioRoute;
  readonly label: string;
  /** Null where there is only one of its kind. */
  readonly deviceId: string | null;
  /** Whether calls can go there too. */
  readonly available: boolean;
  /** The device's hardware address; empty when it is unknown. */
  readonly address: string;
}

/** What the phone has by itself. */
export const builtIn = (route: AudioRoute, label: string = route): AudioOutputOption => ({
  route,
  label,
  deviceId: null,
  available: true,
  address: '',
});

export const fromPhone = ({ route, label, id, forCalls, address }: PhoneAccessory): AudioOutputOption => ({
  route,
  label: label.trim() || accessoryNames[route],
  deviceId: id,
  available: forCalls,
  address,
});

/** As a browser tells of one: its name is all there is to go by. */
export function fromBrowser({ deviceId, label }: MediaDeviceInfo): AudioOutputOption {
  const route = /blue|bt|watch|buds|airpod/i.test(label)
    ? 'bluetooth'
    : /wired|headset|headphone|usb/i.test(label)
      ? 'wired'
      : 'speaker';
  return { ...builtIn(route, label.trim()), deviceId };
}

export const accessoryNames = { bluetooth: 'Bluetooth device', wired: 'Wired headset' } as const;

export const isAccessory = (route: AudioRoute): route is 'bluetooth' | 'wired' => route in accessoryNames;

/** Another one as soon as a device comes or goes. */
export const signatureOf = (options: readonly AudioOutputOption[]): string =>
  options
    .map(({ route, deviceId }) => `${route}:${deviceId ?? ''}`)
    .sort()
    .join('|');

/** Tells two headsets of the same name apart. */
export function headsetIdOf({ label, address }: AudioOutputOption): string {
  const [end] = /[0-9A-F]{2}:[0-9A-F]{2}$/i.exec(address.trim()) ?? [];
  return headsetKey(label) + (end ? ` (${end.toUpperCase()})` : '');
}

export const headsetKey = (headset: string): string => headset.trim() || accessoryNames.bluetooth;
