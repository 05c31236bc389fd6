/*
 * Compares what a voice stream has carried at two moments and makes the stream anew when hardly
 * anything moved, both for a speaker's voice that arrives here and for this person's own
 * microphone. Each of the two watches takes a number when it starts, so that a newer one ends an
 * older one at its next check. Besides that, it reads the state of the transports every five
 * seconds and sends it to the service, and puts what others report about theirs into the roster.
 * Repairs share one table of times, which keeps two of the same kind apart.
 */
import type { Consumer, Producer, Transport } from 'mediasoup-client/types';
import { interval, type Subscription } from 'rxjs';
import { MicrophoneReadiness } from '../../account/permissions/MicrophoneReadiness.ts';
import { ago } from '../../host/ago.ts';
import { readObject } from '../../host/readers.ts';
import { textForm } from '../../network/contractReaders.ts';
import { LinkQuality, LinkReading, LinkRoad, LinkWatch } from '../../network/LinkWatch.ts';
import { pause } from '../../network/pause.ts';
import { RecentPackets } from '../../network/RecentPackets.ts';
import { type VoiceFlow, VoiceTrace } from '../../voice/VoiceTrace.ts';
import { PttFloorControlState } from '../PttFloorControlState.ts';
import { socketIdIn } from '../records/payloadReaders.ts';
import { StayPart } from '../session/StayPart.ts';

const seconds = 1000;
/** Between two looks. Less than that is no voice, only what belongs to the connection. */
const leastBytes = 200;

/** Notices when a channel that looks well carries no sound, and repairs what is missing. */
export class VoiceWatches extends StayPart {
  /**
   * Number of the latest watch on somebody else's voice. A watch remembers the number it got and
   * gives up once the field has moved on, so of two speakers in quick succession only the second
   * is still judged.
   */
  private hearing = 0;
  private beingHeard = 0;
  private reports: Subscription | undefined;
  /**
   * One RecentPackets per transport, so that successive readings of a transport go through the
   * same object. The weak keys let an entry go together with a transport that nobody holds any
   * more.
   */
  private readonly packets = new WeakMap<Transport, RecentPackets>();
  /** When the microphone, the way out or one of the others' voices was last made anew. */
  private readonly repairs = new Map<string, number>();

  /** Somebody began to speak. Their voice may still be on its way. */
  async watchThatWeCanHear(speakerSocketId: string): Promise<void> {
    const { line, state, stay, session } = this;
    if (!speakerSocketId || speakerSocketId === line.socket?.id || session.output.channelAudioMuted) return;
    stay.speakers.consumeVoicesOf(speakerSocketId);
    const watch = ++this.hearing;
    // Five looks with 900 ms between them, at about 0, 0.9, 1.8, 2.7 and 3.6 seconds: that is how
    // long the voice has to find its way.
    for (let attempt = 0; attempt < 5; attempt++) {
      if (attempt > 0) await pause(900);
      if (watch !== this.hearing || !this.isSpeaking(speakerSocketId)) return;
      const consumer = this.voiceOf(speakerSocketId);
      const isConnected = state.recvTransport?.connectionState === 'connected';
      // With the track switched off or the transport not yet connected, little would move in any
      // case, and that would be mistaken for a lost voice.
      if (consumer?.track.enabled && isConnected) return this.judgeTheEar(consumer, speakerSocketId, watch);
    }
    // Nothing is repaired from here. The field tells a voice that has no consumer from one whose
    // track or transport wasn't ready.
    const has_consumer = this.voiceOf(speakerSocketId) !== undefined;
    VoiceTrace.event('hearing_watch.no_path', { speaker_socket_id: speakerSocketId, has_consumer });
  }

  /**
   * A taken floor whose holder isn't known counts for whoever is asked about. With holder `a`,
   * asking about `b` gives false; with no holder, it gives true.
   */
  isSpeaking(socketId: string): boolean {
    const { currentFloorState: floor } = this.state;
    return PttFloorControlState.isTaken(floor) && (floor.holderSocketId ?? socketId) === socketId;
  }

  /**
   * Takes two readings 1.6 seconds apart. From 5000 to 5150 bytes only 150 have moved, so a new
   * microphone is asked for; from 5000 to 9000 all stays as it is. If the second reading fails,
   * nothing is repaired.
   */
  async watchThatWeAreActuallyHeard(): Promise<void> {
    const { state, stay } = this;
    const watch = ++this.beingHeard;
    // Nothing moves before, and a new microphone would only come later.
    await stay.media.whenReadyToBeHeard();
    const { producer } = state;
    if (!producer) return VoiceTrace.event('heard_watch.no_producer');
    const before = await flowOf(producer);
    stay.tracing.traceVoice('heard_watch.before', { flow: before });
    if (!before) return VoiceTrace.event('heard_watch.unreadable');
    await pause(1600);
    // Whoever no longer wants to be heard may rightly send nothing. Another producer has a count
    // of its own, which can't be measured against the first reading.
    const isOver = watch !== this.beingHeard || !stay.microphone.wantsToBeHeard;
    if (isOver || producer !== state.producer) return;
    const after = await flowOf(producer);
    const moved = movedBetween(before, after);
    stay.tracing.traceVoice('heard_watch.judged', { flow: after, moved });
    if (moved !== null && moved <= leastBytes) await this.reopenTheMicrophone();
  }

  /** Reads this person's own connection every five seconds and tells the others. */
  watchMyLink(): void {
    // A second call finds the timer there and starts no other. The first report comes after five
    // seconds, not at once.
    this.reports ??= interval(5 * seconds).subscribe(() => void this.reportMyLink());
    this.stay.add(this.reports);
  }

  /** The worse one of the two ways. */
  async readLink(): Promise<LinkReading> {
    const { sendTransport, recvTransport, mediaGeneration } = this.state;
    const transports = [sendTransport, recvTransport].filter((transport) => transport !== null);
    const reading = Promise.all(transports.map((transport) => this.readingOf(transport)));
    const readings = (await reading).filter((one) => one !== null);
    // Stands in when no reading succeeded: transports that can't be read count as bad, while
    // having no transport is merely unknown. If one of two can be read, that one decides alone.
    const unreadable: LinkReading =
      transports.length > 0 ? { ...LinkReading.unknown, quality: 'bad' } : LinkReading.unknown;
    const [first = unreadable, ...others] = readings;
    const link = others.reduce((worst, one) => (isWorse(one, worst) ? one : worst), first);
    // A reading that began under another mediaGeneration still goes back to the caller, but isn't
    // shown as the present link.
    if (mediaGeneration === this.state.mediaGeneration) this.stay.events.myLink.next(link);
    return link;
  }

  /** Called again and again while a session stands. */
  async repairWhateverIsMissing(): Promise<void> {
    const { state, session } = this;
    const { lifecycle, microphone } = this.stay;
    // A function and not a value, because it is asked again after the wait for the permission,
    // when the person may have left or the producer may be back.
    const isMissing = () =>
      state.isWanted &&
      !lifecycle.isJoining &&
      lifecycle.phase !== 'leaving' &&
      !microphone.producerIsLive &&
      state.sendTransport !== null;
    if (!isMissing() || !session.notices.allowsCustomerFeature('webrtcPtt')) return;
    // mayRepair stands last since it notes the time when it agrees. Asked earlier, a missing
    // permission would use up the 20 seconds without any repair.
    if (!(await MicrophoneReadiness.granted()) || !isMissing() || !this.mayRepair('sendPath', 20)) return;
    lifecycle.move('degradedSend', 'watchdog', 'on the channel with no stream on it');
    VoiceTrace.event('repair.send_path', { missing: lifecycle.whatIsMissing() });
    await microphone.produceAudio();
    // The phase is looked at again too: if something else moved it while the microphone opened,
    // that move stands.
    const isMended = microphone.producerIsLive && lifecycle.phase === 'degradedSend';
    if (isMended) lifecycle.move('ready', 'watchdog', 'the stream is back');
  }

  linkReportArrived(payload: unknown): void {
    const { roster, events } = this.stay;
    const report = readObject(payload);
    const socketId = socketIdIn(report);
    if (!socketId) return;
    roster.update(socketId, {
      linkQuality: textForm(report?.quality),
      linkProtocol: textForm(report?.protocol),
    });
    // An empty name falls back to the roster as a missing one does.
    events.peerLinkReports.next({ name: textForm(report?.name) || roster.nameOf(socketId) });
  }

  /** The next producer lets the voice through by itself, if it is still wanted. */
  async reopenTheMicrophone(): Promise<void> {
    // Asked before anything is dropped, so that a call within 15 seconds of the last repair leaves
    // the present capture alone.
    if (!this.mayRepair('microphone', 15)) return;
    this.stay.microphone.dropCapture();
    await this.stay.microphone.produceAudio();
  }

  private async judgeTheEar(consumer: Consumer, speakerSocketId: string, watch: number): Promise<void> {
    const { producerId: producer_id, id: consumer_id } = consumer;
    const who = { speaker_socket_id: speakerSocketId, producer_id, consumer_id };
    const before = await flowOf(consumer);
    VoiceTrace.event('hearing_watch.before', { ...who, flow: before });
    if (!before) return;
    await pause(2500);
    if (watch !== this.hearing || !this.isSpeaking(speakerSocketId)) return;
    // Another consumer may have taken this one's place under the same producer, and its bytes
    // don't continue the first reading.
    if (this.state.consumers.get(producer_id) !== consumer) return;
    const after = await flowOf(consumer);
    const moved = movedBetween(before, after);
    VoiceTrace.event('hearing_watch.judged', { ...who, flow_before: before, flow_after: after, moved });
    if (moved !== null && moved <= leastBytes) await this.reopenTheEar(producer_id);
  }

  private async reopenTheEar(producerId: string): Promise<void> {
    // Keyed by the producer's id: two silent voices don't use up each other's 20 seconds.
    if (!this.mayRepair(producerId, 20)) return;
    const { state, stay } = this;
    await stay.speakers.close(producerId);
    // They may have gone meanwhile, or this person.
    if (!state.roomProducers.some((one) => one.producerId === producerId)) return;
    stay.speakers.consume(producerId);
    await pause(5 * seconds);
    // The result of consume isn't awaited, so the map is looked at after five seconds instead.
    // Without an entry there, the state of the whole channel is synced.
    if (!state.consumers.has(producerId)) await stay.sync.syncChannelState('voice_not_arriving');
  }

  private async reportMyLink(): Promise<void> {
    const { line, state, session } = this;
    if (!line.socket || !state.isWanted) return;
    const { quality, road, connected } = await this.readLink();
    // Read after the wait, so that the report carries the room of now and not the one in which the
    // reading began.
    const { roomName: room, displayName: name } = line;
    if (!connected || !room) return;
    const payload = { room, quality, protocol: LinkRoad.toWire(road), name };
    void session.requests.socketRequestWithTimeout('ptt-link-quality', payload);
  }

  /**
   * Statistics that can't be had give null, and readLink then leaves this transport out.
   */
  private async readingOf(transport: Transport): Promise<LinkReading | null> {
    const packets = this.packets.get(transport) ?? new RecentPackets();
    this.packets.set(transport, packets);
    return transport.getStats().then(
      (report) => LinkWatch.read(packets.in(report)),
      () => null,
    );
  }

  /**
   * If several voices come from one socket, the one that was put into the map first is taken.
   */
  private voiceOf(socketId: string): Consumer | undefined {
    const { state } = this;
    return [...state.consumers.values()].find(({ producerId }) => state.whoseIs(producerId) === socketId);
  }

  /** What stays silent must not be made anew again and again. */
  private mayRepair(what: string, every: number): boolean {
    // What was never repaired counts from -Infinity, which lets the first try through. The limit
    // itself still refuses: with 20, exactly 20,000 ms are not enough.
    if (ago(this.repairs.get(what) ?? -Infinity) <= every * seconds) return false;
    // Noted before the repair begins, so one that fails holds back the next just the same.
    this.repairs.set(what, Date.now());
    return true;
  }
}

async function flowOf(voice: Producer | Consumer): Promise<VoiceFlow | null> {
  return voice.getStats().then(VoiceTrace.readFlow, () => null);
}

/** A browser counts nothing before the first packet. */
function movedBetween(before: VoiceFlow | null, after: VoiceFlow | null): number | null {
  // Null means that it isn't known, 0 that nothing moved, and callers repair only on a number. A
  // missing count is taken as 0: from none to 3000 gives 3000.
  return before && after && (after.bytes ?? 0) - (before.bytes ?? 0);
}

/**
 * A reading without a connection is worse than a connected one, even if its quality is the better.
 */
const isWorse = (one: LinkReading, other: LinkReading): boolean =>
  LinkQuality.isWorse(one.quality, other.quality) || (other.connected && !one.connected);
