import { ActiveRestrictionStore } from '../../account/rights/ActiveRestriction.ts';
import { readObject, readText } from '../../host/readers.ts';
import { parseInteger, textForm } from '../../network/contractReaders.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { PttFloorControlState, type PttFloorStatus } from '../PttFloorControlState.ts';
import type { ProducerInfo } from '../records/channelEvents.ts';
import { socketIdIn } from '../records/payloadReaders.ts';
import { StayPart } from '../session/StayPart.ts';

/** What the voice service tells of the floor: who speaks, who stopped, and what became of this person's press. */
export class FloorEvents extends StayPart {
  /** The newest talk that was heard of. What tells of an older one comes too late. */
  private generation = 0;

  memberPushed(payload: unknown): void {
    if (!this.isNews(payload) || this.isAnEcho('granted', payload)) return;
    const { stay, session } = this;
    const holderPriority = readTalkPriority(readObject(payload)?.priority);
    this.tell({ ...readFloor(payload, 'granted'), holderPriority }, payload);
    void stay.watches.watchThatWeCanHear(socketIdIn(payload));
    session.metrics.latency.recordInstant('remotePressObserved');
    stay.events.pushPtt.next(this.memberIn(payload));
  }

  memberReleased(payload: unknown): void {
    if (!this.isNews(payload) || this.isAnEcho('released', payload)) return;
    const { stay, session } = this;
    this.tell(readFloor(payload, 'released'), payload);
    session.metrics.latency.recordInstant('remoteReleaseObserved');
    stay.events.releasePtt.next(this.memberIn(payload));
  }

  floorGranted(payload: unknown): void {
    if (this.isNews(payload) && !this.isAnEcho('granted', payload)) this.floorIs('granted', payload);
  }

  /** Nobody is in their own way: some services tell everybody that somebody else was refused the floor. */
  floorBusy(payload: unknown): void {
    const { holderSocketId } = readFloor(payload, 'busy');
    if (!this.line.isOwnSocket(holderSocketId)) this.floorIs('busy', payload);
  }

  /** That somebody else may not talk is no refusal of theirs. */
  floorDenied(payload: unknown): void {
    const told = readFloor(payload, 'denied');
    const isAnothers = told.holderSocketId !== null && !this.line.isOwnSocket(told.holderSocketId);
    if (!isAnothers || !PttFloorControlState.refusedTheRightToTalk(told)) this.floorIs('denied', payload);
  }

  floorReleased(payload: unknown): void {
    if (this.isNews(payload) && !this.isAnEcho('released', payload)) this.floorIs('released', payload);
  }

  /** Somebody who ranks higher speaks now. Some services tell everybody, and them too. */
  floorTaken(payload: unknown): void {
    const { microphone, roster } = this.stay;
    const wasHeard = microphone.wantsToBeHeard;
    // Told to everybody, it is no answer to a press that still waits for its own.
    const becomes = wasHeard ? 'busy' : 'released';
    const taken = readFloor(payload, becomes);
    if (this.line.isOwnSocket(taken.holderSocketId) && taken.name === this.line.displayName) return;
    const before = this.state.currentFloorState;
    const isToldAlready = before.status === 'granted' && !before.local && before.name === taken.name;
    if (!isToldAlready) this.floorIs(becomes, payload);
    else if (roster.acceptRoomScopedPayload(payload)) this.silence(taken);
    if (!wasHeard || microphone.wantsToBeHeard) return;
    // Some services tell only here over which connection.
    const { holderSocketId, name } = isToldAlready ? before : taken;
    const who = this.session.hooks.nameOver(holderSocketId, name ?? '');
    const words = who ? t('ptt.floorTaken', { name: who }) : t('ptt.floorTakenBySomebody');
    AppNotifications.instance.warning(words, { whenLocked: true, waitsForThem: false });
  }

  /** This person's rank is another one. */
  standingChanged(payload: unknown): void {
    const { my_priority } = readObject(payload) ?? {};
    if (my_priority === undefined || my_priority === null) return;
    this.line.myPriority = readTalkPriority(my_priority);
    this.stay.floor.emitFloorState(this.state.currentFloorState);
  }

  /** The service doesn't say that an operator lets them talk again. */
  restrictionChanged(): void {
    const wasRefused = PttFloorControlState.refusedTheRightToTalk(this.state.currentFloorState);
    if (wasRefused && !ActiveRestrictionStore.instance.keepsFrom('talk'))
      this.stay.floor.emitFloorState(PttFloorControlState.idle);
  }

  /** Who has the floor by what the service says when it is asked for everything. */
  applyFloorHolderFromState(holder: unknown): void {
    const { line, state, stay } = this;
    const { status, local, holderSocketId } = state.currentFloorState;
    const held = floorHeldBy(holder, state.wantedRoom, 'floor_held_on_sync');
    if (held && line.isOwnSocket(held.holderSocketId)) {
      void stay.floor.releaseAgain();
    } else if (held) {
      const isKnown = status === 'busy' && held.holderSocketId === holderSocketId;
      // A press may yet cut in on them, and has an answer of its own.
      const isAsking = local && status === 'requesting';
      if (isKnown || isAsking || !this.floorEventIsCurrent(holder)) return;
      // If this person spoke, they lost the floor without hearing of it.
      this.silence(held);
      this.tell(held, holder);
    } else if (status !== 'idle' && !(local && (status === 'requesting' || status === 'granted'))) {
      if (!stay.floor.hasJustFailed) stay.floor.emitFloorState(PttFloorControlState.idle);
    }
  }

  /** Remembers the talk that this is about, unless a newer one is known. */
  floorEventIsCurrent(payload: unknown): boolean {
    const accepted = acceptedFloorGeneration(readObject(payload)?.floor_generation, this.generation);
    this.generation = accepted ?? this.generation;
    return accepted !== null;
  }

  /** After a join, the service may count the talks anew. */
  startOver(): void {
    this.generation = 0;
  }

  /** Another channel counts its talks otherwise: its numbers are not to be remembered. */
  private isNews(payload: unknown): boolean {
    return this.stay.roster.acceptRoomScopedPayload(payload) && this.floorEventIsCurrent(payload);
  }

  /** Some services tell a person of their own presses too, when those may be long over. */
  private isAnEcho(status: 'granted' | 'released', payload: unknown): boolean {
    const { floor, roster } = this.stay;
    const told = roster.namedFromRoster(readFloor(payload, status), payload);
    if (told.status !== status || !this.isMine(told)) return false;
    if (floor.showsATimeout) return true;
    return status === 'released' ? floor.isPressedAgainSince(told) : floor.hasLetGo;
  }

  private floorIs(status: PttFloorStatus, payload: unknown): void {
    const { stay } = this;
    if (!stay.roster.acceptRoomScopedPayload(payload)) return;
    const told = readFloor(payload, status);
    // Granted or not: only the answer to their own press opens somebody's microphone.
    if (status !== 'granted') this.silence(told);
    const floor = this.tell(told, payload);
    if (floor.status === 'denied') stay.floor.noteRefusal(floor.reasonCode ?? 'ptt_floor_denied');
  }

  /** What becomes of somebody else's floor ends a talk, but no call for help. One that is busy is always another's. */
  private silence(told: PttFloorControlState): void {
    const isNamed = (told.holderSocketId ?? told.name) !== null;
    const isAnothers = told.status === 'busy' || (isNamed && !this.isMine(told));
    if (!this.session.sos.isOn || !isAnothers) this.stay.microphone.stopRecord();
  }

  private tell(told: PttFloorControlState, payload: unknown): PttFloorControlState {
    const named = this.stay.roster.namedFromRoster(told, payload);
    const floor = { ...named, local: this.isMine(named) };
    if (PttFloorControlState.isTaken(floor) && !floor.local)
      this.stay.whispers.somebodySpeaksToAll(floor.holderSocketId);
    this.stay.floor.emitFloorState(floor);
    return floor;
  }

  private isMine({ holderSocketId, requestId, name, room }: PttFloorControlState): boolean {
    const { displayName, roomName } = this.line;
    const { currentFloorState } = this.state;
    if (holderSocketId) return this.line.isOwnSocket(holderSocketId);
    if (requestId && requestId === currentFloorState.requestId) return true;
    return (
      displayName !== '' &&
      displayName === name?.valueOf().trim() &&
      (!room || !roomName || room === roomName)
    );
  }

  private memberIn(payload: unknown): ProducerInfo {
    const json = readObject(payload);
    const inner = readObject(json?.payload);
    const textOf = (key: string) => textForm(json?.[key]).trim() || textForm(inner?.[key]).trim();
    return { room: textOf('room'), name: textOf('name') || this.stay.roster.nameOf(socketIdIn(payload)) };
  }
}

/** A broken line is never the one over which the service tells of it: whoever had the floor has lost it. */
function readFloor(payload: unknown, usual: PttFloorStatus): PttFloorControlState {
  const floor = PttFloorControlState.fromRemoteEvent(payload, usual);
  return floor.status === 'reconnecting' ? { ...floor, status: 'released' } : floor;
}

/** A priority as services write it; nothing readable is the lowest. */
export function readTalkPriority(value: unknown): number {
  const number = typeof value === 'string' ? parseInteger(value) : value;
  return typeof number === 'number' && Number.isFinite(number) ? Math.trunc(number) : 0;
}

/** The floor of a channel on which somebody is in the middle of a sentence. */
export function floorHeldBy(
  holder: unknown,
  room: string | null,
  reasonCode: string,
): PttFloorControlState | null {
  const json = readObject(holder);
  const holderSocketId = textForm(json?.socket_id).trim();
  if (!json || !holderSocketId) return null;
  return {
    ...PttFloorControlState.idle,
    status: 'busy',
    room,
    name: readText(json.name),
    reasonCode,
    holderPriority: readTalkPriority(json.priority),
    holderSocketId,
  };
}

/** The number of a talk, or of the one known before where none is given; null when a newer one is known. */
export function acceptedFloorGeneration(value: unknown, current: number): number | null {
  const generation = typeof value === 'number' ? Math.trunc(value) : parseInteger(textForm(value));
  if (generation === null || !Number.isFinite(generation)) return current;
  return generation < current ? null : generation;
}
