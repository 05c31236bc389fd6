import type { DefaultEventsMap, Socket } from 'socket.io';
import type { Person } from '../organisation/records.ts';
import type { Hardships } from './Hardships.ts';
import type { Place } from './places.ts';
import type { Admission } from './records.ts';
import type { VoiceRouter } from './VoiceRouter.ts';

export type VoiceSocket = Socket<DefaultEventsMap, DefaultEventsMap, DefaultEventsMap, { member: Member }>;

/** One connection to the voice service. With an admission for `presence` it never comes into a room. */
export interface Member {
  readonly socket: VoiceSocket;
  readonly person: Person;
  readonly admission: Admission;
  room: Room | null;
  /** What they call themselves on the channel. */
  name: string;
  /** As their app was told it last. */
  priority: number;
  handRaised: boolean;
  audioMuted: boolean;
  whisperClosed: boolean;
  linkQuality: string;
  linkProtocol: string;
  /** Missing until the room's sound is ready for them. */
  media: MemberMedia | null;
  whispersTo: Member | null;
}

export interface MemberMedia {
  readonly router: VoiceRouter;
  readonly sendTransportId: string;
  readonly receiveTransportId: string;
  producerId: string | null;
}

/** A channel while somebody is on it. */
export interface Room {
  /** The channel's id. */
  readonly id: string;
  readonly hard: Hardships;
  /** Opened for the first one who comes, and again if the sound should ever be lost. */
  router: Promise<VoiceRouter> | null;
  /** By socket id, in the order in which they came. */
  readonly members: Map<string, Member>;
  talk: Talk | null;
  /** The number of the latest talk. An event with a lower one is late. */
  floorGeneration: number;
  /** By the id of the person in distress. */
  readonly alerts: Map<number, Alert>;
}

/** Somebody has the floor. */
export interface Talk {
  readonly member: Member;
  readonly floorId: string;
  readonly requestId: string;
  readonly priority: number;
  readonly generation: number;
  /** Ends a talk whose end never comes. */
  readonly limit: NodeJS.Timeout | undefined;
}

/** A running SOS. It outlasts its sender's connection. */
export interface Alert {
  readonly socketId: string;
  readonly name: string;
  readonly requestId: string;
  readonly place: Place | undefined;
}

export function tell(room: Room, event: string, payload: object, except?: Member): void {
  for (const member of room.members.values()) {
    if (member !== except) member.socket.emit(event, payload);
  }
}

/** Tells somebody what became of their floor. */
export function tellOfFloor(room: Room, { socket }: Member, event: string, payload: object): void {
  if (room.hard.floorIsToldToAll) tell(room, event, payload);
  else socket.emit(event, payload);
}

/** How events name somebody. */
export const nameOf = ({ name, socket }: Member, { id }: Room) => ({ room: id, name, socket_id: socket.id });
