import type { Producer } from 'mediasoup-client/types';
import { MicrophoneReadiness } from '../../account/permissions/MicrophoneReadiness.ts';
import { audioDevicesChanged } from '../../host/channels/audioDevicesChanged.ts';
import { inAndroidHost } from '../../host/inAndroidHost.ts';
import { onceQuietFor } from '../../host/onceQuietFor.ts';
import { SoundDevices } from '../../host/SoundDevices.ts';
import { pause } from '../../network/pause.ts';
import { AudioRouteController } from '../../voice/AudioRouteController.ts';
import { playWaitingVoices } from '../../voice/VoicePlayer.ts';
import { VoiceTrace } from '../../voice/VoiceTrace.ts';
import type { ChannelStay } from '../session/ChannelStay.ts';
import { StayPart } from '../session/StayPart.ts';
import { SingleFlight } from './SingleFlight.ts';
import { switchSender } from './switchSender.ts';

const attempts = 14;
/** How long somebody may speak before there is a way for their voice, in milliseconds. */
const unheardAtMost = 4_000;
const operation = 'produce_audio';
/** A headset comes as several devices, in milliseconds. */
const devicesSettleWithin = 500;

/**
 * This person's voice: the microphone, and the producer that carries it to the others. Both are ready and silent from
 * the moment the channel is joined, so that a press need only let the voice through.
 */
export class Microphone extends StayPart {
  /** Which route the microphone was opened for; less than any when it never was. */
  captureRouteGeneration = -1;
  private readonly opening = new SingleFlight();
  private readonly producing = new SingleFlight();
  /** From `startRecord` to `stopRecord`. */
  private transmitting = false;
  private unheard: ReturnType<typeof setTimeout> | undefined;
  /** False from the moment when it can't be opened until it is open again. */
  private canBeOpened = true;
  /** How often somebody has pressed or begun a whisper. */
  private wanted = 0;

  constructor(stay: ChannelStay) {
    super(stay);
    // A phone's own rules say which one is opened.
    if (inAndroidHost) return;
    const settled = audioDevicesChanged.pipe(onceQuietFor(devicesSettleWithin));
    stay.add(settled.subscribe(() => void this.followTheComputer()));
  }

  /** Not while it is muted on the headset or by the computer, though it is open. */
  get works(): boolean {
    return this.canBeOpened && !this.track?.muted;
  }

  get wantsToBeHeard(): boolean {
    return this.state.whispering || this.transmitting;
  }

  get localVoiceIsLive(): boolean {
    return this.track?.readyState === 'live';
  }

  get captureOutlivedItsRoute(): boolean {
    const { routeGeneration } = AudioRouteController.instance;
    return this.state.localStream !== null && this.captureRouteGeneration !== routeGeneration;
  }

  get voiceIsUsable(): boolean {
    return this.localVoiceIsLive && !this.captureOutlivedItsRoute;
  }

  get producerIsLive(): boolean {
    const { producer } = this.state;
    return producer !== null && !producer.closed;
  }

  /** Lets the voice through, as soon as there is a way for it. */
  startRecord(): void {
    const { stay, session } = this;
    if (!session.notices.allowsCustomerFeature('webrtcPtt')) return;
    this.transmitting = true;
    const had_live_producer = this.producerIsLive;
    // The first word comes before everything else.
    if (had_live_producer) this.resumeLocalProducer('transmit_start');
    else void this.produceAudio();
    stay.tracing.traceVoice('transmit.start', {
      had_live_producer,
      call_session: this.line.isCallSession,
    });
    stay.tracing.startFlowSampler();
    session.metrics.callQuality.recordAudioTransition('local_audio_started');
    if (had_live_producer) void stay.watches.watchThatWeAreActuallyHeard();
  }

  stopRecord(): void {
    const { state, stay, session } = this;
    const isSilent = !this.transmitting && (state.producer?.paused ?? true);
    this.transmitting = false;
    if (!state.whispering) this.stopWaitingToBeHeard();
    if (isSilent || state.whispering) return;
    stay.tracing.stopFlowSampler();
    this.pauseLocalProducer('transmit_stop');
    stay.tracing.traceVoice('transmit.stop');
    session.metrics.callQuality.recordAudioTransition('local_audio_stopped');
  }

  /** Opens the microphone, unless it is open. */
  startLocalVoice(): Promise<void> {
    return this.opening.run(this.state.mediaGeneration, () => this.openTheMicrophone());
  }

  /** Makes the producer, unless there is one. */
  async produceAudio(): Promise<void> {
    if (this.stay.lifecycle.hasYetToLeadTheSound) return;
    const { mediaGeneration } = this.state;
    this.waitToBeHeard();
    return this.producing.run(mediaGeneration, () => this.keepProducing(mediaGeneration));
  }

  /** Makes ready for a press or a whisper whatever is not. */
  async ensureVoiceCaptureReady(): Promise<void> {
    this.wanted += 1;
    const reopen = this.captureOutlivedItsRoute && !this.wantsToBeHeard;
    if (!reopen && this.producerIsLive && this.localVoiceIsLive) return;
    if (!this.state.sendTransport || !this.session.notices.allowsCustomerFeature('webrtcPtt')) return;
    if (reopen || !this.localVoiceIsLive) {
      if (!(await this.mayBeOpened())) return;
      await this.startLocalVoice();
    }
    if (this.localVoiceIsLive) await this.produceAudio();
  }

  /** Silent at once; the microphone stays open for the next press. */
  pauseLocalProducer(reason: string): void {
    this.letThrough(false, reason);
  }

  resumeLocalProducer(reason: string): void {
    this.letThrough(true, reason);
  }

  /** The channel is closed. The microphone may stay open for the next one. */
  leaveChannel(stopLocalStream: boolean): void {
    // A call goes on when its connection is back, without anybody pressing.
    if (!this.line.isCallSession) this.transmitting = false;
    this.stopWaitingToBeHeard();
    this.closeProducer();
    if (stopLocalStream) this.closeMicrophone();
  }

  /** Both are made anew when they are needed. */
  dropCapture(): void {
    this.closeProducer();
    this.closeMicrophone();
  }

  private get track(): MediaStreamTrack | undefined {
    return this.state.localStream?.getAudioTracks()[0];
  }

  private async mayBeOpened(): Promise<boolean> {
    // The question may stand for long, and nobody holds the floor in silence meanwhile.
    if (!(await MicrophoneReadiness.granted())) this.failed();
    return (await MicrophoneReadiness.askToOpen({ waitsForTheUnlock: false })) === 'granted';
  }

  /** A talk or a whisper ends with it. A call and a call for help go on, and are heard once it works again. */
  private failed(): void {
    this.tellWhetherItOpens(false);
    this.stay.floor.giveUp('microphone_unavailable');
    this.stay.whispers.nobodyHears('ptt.noMicrophone');
  }

  /** A device that hangs and a service that doesn't take the voice report nothing, and nobody hears either. */
  private waitToBeHeard(): void {
    if (!this.wantsToBeHeard) return;
    this.unheard ??= setTimeout(() => {
      this.unheard = undefined;
      const { media } = this.stay;
      if (!this.wantsToBeHeard || this.producerIsLive || media.noVoiceGoesOut) return;
      // An open microphone is not to blame.
      if (this.localVoiceIsLive) media.voiceWasTaken(false);
      // Nor is a slow one: a call for help goes on, and its caller reads that their voice doesn't get through yet.
      else if (!this.session.sos.takesTheMicrophone) this.failed();
    }, unheardAtMost);
  }

  private stopWaitingToBeHeard(): void {
    clearTimeout(this.unheard);
    this.unheard = undefined;
  }

  private tellWhetherItOpens(canBeOpened: boolean): void {
    this.canBeOpened = canBeOpened;
    this.stay.media.tellTheWay();
  }

  /** Unplugged, or forbidden. Whoever speaks is heard on if there is another one. */
  private async ended(): Promise<void> {
    const stream = this.state.localStream;
    await this.stay.watches.reopenTheMicrophone();
    if (stream !== this.state.localStream) return;
    // Too soon after the last time. Without a producer, the watchdog tries again.
    this.dropCapture();
    this.failed();
  }

  /** A headset that has just come is heard through at once, and is to be spoken into, too. */
  private async followTheComputer(): Promise<void> {
    const { track } = this;
    if (track?.getSettings().deviceId !== 'default') return;
    const preferred = await preferredMicrophone();
    if (!preferred || preferred === track.label || track !== this.track) return;
    // As long as it is open, a browser gives the same one again.
    this.dropCapture();
    await this.produceAudio();
  }

  private closeProducer(): void {
    this.state.producer?.close();
    this.state.producer = null;
    this.stay.media.tellTheWay();
  }

  private closeMicrophone(): void {
    stop(this.state.localStream);
    this.state.localStream = null;
  }

  private letThrough(isHeard: boolean, reason: string): void {
    const { track } = this;
    const { producer } = this.state;
    // A producer may be on its way, and would carry the voice already.
    if (track) track.enabled = isHeard;
    if (!producer || producer.closed) return;
    if (isHeard) producer.resume();
    else producer.pause();
    void switchSender(producer, reason);
  }

  private async openTheMicrophone(): Promise<void> {
    const { state, stay } = this;
    // The person may have left while they were asked for it. And on another route, it would be another one.
    if (!state.sendTransport || stay.lifecycle.hasYetToLeadTheSound) return;
    if (this.voiceIsUsable) return VoiceTrace.event('capture.kept');
    this.waitToBeHeard();
    stay.tracing.traceVoice('capture.opening');
    if (state.localStream) this.dropCapture();
    const { mediaGeneration } = state;
    const { routeGeneration } = AudioRouteController.instance;
    const { wanted } = this;
    try {
      const { microphoneId } = SoundDevices.instance;
      const audio = microphoneId ? { deviceId: microphoneId } : true;
      const stream = await navigator.mediaDevices.getUserMedia({ audio });
      void AudioRouteController.instance.takeTheAudioFromWebRtc();
      // Nobody is left on a channel with an open microphone, however long the browser took.
      if (mediaGeneration !== state.mediaGeneration) return stop(stream);
      state.localStream = stream;
      this.captureRouteGeneration = routeGeneration;
      this.tellWhetherItOpens(true);
      this.track?.addEventListener('ended', () => {
        if (stream === state.localStream) void this.ended();
      });
      for (const muting of ['mute', 'unmute']) {
        this.track?.addEventListener(muting, () => stay.media.tellTheWay());
      }
      stay.answer.joinSetupMovedOn('producerPreparing', 'capture opened');
      stay.tracing.traceVoice('capture.opened', { route_at_capture: routeGeneration });
      void playWaitingVoices();
    } catch (error) {
      stay.tracing.traceVoice('capture.failed', { error: String(error) });
      if (mediaGeneration !== state.mediaGeneration) return;
      // It may have been plugged in since, just before a press.
      if (wanted !== this.wanted) return this.openTheMicrophone();
      this.failed();
    }
  }

  private async keepProducing(generation: number): Promise<void> {
    const { state, stay, session } = this;
    const { guardrails } = session;
    const isGone = () => generation !== state.mediaGeneration || !state.sendTransport;
    // Asking is up to the caller, which knows what for.
    if (!(await MicrophoneReadiness.granted())) {
      if (!isGone()) this.failed();
      return VoiceTrace.event('produce.not_allowed');
    }
    for (let attempt = 0; attempt < attempts; attempt++) {
      if (this.producerIsLive) return VoiceTrace.event('produce.already_sending', { attempt });
      const { delay } = guardrails.mediaAttemptDecision(operation);
      await pause(delay || 200 + 300 * attempt);
      const isProduced = !isGone() && (await this.produce(attempt, isGone));
      if (isGone()) {
        const now = state.mediaGeneration;
        return VoiceTrace.event('produce.session_gone', { asked_for: generation, now, attempt });
      }
      if (isProduced) {
        guardrails.recordMediaSuccess(operation);
        return void stay.tracing.traceVoiceFlow('produce.succeeded');
      }
      guardrails.recordMediaFailure(operation);
    }
    VoiceTrace.event('produce.gave_up', { attempts });
  }

  private async produce(attempt: number, isGone: () => boolean): Promise<boolean> {
    const { state, stay } = this;
    stay.answer.joinSetupMovedOn('producerPreparing', 'handing the microphone over');
    if (!this.voiceIsUsable) await this.startLocalVoice();
    const { track } = this;
    const { sendTransport } = state;
    if (!track || !this.voiceIsUsable || !sendTransport || isGone()) {
      const has_send_transport = sendTransport !== null;
      VoiceTrace.event('produce.no_usable_track', { attempt, has_send_transport });
      return false;
    }
    try {
      VoiceTrace.event('produce.handing_track', { attempt });
      // A new producer sends until it can be paused. Meanwhile only a voice that wants to be heard goes out.
      track.enabled = this.wantsToBeHeard;
      // The microphone outlives its producers.
      const options = { track, stopTracks: false, disableTrackOnPause: false };
      const producer = await sendTransport.produce(options);
      // Meanwhile the microphone may have been opened anew, or is about to be: this producer would carry silence for good.
      const isOutdated = track !== this.track;
      if (isGone() || isOutdated) producer.close();
      else this.producerArrived(producer);
      return !isOutdated;
    } catch (error) {
      VoiceTrace.event('produce.threw', { attempt, error: String(error) });
      // Once may be bad luck, and the next attempt follows at once.
      if (attempt > 0 && !isGone()) stay.media.voiceWasTaken(false);
      return false;
    }
  }

  private producerArrived(producer: Producer): void {
    const { media, speakers, tracing, watches } = this.stay;
    this.state.producer = producer;
    // Told of it without knowing that it is theirs, people would hear themselves.
    if (this.state.consumers.has(producer.id)) void speakers.close(producer.id);
    this.stopWaitingToBeHeard();
    if (this.localVoiceIsLive) this.tellWhetherItOpens(true);
    media.voiceWasTaken(true);
    tracing.traceVoice('producer.arrived');
    if (this.wantsToBeHeard) {
      this.resumeLocalProducer('producer_arrived_while_transmitting');
      void watches.watchThatWeAreActuallyHeard();
    } else this.pauseLocalProducer('producer_arrived_idle');
  }
}

/** By its name, which holds that of the real device. */
async function preferredMicrophone(): Promise<string | undefined> {
  const devices = await navigator.mediaDevices.enumerateDevices().catch(() => []);
  return devices.find(({ kind, deviceId }) => kind === 'audioinput' && deviceId === 'default')?.label;
}

function stop(stream: MediaStream | null): void {
  for (const track of stream?.getTracks() ?? []) track.stop();
}
