/*
 * Runs a whole `VoiceSession` against a fake voice service and checks how a person's own call for
 * help fares over refusals, silence, breaks, other devices and restarts. A test gets onto a
 * channel with `onTheChannel`, then scripts the service: `answers` sets the reply to an event,
 * `silence` leaves its callback in `held`, `refuses` governs new connections, `breakConnection`
 * cuts the line and `tell` speaks for the service. Time is faked and goes on only by `pass`, so
 * replies and clocks have to be set before it. The outcome is read from `stands`, the kinds the
 * call has gone through, from the requests sent, and from whether the microphone is open.
 */
import { describe, expect, it, vi } from 'vitest';
import { serverConfig } from '../../account/contract/serverConfig.fixture.ts';
import { fixAt } from '../../host/fixAt.fixture.ts';
import { pause } from '../../network/pause.ts';
import { microphoneInTest } from '../sound/VoiceInTest.fixture.ts';
import '../../ui/texts/homeTexts.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { AudioRouteController } from '../../voice/AudioRouteController.ts';
import { SessionEvents } from '../session/SessionEvents.ts';
import { admit, type FakeVoiceService, silence } from '../session/SessionInTest.fixture.ts';
import { timeInTest } from '../session/timeInTest.fixture.ts';
import { VoiceSession } from '../session/VoiceSession.ts';
import { ada, ben, onAChannelWithSos } from './SosInTest.fixture.ts';

/**
 * This registers `beforeEach` and `afterEach` hooks, so it has to run at the top level and not
 * within a test. Without an argument `pass` moves time on by one second, and it lets promises
 * settle between timers.
 */
const pass = timeInTest();
const { getUserMedia } = microphoneInTest();
const onTheChannel = (settings = {}) => onAChannelWithSos(pass, settings);
type Here = Awaited<ReturnType<typeof onTheChannel>>;

/**
 * Writes the rights into the store as if they had been heard that many days ago: with 15 the
 * stored time lies 1,296,000 seconds before the faked now. The age matters, because an old refusal
 * is treated otherwise than a fresh one.
 */
async function hearOfTheirRights(store: Here['store'], feature_flags: object, daysAgo = 0): Promise<void> {
  const heardAt = new Date(Date.now() - daysAgo * 86_400_000).toISOString();
  await store.setStringValue('customer_bootstrap_config', JSON.stringify(serverConfig({ feature_flags })));
  await store.setStringValue('customer_bootstrap_config_cached_at', heardAt);
  await store.setStringValue('active_server_id', 'harbour');
}

describe('an own call for help', () => {
  it('is heard at once, with the place where the person is, until they end it', async () => {
    const { sos, session, service, alerts, isOpen, told, report } = await onTheChannel();
    // The position has to be known before the start, since the request itself carries it.
    session.line.lastPosition = fixAt({ latitude: 60, longitude: 5 });
    await sos.sosStart();
    expect(service.all('ptt-start-sos')).toEqual([
      expect.objectContaining({
        room: 'harbour',
        name: 'Kim',
        priority: 'emergency',
        interrupt_floor: true,
        location: { latitude: 60, longitude: 5 },
      }),
    ]);
    expect([isOpen(), sos.takesTheMicrophone, alerts()]).toEqual([true, true, ['Kim']]);
    // A second press while the call is on sends nothing: there is still one request, and the call
    // goes on.
    await sos.sosStart();
    expect(service.all('ptt-start-sos')).toHaveLength(1);
    await pass();

    await sos.sosEnd();
    expect([isOpen(), sos.takesTheMicrophone, alerts()]).toEqual([false, false, []]);
    // `toMatchObject` also compares the length of arrays, so a start or an end that was reported
    // twice would fail here.
    expect(report.mock.calls).toMatchObject([
      [{ type: 'start', channelId: 'harbour', signalingStatus: 'granted' }],
      [{ type: 'end', channelId: 'harbour' }],
    ]);
    await pass();
    expect(told).toEqual([
      'SOS event is pending Didedido Rarav acknowledgement.',
      'SOS event was acknowledged by Didedido Rarav.',
      'SOS end is pending Didedido Rarav acknowledgement.',
      'SOS end was acknowledged by Didedido Rarav.',
    ]);
  });

  it('that is refused leaves nothing on, and the person is told', async () => {
    const { sos, service, session, alerts, isOpen, told, stands, asked } = await onTheChannel();
    // The callbacks of both requests are held. The refusal below goes to the first of them while
    // the second is still open, and it has to count for the call as a whole.
    service.answers['ptt-start-sos'] = () => silence;
    void sos.sosStart();
    // The service is slow, so it has been asked again before its "no" comes.
    await pass(8);
    service.held[0]?.({ ok: false, reason_code: 'sos_not_allowed' });
    await pass();
    expect([isOpen(), alerts(), stands]).toEqual([false, [], ['sending', 'notSent']]);
    expect(asked()).toEqual(['ptt-start-sos', 'ptt-start-sos']);
    // The floor keeps the refusal too, marked as `local`, which tells it from a refusal that
    // concerns somebody else.
    expect(session.stay.state.currentFloorState).toMatchObject({ status: 'denied', local: true });
    expect(told).toContain('Didedido Rarav or signaling did not grant SOS priority.');
    expect(told).toContain('SOS event could not be submitted to Didedido Rarav.');
  });

  it.each([
    ['the channel takes none', { can_send_sos: false }, 'nothing', 'has not approved SOS for this channel.'],
    ['they are on no channel', {}, 'leave', 'SOS requires an approved joined channel session.'],
  ])('is not sent when %s', async (_when, channel, what, words) => {
    const { sos, session, asked, told, store, stands } = await onTheChannel(channel);
    if (what === 'leave') {
      session.joining.leaveChannel();
      await store.removeKey('room_name');
    }
    await sos.sosStart();
    // Off the channel the test also has to say that none is coming. The call then goes from
    // `sending` to `notSent` without a single request.
    if (what === 'leave') sos.noChannelComes();
    expect(asked()).toEqual([]);
    expect(stands).toEqual(['sending', 'notSent']);
    expect(told.join()).toContain(words);
    expect(told).toContain('SOS event submission is disabled by Didedido Rarav policy.');
  });

  it('is carried until the service has heard of its end, and over a break of a minute', async () => {
    const { sos, service } = await onTheChannel();
    await sos.sosStart();
    service.refuses = () => silence;
    service.breakConnection();
    // After 50 seconds of the break the call is still carried, and after 65 it is not, so the
    // limit of a minute lies between the two checks.
    await pass(50);
    expect(sos.isCarried).toBe(true);
    await pass(15);
    expect(sos.isCarried).toBe(false);
    service.refuses = () => undefined;
    await pass(40);
    // The microphone is closed by now, but the end has not been answered. The call stays carried
    // until the service confirms that end.
    service.answers['ptt-end-sos'] = () => silence;
    void sos.sosEnd();
    await pass(1);
    expect(sos.isCarried).toBe(true);
    service.held.at(-1)?.({ ok: true });
    await pass(1);
    expect(sos.isCarried).toBe(false);
  });

  it.each(['connects them', 'takes them in'])(
    'goes out soon after the service %s again, though nothing tells of that',
    async (what) => {
      const { sos, service, asked } = await onTheChannel();
      // Kept so that the join can be granted again later. Should the fixture have no such answer,
      // `expect.fail()` stops the test at once instead of letting it pass for the wrong reason.
      const takesIn = service.answers['ptt-join-request'] ?? expect.fail();
      const loseTheChannel = async (seconds: number) => {
        // The two ways to lose the channel: either no connection comes about at all, or the line
        // is there and the join over it is refused.
        if (what === 'connects them') service.refuses = () => new Error('websocket error');
        else service.answers['ptt-join-request'] = () => ({ ok: false });
        service.breakConnection();
        await pass(seconds);
        service.refuses = () => undefined;
        service.answers['ptt-join-request'] = takesIn;
      };
      // By the time this returns the service is well again, but the client has not been told so.
      // The call has to get out within the next two seconds all the same.
      await loseTheChannel(95);
      void sos.sosStart();
      await pass(2);
      expect(asked()).toHaveLength(1);
      // Now the channel is lost with a call already on. Nine seconds after the service is back it
      // must have been sent a second time.
      await loseTheChannel(32);
      await pass(9);
      expect(asked()).toHaveLength(2);
    },
  );

  it.each([13, 20, 24])('goes out over a service that takes %i s to let anybody in', async (seconds) => {
    const { sos, service, asked } = await onTheChannel();
    service.refuses = () => new Error('websocket error');
    service.breakConnection();
    await pass(95);
    service.refuses = () => {
      // The socket is taken now and not in the timer: by then a later attempt could be the last in
      // the list, and the wrong one would be let in.
      const socket = service.sockets.at(-1);
      setTimeout(() => socket?.isLetIn(), seconds * 1000);
      return silence;
    };
    void sos.sosStart();
    // For the row of 24 seconds, an attempt has to be given at least that long. Were each one
    // dropped sooner and begun anew, none would get in during these 90 seconds, and nothing would
    // be asked.
    await pass(90);
    expect(asked()).toHaveLength(1);
  });

  it('goes out soon after a service is back that took connections and said nothing', async () => {
    const { sos, service, asked } = await onTheChannel();
    service.refuses = () => {
      const socket = service.sockets.at(-1);
      // The client closes what has not opened by then.
      setTimeout(() => socket?.hear('connect_error', new Error('timeout')), 10_001);
      return silence;
    };
    service.breakConnection();
    await pass(95);
    void sos.sosStart();
    await pass(65);
    service.refuses = () => undefined;
    // An attempt begun just before the service came back still runs into its timeout of 10,001 ms.
    // That leaves about six seconds of the 16 for the next attempt and the request.
    await pass(16);
    expect(asked()).toHaveLength(1);
  });

  it('goes out soon after the restart of a service that had let nobody in', async () => {
    const { sos, service, asked } = await onTheChannel();
    service.refuses = () => silence;
    service.breakConnection();
    await pass(95);
    void sos.sosStart();
    await pass(60);
    service.refuses = () => undefined;
    // Changing `refuses` only affects connections made from now on. Those that hang in silence
    // have to be cut as well, as a restart would do.
    service.breakConnection();
    await pass(9);
    expect(asked()).toHaveLength(1);
  });

  it.each([1, -1])('goes on when the clock is set by %i h, also during a break', async (hours) => {
    const { sos, service, isOpen, alerts, stands } = await onTheChannel();
    // This moves `Date.now()` by 3,600,000 ms and fires no timer. A duration taken from two
    // readings of the clock would come out an hour too long, or below zero.
    const setTheClock = () => vi.setSystemTime(Date.now() + hours * 3_600_000);
    await sos.sosStart();
    setTheClock();
    await pass(60);
    expect([isOpen(), alerts(), stands]).toEqual([true, ['Kim'], ['sending', 'live']]);
    // The clock is set a second time within the break, where the minute for which a call is
    // carried is being measured. By the clock that minute would be over at once.
    service.refuses = () => silence;
    service.breakConnection();
    setTheClock();
    await pass(1);
    // Otherwise a server that refuses their session could sign them out now.
    expect(sos.isCarried).toBe(true);
    service.refuses = () => undefined;
    await pass(30);
    expect([isOpen(), alerts(), stands.at(-1)]).toEqual([true, ['Kim'], 'live']);
  });

  it.each(['ended', 'left behind'])(
    'opens no microphone when it is %s before it was granted',
    async (how) => {
      const { sos, service, session, isOpen, alerts } = await onTheChannel();
      service.answers['ptt-start-sos'] = () => silence;
      void sos.sosStart();
      // Neither is awaited or answered before the grant below, so the grant meets a call that its
      // caller has already given up. Opening the microphone for it would let the channel listen to
      // somebody who believes it closed.
      if (how === 'ended') void sos.sosEnd();
      else session.joining.leaveChannel();
      service.held[0]?.({ status: 'granted' });
      await pass();
      expect([isOpen(), alerts()]).toEqual([false, []]);
    },
  );

  it('ends here without a connection, and also when it would not be allowed any more', async () => {
    const { sos, service, store, isOpen, alerts, asked } = await onTheChannel();
    await sos.sosStart();
    // Under another server the person may not call for help any more. The end must not depend on
    // that right, or the microphone would stay open and the others would keep the alert.
    await store.setStringValue('active_server_id', 'another');
    await sos.sosEnd();
    expect([isOpen(), alerts(), asked()]).toEqual([false, [], ['ptt-start-sos', 'ptt-end-sos']]);

    await store.setStringValue('active_server_id', 'local_mock');
    await sos.sosStart();
    service.refuses = () => silence;
    service.breakConnection();
    // Time stands still during this `await`, and no answer can come. It resolves only because
    // ending the call on this device waits for neither.
    await sos.sosEnd();
    expect([isOpen(), alerts()]).toEqual([false, []]);
  });

  /** The service lists each call for help under its sender's present connection. */
  function keepTheAlertOverABreak(service: FakeVoiceService) {
    // The former answer is kept and still given at the end, so that the join itself goes as usual
    // and only the news of the alert is added.
    const { 'ptt-join-request': join } = service.answers;
    service.answers['ptt-join-request'] = (payload) => {
      // Told in a microtask, which runs only once this handler has returned, so that the join is
      // not interrupted by news of the channel.
      queueMicrotask(() => {
        const kim = service.all('ptt-start-sos').at(-1);
        // The sockets are numbered from 1. After the first break there are two, so the alert ends
        // under `socket-1` and starts under `socket-2`, both with the request of the latest call.
        service.tell('ptt-end-sos', { ...kim, socket_id: `socket-${service.sockets.length - 1}` });
        service.tell('ptt-start-sos', { ...kim, socket_id: `socket-${service.sockets.length}` });
      });
      return join?.(payload);
    };
  }

  it('that the disk has no room for ends with its page, and that stays known while the disk is tried again', async () => {
    const { sos, store, service } = await onTheChannel();
    // As if the store had not got the call onto the disk. Without that a next run of the app could
    // not find it, which is what `endsWithThePage` stands for.
    const isKept = vi.spyOn(store, 'isKept').mockReturnValue(false);
    // Not only once the channel can be asked.
    service.breakConnection();
    await sos.sosStart();
    expect([sos.requestId, sos.endsWithThePage]).toEqual([undefined, true]);
    await pass(3);
    expect(sos.endsWithThePage).toBe(true);
    isKept.mockReturnValue(true);
    // The disk takes it now, yet the warning stays for this call. Only the next call, begun with a
    // disk that works, is free of it.
    sos.remember();
    await pass();
    expect(sos.endsWithThePage).toBe(true);
    await sos.sosEnd();
    await sos.sosStart();
    await pass();
    expect(sos.endsWithThePage).toBe(false);
  });

  it.each([['forgets it'], ['keeps it']])(
    'is heard again after a break in which the service %s',
    async (how) => {
      const { sos, service, session, isOpen, alerts, asked, report } = await onTheChannel();
      await sos.sosStart();
      if (how === 'keeps it') keepTheAlertOverABreak(service);
      service.breakConnection();
      // The break closes the microphone at once, and the call also gives up its claim to it until
      // the channel is back.
      expect([isOpen(), sos.takesTheMicrophone]).toEqual([false, false]);
      await pass(5);
      // There is one alert, also in the row where the service has told of the same call under two
      // connections.
      expect([isOpen(), sos.takesTheMicrophone, alerts()]).toEqual([true, true, ['Kim']]);
      // Going on after a break is no new call, so no second start is reported.
      expect(report).toHaveBeenCalledOnce();
      await sos.sosEnd();
      expect([isOpen(), alerts()]).toEqual([false, []]);

      await sos.sosStart();
      // From here the caller leaves for another channel. The break there must not send the call
      // again, as it would alarm people it was not meant for.
      const before = asked().length;
      session.joining.leaveChannel();
      await session.joining.joinRoom('gate', 'Kim');
      service.breakConnection();
      await pass(10);
      expect(asked()).toHaveLength(before);
    },
  );

  it.each([2, 6])('blames no microphone that a slow phone opens in %i s after a break', async (seconds) => {
    const { sos, service, events } = await onTheChannel();
    await sos.sosStart();
    const { instance: sound } = AudioRouteController;
    // The sound route takes a second to settle and then counts as a new generation, while the
    // microphone is still opening. That is the overlap in which a slow phone could be taken for a
    // failed one.
    vi.spyOn(sound, 'resetToChannelDefault').mockImplementation(async () => {
      await pause(1000);
      sound.routeGeneration++;
    });
    // The fixture's own implementation is called after the pause, so the test gets the usual
    // stream, only later.
    const open = getUserMedia.getMockImplementation();
    getUserMedia.mockImplementation(async () => {
      await pause(seconds * 1000);
      return open?.() as never;
    });
    service.breakConnection();
    // A Set keeps each value once, in the order of its first appearance. Going through `closed` or
    // `open` repeatedly is therefore fine, but any further state, such as one that reports a
    // failure, would show up as a fourth entry.
    const known = new Set<unknown>();
    events.voiceWay.subscribe((way) => known.add(way));
    await pass(15);
    expect([...known]).toEqual(['closed', 'opening', 'open']);
  });

  it('is not given up for an answer that a break has swallowed', async () => {
    const { sos, service, isOpen, alerts, report } = await onTheChannel();
    service.answers['ptt-start-sos'] = () => silence;
    void sos.sosStart();
    await pass();
    // With no entry of its own the event is granted again. The first request stays without its
    // answer for good, as the line it went over is cut next.
    delete service.answers['ptt-start-sos'];
    service.breakConnection();
    await pass(20);
    expect([isOpen(), alerts()]).toEqual([true, ['Kim']]);
    expect(report).toHaveBeenCalledOnce();
  });

  it('that was ended without a connection is ended for the others as soon as there is one', async () => {
    const { sos, service, isOpen, asked } = await onTheChannel();
    await sos.sosStart();
    service.breakConnection();
    await sos.sosEnd();
    // There is no line to send the end over. It is owed to the others and goes out with the next
    // connection.
    expect(asked()).toEqual(['ptt-start-sos']);
    await pass(10);
    expect([isOpen(), asked()]).toEqual([false, ['ptt-start-sos', 'ptt-end-sos']]);
    // The end has to carry the id of the start, by which the others know which alert is over.
    const [start, end] = ['ptt-start-sos', 'ptt-end-sos'].map((event) => service.all(event)[0]?.request_id);
    expect(end).toBe(start);
  });

  it('that was ended while the network changed is not taken for one on another device', async () => {
    const { sos, service, connectivity, asked } = await onTheChannel();
    await sos.sosStart();
    // Until the service notices, the old connection is a member like any other, and calls for help.
    const former = { room: 'harbour', name: 'Kim', socket_id: 'socket-1' };
    service.answers['ptt-join-request'] = ({ room }) => {
      queueMicrotask(() => {
        // The former connection is listed among those present before its call is told, as the
        // service would do with any other member.
        service.letIn(room, { existingPeers: [former] });
        // It carries the id of their own call. That sets it apart from a call of another device,
        // for which the end would be held back.
        service.tell('ptt-start-sos', { ...former, request_id: service.all('ptt-start-sos')[0]?.request_id });
      });
      return { ok: true };
    };
    connectivity.next('wifi');
    connectivity.next('mobile');
    await sos.sosEnd();
    await pass(5);
    expect(asked()).toEqual(['ptt-start-sos', 'ptt-end-sos']);
  });

  it('that was out and is refused after a break is the same one for the others when it ends', async () => {
    const { sos, service, stands } = await onTheChannel();
    await sos.sosStart();
    // Refused only now, after the channel has had the alert. `notSent` would claim that nobody has
    // it, so the call becomes `stopped` and can still be ended for the others.
    service.answers['ptt-start-sos'] = () => ({ ok: false });
    service.breakConnection();
    await pass(20);
    expect(stands.at(-1)).toBe('stopped');
    await sos.sosEnd();
    const [start, end] = ['ptt-start-sos', 'ptt-end-sos'].map((event) => service.all(event)[0]?.request_id);
    expect(end).toBe(start);
  });

  it.each<[string, (here: Here) => unknown]>([
    ['silence', () => pass(30)],
    ['a break', ({ service }) => service.breakConnection()],
  ])(
    'that is refused after %s may have been out: that is never called "not sent", and its end is told',
    async (_what, first) => {
      const here = await onTheChannel();
      const { sos, service, stands } = here;
      // The first request gets no answer, which does not prove that it failed: the service may
      // have passed it on. Therefore even a clear refusal of a later one leads to `stopped`, and
      // the end is sent with the id of that first request.
      service.answers['ptt-start-sos'] = () => silence;
      void sos.sosStart();
      await first(here);
      service.answers['ptt-start-sos'] = () => ({ ok: false, error: 'sos_not_allowed' });
      await pass(10);
      expect(stands.at(-1)).toBe('stopped');
      await sos.sosEnd();
      const [start] = service.all('ptt-start-sos');
      expect(service.all('ptt-end-sos')).toMatchObject([{ request_id: start?.request_id }]);
    },
  );

  it('is asked for until the service answers, and nobody is told meanwhile that it is over', async () => {
    const { sos, service, isOpen, asked, stands } = await onTheChannel();
    service.answers['ptt-start-sos'] = () => silence;
    void sos.sosStart();
    await pass(120);
    // After two minutes of silence the person is told that they are waiting, but the microphone
    // stays shut: a first call opens it only when it is granted.
    expect([isOpen(), stands]).toEqual([false, ['sending', 'waiting']]);
    // However late it is.
    service.held.at(-1)?.({ status: 'granted' });
    await pass();
    expect([isOpen(), stands.at(-1), asked().includes('ptt-end-sos')]).toEqual([true, 'live', false]);
    // Each repetition carries the same id, so that the many requests remain one call for help.
    expect(new Set(service.all('ptt-start-sos').map(({ request_id }) => request_id)).size).toBe(1);
  });

  it('cuts in once over each connection, unless the service had trouble with that', async () => {
    const { sos, service } = await onTheChannel();
    const cutsIn = () => service.all('ptt-start-sos').map(({ interrupt_floor }) => interrupt_floor);
    service.answers['ptt-start-sos'] = () => silence;
    void sos.sosStart();
    await pass(11);
    // Three requests go out within 11 seconds, and only the first may take the floor. If the
    // repetitions cut in as well, they would silence whoever is answering.
    expect(cutsIn()).toEqual([true, false, false]);
    // An error says that the service did not carry out the request, so the next one may cut in
    // again, and the one after that may not. With these two, five requests have been made before
    // the break, hence `slice(5)` below.
    service.held.at(-1)?.({ ok: false, error: 'server_error' });
    await pass(10);
    expect(cutsIn().slice(3)).toEqual([true, false]);
    service.breakConnection();
    await pass(3);
    expect(cutsIn().slice(5)).toEqual([true]);
  });

  it('cuts in again on whoever has talked ever since, as the service has not heard of it, and on nobody who answers', async () => {
    const { sos, service } = await onTheChannel();
    const cutsIn = () => service.all('ptt-start-sos').map(({ interrupt_floor }) => interrupt_floor);
    service.answers['ptt-start-sos'] = () => silence;
    // Ada talks before the call begins and doesn't stop. She cannot be answering it, so each
    // repetition cuts in on her.
    service.tell('user-pushed-ptt-button', ada);
    void sos.sosStart();
    await pass(11);
    expect(cutsIn()).toEqual([true, true, true]);
    // She lets go and presses anew. From then on she may be replying to the call, and the fourth
    // request leaves her the floor.
    service.tell('user-released-ptt-button', ada);
    service.tell('user-pushed-ptt-button', ada);
    await pass(5);
    expect(cutsIn().slice(3)).toEqual([false]);
  });

  it('is heard over a service that takes longer for each answer than a request lasts', async () => {
    const { sos, service, isOpen, stands } = await onTheChannel();
    // Each answer takes 12 seconds, by which time the client has stopped waiting for it. The first
    // one arrives within the 13 seconds below and still has to count, otherwise no request would
    // ever succeed.
    service.answers['ptt-start-sos'] = () =>
      new Promise((answer) => setTimeout(() => answer({ status: 'granted' }), 12_000));
    void sos.sosStart();
    await pass(13);
    expect([isOpen(), stands]).toEqual([true, ['sending', 'live']]);
  });

  it('may be on the screens of the channel that its caller leaves unanswered', async () => {
    const { sos, service, session, store, stands } = await onTheChannel();
    service.answers['ptt-start-sos'] = () => silence;
    void sos.sosStart();
    await pass(2);
    session.joining.leaveChannel();
    await store.removeKey('room_name');
    sos.noChannelComes();
    // One request has gone out unanswered, so the channel may show the alert. Had nothing been
    // asked, as in the test of somebody on no channel, the same steps would end at `notSent`.
    expect([stands.at(-1), sos.leavesItsAlert]).toEqual(['stopped', true]);
  });

  it('is on no screen any more once somebody else has ended it, though the line breaks', async () => {
    const { sos, service, stands } = await onTheChannel();
    await sos.sosStart();
    const [mine] = service.all('ptt-start-sos');
    // The first end may have been meant for another device's.
    for (const _once of [1, 2]) service.tell('ptt-end-sos', mine);
    service.breakConnection();
    // With the end heard by the channel, nothing is left on its screens that would have to be
    // taken back later.
    expect([stands.at(-1), sos.leavesItsAlert]).toEqual(['stopped', false]);
  });

  it('is out when the service has told the channel of it and only the answers get lost', async () => {
    const { sos, service, isOpen, stands } = await onTheChannel();
    service.answers['ptt-start-sos'] = () => silence;
    void sos.sosStart();
    // The service tells the channel of this very call, which proves that it was accepted. That
    // counts like a grant, although each answer is missing.
    service.tell('ptt-start-sos', service.all('ptt-start-sos')[0]);
    await pass(6);
    expect([isOpen(), stands]).toEqual([true, ['sending', 'live']]);
  });

  it('lets its caller press to talk as long as nothing is answered', async () => {
    const { sos, service, session, isOpen } = await onTheChannel();
    service.answers['ptt-start-sos'] = () => silence;
    void sos.sosStart();
    await pass(20);
    expect(sos.takesTheMicrophone).toBe(false);
    // An unanswered call has no claim to the microphone, so the usual button works. It is their
    // only way to be heard until then.
    await session.stay.floor.push('harbour', 'Kim');
    const before = service.all('ptt-start-sos').length;
    // While they talk, no request goes out for 20 seconds. After they let go the asking resumes,
    // with exactly one more within five seconds.
    await pass(20);
    expect([isOpen(), service.all('ptt-start-sos').length]).toEqual([true, before]);
    void session.stay.floor.release();
    await pass(5);
    expect([isOpen(), service.all('ptt-start-sos').length]).toEqual([false, before + 1]);
  });

  it('is heard after a break before the service answers, which it is asked for until it does', async () => {
    const { sos, service, isOpen, alerts, asked, stands } = await onTheChannel();
    await sos.sosStart();
    service.answers['ptt-start-sos'] = () => silence;
    service.breakConnection();
    await pass(20);
    // A first call waits for its grant, but this one was granted before the break. It opens the
    // microphone without an answer, and the stand admits that nobody has confirmed it.
    expect([isOpen(), alerts(), stands.at(-1)]).toEqual([true, ['Kim'], 'unconfirmed']);
    delete service.answers['ptt-start-sos'];
    await pass(15);
    expect([isOpen(), stands]).toEqual([true, ['sending', 'live', 'unconfirmed', 'live']]);
    expect(asked()).not.toContain('ptt-end-sos');
  });

  it('is asked for again when its caller has talked over the end of a break, and let go', async () => {
    const { sos, service, session, isOpen, stands } = await onTheChannel();
    await sos.sosStart();
    service.answers['ptt-start-sos'] = () => silence;
    service.breakConnection();
    // They press during the break, so the button holds the microphone when the channel comes back.
    void session.stay.floor.push('harbour', 'Kim');
    await pass(2);
    void session.stay.floor.release();
    await pass(2);
    // Letting go closes the microphone, and the call does not open it by itself at that moment.
    // The next request that is granted brings it back.
    expect([isOpen(), stands.at(-1)]).toEqual([false, 'unconfirmed']);
    delete service.answers['ptt-start-sos'];
    await pass(6);
    expect([isOpen(), stands.at(-1)]).toEqual([true, 'live']);
  });

  it.each([
    ['ten minutes', 300, 'live'],
    ['a night', 30_000, 'notSent'],
  ])(
    'goes out when the device has slept through its deadline for less than %s',
    async (_long, late, becomes) => {
      const { sos, stands } = await onTheChannel();
      sos.countDown(5);
      // Moving the clock without firing timers is what sleep looks like to the app. With 300
      // seconds the deadline of 5 was missed by 295, and the call still goes out. With 30,000 it
      // was missed by more than eight hours, and an alarm that late would only mislead.
      vi.setSystemTime(Date.now() + late * 1000);
      await pass(2);
      expect(stands.at(-1)).toBe(becomes);
    },
  );

  it('goes out in time when the clock is put back during its countdown', async () => {
    const { sos, stands } = await onTheChannel();
    sos.countDown(5);
    await pass(2);
    vi.setSystemTime(Date.now() - 3_600_000);
    // Two seconds before the change and four after it make six, more than the five of the
    // countdown. Measured against the clock alone, the deadline would now lie an hour ahead.
    await pass(4);
    expect(stands).toEqual(['counting', 'sending', 'live']);
  });

  it.each([
    ['once the one on their other device is over', 7, []],
    ["at once during a namesake's", 8, ['ptt-end-sos']],
  ])('that has stopped is ended for the others %s', async (_when, account_id, atOnce) => {
    const { sos, service, store, asked, stands } = await onTheChannel();
    // The account decides whose device it is: the same name with account 7 is their own, with
    // account 8 that of a namesake.
    await store.setStringValue('active_account_id', '7');
    const theirs = { room: 'harbour', name: 'Kim', socket_id: 'computer', request_id: 'sos-9' };
    service.tell('new-participant-joined', { ...theirs, account_id });
    await pass(4);
    await sos.sosStart();
    const [mine] = service.all('ptt-start-sos');
    for (const _once of [1, 2]) service.tell('ptt-end-sos', mine);
    service.tell('ptt-start-sos', theirs);
    expect(stands.at(-1)).toBe('stopped');
    await sos.sosEnd();
    await pass(10);
    // The first request is the start. An end sent while their other device is calling could take
    // that call away as well, so it is held back. A namesake's call is no reason to wait.
    expect(asked().slice(1)).toEqual(atOnce);
    service.tell('ptt-end-sos', theirs);
    await pass(6);
    // In both rows there is exactly one end, with the id of the call from here and not `sos-9`.
    expect(service.all('ptt-end-sos')).toMatchObject([{ request_id: mine?.request_id }]);
  });

  it.each([
    ['theirs', 7, ['sos-9']],
    ["a namesake's", 8, []],
  ])('that a device which has gone has left behind can be ended here if it is %s', async (...row) => {
    const [, account_id, ended] = row;
    const { sos, service, store } = await onTheChannel();
    await store.setStringValue('active_account_id', '7');
    const theirs = { room: 'harbour', name: 'Kim', socket_id: 'phone', request_id: 'sos-9' };
    service.tell('new-participant-joined', { ...theirs, account_id });
    service.tell('ptt-start-sos', theirs);
    const toldToEnd = () => service.all('ptt-end-sos').map(({ request_id }) => request_id);
    // As long as that device is there, it is up to whoever has it.
    await sos.endTheOneElsewhere();
    expect([sos.isLeftElsewhere, toldToEnd()]).toEqual([false, []]);
    // The device has lost its line, but its alert is still on the screens. From here on nobody
    // holds that call, and it may be ended from this device.
    service.tell('peer-disconnected', theirs);
    // Closing the page of a call from here ends no other.
    await sos.sosEnd();
    expect([sos.isLeftElsewhere, toldToEnd()]).toEqual([ended.length > 0, []]);
    // With a namesake this sends nothing, since `isLeftElsewhere` has stayed false.
    await sos.endTheOneElsewhere();
    expect(toldToEnd()).toEqual(ended);
  });

  it.each([
    ['the later one goes on elsewhere', false, []],
    ['the earlier one goes on elsewhere', true, ['ptt-end-sos']],
  ])('beside one on their other device is ended at once only where %s', async (_which, isFirst, atOnce) => {
    const { sos, service, asked } = await onTheChannel();
    const theirs = { room: 'harbour', name: 'Kim', socket_id: 'computer', request_id: 'sos-9' };
    service.tell('new-participant-joined', theirs);
    await pass(4);
    // The order of the two calls is all that differs between the rows. An end sent from here is
    // held back only when the call on the other device began later.
    if (isFirst) service.tell('ptt-start-sos', theirs);
    await sos.sosStart();
    if (!isFirst) service.tell('ptt-start-sos', theirs);
    const before = asked().length;
    await sos.sosEnd();
    await pass(10);
    expect(asked().slice(before)).toEqual(atOnce);
    service.tell('ptt-end-sos', theirs);
    await pass(6);
    // Whether it was sent at once or only after the other call was over, the end goes out once and
    // is not repeated.
    expect(service.all('ptt-end-sos')).toHaveLength(1);
  });

  it('is told again once the one on their other device ends: the service may have taken that for both', async () => {
    const { sos, service, asked, stands } = await onTheChannel();
    const theirs = { room: 'harbour', name: 'Kim', socket_id: 'computer', request_id: 'sos-9' };
    service.tell('new-participant-joined', theirs);
    await pass(4);
    service.tell('ptt-start-sos', theirs);
    await sos.sosStart();
    // The service tells of the other call once more, now that both are on. Its end follows, which
    // the others may have taken for the end of both.
    service.tell('ptt-start-sos', theirs);
    service.tell('ptt-end-sos', theirs);
    await pass();
    expect([stands.at(-1), asked()]).toEqual(['live', ['ptt-start-sos', 'ptt-start-sos']]);
    // The alert is only renewed, so it need not take the floor from anybody a second time.
    expect(service.all('ptt-start-sos')[1]).toMatchObject({ interrupt_floor: false });
  });

  it('that only the service knows of is gone here as soon as it is ended', async () => {
    const { sos, service, alerts } = await onTheChannel();
    // `socket-1` is this device's own connection, but it has no call of its own going, for
    // instance because it has forgotten it. The end has to use the id that the service told.
    service.tell('ptt-start-sos', { room: 'harbour', name: 'Kim', socket_id: 'socket-1', request_id: 'old' });
    expect(alerts()).toEqual(['Kim']);
    await sos.sosEnd();
    expect([alerts(), service.all('ptt-end-sos')]).toEqual([
      [],
      [expect.objectContaining({ request_id: 'old' })],
    ]);
  });

  it.each<[string, (here: Here) => unknown]>([
    ['while it is out', () => {}],
    ['before it is granted', ({ service }) => (service.answers['ptt-start-sos'] = () => silence)],
    ['after a break of its own', ({ service }) => service.breakConnection()],
  ])("is heard beside the others' that begin %s", async (when, first) => {
    const here = await onTheChannel();
    const { sos, service, isOpen, stands } = here;
    // In the row that begins before the grant, the call is only started after `first` has silenced
    // the service. In the others it is already out by then.
    if (when !== 'before it is granted') await sos.sosStart();
    first(here);
    // A press that changes nothing for a call already on, and the first start in the row without
    // an answer.
    void sos.sosStart();
    await pass(3);
    for (const other of [ada, ben]) {
      service.tell('ptt-floor-busy', other);
      service.tell('ptt-start-sos', other);
    }
    // Only the silent row holds a callback. For the other two `held` is empty and this does
    // nothing.
    service.held[0]?.({ status: 'granted' });
    service.tell('ptt-floor-busy');
    await pass();
    expect([isOpen(), stands.at(-1)]).toEqual([true, 'live']);
    // The end of somebody else's call must not be taken for the end of this one.
    for (const other of [ada, ben]) service.tell('ptt-end-sos', other);
    expect([isOpen(), stands.at(-1)]).toEqual([true, 'live']);
  });

  it("is asked for again after a break whose first request got lost, also during another's", async () => {
    const { sos, service, isOpen, stands } = await onTheChannel();
    await sos.sosStart();
    service.answers['ptt-start-sos'] = () => silence;
    service.breakConnection();
    await pass(3);
    service.tell('ptt-start-sos', ada);
    // Another's alert comes while the own call waits for its confirmation. It neither closes the
    // microphone nor stops the asking, which succeeds once the service answers again.
    expect([isOpen(), stands.at(-1)]).toEqual([true, 'unconfirmed']);
    delete service.answers['ptt-start-sos'];
    await pass(6);
    expect([isOpen(), stands.at(-1)]).toEqual([true, 'live']);
  });

  it("neither takes the floor back from another's that has cut in on it, nor silences it for a newcomer", async () => {
    const { sos, service, isOpen, stands } = await onTheChannel();
    await sos.sosStart();
    // The service first takes the floor from this caller, and only then does Ada's call come. That
    // is why hers has precedence here, unlike an alert that merely appears beside a call being
    // heard.
    service.tell('ptt-floor-released', { socket_id: 'socket-1' });
    service.tell('ptt-start-sos', ada);
    // Somebody who joins is usually a reason to send the call once more. Here it would take the
    // floor from Ada, so a single request remains until hers is over.
    service.tell('new-participant-joined', { socket_id: 'cora', name: 'Cora' });
    await pass(5);
    expect([isOpen(), stands.at(-1), service.all('ptt-start-sos')]).toEqual([
      false,
      'notHeard',
      [expect.anything()],
    ]);
    service.tell('ptt-end-sos', ada);
    await pass();
    expect(isOpen()).toBe(true);
  });

  it("is not silenced after a break when another's is only told again", async () => {
    const { sos, service, session, isOpen, stands } = await onTheChannel();
    service.tell('ptt-start-sos', ada);
    await sos.sosStart();
    service.breakConnection();
    await pass(5);
    // Ada's call is older than the own one and is only repeated to those who are back from the
    // break. It must not pass for a new one that cuts in.
    service.tell('ptt-start-sos', ada);
    expect([isOpen(), stands.at(-1)]).toEqual([true, 'live']);
    expect(session.stay.state.currentFloorState).toMatchObject({ local: true, name: 'Kim' });
  });

  it("goes on whatever becomes of a colleague's floor", async () => {
    const warned = vi.spyOn(AppNotifications.instance, 'warning');
    const { sos, service, session, isOpen, stands } = await onTheChannel();
    await sos.sosStart();
    // From here on the service reports a colleague's floor in many ways, among them a release with
    // only a name, and a holder who is gone. None of it may close the microphone, change the stand
    // or raise a warning.
    service.tell('user-pushed-ptt-button', ada);
    for (const what of ['busy', 'denied', 'taken', 'released']) service.tell(`ptt-floor-${what}`, ada);
    service.tell('ptt-floor-released', { name: 'Ada' });
    session.stay.floorEvents.applyFloorHolderFromState(ada);
    service.tell('user-released-ptt-button', ada);
    session.stay.floorEvents.applyFloorHolderFromState(undefined);
    await pass();
    expect([isOpen(), stands, warned.mock.calls]).toEqual([true, ['sending', 'live'], []]);
    expect(session.stay.state.currentFloorState).toMatchObject({
      status: 'granted',
      local: true,
      name: 'Kim',
    });
    // Where the floor decides who is heard, it is theirs again, and nobody is cut off for it.
    const asked = service.all('ptt-start-sos').map(({ interrupt_floor }) => interrupt_floor);
    expect(asked).toEqual([true, false]);
  });

  it('is asked for again when the service has closed the microphone', async () => {
    const { sos, service, isOpen, stands } = await onTheChannel();
    await sos.sosStart();
    // The release names this device's own connection, by which it differs from the releases of a
    // colleague. The stand changes in the same instant, before any time has passed.
    service.tell('ptt-floor-released', { socket_id: 'socket-1' });
    expect([isOpen(), stands.at(-1)]).toEqual([false, 'notHeard']);
    await pass(3);
    expect([isOpen(), stands.at(-1)]).toEqual([true, 'live']);
  });

  it('is not called heard again over a microphone that may not open any more', async () => {
    const { sos, service, store, isOpen, stands, asked } = await onTheChannel();
    await sos.sosStart();
    // The right to use the microphone goes while the call is on. Asking for the floor can then no
    // longer make the caller heard, so the stand must not return to `live`.
    await hearOfTheirRights(store, { webrtc_ptt: false });
    service.tell('ptt-floor-released', { socket_id: 'socket-1' });
    await pass(60);
    expect([isOpen(), stands.at(-1)]).toEqual([false, 'notHeard']);
    // At the usual pace of one request in about five seconds, a minute would bring a dozen. The
    // bound makes sure that the service isn't asked on and on for nothing.
    expect(asked().length).toBeLessThan(5);
  });

  it('has its end told again after a break, since others may have missed it in one of theirs', async () => {
    const { sos, service, asked } = await onTheChannel();
    await sos.sosStart();
    await sos.sosEnd();
    service.breakConnection();
    await pass(10);
    expect(asked()).toEqual(['ptt-start-sos', 'ptt-end-sos', 'ptt-end-sos']);
    // Start, end and repeated end: the middle one is skipped, since it is the repetition after the
    // break that has to bear the id of the start.
    const [start, , end] = service.sent.flatMap(([event, what]) => (event.endsWith('-sos') ? [what] : []));
    expect(end?.request_id).toBe(start?.request_id);
  });

  it('has its end told again after the next one, since nobody who came meanwhile has heard it', async () => {
    const { sos, service } = await onTheChannel();
    await sos.sosStart();
    await sos.sosEnd();
    await sos.sosStart();
    // Cora comes during the second call and has heard nothing of the first one's end. Telling her
    // now would be an end in the midst of a call, so it waits.
    service.tell('new-participant-joined', { socket_id: 'cora', name: 'Cora' });
    await pass(4);
    await sos.sosEnd();
    await pass(6);
    const idsOf = (event: string) => service.all(event).map(({ request_id }) => request_id);
    // The second call is sent again for the newcomer under the same id. The Set reduces the
    // requests to one id for each call.
    const [first, second] = new Set(idsOf('ptt-start-sos'));
    expect(idsOf('ptt-end-sos')).toEqual([first, second, first]);
  });

  it('has its end told after the one on their other device to whoever came during that, and only once', async () => {
    const { sos, service, store } = await onTheChannel();
    await store.setStringValue('active_account_id', '7');
    const theirs = { room: 'harbour', name: 'Kim', socket_id: 'computer', request_id: 'sos-9' };
    service.tell('new-participant-joined', { ...theirs, account_id: 7 });
    await sos.sosStart();
    await sos.sosEnd();
    service.tell('ptt-start-sos', theirs);
    // She would be told of the end at once, were there not a call on their other device. An end
    // from the same person could be taken for that one.
    service.tell('new-participant-joined', { socket_id: 'cora', name: 'Cora' });
    await pass(4);
    const [mine, ...before] = service.all('ptt-end-sos');
    expect(before).toEqual([]);
    service.tell('ptt-end-sos', theirs);
    // As the service tells everybody.
    service.tell('ptt-end-sos', mine);
    // The service passes the end on to this device too. That echo must neither suppress the
    // repetition nor cause another, so two ends remain in all.
    await pass(10);
    expect(service.all('ptt-end-sos')).toEqual([mine, mine]);
  });

  it('that is over takes nobody the alert of their other device, which has lost its line', async () => {
    const { sos, service, store } = await onTheChannel();
    await store.setStringValue('active_account_id', '7');
    const phone = { room: 'harbour', name: 'Kim', socket_id: 'phone', request_id: 'sos-9' };
    service.tell('new-participant-joined', { ...phone, account_id: 7 });
    await pass(4);
    await sos.sosStart();
    await sos.sosEnd();
    service.tell('ptt-start-sos', phone);
    service.tell('peer-disconnected', phone);
    service.tell('new-participant-joined', { socket_id: 'cora', name: 'Cora' });
    await pass(4);
    // The phone has no line, but its alert still stands. Repeating the end of the own call for
    // Cora could remove it from her screen, so only the end sent earlier is there.
    expect(service.all('ptt-end-sos')).toHaveLength(1);
    await sos.endTheOneElsewhere();
    expect(service.all('ptt-end-sos')[1]).toMatchObject({ request_id: 'sos-9' });

    // Their phone comes back, and sends its call again.
    service.tell('ptt-end-sos', phone);
    // The same call under a new connection: the id is still `sos-9`, although that id has been
    // ended once. It has to count as being on again.
    const phoneAgain = { ...phone, socket_id: 'phone again' };
    service.tell('new-participant-joined', { ...phoneAgain, account_id: 7 });
    service.tell('ptt-start-sos', phoneAgain);
    const before = service.all('ptt-end-sos').length;
    for (const socket_id of ['dora', 'emil']) {
      service.tell('new-participant-joined', { socket_id, name: socket_id });
      await pass(4);
      // The phone drops out after the first newcomer, so the second comes while its alert is
      // without a device. In neither case may the end of the old call from here be repeated.
      service.tell('peer-disconnected', phoneAgain);
    }
    expect(service.all('ptt-end-sos')).toHaveLength(before);
  });

  it('is told to whoever comes, and so is its end', async () => {
    const { sos, service, asked, stands } = await onTheChannel();
    const somebodyComes = async () => {
      service.tell('new-participant-joined', { socket_id: 'cora', name: 'Cora' });
      await pass(6);
    };
    await sos.sosStart();
    await somebodyComes();
    // The newcomer has to see the alert, but those who are talking keep the floor.
    expect(service.all('ptt-start-sos')[1]).toMatchObject({ interrupt_floor: false });
    await sos.sosEnd();
    await somebodyComes();
    expect(asked()).toEqual(['ptt-start-sos', 'ptt-start-sos', 'ptt-end-sos', 'ptt-end-sos']);
    expect(stands).toEqual(['sending', 'live', 'none']);

    // Another person's record under the name Kim, with a call of its own. The end that is usually
    // repeated for newcomers is held back during it.
    const another = { ...ada, name: 'Kim', socket_id: 'another device of theirs' };
    service.tell('new-participant-joined', another);
    service.tell('ptt-start-sos', another);
    await somebodyComes();
    expect(asked()).toHaveLength(4);
  });

  it.each<[string, 'sosEnd' | 'sosStart', boolean]>([
    ['can be ended when they are back', 'sosEnd', true],
    ['is ended when they are back, if they end it while away', 'sosEnd', false],
    ['goes on when they send it again', 'sosStart', true],
  ])('that stopped because they left %s', async (_what, does, isBack) => {
    const { sos, service, session, store, stands } = await onTheChannel();
    await sos.sosStart();
    session.joining.leaveChannel();
    // Leaving alone is not enough for this state: the stored room has to go too, as it would name
    // the channel to return to.
    await store.removeKey('room_name');
    expect([stands.at(-1), sos.leavesItsAlert]).toEqual(['stopped', true]);
    // In the second row the wish to end comes while no channel is there to be told. It has to be
    // remembered until they are back in the one that has the alert.
    if (!isBack) await sos[does]();
    await session.joining.joinRoom('gate', 'Kim');
    await pass();
    session.joining.leaveChannel();
    await store.removeKey('room_name');
    // The visit to another channel must send nothing of this call, neither its end nor its start:
    // still only the first request exists.
    expect(service.sent.filter(([event]) => event.endsWith('-sos'))).toHaveLength(1);
    await session.joining.joinRoom('harbour', 'Kim');
    await pass(6);
    // They are back where the alert is, so it is no longer left behind, whether or not it has been
    // ended yet.
    expect(sos.leavesItsAlert).toBe(false);
    if (isBack) await sos[does]();
    const [first, ...others] = service.sent.filter(([event]) => event.endsWith('-sos'));
    const event = does === 'sosEnd' ? 'ptt-end-sos' : 'ptt-start-sos';
    // Exactly one more event follows, in the first channel and with the first id. Sending it again
    // thus continues the old call and doesn't begin a second one.
    expect(others).toMatchObject([[event, { room: 'harbour', request_id: first?.[1].request_id }]]);
  });

  it('goes on when the service tells late, and without a name, that the one before has ended', async () => {
    const { sos, service, stands } = await onTheChannel();
    await sos.sosStart();
    await sos.sosEnd();
    const asking = sos.sosStart();
    // This end names no request, and it arrives while the next call is being asked for. Taken for
    // the new one, it would end a call that has only just begun.
    service.tell('ptt-end-sos', { room: 'harbour', name: 'Kim', socket_id: 'socket-1' });
    await asking;
    expect(stands).toEqual(['sending', 'live', 'none', 'sending', 'live']);
  });

  it('ends a whisper: everybody must hear it', async () => {
    const { sos, service, session, isOpen } = await onTheChannel();
    session.stay.whispers.pttWhispering('ada');
    await pass();
    await sos.sosStart();
    expect([session.stay.state.whispering, isOpen()]).toEqual([false, true]);
    // The end of the whisper is told to the service once, so that the voice goes to the whole
    // channel and not only to Ada.
    expect(service.all('ptt-end-whispering')).toHaveLength(1);
    // A new whisper during the call is turned down, otherwise a single touch would hide the caller
    // from the others.
    session.stay.whispers.pttWhispering('ada');
    await pass();
    expect([session.stay.state.whispering, isOpen()]).toEqual([false, true]);
  });

  it('closes the microphone also when somebody else ends it', async () => {
    const { sos, service, isOpen, alerts } = await onTheChannel();
    await sos.sosStart();
    const [kim] = service.all('ptt-start-sos');
    // The connection and the name are right, but the id is that of another call. Only the id
    // decides, so the microphone stays open.
    service.tell('ptt-end-sos', { ...kim, request_id: 'an earlier one' });
    expect(isOpen()).toBe(true);
    service.tell('ptt-end-sos', kim);
    expect([isOpen(), alerts()]).toEqual([false, []]);
  });
});

describe('what the service says to a call for help', () => {
  // The last two columns are the stand of a first call and of one that was out before a break.
  // They differ where the answer is a no: nobody has the first, while the second may still be on
  // the screens.
  it.each<[string, unknown, string, string]>([
    ['that it has trouble', { ok: false, error: 'server_error' }, 'live', 'live'],
    ['that it is not there', { ok: false, reason_code: 'service_unavailable' }, 'live', 'live'],
    ['that it is asked too often', { ok: false, error: 'rate_limited' }, 'live', 'live'],
    [
      'that they must join anew',
      { ok: false, error: 'rejoin_required', rejoin_required: true },
      'live',
      'live',
    ],
    ['that it knows them on another channel', { ok: false, error: 'channel_mismatch' }, 'live', 'live'],
    ['that their admission has aged', { ok: false, error: 'policy_revision_stale' }, 'live', 'live'],
    ['that it has yet to decide', { status: 'pending' }, 'live', 'live'],
    ['nothing', silence, 'live', 'live'],
    ['no', { ok: false, error: 'sos_not_allowed' }, 'notSent', 'stopped'],
    ['no in a word of its own', { ok: false, status: 'not_allowed' }, 'notSent', 'stopped'],
    // That may be somebody else's, unless this one was asked for before.
    ['that one is on', { ok: false, error: 'sos_already_active' }, 'notSent', 'live'],
    ['it by a reason', { status: 'denied', reason_code: 'already_active' }, 'notSent', 'live'],
  ])(
    'once, %s: how a first one stands afterwards, and one after a break',
    async (_what, no, first, later) => {
      for (const [isFirst, becomes] of [
        [true, first],
        [false, later],
      ] as const) {
        const { sos, session, service, stands, asked, isOpen } = await onTheChannel();
        // For the later call the usual grant is used up here, before the scripted answer is set.
        // The count below therefore begins with the request that follows the break.
        if (!isFirst) await sos.sosStart();
        let times = 0;
        // Only one request gets the answer in question, and each later one is granted. Ending at
        // `live` thus proves that the call was asked for again, and `notSent` or `stopped` that
        // the answer was taken as final.
        service.answers['ptt-start-sos'] = () => (++times === 1 ? no : { status: 'granted' });
        if (isFirst) void sos.sosStart();
        else service.breakConnection();
        await pass(20);
        expect([stands.at(-1), isOpen()]).toEqual([becomes, becomes === 'live']);
        // An answer that is no clear refusal must not make the app end the call for the others on
        // its own.
        expect(asked()).not.toContain('ptt-end-sos');
        expect(session.line.displayName).toBe('Kim');
      }
    },
  );

  it.each([{ ok: false, error: 'policy_revision_stale' }, { error: 'channel_mismatch' }])(
    'is a no where three new admissions change nothing: %j',
    async (no) => {
      const { sos, service, stands, asked } = await onTheChannel();
      service.answers['ptt-start-sos'] = () => no;
      void sos.sosStart();
      await pass(120);
      // One request over the first connection and one after each of three new admissions make four
      // of both. The stand is `stopped` and not `notSent`, as these answers don't prove that
      // nobody has the alert.
      expect([stands.at(-1), asked().length, service.connects.length]).toEqual(['stopped', 4, 4]);
    },
  );

  it('is a no that leaves the floor to whoever is heard meanwhile, also for their own SOS, until that is over', async () => {
    const { sos, service, session } = await onTheChannel();
    const holder = () => session.stay.state.currentFloorState.name;
    service.answers['ptt-start-sos'] = () => ({ ok: false, error: 'sos_not_allowed' });
    service.tell('ptt-start-sos', ada);
    await sos.sosStart();
    // Without anybody else on the floor a refusal is shown there as the person's own. Here Ada is
    // being heard, and her name must not give way to it.
    expect(holder()).toBe('Ada');
    service.tell('ptt-end-sos', ada);
    expect(holder()).toBeNull();
  });

  it('to its end is asked for until it comes, and never over the next call', async () => {
    const { sos, service, asked } = await onTheChannel();
    await sos.sosStart();
    service.answers['ptt-end-sos'] = () => ({ ok: false, error: 'server_error' });
    await sos.sosEnd();
    await pass(4);
    await sos.sosStart();
    // From here the end of the first call is still owed. For 30 seconds of the second call it must
    // not be sent, as the service might end the wrong one.
    const before = asked().length;
    await pass(30);
    expect(asked()).toHaveLength(before);
    await sos.sosEnd();
    delete service.answers['ptt-end-sos'];
    await pass(60);
    // The end of the second call fails once more, since the error is lifted only afterwards. Then
    // one end for each of the two calls gets through, which makes three.
    expect(asked().slice(before)).toEqual(['ptt-end-sos', 'ptt-end-sos', 'ptt-end-sos']);
  });

  it('to its end is asked for again once the next one has ended', async () => {
    const { sos, service } = await onTheChannel();
    await sos.sosStart();
    service.answers['ptt-end-sos'] = () => silence;
    void sos.sosEnd();
    // Time for the end to go out and stay unanswered before the next call begins.
    await pass();
    await sos.sosStart();
    await pass(30);
    delete service.answers['ptt-end-sos'];
    await sos.sosEnd();
    await pass(6);
    const idsOf = (event: string) => service.all(event).map(({ request_id }) => request_id);
    const [first, second] = idsOf('ptt-start-sos');
    // The end of the present call goes first, and the one still unconfirmed follows it under its
    // own id.
    expect(idsOf('ptt-end-sos')).toEqual([first, second, first]);
  });

  it.each(['server_error', 'rejoin_required', 'policy_revision_stale'])(
    'to its end counts only as heard without "%s"',
    async (error) => {
      const { sos, service, asked } = await onTheChannel();
      await sos.sosStart();
      service.answers['ptt-end-sos'] = () => ({ ok: false, error });
      await sos.sosEnd();
      delete service.answers['ptt-end-sos'];
      await pass(30);
      // The second end is answered properly, and in the rest of the 30 seconds no third follows.
      expect(asked()).toEqual(['ptt-start-sos', 'ptt-end-sos', 'ptt-end-sos']);
    },
  );
});

it('ends each call for help in its own channel, and never over one that is out there', async () => {
  const { sos, service, session, store, stands, report } = await onTheChannel();
  // Both channels have to allow the call, otherwise the one at the gate would be refused for lack
  // of a right and the test would show nothing about places.
  const permissions = { can_listen: true, can_speak: true, can_send_sos: true };
  const channels = ['harbour', 'gate'].map((id) => ({ channel_id: id, name: id, permissions }));
  await store.setStringValue('customer_channel_cache', JSON.stringify({ policy_revision: 1, channels }));
  const goTo = async (room: string) => {
    session.joining.leaveChannel();
    await store.removeKey('room_name');
    await session.joining.joinRoom(room, 'Kim');
    await pass(1);
  };
  const told = () =>
    service.sent.flatMap(([event, { room }]) =>
      event.endsWith('-sos') ? `${event.slice(4, -4)} ${room}` : [],
    );
  await sos.sosStart();
  await goTo('gate');
  expect(stands.at(-1)).toBe('stopped');
  // This ends the call from harbour while they are at the gate. Nothing is sent there, and harbour
  // learns of it only on their return.
  await sos.sosEnd();
  await sos.sosStart();
  await sos.sosEnd();
  expect(told()).toEqual(['start harbour', 'start gate', 'end gate']);
  await goTo('harbour');
  await pass(5);
  expect(told().slice(3)).toEqual(['end harbour']);

  await sos.sosStart();
  await goTo('gate');
  // The second call at harbour has not been ended by hand. The new one takes its place, so an end
  // is now owed to harbour once they are back.
  await sos.sosStart();
  await goTo('harbour');
  await pass(5);
  // The first one once more, for whoever has missed it.
  expect([stands.at(-1), told().slice(4)]).toEqual([
    'stopped',
    ['start harbour', 'start gate', 'end harbour', 'end harbour'],
  ]);
  const reported = report.mock.calls;
  await sos.sosEnd();
  const idsOf = (type: string) =>
    reported.flatMap(([one]) => (one.type === type ? one.requestId : [])).sort();
  // Each call that was reported as started is reported as ended once. The lists are sorted, since
  // the ends may come in another order than the starts.
  expect(idsOf('end')).toEqual(idsOf('start'));
});

it.each<[string, (here: Here) => unknown]>([
  [
    'the app takes their caller elsewhere',
    async ({ session, store }) => {
      await store.removeKey('room_name');
      // The switch is not the person's wish, unlike leaving the channel, which would stop the
      // call.
      session.joining.closeSocketForSwitch({ isTheirWish: false });
      await admit(store, 'gate');
      await session.connection.connect();
    },
  ],
  ['they are let onto another channel without having left', () => {}],
])('goes on in the next channel when %s', async (_how, move) => {
  const here = await onTheChannel();
  const { sos, service, session, store, stands, isOpen, asked } = here;
  const permissions = { can_listen: true, can_speak: true, can_send_sos: true };
  const channels = ['harbour', 'gate'].map((id) => ({ channel_id: id, name: id, permissions }));
  await store.setStringValue('customer_channel_cache', JSON.stringify({ policy_revision: 1, channels }));
  await sos.sosStart();
  await store.setStringValue('active_channel_id', 'gate');
  await move(here);
  await session.joining.joinRoom('gate', 'Kim');
  await pass(2);
  // The call passes through `unconfirmed` and not `stopped`: it is still meant to go on, and only
  // waits for the next channel to grant it.
  expect([stands, isOpen()]).toEqual([['sending', 'live', 'unconfirmed', 'live'], true]);
  const [first, second] = service.all('ptt-start-sos');
  expect([first?.room, second?.room, asked()]).toEqual([
    'harbour',
    'gate',
    ['ptt-start-sos', 'ptt-start-sos'],
  ]);
  // Although the first request went to another channel, nothing counts as left behind, and no end
  // was sent there either.
  expect(sos.leavesItsAlert).toBe(false);
});

it('reports each call for help and its end, however late the service answers', async () => {
  const { sos, service, report } = await onTheChannel();
  await sos.sosStart();
  // The ends stay unanswered while calls follow each other. The order of the reports has to follow
  // what the person did and not when a request finally runs out.
  service.answers['ptt-end-sos'] = () => silence;
  void sos.sosEnd();
  await pass(6);
  void sos.sosStart();
  await pass(6);
  void sos.sosEnd();
  await pass(11);
  const [first, second] = new Set(service.all('ptt-start-sos').map(({ request_id }) => request_id));
  expect(report.mock.calls).toMatchObject([
    [{ type: 'start', requestId: first }],
    [{ type: 'end', requestId: first }],
    [{ type: 'start', requestId: second }],
    [{ type: 'end', requestId: second }],
  ]);
});

it('has the end reported for whoever is in force by then, also over a dead line', async () => {
  const { sos, service, hooks, report } = await onTheChannel();
  service.tell('ptt-start-sos', ada);
  await sos.sosStart();
  const isAsked = vi.spyOn(hooks, 'reportSosEvent');
  service.answers['ptt-end-sos'] = () => silence;
  void sos.sosEnd();
  // The hook is called in the same moment as the end, before the service could answer. The status
  // it reports, `timeout`, is known only when the request has run out.
  expect(isAsked).toHaveBeenCalledOnce();
  await pass(11);
  expect(report.mock.lastCall).toMatchObject([{ type: 'end', signalingStatus: 'timeout' }]);
});

/** The app is started anew, and finds what the last run has stored. */
function runAgain({ store, hooks, liveState, connectivity, service }: Here) {
  // Only the store, the hooks and the surroundings are shared. Events and session are new, so
  // whatever the second run knows of the call must have come from the store.
  const events = new SessionEvents();
  const { openSocket } = service;
  const { sos } = new VoiceSession(store, events, { hooks, liveState, openSocket, connectivity });
  const heard: string[] = [];
  // Subscribed before the session starts, so that no stand is missed which it takes up from the
  // store.
  events.ownSos.subscribe(({ kind }) => heard.push(kind));
  sos.start();
  sos.takeUp('kim');
  return { sos, heard };
}

describe('the next run of the app', () => {
  const noLine = async ({ service }: Here) => {
    service.refuses = () => silence;
    service.breakConnection();
  };

  // The number is how many seconds pass until the next run, followed by the stand it finds and the
  // stand that remains once the account has left. A countdown of 10 seconds that is found after
  // 300 still counts as running. After 900 it is some 890 seconds late, and is given up as
  // `notSent`.
  it.each<[string, (here: Here) => unknown, number, string, string]>([
    ['counting', ({ sos }) => sos.countDown(10), 5, 'counting', 'notSent'],
    ['counting until lately', ({ sos }) => sos.countDown(10), 300, 'counting', 'notSent'],
    ['counting long ago', ({ sos }) => sos.countDown(10), 900, 'notSent', 'notSent'],
    ['waiting', (here) => noLine(here).then(() => void here.sos.sosStart()), 20, 'sending', 'notSent'],
    ['out', ({ sos }) => sos.sosStart(), 1, 'unconfirmed', 'stopped'],
    [
      'stopped',
      ({ sos, session }) => sos.sosStart().then(() => session.joining.leaveChannel()),
      1,
      'stopped',
      'stopped',
    ],
    ['ended', ({ sos }) => sos.sosStart().then(() => sos.sosEnd()), 1, 'none', 'none'],
  ])(
    'finds one that was %s, and another account only that it has ended',
    async (_how, begin, later, becomes, left) => {
      const here = await onTheChannel();
      await begin(here);
      await pass();
      vi.setSystemTime(Date.now() + later * 1000);
      const next = runAgain(here);
      expect(next.heard.at(-1)).toBe(becomes);
      next.sos.accountLeft();
      // Leaving the account may bring the stand back to `none`, so the last one before that is
      // compared. A call that never went out is left as `notSent`, and one that did as `stopped`.
      expect(next.heard.findLast((kind) => kind !== 'none') ?? 'none').toBe(left);
      // Nothing sends itself when they are back, and they have yet to read that it didn't.
      expect(runAgain(here).heard.at(-1)).toBe(left);
    },
  );
});

it.each([
  ['old', 15, { webrtc_ptt: true, sos: false }, 'live'],
  ['missing', 0, {}, 'live'],
  ['a clear no', 0, { webrtc_ptt: true, sos: false }, 'notSent'],
])(
  'goes out and is heard unless its refusal is certain: what is known of their rights is %s',
  async (...known) => {
    // The same refusal of SOS leads to opposite results by its age. After 15 days it is too old to
    // keep somebody from calling for help, while one heard just now is final. Rights that are
    // missing count as no refusal.
    const [_what, daysAgo, feature_flags, becomes] = known;
    const { sos, store, stands, isOpen } = await onTheChannel();
    await hearOfTheirRights(store, feature_flags, daysAgo);
    await sos.sosStart();
    expect([stands.at(-1), isOpen()]).toEqual([becomes, becomes === 'live']);
  },
);

// The blank list counts as missing, since the stored value is trimmed before it is looked at. A
// readable list without this channel gives the other reason, `unknown`.
it.each([
  ['missing', ' '],
  ['malformed', '{"channels"'],
  ['unknown', '{"policy_revision":1,"channels":[]}'],
])('takes no call for help on a channel whose policy is %s', async (what, list) => {
  const { sos, store, asked, hooks } = await onTheChannel();
  await store.setStringValue('customer_channel_cache', list);
  await sos.sosStart();
  expect(asked()).toEqual([]);
  // The refusal is recorded with its reason, which is put together from the first column:
  // `missing` becomes `missing_channel_policy`.
  expect(hooks.recordAction).toHaveBeenLastCalledWith(
    expect.objectContaining({ category: 'sos', outcome: 'denied', reasonCode: `${what}_channel_policy` }),
  );
});
