import { MicrophoneReadiness } from '../../account/permissions/MicrophoneReadiness.ts';
import { readList, readObject, readText } from '../../host/readers.ts';
import { quietly } from '../../network/quietly.ts';
import { AudioPlayerHelper } from '../../ui/sounds/AudioPlayerHelper.ts';
import { AudioRouteController } from '../../voice/AudioRouteController.ts';
import { VoiceTrace } from '../../voice/VoiceTrace.ts';
import { PttFloorControlState } from '../PttFloorControlState.ts';
import { Participant } from '../records/Participant.ts';
import { RoomProducer } from '../records/RoomProducer.ts';
import { floorHeldBy, readTalkPriority } from '../sound/FloorEvents.ts';
import { SessionPart } from './SessionPart.ts';
import type { VoicePhase } from './VoiceLifecycle.ts';

type Answer = Readonly<Record<string, unknown>>;

/** The set-up ends before its time, for a reason that it knows. */
class Stopped extends Error {}

const audioRouteTakesAtMost = 3000;

/**
 * Builds the session from what the service answers to a join. That takes seconds, in which the person may leave or a
 * newer answer may come: each step first asks whether it is still wanted.
 */
export class JoinAnswer extends SessionPart {
  roomBeingSetUp: string | null = null;
  /** The attempt whose answer is in force; 0 when none is. */
  private generation = 0;

  async joinedRoom(payload: unknown): Promise<void> {
    const answer = readObject(payload);
    const wanted = this.state.rejoinRoom;
    // Nobody is put on a channel that they have left, or on another one than they asked for.
    if (!answer || !wanted || !PttFloorControlState.payloadMatchesRoom(answer, wanted)) return;
    const room = readText(answer.room)?.trim() || wanted;
    const generation = this.accept(room);
    try {
      // Before the first wait: who comes or goes from now on changes this list.
      this.session.roster.startOver(room, peersIn(answer));
      await this.buildTransports(answer, generation);
      await this.enterRoom(answer, room, generation);
      await this.openMicrophone(generation);
      this.joinSetupFinished('completed');
      this.session.media.joinIsSetUp();
      void this.session.tracing.traceVoiceFlow('join.completed');
      void this.session.sync.syncChannelState('joined');
      this.session.sync.startChannelSync();
    } catch (error) {
      this.stopped(generation, error);
    }
  }

  /** The person goes somewhere else, or the connection is gone. What is being set up comes to nothing. */
  abandon(): void {
    const { lifecycle } = this.session;
    this.generation = 0;
    this.roomBeingSetUp = null;
    if (lifecycle.isJoining) lifecycle.move('idle', 'join', 'not wanted any more');
  }

  /** Called for the microphone too, which is also opened when the session has long stood: then nothing moves. */
  joinSetupMovedOn(phase: VoicePhase, why: string): void {
    const { lifecycle } = this.session;
    if (lifecycle.isJoining) lifecycle.enter(phase, lifecycle.joinGeneration, why);
  }

  private accept(room: string): number {
    const { state, session } = this;
    const { lifecycle } = session;
    if (lifecycle.phase !== 'admissionPending') {
      lifecycle.beginAttempt('service', 'joined-room arrived unasked');
    }
    this.generation = lifecycle.joinGeneration;
    this.roomBeingSetUp = room;
    this.joinSetupMovedOn('deviceLoading', 'answer arrived');
    const socketId = state.socket?.id;
    this.trace('join.accepted', { socket_id: socketId ?? null });
    if (socketId) {
      state.rememberSocket(socketId);
      this.keep('socket_id', socketId);
    }
    return this.generation;
  }

  private async buildTransports(answer: Answer, generation: number): Promise<void> {
    const { state, session } = this;
    const { media } = session;
    media.rememberIceServers(answer.iceServers);
    if ('my_priority' in answer) state.myPriority = readTalkPriority(answer.my_priority);
    state.mediaRoom = this.roomBeingSetUp ?? '';
    state.currentName = state.displayName;
    media.resetMediaSession();
    session.speakers.closeConsumers();
    state.roomProducers = [];
    if (!media.deviceIsReady) await media.createDevice(answer.routerRtpCapabilities);
    this.check(generation, 'superseded_loading_device');
    if (!state.device) throw new Stopped('device_load_failed');
    await media.createSendTransport(answer.sendTransportOptions);
    await media.createReceiveTransport(answer.recvTransportOptions);
    this.check(generation, 'superseded_building_transports');
    this.joinSetupMovedOn('transportsConnecting', 'transports built');
    this.trace('join.transports_built', {
      send_transport: state.sendTransport?.id ?? null,
      recv_transport: state.recvTransport?.id ?? null,
    });
  }

  /** From here on the person is on the channel, and hears who is there. */
  private async enterRoom(answer: Answer, room: string, generation: number): Promise<void> {
    const { state, session } = this;
    const { recovery, events } = session;
    state.currentRoom = room;
    this.keep('room_name', room);
    this.joinSetupMovedOn('receivePreparing', 'channel recorded');
    this.trace('join.room_recorded', { room });
    events.joinedRoom.next();
    session.watches.watchMyLink();
    recovery.rejoinSucceeded();
    recovery.startRecoveryWatchdog();
    void session.sos.arrived();
    session.alerts.lookAgainSoon();
    const held = floorHeldBy(answer.floor_holder, room, 'floor_held_on_join');
    const isOwn = held !== null && state.isOwnSocket(held.holderSocketId);
    session.floor.emitFloorState(held && !isOwn ? held : PttFloorControlState.idle);
    if (isOwn) void session.floor.releaseAgain();
    AudioPlayerHelper.setInVoiceSession(true);
    session.output.publishOwnListenStatus();
    this.joinSetupMovedOn('receivePreparing', 'announced');
    this.trace('join.announced');

    const producers = readList(answer.existingProducers).flatMap((one) => RoomProducer.fromJson(one) ?? []);
    state.roomProducers = [...state.roomProducers, ...producers];
    for (const { producerId } of producers) if (producerId) session.speakers.consume(producerId);
    this.joinSetupMovedOn('audioRoutePreparing', 'listening to whoever is here');
    this.trace('join.listening_started', { existing_producers: producers.length });

    // A call has arranged the sound for itself.
    if (!state.isCallSession) {
      await quietly(() => AudioRouteController.instance.resetToChannelDefault(), audioRouteTakesAtMost);
    }
    this.check(generation, 'superseded_setting_audio_route');
    this.joinSetupMovedOn('capturePreparing', 'audio arrangement set');
    session.tracing.traceVoice('join.audio_route_set', { join_generation: generation });
  }

  /** Before the first press, so that the first word is heard. */
  private async openMicrophone(generation: number): Promise<void> {
    const { microphone, media } = this.session;
    const status = await MicrophoneReadiness.askToOpen({ waitsForTheUnlock: true });
    this.check(generation, 'superseded_asking_for_microphone');
    const granted = status === 'granted';
    this.joinSetupMovedOn('capturePreparing', 'microphone permission');
    this.trace('join.microphone_permission', { granted, status });
    if (granted) await microphone.startLocalVoice();
    this.check(generation, 'superseded_opening_microphone');
    await microphone.produceAudio();
    this.check(generation, 'superseded_producing');
    const since = Date.now();
    await media.whenReadyToBeHeard();
    this.trace('join.transports_up', { waited_ms: Date.now() - since });
    this.check(generation, 'superseded_waiting_for_transports');
  }

  private check(generation: number, why: string): void {
    if (generation !== this.generation) throw new Stopped(why);
  }

  private stopped(generation: number, error: unknown): void {
    const now = this.generation;
    const why = error instanceof Stopped ? error.message : 'media_setup_failed';
    const details = error instanceof Stopped ? {} : { error: String(error) };
    VoiceTrace.event('join.abandoned', { join_generation: generation, now, why, ...details });
    if (generation !== now) return;
    this.joinSetupFinished(why);
    this.session.recovery.soundIsLost(why);
    this.session.recovery.scheduleRejoin(why);
  }

  private joinSetupFinished(why: string): void {
    const { lifecycle } = this.session;
    if (!lifecycle.isJoining) return;
    this.trace('join.setup_finished', {
      why,
      took_ms: lifecycle.sinceAttemptBegan,
      timeline: lifecycle.timeline,
    });
    lifecycle.move(why === 'completed' ? 'ready' : 'failed', 'join', why);
    this.roomBeingSetUp = null;
  }

  private trace(what: string, fields: Answer = {}): void {
    VoiceTrace.event(what, { join_generation: this.generation, ...fields });
  }

  /** A call is no channel that the person is on. */
  private keep(key: 'socket_id' | 'room_name', value: string): void {
    if (!this.state.isCallSession) void this.session.store.setStringValue(key, value);
  }
}

function peersIn({ existingPeers }: Answer): Participant[] | null {
  return Array.isArray(existingPeers)
    ? existingPeers.flatMap((one) => Participant.fromJson(one) ?? [])
    : null;
}
