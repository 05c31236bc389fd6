import type { Transport, TransportOptions } from 'mediasoup-client/types';
import { readObject } from '../../host/readers.ts';
import { textForm } from '../../network/contractReaders.ts';
import { VoiceTrace } from '../../voice/VoiceTrace.ts';
import { noAnswer } from '../session/Requests.ts';
import { StayPart } from '../session/StayPart.ts';
import { readIceServers, readRtpCapabilities, readTransportOptions } from './mediaParameters.ts';
import type { VoiceWay } from './VoiceWay.ts';

const seconds = 1000;
const waitsToBeHeardFor = 8 * seconds;
/** A weak network needs up to four. A browser only gives up after fifteen seconds or more. */
const connectsWithin = 5 * seconds;

/** The ways of the sound: the device that speaks the router's codecs, one transport out and one in. */
export class MediaSession extends StayPart {
  /** When a broken transport made everything begin anew, by a clock that can't be set. */
  private rebuiltAt = -Infinity;
  /** Both outlast a rejoin: that the service answers it says nothing of the sound. */
  private isBlocked = false;
  private isRefused = false;

  /** Known, and not just a matter of a moment. */
  get noVoiceGoesOut(): boolean {
    return this.isBlocked || this.isRefused;
  }

  /** Why nobody would hear what this person says now. */
  get whyUnheard(): 'socket_not_connected' | 'media_closed' | 'voice_not_sent' | null {
    if (!this.line.isConnected) return 'socket_not_connected';
    if (this.stay.recovery.isSoundLost) return 'media_closed';
    return this.noVoiceGoesOut ? 'voice_not_sent' : null;
  }

  /** Loaded for the join that is under way now. */
  get deviceIsReady(): boolean {
    return this.state.device !== null;
  }

  /** The server's; when none of them can be used, the former ones stay. */
  rememberIceServers(iceServers: unknown): void {
    const usable = readIceServers(iceServers);
    if (usable.length > 0) this.line.iceServers = usable;
  }

  async createDevice(routerCapabilities: unknown): Promise<void> {
    const { state } = this;
    const { mediaGeneration } = state;
    const { joinGeneration: attempt } = this.stay.lifecycle;
    const routerRtpCapabilities = readRtpCapabilities(routerCapabilities);
    if (!routerRtpCapabilities) throw new Error('The service did not say what its router speaks.');
    const device = await this.session.newDevice();
    await device.load({ routerRtpCapabilities });
    const still_current = mediaGeneration === state.mediaGeneration;
    VoiceTrace.event('device.loaded', { attempt, still_current });
    if (still_current) state.device = device;
  }

  async createSendTransport(options: unknown): Promise<void> {
    const { state, session } = this;
    const transport = state.device?.createSendTransport(this.withIceServers(options)) ?? null;
    state.sendTransport = transport;
    if (!transport) return;
    this.follow(transport, 'transport.send_up');
    transport.on('produce', async ({ kind, rtpParameters, appData }, done, refused) => {
      const answer = await session.requests.socketRequestResponseWithTimeout('ptt-create-producer', {
        transportId: transport.id,
        kind,
        rtpParameters,
        room: state.wantedRoom,
        is_share: false,
        appData,
      });
      const id = textForm(readObject(answer)?.id);
      if (id) done({ id });
      else refused(new Error('The service does not take the voice.'));
    });
  }

  async createReceiveTransport(options: unknown): Promise<void> {
    const { state } = this;
    const transport = state.device?.createRecvTransport(this.withIceServers(options)) ?? null;
    state.recvTransport = transport;
    if (transport) this.follow(transport, 'transport.recv_up');
  }

  /** Ends when this person's voice can go out, or after eight seconds. Without a voice there is nothing to wait for. */
  whenReadyToBeHeard(): Promise<void> {
    const { sendTransport: transport, producer } = this.state;
    if (!transport || !producer || transport.connectionState === 'connected') return Promise.resolve();
    return new Promise((resolve) => {
      const late = setTimeout(() => {
        VoiceTrace.event('transport.up_timed_out', { after_ms: waitsToBeHeardFor });
        resolve();
      }, waitsToBeHeardFor);
      const ready = () => {
        clearTimeout(late);
        resolve();
      };
      transport.on('connectionstatechange', (now) => now === 'connected' && ready());
      transport.observer.once('close', ready);
    });
  }

  /** Ends everything that makes sound on a channel. The microphone may stay open for the next session. */
  closeChannelMediaState(stopLocalStream: boolean): void {
    const { state, stay } = this;
    state.mediaGeneration += 1;
    stay.whispers.soundEnds();
    stay.floor.soundEnds();
    stay.floorEvents.startOver();
    stay.sync.stopChannelSync();
    stay.microphone.leaveChannel(stopLocalStream);
    stay.speakers.closeConsumers();
    state.sendTransport?.close();
    state.recvTransport?.close();
    state.sendTransport = null;
    state.recvTransport = null;
    state.device = null;
    state.roomProducers = [];
    this.tellTheWay();
  }

  /** Whether the service takes this person's voice. */
  voiceWasTaken(isTaken: boolean): void {
    this.isRefused = !isTaken;
    this.tellTheWay();
  }

  /** A transport only connects once it has a voice to carry. With none, nothing is known against the network. */
  joinIsSetUp(): void {
    const { producer, roomProducers } = this.state;
    if (!producer && roomProducers.length === 0) this.isBlocked = false;
    this.tellTheWay();
  }

  /** After anything that may have changed it. A talk or a whisper that nobody can hear ends. */
  tellTheWay(): void {
    const { way, stay } = this;
    if (this.noVoiceGoesOut) {
      stay.floor.giveUp('voice_not_sent');
      stay.whispers.nobodyHears('ptt.noVoice');
    }
    if (way !== stay.events.voiceWay.value) stay.events.voiceWay.next(way);
  }

  resetMediaSession(): void {
    const media_generation = this.state.mediaGeneration;
    VoiceTrace.event('media.session_reset', { media_generation, stopped_local_stream: true });
    this.closeChannelMediaState(true);
  }

  private get way(): VoiceWay {
    const { sendTransport } = this.state;
    if (this.isBlocked) return 'blocked';
    if (!this.stay.microphone.works) return 'noMicrophone';
    if (this.isRefused) return 'refused';
    if (!sendTransport) return 'closed';
    const isOpen = sendTransport.connectionState === 'connected' && this.stay.microphone.producerIsLive;
    return isOpen ? 'open' : 'opening';
  }

  private withIceServers(options: unknown): TransportOptions {
    const transport = readTransportOptions(options);
    if (!transport) throw new Error('The service did not say where the sound goes.');
    return { ...transport, iceServers: [...this.line.iceServers] };
  }

  private follow(transport: Transport, whenUp: string): void {
    const { state, stay, session } = this;
    transport.on('connect', async ({ dtlsParameters }, done, refused) => {
      const answer = await session.requests.socketRequestResponseWithTimeout('ptt-connect-transport', {
        transportId: transport.id,
        dtlsParameters,
        room: state.wantedRoom,
      });
      if (answer !== noAnswer && readObject(answer)?.ok !== false) return done();
      refused(new Error('The service does not connect the sound.'));
      // Its other end may be connected all the same, and would refuse another attempt.
      if (!transport.closed) stay.rebuilding.transportWasRefused();
    });
    let lookAgain: ReturnType<typeof setTimeout> | undefined;
    transport.on('connectionstatechange', (said) => {
      clearTimeout(lookAgain);
      if (transport.closed) return;
      if (said === 'connecting') lookAgain = setTimeout(() => this.stayedAway(transport), connectsWithin);
      if (said === 'connected') {
        VoiceTrace.event(whenUp, { said });
        this.isBlocked = false;
      }
      this.tellTheWay();
      if (said !== 'failed' && said !== 'disconnected') return;
      session.metrics.callQuality.recordIceFailure();
      // The service may have lost the sound and told nobody.
      if (said === 'disconnected') void stay.sync.syncChannelState('voice_not_arriving');
      // One that is only disconnected may come back by itself.
      const patience = said === 'failed' ? 0 : 6 * seconds;
      lookAgain = setTimeout(() => this.stayedBroken(transport, said), patience);
    });
  }

  /** The attempt goes on: a slow way around a firewall may yet be found. */
  private stayedAway(transport: Transport): void {
    const { sendTransport, recvTransport } = this.state;
    // A network that lets one of them through is only slow with the other.
    const isOneThere = [sendTransport, recvTransport].some((one) => one?.connectionState === 'connected');
    if (transport.closed || isOneThere) return;
    this.isBlocked = true;
    this.tellTheWay();
  }

  private stayedBroken(transport: Transport, said: string): void {
    const { line, state, stay } = this;
    if (transport.closed || !state.isWanted) return;
    stay.recovery.soundIsLost(`media_transport_${said}`);
    stay.floor.soundEnds();
    stay.whispers.nobodyHears('ptt.noVoice');
    if (!line.isCallSession) stay.microphone.stopRecord();
    const rebuild = () => {
      if (transport.closed) return;
      this.rebuiltAt = performance.now();
      stay.rebuilding.rebuildSessionFromScratch();
    };
    // What breaks at once is not made anew at once.
    const pause = this.rebuiltAt + 20 * seconds - performance.now();
    if (pause > 0) setTimeout(rebuild, pause);
    else rebuild();
  }
}
