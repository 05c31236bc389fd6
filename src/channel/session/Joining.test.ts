/*
 * Runs whole sessions against a service played by the fixture, and moves time on by hand with
 * `pass`. The acknowledgement of a join and the answer that lets the person in are two separate
 * things here: `service.answers` decides the first, `service.letIn` sends the second. The tests
 * lose, delay, repeat or refuse either of them, and then look at the requests made, the phase
 * reached and the room recorded.
 */
import { describe, expect, it, vi } from 'vitest';
import { sessionInTest, silence } from './SessionInTest.fixture.ts';
import { timeInTest } from './timeInTest.fixture.ts';

/**
 * Counts in seconds: `pass(1.1)` goes just beyond a retry that is due after one second.
 */
const pass = timeInTest();

/**
 * The connection stands, but no channel has been asked for yet. `joins` lists the rooms of all
 * join requests in order, so its length tells how often the service was asked.
 */
async function connected() {
  const all = await sessionInTest();
  const { service, session } = all;
  await session.connection.connect();
  return {
    ...all,
    join: (room = 'harbour') => session.joining.joinRoom(room, 'Kim'),
    joins: () => service.all('ptt-join-request').map(({ room }) => room),
  };
}

/** From now on the service waits before it lets anybody in, until the returned function is called. */
function holdTheDoor({ service }: Awaited<ReturnType<typeof connected>>) {
  // This acknowledges the request and no more. The set-up begins only when the returned function
  // sends the answer.
  service.answers['ptt-join-request'] = () => ({ ok: true });
  return (room = 'harbour', more: object = {}) => service.letIn(room, more);
}

it('builds the session step by step from the answer', async () => {
  const { session, store, service, events, traced, hooks, join } = await connected();
  const heard: string[] = [];
  events.joinedRoom.subscribe(() => heard.push('joined'));
  events.participantsUpdates.subscribe((all) => heard.push(all.map(({ name }) => name).join()));
  events.handStatusEvents.subscribe(({ message }) => heard.push(`${message.name} raised a hand`));
  const consume = vi.spyOn(session.stay.speakers, 'consume');
  service.answers['ptt-join-request'] = () => {
    const ada = { socket_id: 'ada', name: 'Ada', hand_raised: true };
    const voice = { producer: 'voice-1', socket_id: 'ada' };
    const more = { existingPeers: [ada], existingProducers: [voice], my_priority: 305 };
    // Deferred, so that the handler has returned its acknowledgement before the answer is sent.
    queueMicrotask(() => service.letIn('harbour', { ...more, floor_holder: ada }));
    return { ok: true };
  };
  await join();
  await pass(1);

  // The members and their raised hands are told before the first wait of the set-up, `joined` only
  // once the transports are built and the room is recorded.
  expect(heard).toEqual(['Ada', 'Ada raised a hand', 'joined']);
  expect(consume.mock.calls).toEqual([['voice-1']]);
  // Somebody else holds the floor, so it is busy. The 305 is there because `my_priority` is read
  // before the floor state is emitted.
  expect(session.stay.state.currentFloorState).toMatchObject({
    status: 'busy',
    name: 'Ada',
    holderSocketId: 'ada',
    myPriority: 305,
  });
  expect(store.getStringValue('room_name')).toBe('harbour');
  expect(store.getStringValue('socket_id')).toBe('socket-1');
  expect(hooks.recordAction).toHaveBeenCalledWith(
    expect.objectContaining({ category: 'pttJoin', outcome: 'succeeded' }),
  );
  expect(traced.map(({ what }) => what).filter((what) => /^join/.test(String(what)))).toEqual([
    'join.accepted',
    'join.transports_built',
    'join.room_recorded',
    'join.announced',
    'join.listening_started',
    'join.audio_route_set',
    'join.microphone_permission',
    'join.transports_up',
    'join.setup_finished',
    'join.completed',
  ]);
});

// The second and third presses find the attempt under way and return. The last one comes when the
// session stands, and is stopped by the room that is already recorded.
it('asks once for a channel, however often the person presses', async () => {
  const all = await connected();
  const { join, joins } = all;
  const letIn = holdTheDoor(all);
  void join();
  await join();
  await join();
  letIn();
  await pass(1);
  await join();
  expect(joins()).toEqual(['harbour']);
});

describe('an acknowledgement', () => {
  it('may get lost when the answer comes', async () => {
    // The request runs out without an acknowledgement, but by then the phase has left
    // `admissionPending`. `joinRoom` takes that as success and does not ask again.
    const { service, session, join, joins } = await connected();
    service.answers['ptt-join-request'] = ({ room }) => {
      queueMicrotask(() => service.letIn(room));
      return silence;
    };
    void join();
    await pass(60);
    expect(session.stay.lifecycle.phase).toBe('ready');
    expect(joins()).toEqual(['harbour']);
  });

  // The middle column is the outcome recorded for the first request, the last one the number of
  // requests until the session stands. `false` is read as `{ ok: false }`; a bare text is no
  // object and counts as no answer.
  it.each<[answer: unknown, outcome: string, asked: number]>([
    [true, 'succeeded', 1],
    [false, 'denied', 2],
    // It may be a refusal, and nobody else would ask again.
    ['server_error', 'denied', 2],
  ])('may be just %j', async (answer, outcome, asked) => {
    const { service, session, hooks, join, joins } = await connected();
    // Half a second later, so that `joinRoom` judges the acknowledgement while the phase is still
    // `admissionPending`. An earlier answer would count as success whatever was acknowledged.
    const letIn = () => void setTimeout(() => service.letIn('harbour'), 500);
    service.answers['ptt-join-request'] = () => {
      // The request being answered is already in the list, so more than one means that this is the
      // second.
      if (answer === true || joins().length > 1) letIn();
      return joins().length > 1 ? { ok: true } : answer;
    };
    await join();
    // Looked at before any time passes, so that only the first request can have left a record.
    expect(hooks.recordAction.mock.calls).toMatchObject([[{ outcome }]]);
    await pass(60);
    expect([joins().length, session.stay.lifecycle.phase]).toEqual([asked, 'ready']);
  });

  it('that was still awaited when the connection broke is missed by nobody', async () => {
    const { service, session, hooks, join, joins } = await connected();
    const { 'ptt-join-request': usual } = service.answers;
    service.answers['ptt-join-request'] = () => silence;
    void join();
    await pass(1);
    // Restored before the break, so that the join after the reconnect is answered. The first
    // request belongs to an older attempt by then, and its end records nothing: hence a single
    // record below.
    if (usual) service.answers['ptt-join-request'] = usual;
    service.breakConnection();
    await pass(60);
    expect(joins()).toEqual(['harbour', 'harbour']);
    expect(session.stay.lifecycle.phase).toBe('ready');
    expect(hooks.recordAction).toHaveBeenCalledOnce();
  });

  it('that is missing together with the answer leads to another request; late and twice, it does no harm', async () => {
    const { service, session, join, joins } = await connected();
    const { 'ptt-join-request': usual } = service.answers;
    service.answers['ptt-join-request'] = () => silence;
    void join();
    await pass(10);
    expect(session.stay.lifecycle.phase).toBe('failed');
    if (usual) service.answers['ptt-join-request'] = usual;
    await pass(1.1);
    // Each held acknowledgement is given twice, long after its request ran out. Taken seriously,
    // `channel_mismatch` would lead to another admission and another connection; the single
    // connect below shows that it did not.
    for (const acknowledge of [...service.held, ...service.held]) acknowledge({ error: 'channel_mismatch' });
    await pass(60);
    expect(joins()).toEqual(['harbour', 'harbour']);
    expect(session.stay.lifecycle.phase).toBe('ready');
    expect(service.connects).toHaveLength(1);
  });
});

// `server_error` is not about the admission, so the connection is kept, the attempt fails and
// recovery asks again. The only record at that point is the denial.
it('asks again a second after the service has refused, and takes no refusal for a success', async () => {
  const { service, session, hooks, join, joins } = await connected();
  const { 'ptt-join-request': usual } = service.answers;
  service.answers['ptt-join-request'] = () => ({ ok: false, error: 'server_error' });
  await join();
  expect(hooks.recordAction.mock.calls).toMatchObject([
    [{ category: 'pttDenied', reasonCode: 'ptt_join_ack_failed' }],
  ]);
  if (usual) service.answers['ptt-join-request'] = usual;
  await pass(1.1);
  expect([joins(), session.stay.lifecycle.phase]).toEqual([['harbour', 'harbour'], 'ready']);
});

it('gets another admission where the service refuses the join for the one that it has', async () => {
  const { service, session, join } = await connected();
  const { 'ptt-join-request': usual } = service.answers;
  // Refuses for as long as the first connection is the only one. Asking again over it could never
  // succeed, so the test passes only if the session connects anew.
  service.answers['ptt-join-request'] = (asked) =>
    service.connects.length > 1 ? usual?.(asked) : { ok: false, error: 'policy_revision_stale' };
  await join();
  await pass(3);
  expect(session.stay.state.currentRoom).toBe('harbour');
});

it('comes back to a channel when another one was refused, and goes to that with the admission for it', async () => {
  const { service, session, store, requestAdmission, join, joins } = await connected();
  await join();
  await pass(1);

  // The organisation gives no admission for the kitchen, so that nobody even connects for it.
  session.joining.closeSocketForSwitch();
  await store.removeKey('room_name');
  await session.connection.connect();
  await join();
  await pass(1);
  expect(joins()).toEqual(['harbour', 'harbour']);
  expect(session.stay.state.currentRoom).toBe('harbour');

  // The connection is good for the harbour only. The service says so, and the app gets what the kitchen needs.
  service.answers['ptt-join-request'] = ({ room }) => {
    // The first connection came from `connected`, the second from the `connect` above. The
    // mismatch therefore lasts until a third one is made, with the admission for the kitchen.
    if (service.connects.length === 2) return { error: 'channel_mismatch' };
    queueMicrotask(() => service.letIn(room));
    return { ok: true };
  };
  session.joining.leaveChannel();
  await store.removeKey('room_name');
  await join('kitchen');
  await pass(3);
  expect(requestAdmission).toHaveBeenLastCalledWith('kitchen');
  expect(session.stay.state.currentRoom).toBe('kitchen');
});

describe('an answer that comes too late', () => {
  it('puts nobody on a channel that they have left, not even half-way', async () => {
    const all = await connected();
    const { session, store, service, join } = all;
    const letIn = holdTheDoor(all);
    await join();
    session.joining.leaveChannel();
    // Counted after leaving, so that the one further message below can only come from the late
    // answer.
    const told = service.all('ptt-leave-channel').length;
    letIn();
    await pass(1);
    expect(session.stay.state.currentRoom).toBeNull();
    // Else the others would go on seeing them there.
    expect(service.all('ptt-leave-channel')).toHaveLength(told + 1);

    // Now the person leaves right after the answer, with no time passed in between. The long
    // `pass` gives a mistaken rejoin the time to show itself.
    await join();
    letIn();
    session.joining.leaveChannel();
    await pass(60);
    expect(session.stay.state.currentRoom).toBeNull();
    expect(store.getStringValue('room_name')).toBeNull();

    // Having left twice must not spoil the next join: an answer that is wanted again is taken as
    // usual.
    await join();
    letIn();
    await pass(1);
    expect(session.stay.state.currentRoom).toBe('harbour');
  });

  it('gives way to a newer one', async () => {
    const all = await connected();
    const { session, events, traced, join } = all;
    const joined = vi.fn();
    events.joinedRoom.subscribe(joined);
    const letIn = holdTheDoor(all);
    await join();
    letIn();
    // The first answer has moved the phase on from `admissionPending`, so this one begins a new
    // attempt. The first then stops at its next check, before it tells `joinedRoom`, and leaves
    // the one `join.abandoned`. The single participant comes from this list.
    letIn('harbour', { existingPeers: [{ socket_id: 'ada', name: 'Ada' }] });
    await pass(1);
    expect(joined).toHaveBeenCalledOnce();
    expect(session.stay.state.participants).toHaveLength(1);
    expect(traced.filter(({ what }) => what === 'join.abandoned')).toHaveLength(1);
  });
});

it('tries again when the sound could not be set up', async () => {
  const { session, join, joins } = await connected();
  // Fails once only. The error is none of the set-up's own reasons and the attempt is still
  // current, so a rejoin is scheduled, and that one finds the real method again.
  vi.spyOn(session.stay.media, 'createSendTransport').mockRejectedValueOnce(new Error('no DTLS'));
  await join();
  await pass(3);
  expect(joins()).toEqual(['harbour', 'harbour']);
  expect(session.stay.lifecycle.phase).toBe('ready');
});

it('leaves alone what belongs to the talk channel while it serves a call', async () => {
  const { session, store, service } = await sessionInTest();
  // Stands for a channel from before the call. It must still be there at the end, though the call
  // has a room of its own.
  await store.setStringValue('room_name', 'harbour');
  // The spaces around the token and the slash at the end are there on purpose: the service must
  // see neither.
  session.admission.useCallAdmission(' call-token ', 'wss://calls.example:7443/rtc/signaling/');
  await session.connection.connect();
  await session.joining.joinRoom('call-17', 'Kim');
  await pass(1);
  expect(service.connects).toMatchObject([
    { address: 'wss://calls.example:7443/rtc/signaling', token: 'call-token' },
  ]);
  expect(session.stay.state.currentRoom).toBe('call-17');
  expect(store.getStringValue('room_name')).toBe('harbour');
  expect(store.getStringValue('socket_id')).toBeNull();
});

it('raises a hand again after a break, but on no other channel, and none that was lowered', async () => {
  const { session, service, events, join, store } = await connected();
  await join();
  await pass(1);
  const hands = () => service.all('ptt-hand-status').map(({ socket_id, status }) => [socket_id, status]);
  const shown: unknown[] = [];
  events.handStatusEvents.subscribe(({ message }) => shown.push([message.socketId, message.status]));
  // Each new connection gets the next socket id, so the first return is as `socket-2` and the
  // second as `socket-3`.
  const comeBack = async () => {
    service.breakConnection();
    await pass(15);
  };
  session.stay.messages.handleStatus('harbour', 'Kim', 'socket-1', true);
  await comeBack();
  // The service hears of the hand twice, under the old id and the new one. The listeners here are
  // told only of the second, which the person did not raise by pressing.
  expect([hands(), shown]).toEqual([
    [
      ['socket-1', true],
      ['socket-2', true],
    ],
    [['socket-2', true]],
  ]);
  expect(store.getStringValue('socket_id')).toBe('socket-2');
  session.stay.messages.handleStatus('harbour', 'Kim', 'socket-2', false);
  await comeBack();
  session.stay.messages.handleStatus('harbour', 'Kim', 'socket-3', true);
  session.joining.leaveChannel();
  await session.connection.connect();
  await join();
  await pass(1);
  // Raised as `socket-1`, again as `socket-2`, lowered as `socket-2`, raised as `socket-3`. The
  // return with a lowered hand adds nothing, nor does joining again after leaving.
  expect(hands()).toHaveLength(4);
});
