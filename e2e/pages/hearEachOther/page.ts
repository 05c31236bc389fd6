import { firstValueFrom } from 'rxjs';
import { SocketService } from '../../../src/channel/SocketService.ts';
import { readNumber, statisticsOf } from '../../../src/network/statisticsOf.ts';
import { memoryPrefs } from '../../../src/storage/memoryBackends.ts';
import { voicesWaitForATouch } from '../../../src/voice/session/VoicePlayer.ts';

/** Whatever goes over the network goes over one of these. */
const connections: RTCPeerConnection[] = [];
const { RTCPeerConnection: Connection } = window;
window.RTCPeerConnection = class extends Connection {
  constructor(configuration?: RTCConfiguration) {
    super(configuration);
    connections.push(this);
  }
};

async function sumOf(type: string, key: string): Promise<number> {
  const reports = await Promise.all(connections.map((connection) => connection.getStats()));
  const values = statisticsOf(reports).filter((entry) => entry.type === type);
  return values.reduce((sum, entry) => sum + (readNumber(entry[key]) ?? 0), 0);
}

const store = await memoryPrefs();
const service = new SocketService(store);
const floor: string[] = [];
service.floorControl.subscribe(({ status, local }) => floor.push(local ? `my ${status}` : status));

/** What the server says to whoever asks for a way onto a channel. */
type Admission = Record<'rtc_admission_token' | 'signaling_url' | 'expires_at', string>;

async function keepAdmission(channel: string, admission: Admission): Promise<void> {
  await store.setSecureStringValue('rtc_admission_channel_id', channel);
  await store.setSecureStringValue('rtc_admission_token', admission.rtc_admission_token);
  await store.setSecureStringValue('rtc_admission_signaling_url', admission.signaling_url);
  await store.setSecureStringValue('rtc_admission_expires_at', admission.expires_at);
}

/** What hearEachOther.test.ts calls in its windows: the app's own session, without a screen. */
const page = {
  /** Every state of the floor, in order. */
  floor,

  async join(channel: string, name: string, admission: Admission): Promise<void> {
    await store.setStringValue('active_server_id', 'local_mock');
    await store.setStringValue('display_name', name);
    await keepAdmission(channel, admission);
    service.rtcAdmissionRequester = async (wanted) => keepAdmission(wanted, await window.admission(wanted));
    await service.connect();
    const joined = firstValueFrom(service.joinedRoom);
    await service.joinRoom(channel, name);
    await joined;
  },

  press: () => service.push('', ''),
  release: () => service.release('', ''),

  waitsForATouch: () => voicesWaitForATouch.value,

  /** How much sound came out here, and how much was sent. Both only grow. */
  heard: () => sumOf('inbound-rtp', 'totalAudioEnergy'),
  sent: () => sumOf('outbound-rtp', 'bytesSent'),
};

declare global {
  interface Window {
    page: typeof page;
    admission(channel: string): Promise<Admission>;
  }
}
window.page = page;
