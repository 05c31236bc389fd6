/*
 * Turns the service's answer to a join into a standing session: the members first, then the device
 * and transports, then the arrival with its floor state and voices, and the microphone last.
 * `joinedRoom` takes a generation from the shared lifecycle, and the steps compare it with the
 * current one after their waits. An attempt that a newer one has overtaken throws `Stopped` and
 * leaves the session to its successor. One that is still current ends as `ready`, or as `failed`
 * with a rejoin scheduled.
 */
import { MicrophoneReadiness } from '../../account/permissions/MicrophoneReadiness.ts';
import { ago } from '../../host/ago.ts';
import { readList, readObject } from '../../host/readers.ts';
import { quietly } from '../../network/quietly.ts';
import { AudioPlayerHelper } from '../../ui/sounds/AudioPlayerHelper.ts';
import { AudioRouteController } from '../../voice/AudioRouteController.ts';
import { VoiceTrace } from '../../voice/VoiceTrace.ts';
import { noteJoinedChannel } from '../joinedChannelId.ts';
import { PttFloorControlState } from '../PttFloorControlState.ts';
import { Participant } from '../records/Participant.ts';
import { RoomProducer } from '../records/RoomProducer.ts';
import { floorHeldBy, readTalkPriority } from '../sound/FloorEvents.ts';
import { StayPart } from './StayPart.ts';
import type { VoicePhase } from './VoiceLifecycle.ts';

type Answer = Readonly<Record<string, unknown>>;

/** The set-up ends before its time, for a reason that it knows. */
class Stopped extends Error {}

/**
 * The limit handed to `quietly` for resetting the audio route, which is the one wait in
 * `enterRoom`. A call skips the reset and so has no wait there.
 */
const audioRouteTakesAtMost = 3000;

/**
 * Builds the session from what the service answers to a join. That takes seconds, in which the person may leave or a
 * newer answer may come: each step first asks whether it is still wanted.
 */
export class JoinAnswer extends StayPart {
  async joinedRoom(payload: unknown): Promise<void> {
    const answer = readObject(payload);
    const wanted = this.state.wantedRoom;
    // Nobody is put on a channel that they have left, or on another one than they asked for.
    if (!answer || !wanted || !PttFloorControlState.payloadMatchesRoom(answer, wanted)) return;
    // Outside the `try`, since `stopped` needs this number to tell whether the failure still
    // concerns the current attempt.
    const generation = this.accept();
    try {
      // Before the first wait: who comes or goes from now on changes this list.
      this.stay.roster.startOver(wanted, peersIn(answer));
      await this.buildTransports(answer, generation);
      await this.enterRoom(answer, wanted, generation);
      await this.openMicrophone(generation);
      this.joinSetupFinished('completed');
      this.stay.media.joinIsSetUp();
      void this.stay.tracing.traceVoiceFlow('join.completed');
      void this.stay.sync.syncChannelState('joined');
      this.stay.sync.startChannelSync();
    } catch (error) {
      this.stopped(generation, error);
    }
  }

  /** Called for the microphone too, which is also opened when the session has long stood: then nothing moves. */
  joinSetupMovedOn(phase: VoicePhase, why: string): void {
    const { lifecycle } = this.stay;
    if (lifecycle.isJoining) lifecycle.enter(phase, lifecycle.joinGeneration, why);
  }

  /**
   * An answer that was asked for finds the phase at `admissionPending` and keeps the attempt that
   * `joinRoom` began. In any other phase a new attempt begins, so a second answer during the
   * set-up overtakes the first, whose next `check` then throws.
   */
  private accept(): number {
    const { line, stay, session } = this;
    const { lifecycle } = stay;
    if (lifecycle.phase !== 'admissionPending') {
      lifecycle.beginAttempt('service', 'joined-room arrived unasked');
    }
    this.joinSetupMovedOn('deviceLoading', 'answer arrived');
    const socketId = line.socket?.id;
    this.trace('join.accepted', { socket_id: socketId ?? null });
    // The stored `socket_id` belongs to the talk channel, so a call leaves it as it was.
    if (socketId && !line.isCallSession) void session.store.setStringValue('socket_id', socketId);
    return lifecycle.joinGeneration;
  }

  private async buildTransports(answer: Answer, generation: number): Promise<void> {
    const { line, state, stay } = this;
    const { media } = stay;
    media.rememberIceServers(answer.iceServers);
    // An answer without the field leaves the priority as it was. It is read before `enterRoom`
    // emits a floor state.
    if ('my_priority' in answer) line.myPriority = readTalkPriority(answer.my_priority);
    media.resetMediaSession();
    stay.speakers.closeConsumers();
    // Emptied before the waits below: `enterRoom` appends to this list, so a producer that is
    // added in the meantime is kept.
    state.roomProducers = [];
    // A device that is ready serves further joins as well. The capabilities in the answer count
    // only where one has to be made.
    if (!media.deviceIsReady) await media.createDevice(answer.routerRtpCapabilities);
    this.check(generation, 'superseded_loading_device');
    // Asked after the generation, so that an overtaken attempt is not taken for one whose device
    // failed.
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
    const { line, state, stay, session } = this;
    const { recovery, events } = stay;
    // Set before `joinedRoom` is told, so that its listeners find the room in place. From now on
    // `joinRoom` for this room returns without asking the service.
    state.currentRoom = room;
    // A call is no channel that the person is on.
    if (!line.isCallSession) noteJoinedChannel(session.store, room);
    this.joinSetupMovedOn('receivePreparing', 'channel recorded');
    this.trace('join.room_recorded', { room });
    events.joinedRoom.next();
    // Nothing was awaited since the last check, but a listener of `joinedRoom` may itself have
    // left or begun another attempt.
    this.check(generation, 'superseded_on_arrival');
    stay.watches.watchMyLink();
    recovery.rejoinSucceeded();
    recovery.startRecoveryWatchdog();
    void session.sos.arrived();
    stay.alerts.lookAgainSoon();
    const held = floorHeldBy(answer.floor_holder, room, 'floor_held_on_join');
    // The service may still count an earlier hold of this person's. That is shown as idle and
    // released again, while a hold of somebody else's is shown as it is.
    const isOwn = held !== null && line.isOwnSocket(held.holderSocketId);
    stay.floor.emitFloorState(held && !isOwn ? held : PttFloorControlState.idle);
    if (isOwn) void stay.floor.releaseAgain();
    AudioPlayerHelper.setInVoiceSession(true);
    session.output.publishOwnListenStatus();
    this.joinSetupMovedOn('receivePreparing', 'announced');
    this.trace('join.announced');

    // Entries that cannot be read are dropped one by one; they do not fail the join.
    const producers = readList(answer.existingProducers).flatMap((one) => RoomProducer.fromJson(one) ?? []);
    state.roomProducers = [...state.roomProducers, ...producers];
    for (const { producerId } of producers) if (producerId) stay.speakers.consume(producerId);
    this.joinSetupMovedOn('audioRoutePreparing', 'listening to whoever is here');
    this.trace('join.listening_started', { existing_producers: producers.length });

    // A call has arranged the sound for itself.
    if (!line.isCallSession) {
      await quietly(() => AudioRouteController.instance.resetToChannelDefault(), audioRouteTakesAtMost);
    }
    this.check(generation, 'superseded_setting_audio_route');
    this.joinSetupMovedOn('capturePreparing', 'audio arrangement set');
    stay.tracing.traceVoice('join.audio_route_set', { join_generation: generation });
  }

  /** Before the first press, so that the first word is heard. */
  private async openMicrophone(generation: number): Promise<void> {
    // Without permission only `startLocalVoice` is skipped. `produceAudio` and the wait for the
    // transports still run, so a denial alone does not end the join.
    const { microphone, media } = this.stay;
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
    this.trace('join.transports_up', { waited_ms: ago(since) });
    this.check(generation, 'superseded_waiting_for_transports');
  }

  /**
   * Throws instead of returning, so that one call leaves all the nested steps at once and ends in
   * `stopped`.
   */
  private check(generation: number, why: string): void {
    if (generation !== this.stay.lifecycle.joinGeneration) throw new Stopped(why);
  }

  /**
   * If attempt 4 fails while 5 is current, this only leaves a trace: the phase and the recovery
   * belong to 5. If 4 is still current, it is marked as failed and a rejoin is scheduled.
   */
  private stopped(generation: number, error: unknown): void {
    const now = this.stay.lifecycle.joinGeneration;
    // A `Stopped` carries its reason as its message. Any other error goes by one common reason,
    // and its own text is kept in the trace only.
    const why = error instanceof Stopped ? error.message : 'media_setup_failed';
    const details = error instanceof Stopped ? {} : { error: String(error) };
    VoiceTrace.event('join.abandoned', { join_generation: generation, now, why, ...details });
    if (generation !== now) return;
    this.joinSetupFinished(why);
    this.stay.recovery.soundIsLost(why);
    this.stay.recovery.scheduleRejoin(why);
  }

  private joinSetupFinished(why: string): void {
    const { lifecycle } = this.stay;
    // Once the phase has left joining, a late end must not overwrite it.
    if (!lifecycle.isJoining) return;
    this.trace('join.setup_finished', {
      why,
      took_ms: lifecycle.sinceAttemptBegan,
      timeline: lifecycle.timeline,
    });
    lifecycle.move(why === 'completed' ? 'ready' : 'failed', 'join', why);
  }

  private trace(what: string, fields: Answer = {}): void {
    VoiceTrace.event(what, { join_generation: this.stay.lifecycle.joinGeneration, ...fields });
  }
}

/**
 * Null means that the answer has no list of members, which is something else than an empty list.
 * Entries that cannot be read are left out.
 */
function peersIn({ existingPeers }: Answer): Participant[] | null {
  return Array.isArray(existingPeers)
    ? existingPeers.flatMap((one) => Participant.fromJson(one) ?? [])
    : null;
}
