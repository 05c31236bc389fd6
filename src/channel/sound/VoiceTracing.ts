/*
 * Writes traces of this person's own voice: a snapshot of route, track, producer and transports,
 * and with it, where asked for, what the producer's statistics say. A press starts a sampler that
 * traces every second, and the release stops it with one last reading. Both work on the same timer
 * handle, so no more than one timer runs.
 */
import { AudioRouteController } from '../../voice/AudioRouteController.ts';
import { VoiceFlow, VoiceTrace } from '../../voice/VoiceTrace.ts';
import { StayPart } from '../session/StayPart.ts';

/** Traces with everything about this person's own voice that a fault may hang on. */
export class VoiceTracing extends StayPart {
  private sampler: ReturnType<typeof setInterval> | undefined;

  /**
   * Reads the state at the moment of the call; after `traceVoiceFlow` has waited for statistics,
   * that is later than the question. What is missing is told as null. `fields` come last and win
   * over a value of the same name.
   */
  traceVoice(what: string, fields: Readonly<Record<string, unknown>> = {}): void {
    const { line, state } = this;
    const { microphone } = this.stay;
    const [track] = state.localStream?.getAudioTracks() ?? [];
    VoiceTrace.event(what, {
      route_generation: AudioRouteController.instance.routeGeneration,
      capture_route_generation: microphone.captureRouteGeneration,
      live: microphone.localVoiceIsLive,
      outlived_route: microphone.captureOutlivedItsRoute,
      usable: microphone.voiceIsUsable,
      wants_to_be_heard: microphone.wantsToBeHeard,
      whispering: state.whispering,
      track_id: track?.id ?? null,
      track_enabled: track?.enabled ?? null,
      track_muted: track?.muted ?? null,
      producer_id: state.producer?.id ?? null,
      producer_closed: state.producer?.closed ?? null,
      producer_paused: state.producer?.paused ?? null,
      send_transport: state.sendTransport?.id ?? null,
      media_generation: state.mediaGeneration,
      room: state.currentRoom,
      socket_id: line.socket?.id ?? null,
      ...fields,
    });
  }

  /** Tells whether anything really goes out. */
  async traceVoiceFlow(what: string): Promise<void> {
    const { producer } = this.state;
    // Traced all the same, but without `flow_failed`, which tells a missing producer from
    // statistics that could not be read.
    if (!producer || producer.closed) return this.traceVoice(what, { flow: null });
    try {
      const flow = VoiceTrace.readFlow(await producer.getStats());
      const capturing = (flow.samples_seconds ?? 0) > 0;
      this.traceVoice(what, { flow, capturing, carrying: VoiceFlow.isCarrying(flow) });
    } catch {
      // Nothing may be thrown from here: the samplers don't wait for the promise, and a rejection
      // would go unhandled.
      this.traceVoice(what, { flow: null, flow_failed: true });
    }
  }

  /** Looks every second at what goes out, for as long as this person wants to be heard. */
  startFlowSampler(): void {
    // A second press without a release would otherwise overwrite the handle, and the older timer
    // could no longer be stopped.
    clearInterval(this.sampler);
    void this.traceVoiceFlow('flow.at_press');
    // Ends by itself at the next tick once the wish to be heard is gone, even if `stopFlowSampler`
    // is not called.
    this.sampler = setInterval(() => {
      if (this.stay.microphone.wantsToBeHeard) void this.traceVoiceFlow('flow.while_speaking');
      else clearInterval(this.sampler);
    }, 1000);
  }

  stopFlowSampler(): void {
    clearInterval(this.sampler);
    void this.traceVoiceFlow('flow.at_release');
  }
}
