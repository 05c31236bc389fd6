import type { SystemProxy } from '../../src/host/channels/deviceProxyChannel.ts';
import type { PortProbe } from '../../src/host/channels/portProbeChannel.ts';
import type { HostWire } from './HostWire.ts';

/** What the phone tells of itself and of the installed app. */
export function device(wire: HostWire) {
  const phone = {
    info: { manufacturer: 'fieldline', model: 'R7', release: '14' },
    wifi: { ssid: '"Base hut"', bssid: '02:1a:11:f0:4c:07', ip: '192.168.4.23' },
    proxy: null as SystemProxy | null,
    /** What comes of opening a port on a server. */
    ports: 'connected' as PortProbe,
    signer: { current: ['5a'.repeat(32)], history: [] as string[] },
  };
  wire.answer('corvane/device_info', { read: () => phone.info, wifi: () => phone.wifi });
  wire.answer('corvane/device_proxy', { current: () => phone.proxy });
  wire.answer('corvane/installed_signer', { read: () => phone.signer });
  wire.answer('corvane/port_probe', { connect: () => phone.ports });
  return phone;
}
