import { hostLink } from '../HostLink.ts';
import { readInt, readList, readObject, readText } from '../readers.ts';

export interface SystemProxy {
  host: string | null;
  port: number | null;
  /** Hosts that go direct, as the phone's settings write them. */
  exclusions: string[];
}

export const deviceProxyChannel = {
  /** Null when the phone has no proxy; undefined when it can't be asked, as in a browser. */
  async current(): Promise<SystemProxy | null | undefined> {
    const answer = await hostLink.call('corvane/device_proxy', 'current');
    if (answer.kind !== 'answered') return undefined;
    const proxy = readObject(answer.value);
    return (
      proxy && {
        host: readText(proxy.host),
        port: readInt(proxy.port),
        exclusions: readList(proxy.exclusions)
          .map(readText)
          .filter((host) => host !== null),
      }
    );
  },
};
