import { deviceProxyChannel } from '../host/channels/deviceProxyChannel.ts';

/**
 * The proxy from the phone's settings. The web view goes through it by itself; the app only names it where somebody
 * asks why a server can't be reached.
 */
export const DeviceProxy = {
  /** Its host and port; null when the device has none, undefined when that can't be known, as in a browser. */
  async describe(): Promise<string | null | undefined> {
    const proxy = await deviceProxyChannel.current();
    if (proxy === undefined) return undefined;
    const host = proxy?.host?.trim();
    return host && proxy?.port && proxy.port > 0 ? `${host}:${proxy.port}` : null;
  },
};
