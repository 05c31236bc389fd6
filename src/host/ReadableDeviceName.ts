/*
 * Builds one name for the device, from the phone's own facts in the Android host or else from the
 * platform that the browser reports. The first `get` keeps its promise, which later calls share.
 */
import { type AndroidDeviceInfo, deviceInfoChannel } from './channels/deviceInfoChannel.ts';
import { inAndroidHost } from './inAndroidHost.ts';
import { readObject, readText } from './readers.ts';

let name: Promise<string> | undefined;

/** What people call this device, for lists in which they look for it. */
export const ReadableDeviceName = {
  get(): Promise<string> {
    name ??= inAndroidHost
      ? deviceInfoChannel.read().then(androidDeviceName)
      : Promise.resolve(browserName());
    return name;
  },
};

export function androidDeviceName(info: AndroidDeviceInfo | null): string {
  if (!info) return 'Android phone';
  const maker = info.manufacturer.trim();
  const model = info.model.trim();
  // An empty maker counts as a match too, so the model then stands alone.
  const named = model.toLowerCase().startsWith(maker.toLowerCase())
    ? model
    : `${maker.charAt(0).toUpperCase()}${maker.slice(1)} ${model}`;
  return `${named} · Android ${info.release}`.trim();
}

function browserName(): string {
  // `Reflect.get` throws on undefined, hence the empty object where there is no navigator.
  const system = readText(readObject(Reflect.get(globalThis.navigator ?? {}, 'userAgentData'))?.platform);
  return system ? `Browser on ${system}` : 'Browser';
}
