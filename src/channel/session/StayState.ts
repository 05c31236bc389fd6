import type { Consumer, Device, Producer, Transport } from 'mediasoup-client/types';
import { PttFloorControlState } from '../PttFloorControlState.ts';
import type { Participant } from '../records/Participant.ts';
import type { ReceiveUsersLocations } from '../records/ReceiveUsersLocations.ts';
import type { RoomProducer } from '../records/RoomProducer.ts';
import type { SosAlert } from '../records/SosAlert.ts';

/** What the parts of a stay know together. What only one of them needs, it keeps to itself. */
export class StayState {
  /** The channel that the person asked for; a lost session comes back to it. Null before, and once they are off it. */
  wantedRoom: string | null = null;
  /** The same while the session stands; null when none does. */
  currentRoom: string | null = null;

  participants: readonly Participant[] = [];
  roomProducers: readonly RoomProducer[] = [];
  activeSos: readonly SosAlert[] = [];
  locations: readonly ReceiveUsersLocations[] = [];

  device: Device | null = null;
  sendTransport: Transport | null = null;
  recvTransport: Transport | null = null;
  /** The microphone, and its way to the others. */
  localStream: MediaStream | null = null;
  producer: Producer | null = null;
  /** The others' voices, by the id of their producer. */
  readonly consumers = new Map<string, Consumer>();
  /** Goes up whenever the sound of the channel is closed. Whatever began before that stops. */
  mediaGeneration = 0;

  currentFloorState: PttFloorControlState = PttFloorControlState.idle;

  whispering = false;
  /** During a whisper, the only members or voices that are heard; null when everybody is. */
  focusedProducers: ReadonlySet<string> | null = null;
  /** As long as none of them plays, everybody is heard all the same. */
  focusNeedsAVoice = false;
  /** The socket ids of those whose whisper was not wanted. They are heard again once they speak to all. */
  readonly shutOutMembers = new Set<string>();

  /** There is a channel that the person is on, or wants to be. Without one, nothing is ever made again. */
  get isWanted(): boolean {
    return this.wantedRoom !== null;
  }

  /** The socket id of whoever has this voice. Some services don't say. */
  whoseIs(producerId: string): string | null {
    return this.roomProducers.find((one) => one.producerId === producerId)?.socketId ?? null;
  }

  callsForHelp(socketId: string | null): boolean {
    return this.activeSos.some((alert) => alert.socketId === socketId);
  }
}
