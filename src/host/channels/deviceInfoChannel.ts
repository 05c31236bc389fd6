import { hostLink, whatItSaid } from '../HostLink.ts';
import { readObject, readText } from '../readers.ts';

export interface AndroidDeviceInfo {
  manufacturer: string;
  model: string;
  /** The Android version people know, such as "14". */
  release: string;
}

export const deviceInfoChannel = {
  /** Null unless the host tells all three; a browser hides them. */
  async read(): Promise<AndroidDeviceInfo | null> {
    const info = readObject(whatItSaid(await hostLink.call('corvane/device_info', 'read')));
    const manufacturer = readText(info?.manufacturer);
    const model = readText(info?.model);
    const release = readText(info?.release);
    if (manufacturer === null || model === null || release === null) return null;
    return { manufacturer, model, release };
  },

  /** The wireless network as the phone words it; a browser knows none of it. */
  async wifi(): Promise<Record<'ssid' | 'bssid' | 'ip', string | null>> {
    const told = readObject(whatItSaid(await hostLink.call('corvane/device_info', 'wifi')));
    return { ssid: readText(told?.ssid), bssid: readText(told?.bssid), ip: readText(told?.ip) };
  },
};
