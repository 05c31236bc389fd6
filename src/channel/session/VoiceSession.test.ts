/*
 * Plays whole voice sessions of one or two people against a practice server, from signing in to
 * leaving, and checks what each sees of the other. One server serves the tests in turn, while the
 * sessions go into a list that is emptied and disconnected after each test. What the other side
 * does arrives a little later, so those checks poll until they hold. Where a test breaks a
 * connection, it waits for the loss to show first, and only then for the return.
 */
import { afterAll, afterEach, beforeAll, expect, it, vi } from 'vitest';
import { AppInTest } from '../../../server/account/AppInTest.fixture.ts';
import { PracticeServer } from '../../../server/PracticeServer.ts';
import { memoryPrefs } from '../../storage/memoryBackends.fixture.ts';
import { refuse } from './Admission.ts';
import { noSessionHooks } from './noSessionHooks.fixture.ts';
import { SessionEvents } from './SessionEvents.ts';
import { silenceMedia } from './SessionInTest.fixture.ts';
import { signalingSockets } from './SignalingSocket.ts';
import { VoiceSession } from './VoiceSession.ts';

const soon = 10_000;

/**
 * Not a constant: the restart test puts a second server here, and the last hook stops whichever is
 * there by then.
 */
let server: PracticeServer;
const sessions: VoiceSession[] = [];

beforeAll(async () => {
  vi.spyOn(console, 'debug').mockReturnValue();
  server = await PracticeServer.start({ port: 0 });
});
afterEach(() => {
  // Emptying the list while going through it keeps the next test from disconnecting these sessions
  // again.
  for (const { joining } of sessions.splice(0)) joining.disconnect();
});
afterAll(() => server.stop());

/** Somebody with the app, on the way to a channel of the practice server. */
async function person(handle: string, channel = '11') {
  const app = new AppInTest(server);
  await app.signIn(handle);
  const store = await memoryPrefs();
  await store.setStringValue('active_server_id', 'local_mock');
  await store.setStringValue('display_name', handle);
  const events = new SessionEvents();
  const openSocket = signalingSockets({ agent: server.agent as never });
  const session = new VoiceSession(store, events, { hooks: noSessionHooks, openSocket });
  silenceMedia(session);
  sessions.push(session);
  const { owner, connection, joining } = session;
  // The session asks through this too before it makes a lost connection again, so it must work at
  // any time, not just when join calls it.
  owner.rtcAdmissionRequester = async (channel_id) => {
    const requested_scope = { channel_id, operation: 'push_to_talk', media_intent: 'push_to_talk' };
    const { data } = await app.ask('/rtc/admission', { requested_scope });
    if (data.decision !== 'granted') refuse(data.denial_code);
    await store.setSecureStringValue('rtc_admission_token', data.rtc_admission_token);
    await store.setSecureStringValue('rtc_admission_channel_id', channel_id);
    await store.setSecureStringValue('rtc_admission_signaling_url', data.signaling_url);
    await store.setSecureStringValue('rtc_admission_expires_at', data.expires_at);
  };
  return {
    store,
    events,
    session,
    // Goes through session.stay on each call: coming off a channel puts a new stay there, and a
    // kept one would show the old channel.
    sees: () => session.stay.state.participants.map(({ name }) => name),
    async join() {
      await owner.rtcAdmissionRequester?.(channel);
      await connection.connect();
      await joining.joinRoom(channel, handle);
      await vi.waitFor(() => expect(session.stay.state.currentRoom).toBe(channel), soon);
    },
  };
}

it('lets two people see, read and miss each other on a channel', async () => {
  const [amara, jonas] = [await person('amara'), await person('jonas')];
  const heard: (string | null)[] = [];
  jonas.events.messages.subscribe(({ message }) => heard.push(message));
  jonas.events.reactions.subscribe(({ name, reaction }) => heard.push(`${name}: ${reaction}`));
  await amara.join();
  await jonas.join();
  // Jonas came second and has Amara in his list once his own join is done. She hears of him as
  // news, hence the wait below.
  expect(jonas.sees()).toEqual(['amara']);
  await vi.waitFor(() => expect(amara.sees()).toEqual(['jonas']), soon);

  expect(await amara.session.stay.messages.message('me', 'On my way')).toBe(true);
  amara.session.stay.messages.sendReaction('ok');
  await vi.waitFor(() => expect(heard).toEqual(['On my way', 'amara: ok']), soon);

  jonas.session.joining.leaveChannel();
  await vi.waitFor(() => expect(amara.sees()).toEqual([]), soon);
});

it('comes back by itself when the connection breaks', async () => {
  const [amara, jonas] = [await person('amara'), await person('jonas')];
  await amara.join();
  await jonas.join();
  const [who] = server.organisation.people;
  if (who) server.signaling.hangUp(who);
  await vi.waitFor(() => expect(amara.session.stay.state.currentRoom).toBeNull(), soon);
  // The list has to be seen empty first, or the next wait would be met at once by the name from
  // before the break.
  await vi.waitFor(() => expect(jonas.sees()).toEqual([]), soon);
  await vi.waitFor(() => expect(jonas.sees()).toEqual(['amara']), soon);
  expect(amara.sees()).toEqual(['jonas']);
});

it('comes back when the whole server was restarted, though no old admission is good any more', async () => {
  const [amara, jonas] = [await person('amara'), await person('jonas')];
  await amara.join();
  await jonas.join();
  const { organisation, origin } = server;
  await server.stop();
  await vi.waitFor(() => expect(amara.session.stay.state.currentRoom).toBeNull(), soon);
  // With the same port the sessions find the new server where the old one was, and with the same
  // organisation it still knows their accounts.
  server = await PracticeServer.start({ port: Number(new URL(origin).port), organisation });
  // Names would be the same before and after the restart. The ids match only when each sees the
  // other's present socket.
  const seenBy = ({ session }: typeof amara) =>
    session.stay.state.participants.map(({ socketId }) => socketId);
  await vi.waitFor(() => {
    expect(seenBy(amara)).toEqual([jonas.session.line.socket?.id]);
    expect(seenBy(jonas)).toEqual([amara.session.line.socket?.id]);
  }, soon);
});

it('goes from one channel to another and back, each with an admission of its own', async () => {
  const { session, store, join } = await person('amara');
  await join();
  for (const channel of ['12', '11']) {
    session.joining.leaveChannel();
    await store.removeKey('room_name');
    await session.joining.joinRoom(channel, 'amara');
    await vi.waitFor(() => expect(session.stay.state.currentRoom).toBe(channel), soon);
    expect(await store.getSecureStringValue('rtc_admission_channel_id')).toBe(channel);
  }
});

it('is told why a channel is closed to somebody', async () => {
  // Amara gets into channel 12 in the test before, so it is the person who is refused here, not
  // the channel that is closed.
  const kofi = await person('kofi', '12');
  await expect(kofi.join()).rejects.toMatchObject({
    code: 'channel_denied',
    message: 'Customer policy did not allow this channel.',
  });
});
