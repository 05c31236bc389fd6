import { BehaviorSubject, map, merge, type Subscription } from 'rxjs';
import { MyAccount } from '../../account/profile/MyAccount.ts';
import { AudioPlayerHelper } from '../../ui/sounds/AudioPlayerHelper.ts';
import type { MicStatus } from '../records/MicStatus.ts';
import type { Participant } from '../records/Participant.ts';
import type { WhisperModel } from '../records/WhisperModel.ts';
import type { SocketRepository } from '../SocketRepository.ts';

/** By the member's socket id; whoever is missing has told nothing. */
type Told = ReadonlyMap<string, boolean>;

export interface ParticipantsState {
  readonly participants: readonly Participant[];
  readonly micStatus: Told;
  readonly handStatus: Told;
  readonly whisperStatus: Told;
  /** The whisper that this person hears, while it lasts. */
  readonly whisper: WhisperModel | null;
  /** The socket id of the member to whom this person whispers. */
  readonly whisperingTo: string | null;
}

type Marks = Pick<ParticipantsState, 'micStatus' | 'handStatus' | 'whisperStatus'>;

const noMarks: Marks = { micStatus: new Map(), handStatus: new Map(), whisperStatus: new Map() };

export const nobodyHere: ParticipantsState = {
  participants: [],
  ...noMarks,
  whisper: null,
  whisperingTo: null,
};

/** Who is on the channel, and what each of them is doing. */
export class ParticipantsBloc {
  readonly state: BehaviorSubject<ParticipantsState>;
  /** The socket ids of those who have spoken, the latest last. No screen is drawn anew for it. */
  spoke: readonly string[] = [];

  private readonly session: SocketRepository;
  private readonly following: Subscription;

  constructor(session: SocketRepository) {
    this.session = session;
    this.state = new BehaviorSubject({ ...nobodyHere, whisperingTo: session.whisperingTo.value });
    this.following = merge(
      session.participantsUpdates.pipe(map((participants) => this.meet(participants))),
      session.marksForgotten.pipe(map(() => noMarks)),
      session.rosterForgotten.pipe(map(() => ({ participants: [], ...noMarks }))),
      session.micStatusEvents.pipe(
        map(({ status, participants }) => ({ participants, micStatus: this.told('micStatus', status) })),
      ),
      session.handStatusEvents.pipe(
        map(({ message, participants }) => ({ participants, handStatus: this.told('handStatus', message) })),
      ),
      session.whisperStatusEvents.pipe(
        map(({ status, participants }) => ({
          participants,
          whisperStatus: this.told('whisperStatus', status),
        })),
      ),
      session.whisperToMe.pipe(map((whisper) => ({ whisper }))),
      session.whisperingTo.pipe(map((whisperingTo) => ({ whisperingTo }))),
    ).subscribe((news: Partial<ParticipantsState>) => this.state.next({ ...this.state.value, ...news }));
    this.following.add(
      session.floorControl.subscribe(({ holderSocketId: id }) => {
        if (id && this.spoke.at(-1) !== id)
          this.spoke = [...this.spoke.filter((one) => one !== id), id].slice(-100);
      }),
    );
  }

  /** Some services also name this device among those who are on the channel. */
  get others(): readonly Participant[] {
    return this.state.value.participants.filter(({ socketId }) => !this.session.isOwnSocket(socketId));
  }

  /** From now on only this member hears what is said. */
  startWhispering(socketId: string): void {
    this.session.pttWhispering(socketId);
  }

  endWhispering(): void {
    this.session.endPttWhispering();
  }

  forget(): void {
    this.spoke = [];
    this.state.next(nobodyHere);
  }

  close(): void {
    this.following.unsubscribe();
    this.state.complete();
  }

  /** The list also comes when only somebody's connection changed: that is no reason for a sound. */
  private meet(participants: readonly Participant[]): Partial<ParticipantsState> {
    const before = this.state.value;
    if (howManyOthers(participants) !== howManyOthers(before.participants))
      AudioPlayerHelper.playChannelPresence();
    // Not everybody who is missing from the list: this person has marks too, and need not be in it.
    const here = new Set(participants.map(({ socketId }) => socketId));
    const gone = new Set(before.participants.map(({ socketId }) => socketId).filter((id) => !here.has(id)));
    if (gone.size === 0) return { participants };
    // A device that changes networks comes back by another connection, mostly before the old one is missed.
    this.spoke = this.spoke.map((id) => {
      const whose = gone.has(id) && before.participants.find(({ socketId }) => socketId === id)?.userId;
      return (whose && participants.findLast(({ userId }) => userId === whose)?.socketId) || id;
    });
    const stays = (marks: Told): Told => new Map([...marks].filter(([socketId]) => !gone.has(socketId)));
    return {
      participants,
      micStatus: stays(before.micStatus),
      handStatus: stays(before.handStatus),
      whisperStatus: stays(before.whisperStatus),
    };
  }

  private told(what: keyof Marks, news: MicStatus): Told {
    const known = this.state.value[what];
    return news.socketId ? new Map(known).set(news.socketId, news.status) : known;
  }
}

/** Without this person's other devices. */
const howManyOthers = (participants: readonly Participant[]): number =>
  participants.filter(({ userId }) => !MyAccount.instance.isMe(userId)).length;
