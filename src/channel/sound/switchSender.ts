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
    const isDone = await handTheTrack(producer, sending, reason);
    // An encoding that stays active has the next word out sooner, and without a track it sends nothing.
    await setActive(producer, sending || isDone, reason);
  } while (!producer.closed && sending === producer.paused);
  switching.delete(producer);
}

async function handTheTrack(producer: Producer, sending: boolean, reason: string): Promise<boolean> {
  const since = performance.now();
  const what = 'producer.sender_track_switch';
  try {
    await producer.rtpSender?.replaceTrack(sending ? producer.track : null);
    trace(`${what}ed`, producer, { sending, reason, took_ms: Math.round(performance.now() - since) });
    return true;
  } catch {
    trace(`${what}_failed`, producer, { sending, reason });
    return false;
  }
}

async function setActive(producer: Producer, active: boolean, reason: string): Promise<void> {
  const { rtpSender } = producer;
  if (!rtpSender) return;
  try {
    const parameters = rtpSender.getParameters();
    // Where the network can, it lets a voice overtake the rest.
    const wanted = { active, networkPriority: 'high' } as const;
    const isKept = parameters.encodings.every(
      (one) => one.active === active && one.networkPriority === wanted.networkPriority,
    );
    if (isKept) return;
    for (const encoding of parameters.encodings) Object.assign(encoding, wanted);
    await rtpSender.setParameters(parameters);
    trace('producer.rtp_active_set', producer, { active, reason });
  } catch {
    trace('producer.rtp_active_failed', producer, { active, reason });
  }
}

function trace(what: string, { id, closed }: Producer, fields: Readonly<Record<string, unknown>>): void {
  if (!closed) VoiceTrace.event(what, { ...fields, producer_id: id });
}
