/*
 * Runs the app's channel session in a browser window without any screen and offers it to the test
 * as window.page. The test supplies admissions in two ways: one is passed to join, and later ones
 * are fetched through window.admission, a function this page calls but does not define. Both are
 * written to the same in-memory store by keepAdmission.
 */
import { firstValueFrom } from 'rxjs';
import { SocketService } from '../../../src/channel/SocketService.ts';
import { noSessionHooks } from '../../../src/channel/session/noSessionHooks.fixture.ts';
import { memoryPrefs } from '../../../src/storage/memoryBackends.fixture.ts';
import { voicesWaitForATouch } from '../../../src/voice/VoicePlayer.ts';

const store = await memoryPrefs();
const service = new SocketService(store, { hooks: noSessionHooks });
const floor: string[] = [];
// Changes made by this window's own member get "my " in front, so one list tells whose turn each
// state was.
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
    // Has to be set before connecting, so that an admission asked for from then on comes from the
    // test.
    service.rtcAdmissionRequester = async (wanted) => keepAdmission(wanted, await window.admission(wanted));
    await service.connect();
    // firstValueFrom subscribes at once. Begun after joinRoom, it could miss the event and wait
    // for ever.
    const joined = firstValueFrom(service.joinedRoom);
    await service.joinRoom(channel, name);
    await joined;
  },

  press: () => service.push('', ''),
  release: () => service.release(),

  waitsForATouch: () => voicesWaitForATouch.value,
};

declare global {
  interface Window {
    page: typeof page;
    admission(channel: string): Promise<Admission>;
  }
}
window.page = page;
