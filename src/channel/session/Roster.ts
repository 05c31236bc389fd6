import { delay, Subject, throttleTime } from 'rxjs';
import { readObject } from '../../host/readers.ts';
import { textForm } from '../../network/contractReaders.ts';
import { PttFloorControlState } from '../PttFloorControlState.ts';
import { Participant } from '../records/Participant.ts';
import { socketIdIn } from '../records/payloadReaders.ts';
import type { ChannelStay } from './ChannelStay.ts';
import { StayPart } from './StayPart.ts';

const tellable = ['audioMuted', 'whisperClosed', 'linkQuality', 'linkProtocol'] as const;
type Tellable = Pick<Participant, (typeof tellable)[number]>;

/** With it, callers tell newcomers of their SOS: `SosAlerts` and `SosEnds` wait five seconds for that. */
const newcomersHearUsAfter = 3000;
const mostOftenEvery = 1000;

/** Who is on the channel. */
export class Roster extends StayPart {
  /** The last answer to a join has named everybody. */
  isWhole = false;
  private readonly changes = new Subject<void>();
  private readonly newcomers = new Subject<void>();

  constructor(stay: ChannelStay) {
    super(stay);
    const notTooOften = throttleTime<void>(mostOftenEvery, undefined, { leading: true, trailing: true });
    // Hundreds of people report on their links all the time. Whoever shows them all hears of these changes together.
    stay.add(this.changes.pipe(notTooOften).subscribe(() => this.tell()));
    // After a restart of the service, hundreds come at once.
    const latest = this.newcomers.pipe(notTooOften, delay(newcomersHearUsAfter));
    stay.add(
      latest.subscribe(() => {
        this.announceMyself();
        this.session.sos.tellNewcomers();
      }),
    );
  }

  /** Everybody at once, as the answer to a join names them. An answer that names nobody leaves them as they are. */
  startOver(room: string, named: readonly Participant[] | null): void {
    const { events, messages } = this.stay;
    this.isWhole = named !== null;
    events.marksForgotten.next();
    this.replace(named ?? this.state.participants.map((one) => ({ ...one, handRaised: false })));
    messages.raiseOwnHandAgain(room);
    const { participants } = this.state;
    for (const { name, socketId, handRaised } of participants) {
      if (!handRaised) continue;
      events.handStatusEvents.next({ message: { room, name, socketId, status: true }, participants });
    }
  }

  memberJoined(payload: unknown): void {
    this.newcomers.next();
    const member = Participant.fromJson(payload);
    if (!member) return;
    const { participants } = this.state;
    const known = member.socketId
      ? participants.findIndex(({ socketId }) => socketId === member.socketId)
      : -1;
    this.replace(known < 0 ? [...participants, member] : participants.with(known, member));
    this.stay.alerts.somebodyCame(member);
  }

  /** Their SOS goes on without them: it has an end of its own, and whoever looks for them needs their last place. */
  memberLeft(payload: unknown): void {
    const member = Participant.fromJson(payload);
    if (!member) return;
    const { state } = this;
    if (!state.callsForHelp(member.socketId))
      state.locations = state.locations.filter(({ socketId }) => socketId !== member.socketId);
    this.replace(state.participants.filter(({ socketId }) => socketId !== member.socketId));
    this.stay.alerts.settleTheFloor();
    this.stay.whispers.memberLeft(member.socketId);
  }

  /** Something about a member that their picture in the list shows. Most reports say what is known already. */
  update(socketId: string, news: Partial<Tellable>): void {
    const { participants } = this.state;
    const place = participants.findIndex((one) => one.socketId === socketId);
    const member = participants[place];
    if (!member) return;
    const told = { ...member, ...news };
    if (tellable.every((what) => told[what] === member[what])) return;
    this.state.participants = participants.with(place, told);
    this.changes.next();
  }

  /** Empty for somebody who isn't here. */
  nameOf(socketId: string): string {
    return (socketId && this.find(socketId)?.name?.valueOf().trim()) || '';
  }

  isBlockedSocket(socketId: string): boolean {
    const userId = socketId ? this.find(socketId)?.userId : null;
    return !!userId && this.session.hooks.isBlocked(userId);
  }

  /** The service may still send what was meant for the room before. */
  acceptRoomScopedPayload(payload: unknown): boolean {
    return PttFloorControlState.payloadMatchesRoom(payload, this.line.roomName);
  }

  /** A floor state without its holder's name gets it from wherever it is known. */
  namedFromRoster(floor: PttFloorControlState, payload: unknown): PttFloorControlState {
    const json = readObject(payload);
    if (floor.name?.valueOf().trim() || !json) return floor;
    const name = textForm(readObject(json.payload)?.name).trim() || this.nameOf(socketIdIn(json));
    return name ? { ...floor, name } : floor;
  }

  /** The others only know of somebody what they heard them say. */
  announceMyself(): void {
    const { line, stay } = this;
    if (!line.isConnected || !line.roomName) return;
    if (!line.whisperStatus) stay.whispers.tellWhetherOpen();
    if (line.isMute) stay.messages.sendMicStatus(true);
    void stay.location.sharePositionIfEverythingAllows();
  }

  private find(socketId: string): Participant | undefined {
    return this.state.participants.find((one) => one.socketId === socketId);
  }

  private replace(members: readonly Participant[]): void {
    this.state.participants = members.filter(({ socketId }) => !this.line.isFormerSocket(socketId));
    this.tell();
  }

  private tell(): void {
    const { events } = this.stay;
    const { participants } = this.state;
    const isAlone = this.isWhole && participants.every(({ socketId }) => this.line.isOwnSocket(socketId));
    if (isAlone !== events.isAlone.value) events.isAlone.next(isAlone);
    events.participantsUpdates.next(participants);
  }
}
