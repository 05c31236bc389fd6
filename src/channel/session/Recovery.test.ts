/*
 * Breaks the connection of a session on a channel, or has the service refuse something, and
 * follows the way back in seconds of test time. The service in the test records connection
 * attempts and join requests, and both counts include the one from the setup, so 1 means that
 * nothing was made anew. Many checks are about the pace: a rejoin has to come soon after a loss,
 * but a server that keeps refusing must not be pressed.
 */
import { describe, expect, it, vi } from 'vitest';
import { LastAnswers } from '../../account/requests/LastAnswers.ts';
import { pause } from '../../network/pause.ts';
import { refuse } from './Admission.ts';
import { admissionToken, admit, sessionOnAChannel, silence } from './SessionInTest.fixture.ts';
import { timeInTest } from './timeInTest.fixture.ts';

const pass = timeInTest();

async function onTheChannel() {
  const all = await sessionOnAChannel();
  const { store, service } = all;
  expect(store.getStringValue('room_name')).toBe('harbour');
  return { ...all, joins: () => service.all('ptt-join-request').length };
}

it('tries again after 1, 2, 4, 8, 15 and 30 seconds, and from the start after a success', async () => {
  const { service, session, traced } = await onTheChannel();
  service.refuses = () => new Error('websocket error');
  service.breakConnection();
  let last = Date.now();
  await pass(61);
  // The first connect belongs to the setup. The six waits add up to 60 seconds, so 61 are enough
  // to see them all.
  const gaps = service.connects.slice(1).map(({ at }) => {
    const gap = (at - last) / 1000;
    last = at;
    return gap;
  });
  expect(gaps).toEqual([1, 2, 4, 8, 15, 30]);

  service.refuses = () => undefined;
  await pass(30);
  expect(session.stay.state.currentRoom).toBe('harbour');
  service.breakConnection();
  expect(session.stay.state.currentRoom).toBeNull();
  // One second is the first wait again, where a row that simply went on would have needed 30.
  await pass(1.1);
  expect(session.stay.state.currentRoom).toBe('harbour');
  expect(JSON.stringify(traced)).not.toContain(admissionToken);
});

it('makes everything anew when the channel has been missing for a minute', async () => {
  const { service, traced, joins } = await onTheChannel();
  // The connection is made, but the join never gets its answer, so the person has a line and no
  // channel.
  service.answers['ptt-join-request'] = () => silence;
  service.breakConnection();
  await pass(200);
  expect(traced).toContainEqual(expect.objectContaining({ what: 'session.rebuilt_from_scratch' }));
  expect(service.connects.length).toBeGreaterThan(2);
  expect(joins()).toBeGreaterThan(3);
});

it('gets a fresh admission for the channel that it comes back to, whichever is chosen by now', async () => {
  const { service, store, session, requestAdmission } = await onTheChannel();
  // The chosen channel and the wanted one now differ, and the stored admission has expired, so a
  // new one has to be requested. It must name the channel that is being rejoined.
  await store.setStringValue('active_channel_id', 'kitchen');
  await store.setSecureStringValue('rtc_admission_expires_at', '2020-01-01T00:00:00Z');
  service.breakConnection();
  await pass(2);
  expect(requestAdmission.mock.calls).toEqual([['harbour']]);
  expect(session.stay.state.currentRoom).toBe('harbour');
});

describe('a refused rejoin', () => {
  it('is the last when nothing can change it', async () => {
    const { service, session, requestAdmission } = await onTheChannel();
    const refused = vi.fn();
    session.owner.onRejoinRefused = refused;
    requestAdmission.mockImplementation(async () => refuse('customer_account_disabled'));
    service.breakConnection();
    await pass(1.1);
    expect(refused.mock.calls).toMatchObject([[{ code: 'customer_account_disabled' }]]);
  });

  it('is followed by others when it only takes time', async () => {
    const { service, session, requestAdmission } = await onTheChannel();
    session.owner.onRejoinRefused = vi.fn();
    // Only the first request fails. With waits of 1 and 2 seconds, the second attempt comes after
    // 3 and is let in.
    requestAdmission.mockImplementationOnce(async () => refuse('timeout'));
    service.breakConnection();
    await pass(4);
    expect(session.owner.onRejoinRefused).not.toHaveBeenCalled();
    expect(session.stay.state.currentRoom).toBe('harbour');
  });

  it.each(['channel_denied', 'channel_disabled'])(
    'takes whoever calls for help to another channel, if there is one, and is followed by others: %s',
    async (code) => {
      const { service, session, requestAdmission } = await onTheChannel();
      const keptOut = vi.fn();
      session.owner.onSosKeptOut = keptOut;
      requestAdmission.mockImplementation(async () => refuse(code));
      service.breakConnection();
      await pass(4);
      expect(keptOut).not.toHaveBeenCalled();
      // From here on, the same refusals may lead to another channel. More than one call within the
      // minute shows that the attempts go on.
      session.events.ownSos.next({ kind: 'unconfirmed' });
      await pass(60);
      expect(keptOut.mock.calls.length).toBeGreaterThan(1);
    },
  );

  it("is nobody's when the person has left meanwhile", async () => {
    const { service, session, store, requestAdmission } = await onTheChannel();
    session.owner.onRejoinRefused = vi.fn();
    requestAdmission.mockImplementation(async () => {
      // The attempt starts after 1 second and its refusal comes at about 6, when the person has
      // already left the channel.
      await new Promise((answer) => setTimeout(answer, 5000));
      refuse('customer_account_disabled');
    });
    service.breakConnection();
    await pass(1.1);
    await store.removeKey('room_name');
    session.joining.leaveChannel();
    await pass(60);
    expect(session.owner.onRejoinRefused).not.toHaveBeenCalled();
    expect(service.connects).toHaveLength(1);
  });
});

it('gives an admission for another channel back for the right one, and joins with it', async () => {
  const { service, session, events, requestAdmission, joins } = await onTheChannel();
  const floors: string[] = [];
  events.floorControl.subscribe(({ reasonCode }) => floors.push(String(reasonCode)));
  // The mismatch clears the stored admission and drops the connection, so the way back takes a
  // second connection and a second join, both for the same channel.
  service.tell('ptt-error', { code: 'channel_mismatch' });
  await pass(2);
  expect(requestAdmission.mock.calls).toEqual([['harbour']]);
  expect(service.connects).toHaveLength(2);
  expect(joins()).toBe(2);
  expect(session.stay.state.currentRoom).toBe('harbour');
});

it('does not press a server whose admissions never fit', async () => {
  const { service, joins } = await onTheChannel();
  service.answers['ptt-join-request'] = () => ({ error: 'channel_mismatch' });
  service.breakConnection();
  // Starting over after each mismatch would mean an attempt about every second, nearly 60 in this
  // time.
  await pass(59);
  expect(joins()).toBeLessThan(8);
});

it('does not press a service that is slow to let people in, and breaks then', async () => {
  const { service } = await onTheChannel();
  service.answers['ptt-join-request'] = () => silence;
  service.refuses = () => {
    // Taken now, because a later attempt may have brought another socket by the time the timers
    // run.
    const socket = service.sockets.at(-1);
    setTimeout(() => socket?.isLetIn(), 12_000);
    setTimeout(() => socket?.connected && service.breakConnection(), 15_000);
    return silence;
  };
  service.breakConnection();
  await pass(600);
  // If being let in were enough to start over, an attempt would follow every 16 seconds or so, 15
  // until the break and 1 of waiting, which makes about 37.
  expect(service.connects.length).toBeLessThan(25);
});

it('goes on as usual when attempts end that others have long taken the place of', async () => {
  const { store, service, session, requestAdmission } = await onTheChannel();
  // On a dead line, all of them wait for the same answer.
  const isBackAt = Date.now() + 75_000;
  requestAdmission.mockImplementation(async (channel) => {
    // The wait shrinks by the time that has gone by: a request after 3 seconds waits 72, so that
    // old and new ones all end at 75.
    await pause(isBackAt - Date.now());
    await admit(store, channel);
  });
  service.refuses = () => new Error('websocket error');
  service.breakConnection();
  await pass(76);
  service.refuses = () => undefined;
  await pass(16);
  expect(session.stay.state.currentRoom).toBe('harbour');
});

it('makes a new producer when the service has none, and stays away from a channel that was left', async () => {
  const { service, session, store, joins } = await onTheChannel();
  const live = vi.spyOn(session.stay.microphone, 'producerIsLive', 'get').mockReturnValue(true);
  const drop = vi.spyOn(session.stay.microphone, 'dropCapture').mockImplementation(() => live.mockReset());
  const produce = vi.spyOn(session.stay.microphone, 'produceAudio').mockResolvedValue();
  service.tell('ptt-error', { code: 'no_stream', rejoin_required: true });
  expect([drop.mock.calls.length, produce.mock.calls.length]).toEqual([1, 1]);

  session.joining.leaveChannel();
  await store.removeKey('room_name');
  service.tell('ptt-error', { code: 'no_stream', rejoin_required: true });
  service.tell('ptt-error', { code: 'channel_mismatch', asked_room: 'harbour' });
  // Once the channel is left, neither refusal may bring a producer, a join or a connection: each
  // count stays where it was.
  await pass(60);
  expect([produce.mock.calls.length, joins(), service.connects.length]).toEqual([1, 1, 1]);
});

it('tells the others again that the person is muted, however long the way back takes', async () => {
  const { service, session } = await onTheChannel();
  session.line.isMute = true;
  const { 'ptt-join-request': join } = service.answers;
  service.answers['ptt-join-request'] = (payload) => {
    // The request is answered at once, but the join itself completes 5 seconds later. With 1
    // second before the attempt that is second 6, and the others are told 2 seconds after it, at
    // 8: not yet at 5, but by 10.
    setTimeout(() => join?.(payload), 5000);
    return { ok: true };
  };
  service.breakConnection();
  await pass(5);
  expect(service.all('ptt-speaker-status')).toEqual([]);
  await pass(5);
  expect(service.all('ptt-speaker-status')).toEqual([expect.objectContaining({ status: true })]);
});

it('joins again when the service has lost the sound, but not twice within five seconds', async () => {
  const { service, joins } = await onTheChannel();
  service.tell('ptt-error', { code: 'not_here', rejoin_required: true });
  await pass(3);
  // Three seconds after the first rejoin, 2 of the 5 are still to go, so this one is ignored. The
  // next comes at 6 and is followed.
  service.tell('ptt-error', { code: 'not_here', rejoin_required: true });
  await pass(1);
  expect(joins()).toBe(2);
  await pass(2);
  service.tell('ptt-error', { code: 'not_here', rejoin_required: true });
  await pass(1);
  expect(joins()).toBe(3);
  expect(service.connects).toHaveLength(1);
});

it('makes the connection anew at once on another network, and once for several changes in a row', async () => {
  const { service, connectivity, session, liveState, joins } = await onTheChannel();
  connectivity.next('wifi');
  expect(service.connects).toHaveLength(1);
  // Losing the network starts nothing by itself. The change to 'mobile' has the connection made
  // anew, and 'wifi' finds that attempt already on its way.
  connectivity.next('none');
  connectivity.next('mobile');
  connectivity.next('wifi');
  await pass(0.5);
  expect(service.connects).toHaveLength(2);
  expect(joins()).toBe(2);
  expect(session.stay.state.currentRoom).toBe('harbour');
  expect(liveState.refillNeeded).toHaveBeenLastCalledWith('connection-returned');
});

it('brings a call back as soon as the server answers again after a dead spot, and disturbs no attempt on a slow line', async () => {
  const { service, session } = await onTheChannel();
  const answers = LastAnswers.of(null);
  const attemptsOnAnAnswer = async () => {
    const { length } = service.connects;
    answers.oneCame();
    await pass(0.2);
    return service.connects.length - length;
  };
  await attemptsOnAnAnswer();
  service.refuses = () => silence;
  service.breakConnection();
  // With the 0.2 seconds from before, the silence is longer than 15 seconds, but this is a channel
  // and no call.
  await pass(16);
  // A channel's attempt may have waited for that very answer.
  expect(await attemptsOnAnAnswer()).toBe(0);

  vi.spyOn(session.line, 'isCallSession', 'get').mockReturnValue(true);
  // Now it is a call, but 14.2 seconds of silence may be a server that is only slow.
  await pass(14);
  expect(await attemptsOnAnAnswer()).toBe(0);
  await pass(20);
  service.refuses = () => undefined;
  expect(await attemptsOnAnAnswer()).toBe(1);
  expect(session.line.isConnected).toBe(true);
  // The silence is long enough again, but the call has its line, so there is nothing to bring
  // back.
  await pass(20);
  expect(await attemptsOnAnAnswer()).toBe(0);
});

it('only asks how the channel stands when the person comes back and nothing was lost', async () => {
  const { session, service, joins } = await onTheChannel();
  const sync = vi.spyOn(session.stay.sync, 'syncChannelState');
  await session.stay.rebuilding.ensureChannelSession();
  expect(sync.mock.calls).toEqual([['resumed']]);
  expect(joins()).toBe(1);

  // Without a connection, the same method takes its other way and schedules a rejoin, 1 second
  // off.
  service.breakConnection();
  await session.stay.rebuilding.ensureChannelSession();
  await pass(1.1);
  expect(joins()).toBe(2);
});
