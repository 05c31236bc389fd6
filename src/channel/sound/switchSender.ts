import type { Producer } from 'mediasoup-client/types';
import { VoiceTrace } from '../../voice/VoiceTrace.ts';

const switching = new WeakSet<Producer>();

/**
 * Lets a producer that was resumed send, and keeps a paused one from sending anything at all, silence included. The
 * browser takes a moment for it. Whatever the producer does in that time, what it did last counts.
 */
export async function switchSender(producer: Producer, reason: string): Promise<void> {
  if (switching.has(producer)) return;
  switching.add(producer);
  let sending: boolean;
  do {
    sending = !producer.paused;
    // Both: left active without a track, it would have the next talk heard up to 0.7 seconds late.
    await Promise.all([handTheTrack(producer, sending, reason), setActive(producer, sending, reason)]);
  } while (!producer.closed && sending === producer.paused);
  switching.delete(producer);
}

async function handTheTrack(producer: Producer, sending: boolean, reason: string): Promise<void> {
  const since = performance.now();
  const what = 'producer.sender_track_switch';
  try {
    await producer.rtpSender?.replaceTrack(sending ? producer.track : null);
    trace(`${what}ed`, producer, { sending, reason, took_ms: Math.round(performance.now() - since) });
  } catch {
    trace(`${what}_failed`, producer, { sending, reason });
  }
}

async function setActive(producer: Producer, active: boolean, reason: string): Promise<void> {
  const { rtpSender } = producer;
  if (!rtpSender) return;
  try {
    const parameters = rtpSender.getParameters();
    for (const encoding of parameters.encodings) {
      encoding.active = active;
      // Where the network can, it lets a voice overtake the rest.
      encoding.networkPriority = 'high';
    }
    await rtpSender.setParameters(parameters);
    trace('producer.rtp_active_set', producer, { active, reason });
  } catch {
    trace('producer.rtp_active_failed', producer, { active, reason });
  }
}

function trace(what: string, { id, closed }: Producer, fields: Readonly<Record<string, unknown>>): void {
  if (!closed) VoiceTrace.event(what, { ...fields, producer_id: id });
}
