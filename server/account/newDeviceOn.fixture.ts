import axios from 'axios';
import { newDevice, serverProfile } from '../../src/account/session/newDevice.fixture.ts';
import type { PracticeServer } from '../PracticeServer.ts';

/** For tests: the app's own clients with the app's own storage, on a device that has chosen this server. */
export async function newDeviceOn(server: PracticeServer) {
  Object.assign(axios.defaults, { adapter: 'http', httpsAgent: server.agent });
  const device = await newDevice();
  const profile = { ...serverProfile('practice'), baseUrl: `${server.origin}/api/customer/v1` };
  await device.servers.saveServers([profile]);
  await device.servers.setActiveServer(profile);
  return device;
}
