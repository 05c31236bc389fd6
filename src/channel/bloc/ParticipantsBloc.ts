import { BehaviorSubject, map, merge, type Subscription } from 'rxjs';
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

const nobody: ParticipantsState = {
  participants: [],
  micStatus: new Map(),
  handStatus: new Map(),
  whisperStatus: new Map(),
  whisper: null,
  whisperingTo: null,
};

/** Who is on the channel, and what each of them is doing. */
export class ParticipantsBloc {
  readonly state: BehaviorSubject<ParticipantsState>;

  private readonly session: SocketRepository;
  private readonly following: Subscription;

  constructor(session: SocketRepository) {
    this.session = session;
    this.state = new BehaviorSubject({ ...nobody, whisperingTo: session.whisperingTo.value });
    this.following = merge(
      session.participantsUpdates.pipe(map((participants) => this.meet(participants))),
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
      session.whisperStarted.pipe(map((whisper) => ({ whisper }))),
      session.whisperEnded.pipe(map(() => ({ whisper: null }))),
      session.whisperingTo.pipe(map((whisperingTo) => ({ whisperingTo }))),
    ).subscribe((news: Partial<ParticipantsState>) => this.state.next({ ...this.state.value, ...news }));
  }

  /** From now on only this member hears what is said. */
  startWhispering(socketId: string): void {
    this.session.pttWhispering(socketId);
  }

  endWhispering(): void {
    this.session.endPttWhispering();
  }

  forget(): void {
    this.state.next(nobody);
  }

  close(): void {
    this.following.unsubscribe();
    this.state.complete();
  }

  /** The list also comes when only somebody's connection changed: that is no reason for a sound. */
  private meet(participants: readonly Participant[]): Partial<ParticipantsState> {
    if (participants.length !== this.state.value.participants.length) AudioPlayerHelper.playChannelPresence();
    return { participants };
  }

  private told(what: 'micStatus' | 'handStatus' | 'whisperStatus', news: MicStatus): Told {
    const known = this.state.value[what];
    return news.socketId ? new Map(known).set(news.socketId, news.status) : known;
  }
}

declare module '../../services.ts' {
  interface ServiceTypes {
    ParticipantsBloc: ParticipantsBloc;
  }
}
