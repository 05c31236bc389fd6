/*
 * Runs a real `SocketRepositoryImpl` on in-memory storage and looks at what each course of events
 * leaves behind. The admission tests go through `asking`, which fills the stored keys with an old
 * admission, so that a kept, a cleared and a replaced one can be told apart. The last two tests
 * open a connection to a `FakeVoiceService` instead, and look at its sockets and at the messages
 * that it received.
 */
import { NEVER } from 'rxjs';
import { beforeEach, expect, it, vi } from 'vitest';
import type { RtcAdmissionResponseModel } from '../account/contract/RtcAdmissionResponseModel.ts';
import { memoryPrefs } from '../storage/memoryBackends.fixture.ts';
import { ParticipantsBloc } from './bloc/ParticipantsBloc.ts';
import { SocketRepositoryImpl } from './SocketRepositoryImpl.ts';
import { refuse } from './session/Admission.ts';
import { noSessionHooks } from './session/noSessionHooks.fixture.ts';
import { admit, FakeVoiceService } from './session/SessionInTest.fixture.ts';

beforeEach(() => void vi.spyOn(console, 'debug').mockReturnValue());

const granted: RtcAdmissionResponseModel = {
  decision: 'granted',
  admissionToken: 'cvrtc_new',
  expiresAt: new Date('2030-01-01T00:00:00Z'),
  signalingUrl: 'wss://voice.example/rtc/signaling/',
  denialCode: null,
};

/** Somebody who has an old admission and asks for another one. */
async function asking(
  answer: (channel: string) => RtcAdmissionResponseModel | Promise<RtcAdmissionResponseModel>,
) {
  // `stored` answers in the order of these keys: token, channel, address, expiry. The expectations
  // below compare by position, so a change of the order here changes them all.
  const store = await memoryPrefs();
  const keys = (['token', 'channel_id', 'signaling_url', 'expires_at'] as const).map(
    (key) => `rtc_admission_${key}` as const,
  );
  for (const key of keys) await store.setSecureStringValue(key, 'old');
  const remote = {
    requestRtcAdmission: vi.fn(async (channel: string) => answer(channel)),
    reportConnectAction: vi.fn(async () => {}),
  };
  // `NEVER` neither emits nor completes, so no change of the network disturbs a test.
  const repository = new SocketRepositoryImpl(store, remote, { hooks: noSessionHooks, connectivity: NEVER });
  const stored = () => Promise.all(keys.map((key) => store.getSecureStringValue(key)));
  return { repository, remote, stored };
}

it('keeps an admission where the connection looks for it', async () => {
  const { repository, remote, stored } = await asking(() => granted);
  // The spaces are there on purpose: both the question to the server and the stored channel must
  // hold the trimmed name.
  await repository.requestRtcAdmission(' harbour ');
  expect(remote.requestRtcAdmission.mock.calls).toEqual([['harbour']]);
  // The granted address ends with a slash, the stored one doesn't.
  const url = 'wss://voice.example/rtc/signaling';
  expect(await stored()).toEqual(['cvrtc_new', 'harbour', url, '2030-01-01T00:00:00.000Z']);
});

// The first answer throws inside the remote call, so it passes through the `catch` around the
// request. The other three arrive as granted and fail only afterwards, when the token or the
// address is looked at. Both ways must clear all four keys, since an old token left behind could
// still open a channel.
it.each([
  ['the server refuses', () => refuse('channel_denied'), 'channel_denied'],
  [
    'it opens no trusted address',
    () => ({ ...granted, signalingUrl: 'wss://voice.example/other' }),
    'invalid_rtc_admission',
  ],
  ['nobody knows an address', () => ({ ...granted, signalingUrl: null }), 'invalid_rtc_admission'],
  ['it is none', () => ({ ...granted, admissionToken: null }), 'missing_rtc_admission'],
])('keeps neither the new nor the old admission when %s', async (_what, answer, code) => {
  const { repository, stored } = await asking(answer);
  await expect(repository.requestRtcAdmission('harbour')).rejects.toMatchObject({ code });
  expect(await stored()).toEqual([null, null, null, null]);
});

it('asks nobody when no channel is chosen', async () => {
  const { repository, remote, stored } = await asking(() => granted);
  await expect(repository.requestRtcAdmission(' ')).rejects.toMatchObject({ code: 'channel_denied' });
  expect(remote.requestRtcAdmission).not.toHaveBeenCalled();
  // An empty name is refused before anything is remembered or cleared, so the earlier admission
  // stays as it was.
  expect(await stored()).toEqual(['old', 'old', 'old', 'old']);
});

it('keeps the admission for the channel that was asked for last, whichever is answered last', async () => {
  let answerLate = (_admission: RtcAdmissionResponseModel) => {};
  const late = new Promise<RtcAdmissionResponseModel>((resolve) => (answerLate = resolve));
  const { repository, stored } = await asking((channel) => (channel === 'harbour' ? late : granted));
  // Not awaited, as its answer is held back until `answerLate` is called. The request for the
  // kitchen then replaces the harbour as the wanted channel and is stored first.
  const first = repository.requestRtcAdmission('harbour');
  await repository.requestRtcAdmission('kitchen');
  answerLate({ ...granted, admissionToken: 'cvrtc_harbour' });
  // The overtaken request resolves rather than rejects: it finds that its channel is no longer
  // wanted, and returns before it touches the storage.
  await first;
  expect((await stored()).slice(0, 2)).toEqual(['cvrtc_new', 'kitchen']);
});

it('closes the connection of somebody who leaves: the next person is not to speak as them', async () => {
  const store = await memoryPrefs();
  await store.setStringValue('active_server_id', 'local_mock');
  await admit(store, 'harbour');
  const { openSocket, sockets } = new FakeVoiceService();
  const remote = { requestRtcAdmission: async () => granted, reportConnectAction: async () => {} };
  const repository = new SocketRepositoryImpl(store, remote, {
    hooks: noSessionHooks,
    connectivity: NEVER,
    openSocket,
  });
  await repository.connect();
  expect(sockets[0]?.connected).toBe(true);
  // `forget` ends the old session and puts a new one in its place, so the socket to look at is
  // still the first one, which belonged to the old session.
  await repository.forget();
  expect(sockets[0]?.connected).toBe(false);
  expect(await store.getSecureStringValue('rtc_admission_token')).toBeNull();
});

it('shows somebody their own hand at once, where the service tells only the others of it', async () => {
  const store = await memoryPrefs();
  await store.setStringValue('active_server_id', 'local_mock');
  await admit(store, 'harbour');
  const service = new FakeVoiceService();
  const remote = { requestRtcAdmission: async () => granted, reportConnectAction: async () => {} };
  const { openSocket } = service;
  const surroundings = { hooks: noSessionHooks, connectivity: NEVER, openSocket };
  const repository = new SocketRepositoryImpl(store, remote, surroundings);
  const people = new ParticipantsBloc(repository);
  // Reads the state in the same turn as the call, with no wait between. A hand that showed only
  // after a reply from the service would be missed here.
  const raise = (isRaised: boolean) => {
    repository.handleStatus('harbour', 'Kim', 'socket-1', isRaised);
    return people.state.value.handStatus.get('socket-1');
  };
  // Without a connection `handleStatus` returns before it emits the event, so the list has no
  // entry for this socket, not even a false one.
  expect(raise(true)).toBeUndefined();
  await repository.connect();
  expect([raise(true), raise(false)]).toEqual([true, false]);
  // Two messages, not three: the hand raised before the connection was neither sent then nor kept
  // for later.
  expect(service.all('ptt-hand-status').map(({ status }) => status)).toEqual([true, false]);
});
