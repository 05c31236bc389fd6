import type { Consumer } from 'mediasoup-client/types';
import { ago } from '../../host/ago.ts';
import { readObject } from '../../host/readers.ts';
import { textForm } from '../../network/contractReaders.ts';
import { pause } from '../../network/pause.ts';
import { AudioRouteController } from '../../voice/AudioRouteController.ts';
import { VoiceTrace } from '../../voice/VoiceTrace.ts';
import { socketIdIn } from '../records/payloadReaders.ts';
import { RoomProducer } from '../records/RoomProducer.ts';
import { StayPart } from '../session/StayPart.ts';
import { isPlayable, readRtpParameters } from './mediaParameters.ts';

const attempts = 6;

/** Milliseconds. Hardly anybody opens their microphone anew this soon, and then again; a program may, without end. */
const soonAgain = 10_000;

/** The others' voices: fetches each one, plays it, and lets it go. */
export class RemoteSpeakers extends StayPart {
  /** The voices that are being fetched. A fetch that finds another mark than its own is not wanted any more. */
  private readonly fetching = new Map<string, symbol>();
  /** Voices that are heard no more, but not closed yet: see `rest`. */
  private resting: readonly Consumer[] = [];
  /** Pictures and the like. The service lists them whenever it is asked who can be heard. */
  private readonly unplayable = new Set<string>();
  /** The names of the places in the session's description. With one of them twice, no browser reads it. */
  private readonly mids = new Set<string>();
  /** When each connection's latest voice came, and how many have come in a row, each soon after the one before. */
  private readonly newVoices = new Map<string, { readonly count: number; readonly at: number }>();

  /** Goes on trying for as long as the voice is there. That of the `restless` connection can wait until it speaks. */
  consume(producer: string, restless: string | null = null): void {
    const producerId = producer.trim();
    if (!producerId || this.state.consumers.has(producerId) || this.fetching.has(producerId)) return;
    const mark = Symbol(producerId);
    this.fetching.set(producerId, mark);
    const isWanted = () => this.fetching.get(producerId) === mark;
    void this.fetch(producerId, isWanted, restless).finally(
      () => isWanted() && this.fetching.delete(producerId),
    );
  }

  /** They speak: what the service took away from here before is fetched again. */
  consumeVoicesOf(socketId: string): void {
    const theirs = this.state.roomProducers.filter((one) => one.socketId === socketId);
    for (const { producerId } of theirs) this.consume(producerId ?? '');
  }

  /** The voice is not heard any more, whether it goes on or not. */
  drop(producerId: string): void {
    const { consumers } = this.state;
    this.fetching.delete(producerId);
    this.rest(consumers.get(producerId));
    consumers.delete(producerId);
    this.session.output.stopRemoteAudio(producerId);
  }

  /** The same, and the service sends it no longer. */
  async close(producerId: string): Promise<void> {
    this.drop(producerId);
    await this.closeAtTheService(producerId);
  }

  closeConsumers(): void {
    const { state, session } = this;
    this.fetching.clear();
    this.unplayable.clear();
    this.mids.clear();
    for (const producerId of [...state.consumers.keys()]) {
      session.metrics.callQuality.recordAudioTransition('remote_audio_detached');
      this.drop(producerId);
    }
    session.output.stopAllRemoteAudio();
  }

  /** While this voice is there, only it is heard, until `ChannelOutput.resumeAllConsumers`. */
  focusOnProducer(producer: string): void {
    const producerId = producer.trim();
    if (!producerId) return;
    this.session.output.hearOnly(producerId, { whileThere: true });
    this.consume(producerId);
  }

  producerAppeared(payload: unknown): void {
    const { state, stay } = this;
    const producer = RoomProducer.fromJson(payload);
    if (!producer || !stay.roster.acceptRoomScopedPayload(payload)) return;
    state.roomProducers = [...state.roomProducers, producer];
    this.unplayable.delete(producer.producerId ?? '');
    this.consume(producer.producerId ?? '', this.isRestless(producer.socketId) ? producer.socketId : null);
  }

  producerClosed(payload: unknown): void {
    this.ended(producerIn(payload));
  }

  stopListening(payload: unknown): void {
    this.drop(producerIn(payload));
  }

  listenStatusArrived(payload: unknown): void {
    const status = readObject(payload);
    this.stay.roster.update(socketIdIn(status), {
      audioMuted: status?.audio_muted === true,
      whisperClosed: status?.whisper_closed === true,
    });
  }

  /**
   * A closed consumer leaves an empty place in the session's description, and the browser makes objects for each of those
   * whenever a voice comes or goes. To clear away thousands of them holds up the page for seconds. So it is closed when
   * the next one takes its place.
   */
  private rest(consumer: Consumer | null | undefined): void {
    if (!consumer) return;
    consumer.pause();
    this.resting = [...this.resting, consumer];
  }

  private makeAPlace(): void {
    const [oldest, ...others] = this.resting.filter(({ closed }) => !closed);
    oldest?.close();
    this.resting = others;
    // The first place is never given up.
    const [first] = this.mids;
    const mid = oldest?.rtpParameters.mid;
    if (mid && mid !== first) this.mids.delete(mid);
  }

  private ended(producerId: string): void {
    const { state } = this;
    state.roomProducers = state.roomProducers.filter((one) => one.producerId !== producerId);
    this.drop(producerId);
  }

  /**
   * A program may open its microphone without end. The browser keeps something of each voice that was fetched, and to
   * clear away thousands of them holds up the page for seconds. On a call nobody needs to press before they speak.
   */
  private isRestless(speaker: string | null): boolean {
    const { newVoices } = this;
    if (speaker === null || this.line.isCallSession) return false;
    for (const [socketId, { at }] of newVoices) if (ago(at) > soonAgain) newVoices.delete(socketId);
    const count = (newVoices.get(speaker)?.count ?? 0) + 1;
    newVoices.set(speaker, { count, at: Date.now() });
    return count > 3;
  }

  private async fetch(producerId: string, isWanted: () => boolean, restless: string | null): Promise<void> {
    const { guardrails } = this.session;
    const { watches, events } = this.stay;
    // What failed before a break says nothing of the session after it.
    const operation = `consume_audio:${this.state.mediaGeneration}:${producerId}`;
    const since = Date.now();
    // Neither a whisper nor a second call for help has the floor.
    const isHeard = (who: string) =>
      watches.isSpeaking(who) || events.whisperToMe.value?.socketId === who || this.state.callsForHelp(who);
    while (restless !== null && isWanted() && ago(since) < soonAgain && !isHeard(restless)) await pause(200);
    for (let attempt = 0; attempt < attempts; attempt++) {
      const { delay } = guardrails.mediaAttemptDecision(operation);
      // On a call the other one is speaking already: the first attempt waits for nothing.
      const wait = delay + (this.line.isCallSession && attempt === 0 ? 0 : 200 + 400 * attempt);
      if (wait > 0) await pause(wait);
      if (!isWanted() || this.unplayable.has(producerId) || this.isMine(producerId)) return;
      // Between two sessions there is no service to ask, which is no fault of the connection.
      if (!this.state.recvTransport) continue;
      const answer = await this.requestConsumer(producerId);
      if (!isWanted()) return;
      if (answer?.error === 'stream_ended') return this.ended(producerId);
      const consumer = await this.receive(producerId, answer);
      if (consumer && isWanted() && !this.isMine(producerId)) {
        guardrails.recordMediaSuccess(operation);
        return this.attach(consumer);
      }
      this.rest(consumer);
      if (!isWanted()) return;
      guardrails.recordMediaFailure(operation);
      const closing = this.closeAtTheService(producerId);
      // It names the voice, not the attempt: arriving late, it would close the next one.
      if (answer) await closing;
    }
  }

  /** Some services tell people of their own voice too, and not always that it is theirs. */
  private isMine(producerId: string): boolean {
    const { producer } = this.state;
    return producerId === producer?.id || this.line.isOwnSocket(this.state.whoseIs(producerId));
  }

  private closeAtTheService(producerId: string): Promise<boolean> {
    const { wantedRoom: room } = this.state;
    return this.session.requests.socketRequestWithTimeout('ptt-close-consumer', { producerId, room });
  }

  private async requestConsumer(producerId: string): Promise<Record<string, unknown> | null> {
    const { device, recvTransport, wantedRoom: room } = this.state;
    if (!device || !recvTransport) return null;
    const { recvRtpCapabilities: rtpCapabilities } = device;
    const payload = { producerId, transportId: recvTransport.id, rtpCapabilities, room };
    return readObject(
      await this.session.requests.socketRequestResponseWithTimeout('ptt-create-consumer', payload),
    );
  }

  private async receive(
    producerId: string,
    answer: Record<string, unknown> | null,
  ): Promise<Consumer | null> {
    const rtpParameters = readRtpParameters(answer?.rtpParameters);
    const id = textForm(answer?.id);
    const { device, recvTransport } = this.state;
    if (!rtpParameters || !id || !device || !recvTransport) return null;
    // What the browser refuses stays in the description: nobody who comes afterwards would be heard.
    if (!isPlayable(rtpParameters, device.recvRtpCapabilities)) {
      this.unplayable.add(producerId);
      return null;
    }
    this.makeAPlace();
    const { mid } = rtpParameters;
    if (mid && this.mids.has(mid)) return null;
    if (mid) this.mids.add(mid);
    try {
      return await recvTransport.consume({ id, producerId, kind: 'audio', rtpParameters, streamId: id });
    } catch (error) {
      VoiceTrace.event('consumer.failed', { producer_id: producerId, error: String(error) });
      return null;
    }
  }

  private attach(consumer: Consumer): void {
    const { line, state, session } = this;
    const { id: consumer_id, producerId, paused } = consumer;
    const socket_id = line.socket?.id ?? null;
    VoiceTrace.event('consumer.attached', { consumer_id, producer_id: producerId, paused, socket_id });
    state.consumers.set(producerId, consumer);
    session.output.play(consumer);
    this.stay.events.voiceArrived.next();
    session.metrics.latency.recordRemoteAudioAttached();
    session.metrics.callQuality.recordAudioTransition('remote_audio_attached');
    void AudioRouteController.instance.reapply();
  }
}

function producerIn(payload: unknown): string {
  const json = readObject(payload);
  return textForm(json?.producer_id ?? json?.producerId);
}
