/*
 * Plays the voice service's messages about the floor to a session that has joined, and checks
 * which floor is shown, whether the microphone stays open and what the person is warned of.
 * Messages go in through service.tell and take effect at once, while the tests of a sync call
 * applyFloorHolderFromState themselves. This person is Kim on socket-1, and floor_generation
 * decides whether news of a talk is too old. The last table tries that rule alone.
 */
import { expect, it, vi } from 'vitest';
import '../../ui/texts/homeTexts.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { acceptedFloorGeneration } from './FloorEvents.ts';
import { voiceInTest, voiceSession } from './VoiceInTest.fixture.ts';

voiceInTest();

const ada = { room: 'harbour', name: 'Ada', socket_id: 'ada', priority: 305, floor_generation: 7 };

/**
 * speak is granted talk number 5, so that a test can send 4 as old news and 6 or 7 as a newer
 * talk. floor is a function because a state read once would go stale with the next message.
 */
async function onTheChannel() {
  const all = await voiceSession();
  const { session, service, events } = all;
  await all.join();
  const heard: string[] = [];
  events.pushPtt.subscribe(({ name }) => heard.push(`${name} speaks`));
  events.releasePtt.subscribe(({ name }) => heard.push(`${name} stops`));
  return {
    ...all,
    heard,
    floor: () => session.stay.state.currentFloorState,
    speak: async () => {
      service.answers['user-pushed-ptt-button'] = () => ({ status: 'granted', floor_generation: 5 });
      await session.stay.floor.push('', '');
    },
  };
}

it('tells who speaks, and takes no news of an older talk or another channel', async () => {
  const { service, floor, heard } = await onTheChannel();
  service.tell('user-pushed-ptt-button', ada);
  expect(floor()).toMatchObject({ status: 'granted', local: false, name: 'Ada', holderPriority: 305 });
  service.tell('user-released-ptt-button', { ...ada, floor_generation: 6 });
  service.tell('ptt-floor-granted', { ...ada, name: 'Bo', socket_id: 'bo', floor_generation: 6 });
  expect(floor().name).toBe('Ada');
  // The room has to be looked at before the number. If the kitchen's 99 were remembered, the real
  // release below with number 7 would count as old, and Ada would be shown as speaking on.
  for (const event of ['user-released-ptt-button', 'ptt-floor-released']) {
    service.tell(event, { ...ada, room: 'kitchen', floor_generation: 99 });
  }
  expect(floor().status).toBe('granted');
  // Number 7 equals the one known, and only a lower one is refused. With no name in the payload or
  // from the roster, the event carries an empty one, hence ' stops'.
  service.tell('user-released-ptt-button', { ...ada, name: undefined });
  expect([floor().status, heard]).toEqual(['released', ['Ada speaks', ' stops']]);
});

// Number 1 is older than the talk's 5, yet the busy message counts: isNews, which compares
// numbers, is asked for pushes, grants and releases, but not by floorBusy or floorDenied.
it.each([
  ['ptt-floor-busy', { ...ada, floor_generation: 1 }, { status: 'busy', local: false, name: 'Ada' }],
  [
    'ptt-floor-denied',
    { reason_code: 'ptt_not_allowed', socket_id: 'socket-1' },
    { status: 'denied', local: true },
  ],
  ['ptt-floor-released', { socket_id: 'socket-1', floor_generation: 5 }, { status: 'released', local: true }],
  ['ptt-floor-taken', ada, { status: 'busy', local: false, name: 'Ada' }],
])('closes the microphone on %s', async (event, payload, expected) => {
  const warning = vi.spyOn(AppNotifications.instance, 'warning');
  const { service, floor, isHeard, speak } = await onTheChannel();
  await speak();
  expect(isHeard()).toBe(true);
  service.tell(event, payload);
  expect(isHeard()).toBe(false);
  expect(floor()).toMatchObject(expected);
  const words = event === 'ptt-floor-taken' ? ['Ada took over the channel. They rank higher than you.'] : [];
  expect(warning.mock.calls.map(([said]) => said)).toEqual(words);
});

it('goes on showing who has taken the floor, where the service told of them first', async () => {
  const { service, floor, isHeard, speak } = await onTheChannel();
  await speak();
  service.tell('user-pushed-ptt-button', ada);
  // The floor already shows Ada as granted under this name, so floorTaken only closes the
  // microphone and doesn't turn the state into 'busy'.
  service.tell('ptt-floor-taken', { name: 'Ada', room: 'harbour' });
  expect([isHeard(), floor().status, floor().name]).toEqual([false, 'granted', 'Ada']);
});

it.each([{ socket_id: 'ada' }, {}])(
  'says who has taken the floor, whatever they call themselves, where it is told with %j',
  async (connection) => {
    const warning = vi.spyOn(AppNotifications.instance, 'warning');
    const { session, service, floor, speak } = await onTheChannel();
    // The hook knows a name for the id 'ada' alone. In the {} case the message has no id, so
    // floorTaken takes it from the floor shown since the push, which it recognises by the name
    // 'Control Room'.
    vi.spyOn(session.hooks, 'nameOver').mockImplementation((id) => (id === 'ada' ? 'Ada Lovelace' : ''));
    await speak();
    service.tell('user-pushed-ptt-button', { ...ada, name: 'Control Room' });
    service.tell('ptt-floor-taken', { name: 'Control Room', room: 'harbour', ...connection });
    expect(floor().status).toBe('granted');
    expect(warning.mock.calls[0]?.[0]).toBe('Ada Lovelace took over the channel. They rank higher than you.');
  },
);

it('goes on when everybody is told that this person has taken the floor', async () => {
  const { service, floor, isHeard, speak } = await onTheChannel();
  await speak();
  service.tell('ptt-floor-taken', { name: 'Kim', socket_id: 'socket-1' });
  expect([isHeard(), floor().status]).toEqual([true, 'granted']);
});

it('goes on when everybody is told that somebody else was refused the floor', async () => {
  const { session, service, floor, speak } = await onTheChannel();
  await speak();
  service.tell('ptt-floor-busy', { room: 'harbour', socket_id: session.line.socketId, floor_generation: 5 });
  service.tell('ptt-floor-denied', { reason_code: 'ptt_not_allowed', socket_id: 'ada' });
  expect([session.stay.microphone.wantsToBeHeard, floor().status]).toEqual([true, 'granted']);
  service.tell('ptt-floor-busy', { ...ada, floor_generation: 6 });
  expect(session.stay.microphone.wantsToBeHeard).toBe(false);
});

it.each(['ada', 'socket-0'])('frees the floor when the line of %s breaks, who had it', async (socket_id) => {
  const { service, session, floor } = await onTheChannel();
  session.line.rememberSocket('socket-0');
  service.tell('user-pushed-ptt-button', { ...ada, socket_id });
  // readFloor makes 'released' of a holder who is 'reconnecting'. Otherwise a break of somebody's
  // line would leave the floor looking as if this person's own connection were down.
  service.tell('ptt-floor-released', { ...ada, socket_id, state: 'disconnected' });
  expect(floor().status).toBe('released');
});

it('opens no microphone because of an event', async () => {
  const { service, isHeard, floor } = await onTheChannel();
  service.tell('ptt-floor-granted', { socket_id: 'socket-1' });
  expect([floor().status, floor().local, isHeard()]).toEqual(['granted', true, false]);
});

it('takes no news of an own talk that is over', async () => {
  const { service, session, floor, speak } = await onTheChannel();
  await speak();
  await session.stay.floor.release();
  for (const event of ['user-pushed-ptt-button', 'ptt-floor-granted']) {
    // Number 5 is that of the talk itself, so its age alone would not rule it out. isAnEcho does,
    // because the button has been let go of.
    service.tell(event, { socket_id: 'socket-1', floor_generation: 5 });
    expect(floor().status).toBe('released');
  }
});

// isMine goes by the first thing that decides: a connection id, even against the name Kim, then
// the request_id of the floor shown, then the name together with the room.
it('knows this person by their id, and without one by their press or their name', async () => {
  const { service, session, floor } = await onTheChannel();
  const isMine = (payload: object) => {
    service.tell('user-pushed-ptt-button', payload);
    return floor().local;
  };
  expect(isMine({ name: 'Kim', socket_id: 'another-kim' })).toBe(false);
  expect(isMine({ name: 'Kim', room: 'harbour' })).toBe(true);
  expect(isMine({ name: 'Ada', room: 'harbour' })).toBe(false);
  session.stay.floor.emitFloorState({ ...floor(), requestId: 'floor-1' });
  expect(isMine({ request_id: 'floor-1' })).toBe(true);
});

it('closes the microphone when a sync says that somebody else has the floor', async () => {
  const { session, isHeard, floor, speak } = await onTheChannel();
  await speak();
  // Three readings that end nothing: their own connection as holder, no holder at all during their
  // talk, and Ada's number 4, which is older than 5. Her number 7 below does end it.
  session.stay.floorEvents.applyFloorHolderFromState({ socket_id: 'socket-1' });
  session.stay.floorEvents.applyFloorHolderFromState(undefined);
  session.stay.floorEvents.applyFloorHolderFromState({ ...ada, floor_generation: 4 });
  expect([floor().status, isHeard()]).toEqual(['granted', true]);
  session.stay.floorEvents.applyFloorHolderFromState(ada);
  expect([floor().name, isHeard()]).toEqual(['Ada', false]);
});

it('has a free floor while only an earlier connection of this person holds it', async () => {
  const { session, service, join, floor, isHeard, speak } = await onTheChannel();
  await speak();
  const former = { name: 'Kim', socket_id: session.line.socketId, priority: 305, floor_generation: 5 };
  service.breakConnection();
  await session.connection.connect();
  await join({ floor_holder: former });
  expect(session.line.socketId).not.toBe(former.socket_id);
  expect(floor().status).toBe('idle');
  session.stay.floorEvents.applyFloorHolderFromState(former);
  expect(floor().status).toBe('idle');

  // The release that follows has no number to show its age. It is dropped as an echo, because the
  // id is one of their own and they have pressed again since.
  await speak();
  // The service notices only now that the old connection is no more.
  service.tell('user-released-ptt-button', { ...former, floor_generation: undefined });
  session.stay.floorEvents.applyFloorHolderFromState(former);
  expect([floor().status, isHeard()]).toEqual(['granted', true]);
});

it('tells when this person ranks otherwise', async () => {
  const { service, floor } = await onTheChannel();
  service.tell('ptt-standing-changed', { my_priority: ' 410 ' });
  // Read as a priority, the absent value would give 0 and wipe out the 410, so standingChanged
  // returns before reading it.
  service.tell('ptt-standing-changed', {});
  expect(floor().myPriority).toBe(410);
});

// Only a lower number gives null, as 4 does after 5. An equal one passes, because several messages
// tell of the same talk. 6.9 is cut to 6, and what can't be read keeps the 5.
it.each([
  ['7', 7],
  [4, null],
  [5, 5],
  ['soon', 5],
  [undefined, 5],
  [6.9, 6],
])('takes %j as %j after the fifth talk', (value, expected) => {
  expect(acceptedFloorGeneration(value, 5)).toBe(expected);
});
