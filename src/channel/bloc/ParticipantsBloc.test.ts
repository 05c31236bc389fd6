/*
 * Drives ParticipantsBloc by pushing events into subjects that replace single members of a
 * repository fixture, then reads its state and its list of who spoke. Events with a roster replace
 * the participants as a whole, while marks build up per socket id. The tests on speakers also
 * depend on the order of events, because a changed connection is recognised by comparing the new
 * roster with the one before.
 */
import { BehaviorSubject, Subject } from 'rxjs';
import { afterEach, expect, it, vi } from 'vitest';
import { AudioPlayerHelper } from '../../ui/sounds/AudioPlayerHelper.ts';
import { noSocketRepository } from '../noSocketRepository.fixture.ts';
import { PttFloorControlState } from '../PttFloorControlState.ts';
import type { HandStatusEvent, MicStatusEvent } from '../records/channelEvents.ts';
import { Participant } from '../records/Participant.ts';
import type { WhisperModel } from '../records/WhisperModel.ts';
import { ParticipantsBloc } from './ParticipantsBloc.ts';

afterEach(() => vi.restoreAllMocks());

const people = (...ids: string[]) =>
  ids.map((id) => Participant.fromJson({ socket_id: id, name: id })).filter((one) => one !== null);

it('sounds when the number of people changes, not when only their connections do', () => {
  const presence = vi.spyOn(AudioPlayerHelper, 'playChannelPresence');
  const participantsUpdates = new Subject<readonly Participant[]>();
  const bloc = new ParticipantsBloc({ ...noSocketRepository, participantsUpdates });
  participantsUpdates.next(people('kim', 'ada'));
  participantsUpdates.next(people('kim', 'eve'));
  participantsUpdates.next(people('kim'));
  // The count goes from 0 to 2, stays at 2 when "eve" replaces "ada", and falls to 1: two changes,
  // two sounds.
  expect(presence).toHaveBeenCalledTimes(2);
  expect(bloc.state.value.participants).toEqual(people('kim'));
});

it('remembers what each member told, and who was there then', () => {
  const handStatusEvents = new Subject<HandStatusEvent>();
  const micStatusEvents = new Subject<MicStatusEvent>();
  const bloc = new ParticipantsBloc({ ...noSocketRepository, handStatusEvents, micStatusEvents });
  const raise = (socketId: string, status: boolean, ...there: string[]) =>
    handStatusEvents.next({
      message: { room: 'harbour', name: socketId, socketId, status },
      participants: people(...there),
    });
  raise('kim', true, 'kim');
  const before = bloc.state.value;
  raise('ada', true, 'kim', 'ada');
  raise('kim', false, 'kim', 'ada');
  // Without a socket id the mark belongs to nobody and is left out, though the roster that came
  // with it is still taken over.
  raise('', true, 'ada');
  micStatusEvents.next({
    status: { room: null, socketId: 'ada', status: true },
    participants: people('ada'),
  });

  const { handStatus, micStatus, whisperStatus, participants } = bloc.state.value;
  // The mark of "kim" outlasts a roster without them here, because marks of the missing are
  // cleared on participantsUpdates and not on status events.
  expect([...handStatus]).toEqual([
    ['kim', false],
    ['ada', true],
  ]);
  expect([...micStatus]).toEqual([['ada', true]]);
  expect(whisperStatus.size).toBe(0);
  expect(participants).toEqual(people('ada'));
  // Each mark goes into a new map, so a state taken earlier does not change under whoever holds
  // it.
  expect([...before.handStatus]).toEqual([['kim', true]]);
});

it('shows whispers both ways while they last', () => {
  const whisperToMe = new BehaviorSubject<WhisperModel | null>(null);
  const whisperingTo = new BehaviorSubject<string | null>('ada');
  const asked: string[] = [];
  const bloc = new ParticipantsBloc({
    ...noSocketRepository,
    whisperToMe,
    whisperingTo,
    pttWhispering: (socketId) => asked.push(`pttWhispering ${socketId}`),
    endPttWhispering: () => asked.push('endPttWhispering'),
  });
  // A whisper already going on when the bloc is made must show at once.
  expect(bloc.state.value.whisperingTo).toBe('ada');

  const whisper = { room: 'harbour', name: 'Kim', socketId: 'kim', target: 'me', producerId: 'p' };
  whisperToMe.next(whisper);
  whisperingTo.next(null);
  expect(bloc.state.value).toMatchObject({ whisper, whisperingTo: null });
  whisperToMe.next(null);
  expect(bloc.state.value.whisper).toBeNull();

  // The bloc just passes these on; its own whisperingTo changes when the session reports it.
  bloc.startWhispering('kim');
  bloc.endWhispering();
  expect(asked).toEqual(['pttWhispering kim', 'endPttWhispering']);
});

it('knows on which connections people have spoken, the latest last', () => {
  const floorControl = new Subject<PttFloorControlState>();
  const bloc = new ParticipantsBloc({ ...noSocketRepository, floorControl });
  for (const holderSocketId of ['kim', 'ada', null, 'ada', 'kim'])
    floorControl.next({ ...PttFloorControlState.idle, holderSocketId });
  // After "kim" and "ada" the null is skipped and the second "ada" is already last; then "kim"
  // moves to the end instead of appearing twice.
  expect(bloc.spoke).toEqual(['ada', 'kim']);
});

it('takes the next connection of somebody whose phone has changed networks for the one on which they spoke', () => {
  const floorControl = new Subject<PttFloorControlState>();
  const participantsUpdates = new Subject<readonly Participant[]>();
  const bloc = new ParticipantsBloc({ ...noSocketRepository, floorControl, participantsUpdates });
  // Three connections share account 7. Guests have no account, so one guest can't be taken for
  // another.
  const connections = { office: 7, phone: 7, 'phone again': 7, ada: 8, guest: null, 'other guest': null };
  const here = (...ids: (keyof typeof connections)[]) =>
    participantsUpdates.next(
      ids.flatMap((id) => Participant.fromJson({ socket_id: id, account_id: connections[id] }) ?? []),
    );
  here('office', 'phone', 'guest');
  for (const holderSocketId of ['guest', 'phone'])
    floorControl.next({ ...PttFloorControlState.idle, holderSocketId });
  // Old and new connection overlap here: nobody has gone yet, so the list of speakers stays as it
  // is.
  here('office', 'phone', 'guest', 'phone again', 'ada', 'other guest');
  here('office', 'phone again', 'ada', 'other guest');
  // "phone" has gone and becomes "phone again", the last connection of account 7 in the roster,
  // not "office", which stands earlier. "guest" has gone too but keeps its id, having no account
  // to follow.
  expect(bloc.spoke).toEqual(['guest', 'phone again']);
});
