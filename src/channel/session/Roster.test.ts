/*
 * Plays the voice service's events to a session that is on the channel `harbour` as Kim with the
 * connection `socket-1`, and checks the list of participants and what is told of it.
 * `service.tell` delivers an event, `service.letIn` lets the person into a room, and
 * `service.breakConnection` makes the session come back over a new socket. Reports and greetings
 * are held back by timers, so many checks depend on how many seconds `pass` has let go by.
 */
import { expect, it, vi } from 'vitest';
import { AccountChoices } from '../../account/profile/AccountChoices.ts';
import { PttFloorControlState } from '../PttFloorControlState.ts';
import { sessionOnAChannel, silence } from './SessionInTest.fixture.ts';
import { timeInTest } from './timeInTest.fixture.ts';

const pass = timeInTest();

async function onTheChannel() {
  const all = await sessionOnAChannel();
  // Read afresh at every call, since each change puts a new list in the state.
  const names = () => all.session.stay.state.participants.map(({ name }) => name);
  return { ...all, names };
}

const ada = { socket_id: 'ada', name: 'Ada', account_id: 7 };
const ben = { socket_id: 'ben', name: 'Ben' };

it('follows who comes and goes', async () => {
  const { service, events, names } = await onTheChannel();
  const updates = vi.fn();
  events.participantsUpdates.subscribe(updates);
  service.tell('new-participant-joined', ada);
  service.tell('new-participant-joined', ben);
  service.tell('new-participant-joined', { ...ada, name: 'Ada L.' });
  expect(names()).toEqual(['Ada L.', 'Ben']);
  service.tell('peer-disconnected', ada);
  service.tell('peer-disconnected', { socket_id: 'somebody' });
  service.tell('peer-disconnected', 'nonsense');
  expect(names()).toEqual(['Ben']);
  // Three joins and two departures make five. Somebody unknown who leaves still causes an update,
  // though the list stays the same, but a payload that is no participant causes none.
  expect(updates).toHaveBeenCalledTimes(5);
});

it('knows who came and went while the sound was being set up', async () => {
  const { service, session, names } = await onTheChannel();
  service.letIn('harbour', { existingPeers: [ada] });
  // Ada is named in the answer and leaves before the sound is ready. If the answer's list were
  // applied only at the end, she would be back and Ben would be missing.
  service.tell('peer-disconnected', ada);
  service.tell('new-participant-joined', ben);
  await pass(1);
  expect(session.stay.state.currentRoom).toBe('harbour');
  expect(names()).toEqual(['Ben']);
});

it('leaves out a connection of this person that has broken, but no other device of theirs', async () => {
  const { service, session, events } = await onTheChannel();
  // After the break `socket-1` is the old connection, `socket-2` the new one, and the tablet
  // another device. The old one has its hand raised as well, so a hand event for it would show
  // that it was not left out before hands are told.
  const existingPeers = ['socket-1', 'socket-2', 'their tablet'].map((id) => ({
    socket_id: id,
    name: 'Kim',
    hand_raised: id !== 'socket-2',
  }));
  const hands: unknown[] = [];
  events.handStatusEvents.subscribe(({ message, participants }) =>
    hands.push([message.socketId, participants.map(({ socketId }) => socketId)]),
  );
  service.answers['ptt-join-request'] = ({ room }) => {
    queueMicrotask(() => service.letIn(room, { existingPeers }));
    return { ok: true };
  };
  service.breakConnection();
  await pass(5);
  const here = ['socket-2', 'their tablet'];
  expect(session.stay.state.participants.map(({ socketId }) => socketId)).toEqual(here);
  expect(hands).toEqual([['their tablet', here]]);
});

it('says that somebody is alone only where the service has named everybody, and no other device is there', async () => {
  const { service, session, events } = await onTheChannel();
  const isAlone = () => events.isAlone.value;
  expect(isAlone()).toBe(true);
  const told: boolean[] = [];
  // `isAlone` is set before the participants are sent out, so whoever hears of an update reads the
  // value that belongs to it.
  events.participantsUpdates.subscribe(() => told.push(isAlone()));
  service.tell('new-participant-joined', { socket_id: 'socket-1', name: 'Kim' });
  // Their tablet may be in somebody else's hands.
  service.tell('new-participant-joined', { socket_id: 'their tablet', name: 'Kim' });
  service.tell('new-participant-joined', ada);
  service.tell('peer-disconnected', { socket_id: 'their tablet' });
  service.tell('peer-disconnected', ada);
  expect(told).toEqual([true, false, false, false, true]);

  const comesBackTo = async (more: object) => {
    service.answers['ptt-join-request'] = ({ room }) => {
      queueMicrotask(() => service.letIn(room, more));
      return { ok: true };
    };
    service.breakConnection();
    await pass(5);
    return isAlone();
  };
  // The service still counts their connection from before the break.
  expect(await comesBackTo({ existingPeers: [{ socket_id: 'socket-1', name: 'Kim' }] })).toBe(true);
  // An answer without a list leaves open who else is there, so nobody counts as alone, whoever the
  // kept list shows.
  expect(await comesBackTo({ existingPeers: undefined })).toBe(false);
  expect(await comesBackTo({ existingPeers: [ada] })).toBe(false);
  service.tell('peer-disconnected', ada);
  expect(isAlone()).toBe(true);
  session.joining.leaveChannel();
  expect(isAlone()).toBe(false);
});

it('takes a connection of theirs whose join was never answered for nobody else', async () => {
  const { service, session, events } = await onTheChannel();
  service.answers['ptt-join-request'] = () => silence;
  service.breakConnection();
  await pass(5);
  // This socket connected, but its join got no answer. The service may count it all the same and
  // name it in the next answer, so its id has to be remembered as the person's own even without a
  // successful join.
  const unanswered = { socket_id: session.line.socket?.id, name: 'Kim' };
  const joined = vi.fn();
  events.joinedRoom.subscribe(joined);
  service.answers['ptt-join-request'] = ({ room }) => {
    queueMicrotask(() => service.letIn(room, { existingPeers: [unanswered] }));
    return { ok: true };
  };
  service.breakConnection();
  await pass(60);
  expect(joined).toHaveBeenCalled();
  // Were the socket still the same, the peer would be the current connection, and the test would
  // say nothing about former ones.
  expect(session.line.socket?.id).not.toBe(unanswered.socket_id);
  expect(events.isAlone.value).toBe(true);
});

it('tells of a report only when it is news, and leaves everybody else as they are', async () => {
  const { service, session, events } = await onTheChannel();
  for (const member of [ada, ben]) service.tell('new-participant-joined', member);
  const [before] = session.stay.state.participants;
  const updates = vi.fn();
  events.participantsUpdates.subscribe(updates);
  // Only Ben's first link report changes anything. His sound was not muted before, his second
  // round repeats the first, and the stranger is not in the list. Ada must stay the very same
  // object, so that whoever compares by identity sees no change in her.
  for (const socket_id of ['ben', 'ben', 'stranger']) {
    service.tell('ptt-link-quality', { socket_id, quality: 'poor', protocol: 'udp' });
    service.tell('ptt-listen-status', { socket_id, audio_muted: false });
  }
  expect(updates).toHaveBeenCalledOnce();
  expect(session.stay.state.participants[0]).toBe(before);
  expect(session.stay.state.participants[1]?.linkQuality).toBe('poor');
});

it('tells of reports that follow closely at once, and of the last one too', async () => {
  const { service, events } = await onTheChannel();
  for (const member of [ada, ben]) service.tell('new-participant-joined', member);
  const told: unknown[] = [];
  events.participantsUpdates.subscribe((all) => told.push(all.map(({ linkQuality }) => linkQuality)));
  const report = (socket_id: string, quality: string) =>
    service.tell('ptt-link-quality', { socket_id, quality, protocol: 'udp' });
  // Ada's first report is told at once and opens a second in which nothing more is told. The two
  // that follow are told together at its end, with the latest state of both.
  report('ada', 'weak');
  report('ben', 'weak');
  report('ada', 'bad');
  await pass(1);
  expect(told).toEqual([
    ['weak', ''],
    ['bad', 'weak'],
  ]);
});

it('tells newcomers after a moment what they could not hear', async () => {
  const { service, session } = await onTheChannel();
  const whisper = vi.spyOn(session.stay.whispers, 'tellWhetherOpen');
  service.tell('new-participant-joined', ada);
  await pass(3);
  expect(whisper).not.toHaveBeenCalled();
  void AccountChoices.choose(session.store, 'whisper', false);
  session.line.isMute = true;
  // Ada's arrival had nothing to tell, as whispers were open and the microphone was on. Now both
  // differ, so three seconds after Ben came each is told once.
  service.tell('new-participant-joined', ben);
  await pass(3);
  expect(whisper).toHaveBeenCalledOnce();
  expect(service.all('ptt-speaker-status')).toEqual([
    { room: 'harbour', socket_id: 'socket-1', status: true },
  ]);

  // The first of the 300 sets off one announcement and the rest share another a second later. Each
  // goes out three seconds after that, so both are out within five: two more, three with the one
  // for Ben.
  for (let one = 0; one < 300; one++)
    service.tell('new-participant-joined', { socket_id: `${one}`, name: 'Cora' });
  await pass(5);
  expect(service.all('ptt-speaker-status')).toHaveLength(3);
});

it('carries what is said without speaking, both ways', async () => {
  const { service, session, events } = await onTheChannel();
  const heard: unknown[] = [];
  const read = vi.spyOn(session.hooks, 'readAloud');
  events.messages.subscribe(({ message }) => heard.push(message));
  events.privateMessages.subscribe(({ message }) => heard.push(`privately ${message}`));
  events.reactions.subscribe((reaction) => heard.push(reaction));
  service.tell('new-participant-joined', ada);
  // Listeners get the text as it came, even a blank one. Reading aloud trims it, and leaves out
  // blank messages and the person's own.
  service.tell('ptt-message', { message: ' All clear ', socket_id: 'ada' });
  service.tell('ptt-message', { message: ' ' });
  service.tell('ptt-message', 'nonsense');
  service.tell('ptt-private-message', { message: 'Psst', socket_id: 'ada' });
  for (const event of ['ptt-message', 'ptt-private-message']) {
    service.tell(event, { message: 'Mine', socket_id: 'socket-1' });
  }
  service.tell('ptt-reaction', { reaction: 'ok', socket_id: 'ada' });
  service.tell('ptt-reaction', { reaction: ' ' });
  const mine = ['Mine', 'privately Mine'];
  expect(heard).toEqual([
    ' All clear ',
    ' ',
    'privately Psst',
    ...mine,
    { reaction: 'ok', name: 'Ada', socketId: 'ada' },
  ]);
  expect(read.mock.calls).toEqual([
    ['publicChat', 'All clear', 'ada'],
    ['privateChat', 'Psst', 'ada'],
  ]);

  expect(await session.stay.messages.message('socket-1', 'Hello')).toBe(true);
  // Not awaited yet: the request must already be among those sent, in order, before its answer is
  // looked at.
  const privately = session.stay.messages.privateMessage('Hello', 'ada');
  session.stay.messages.sendReaction('clap');
  const me = { room: 'harbour', name: 'Kim', socket_id: 'socket-1' };
  expect(service.sent.slice(-3)).toEqual([
    ['ptt-message', { ...me, message: 'Hello' }],
    ['ptt-private-message', { ...me, message: 'Hello', receiver: 'ada' }],
    ['ptt-reaction', { ...me, reaction: 'clap' }],
  ]);
  await pass(3);
  expect(await privately).toBe(true);
  service.breakConnection();
  expect(await session.stay.messages.message('socket-1', 'Hello?')).toBe(false);
  expect(await session.stay.messages.privateMessage('Hello?', 'ada')).toBe(false);
});

it('gives a floor state the name that its event left out', async () => {
  const { service, session } = await onTheChannel();
  service.tell('new-participant-joined', ada);
  const floor = PttFloorControlState.fromRemoteEvent({}, 'granted');
  const named = (payload: unknown, state = floor) => session.stay.roster.namedFromRoster(state, payload).name;
  // The name is looked for in the floor state first, then in the nested payload, and last in the
  // list by socket id. Spaces around the id or the name are cut off, and a stranger leaves the
  // name null.
  expect(named({ socketId: ' ada ' })).toBe('Ada');
  expect(named({ socket_id: 'ada', payload: { name: ' Ada of the harbour ' } })).toBe('Ada of the harbour');
  expect(named({ socket_id: 'ada' }, { ...floor, name: 'A.' })).toBe('A.');
  expect(named({ socket_id: 'stranger' })).toBeNull();
});
