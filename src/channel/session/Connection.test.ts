/*
 * Checks how a session gets its connection to the service: which stored admission it accepts, when
 * a connection is shared, kept or made anew, and how an attempt ends that fails or is no longer
 * wanted. The tests store an admission, call `connect`, and count what reached the service in
 * `service.connects`. Some also watch the account's live link, which gives way to a channel's
 * connection and takes over again after it. The server's clock and that link are shared by the
 * whole file, unlike the session, which each test makes for itself.
 */
import { describe, expect, it, onTestFinished, vi } from 'vitest';
import { ServerClock } from '../../account/requests/ServerClock.ts';
import { AccountLiveLink } from '../live/AccountLiveLink.ts';
import { admissionToken, admit, sessionInTest, sessionOnAChannel, silence } from './SessionInTest.fixture.ts';
import { timeInTest } from './timeInTest.fixture.ts';

const pass = timeInTest();

describe('the admission', () => {
  const url = 'wss://voice.example/rtc/signaling';

  // A slash at the end is dropped and the port is always written out: 443 for wss and 80 for ws
  // where none is given, while 8443 stays. Plain ws passes here for localhost; the next table
  // shows it refused for another host.
  it.each([
    ['wss://voice.example/rtc/signaling/', 'wss://voice.example:443/rtc/signaling'],
    ['wss://voice.example:8443/rtc/signaling', 'wss://voice.example:8443/rtc/signaling'],
    ['ws://localhost/rtc/signaling', 'ws://localhost:80/rtc/signaling'],
  ])('opens %s', async (given, address) => {
    const { store, service, session } = await sessionInTest();
    await admit(store, 'harbour', { url: given });
    await session.connection.connect();
    expect(service.connects).toMatchObject([{ address, token: admissionToken }]);
  });

  // An admission for another channel counts as none at all, hence 'missing' and not 'invalid'. One
  // that lasts 0 milliseconds has already run out.
  it.each([
    ['is for another channel', { channel: 'kitchen', url, lasts: 60_000 }, 'missing_rtc_admission'],
    ['has run out', { channel: 'harbour', url, lasts: 0 }, 'expired_rtc_admission'],
    [
      'names a plain address',
      { channel: 'harbour', url: 'ws://voice.example/rtc/signaling', lasts: 60_000 },
      'invalid_rtc_admission',
    ],
    [
      'names another service',
      { channel: 'harbour', url: 'wss://voice.example/other', lasts: 60_000 },
      'invalid_rtc_admission',
    ],
  ])('opens nothing and is forgotten when it %s', async (_what, { channel, ...admission }, code) => {
    const { store, service, session } = await sessionInTest();
    await admit(store, channel, admission);
    await expect(session.connection.connect()).rejects.toMatchObject({ code });
    expect(service.connects).toEqual([]);
    // The refused admission is also gone from the store, so a later attempt cannot pick it up
    // again.
    expect(await store.getSecureStringValue('rtc_admission_token')).toBeNull();
  });

  // On the fast device the first admission ended an hour and a minute ago by its own clock, which
  // is one minute ago for the server, so it is refused. The second looks 59 minutes too old on the
  // device but has a minute left for the server, so it is accepted. On the slow device the first
  // seems good for another 59 minutes and is refused all the same.
  it.each([
    ['fast', 1],
    ['slow', -1],
  ])("lasts as long as the server's clock says on a device that is an hour %s", async (_how, hours) => {
    const hour = 3_600_000 * hours;
    // The server's clock is kept beyond a single test. Without this the hour would shift every
    // admission in the tests that follow, also when this one fails.
    onTestFinished(() => ServerClock.heard(null, new Date().toUTCString()));
    ServerClock.heard(null, new Date(Date.now() - hour).toUTCString());
    const { store, service, session } = await sessionInTest();
    await admit(store, 'harbour', { lasts: -60_000 - hour });
    await expect(session.connection.connect()).rejects.toMatchObject({ code: 'expired_rtc_admission' });
    await admit(store, 'harbour', { lasts: 60_000 - hour });
    await session.connection.connect();
    expect(service.connects).toHaveLength(1);
  });
});

describe('a connection', () => {
  it('is made once for everybody who asks at the same time', async () => {
    const { service, session } = await sessionInTest();
    // Two callers at once share one attempt, and the third finds the connection already standing.
    await Promise.all([session.connection.connect(), session.connection.connect()]);
    await session.connection.connect();
    expect(service.connects).toHaveLength(1);
  });

  it('is kept for the channel that was left, and made anew for another one', async () => {
    const { service, store, session } = await sessionInTest();
    const goTo = async (room: string) => {
      await admit(store, room);
      await store.setStringValue('active_channel_id', room);
      await session.connection.connect();
      await session.joining.joinRoom(room, 'Kim');
      await pass(1);
      expect(session.stay.state.currentRoom).toBe(room);
      session.joining.leaveChannel();
      await store.removeKey('room_name');
      // The count runs over all visits so far: coming back to 'harbour' adds none, and 'kitchen'
      // adds the second.
      return service.connects.length;
    };
    expect([await goTo('harbour'), await goTo('harbour'), await goTo('kitchen')]).toEqual([1, 1, 2]);
  });

  it('that hangs as somebody leaves their channel does not keep them from the next one', async () => {
    const { service, store, session } = await sessionOnAChannel();
    // From here on an attempt gets neither a yes nor a no, so the one made after the break hangs.
    service.refuses = () => silence;
    service.breakConnection();
    await pass(2);
    session.joining.leaveChannel();
    service.refuses = () => undefined;
    await store.removeKey('room_name');
    await store.setStringValue('active_channel_id', 'kitchen');
    await admit(store, 'kitchen');
    void session.connection.connect();
    // Far shorter than the ten seconds a hanging attempt is given, so this passes only if the new
    // connection does not wait for the old attempt.
    await pass(0.1);
    expect(session.line.isConnected).toBe(true);
  });

  it('is not kept over a network that is gone, also when nobody is on a channel', async () => {
    const { service, connectivity, session } = await sessionOnAChannel();
    const takeOver = vi.spyOn(AccountLiveLink.instance, 'takeOverFromChannelSocket');
    connectivity.next('wifi');
    session.joining.leaveChannel();
    connectivity.next('mobile');
    await pass(1);
    expect(takeOver).toHaveBeenCalledOnce();
    await session.connection.connect();
    // One is from joining and one from the call just above, so the first 'wifi' led to no new
    // connection.
    expect(service.connects).toHaveLength(2);
  });

  it('is given up after ten seconds, and quietly when nobody wants it any more', async () => {
    const { service, session } = await sessionInTest();
    service.refuses = () => silence;
    // The expectation is attached before time moves on. Otherwise the rejection would come during
    // `pass` with nobody handling it.
    const late = expect(session.connection.connect()).rejects.toMatchObject({ code: 'timeout' });
    await pass(10);
    await late;

    const unwanted = session.connection.connect();
    await pass(1);
    session.connection.drop();
    await unwanted;
    // Only the first attempt counts as a timeout. The dropped one resolves without an error and
    // leaves no trace in the number.
    expect(session.guardrails.snapshot().socketRequestTimeouts).toBe(1);
  });

  it('is not made when it was dropped while its admission was awaited', async () => {
    const { service, session, requestAdmission } = await sessionInTest();
    session.stay.recovery.missSession();
    // The admission takes a second to come, so the drop falls before any connection could be
    // opened.
    requestAdmission.mockImplementation(() => new Promise((resolve) => setTimeout(resolve, 1000)));
    const unwanted = session.connection.connect();
    session.connection.drop();
    await pass(1);
    await unwanted;
    expect(service.connects).toEqual([]);
  });

  it('of a call leaves the line alone over which the news of the account come', async () => {
    const { session } = await sessionInTest();
    const link = AccountLiveLink.instance;
    const calls = (['yieldToChannelSocket', 'takeOverFromChannelSocket'] as const).map((what) =>
      vi.spyOn(link, what),
    );
    session.admission.useCallAdmission('call-token', 'wss://calls.example/rtc/signaling');
    await session.connection.connect();
    // The call's admission is cleared before the drop, so the drop cannot tell from it that this
    // was a call, and still must not wake the account's link.
    session.line.callAdmission = null;
    session.connection.drop();
    for (const call of calls) expect(call).not.toHaveBeenCalled();
  });

  it('tells the person why they are not let in', async () => {
    const { service, session, events, store } = await sessionInTest();
    const notices: string[] = [];
    events.guardrailNotice.subscribe(({ text }) => notices.push(text));
    // One refusal has to show in four places: the error's code, a notice in words, the floor
    // state, and the store, where the admission is forgotten.
    service.refuses = () => new Error('channel_denied');
    await expect(session.connection.connect()).rejects.toMatchObject({
      code: 'channel_denied',
      terminal: true,
    });
    expect(notices).toEqual(['Customer policy did not allow this channel.']);
    expect(session.stay.state.currentFloorState).toMatchObject({
      status: 'denied',
      reasonCode: 'channel_denied',
      local: true,
    });
    expect(await store.getSecureStringValue('rtc_admission_token')).toBeNull();
  });
});
