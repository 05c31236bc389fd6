import { readText } from '../host/readers.ts';
import { readNumber, statisticsOf } from '../network/statisticsOf.ts';
import { TheAnswerComesFirst } from '../ui/TheAnswerComesFirst.ts';

const kept = 300;

type TraceFields = Readonly<Record<string, unknown>>;

type Sink = (what: string, event: TraceFields) => void;

let since: number | undefined;
let sink: Sink | null = null;
const events: TraceFields[] = [];

/** One step on the way to a voice session. */
export interface VoiceStep {
  readonly phase: string;
  /** Since the attempt began. */
  readonly at_ms: number;
  readonly owner: string;
  readonly why: string;
}

/** What went over a voice's way so far; null where nothing tells. */
export interface VoiceFlow {
  readonly samples_seconds: number | null;
  readonly audio_energy: number | null;
  readonly audio_level: number | null;
  readonly bytes: number | null;
  readonly packets: number | null;
}

export const VoiceFlow = {
  isCarrying: ({ bytes }: VoiceFlow): boolean => (bytes ?? 0) > 0,
};

/**
 * What happened on the way of a voice, step by step. Every event is one JSON line in the log, and the last
 * ones stay in memory for whoever looks into a fault. A trace never fails its caller.
 */
export const VoiceTrace = {
  event(what: string, fields: TraceFields = {}): void {
    const now = performance.now();
    since ??= now;
    const event = { at_ms: Math.round(now - since), wall: new Date().toISOString(), what, ...fields };
    events.push(event);
    if (events.length > kept) events.shift();
    try {
      sink?.(what, event);
    } catch {
      // The log of a fault must not cause another one.
    }
    TheAnswerComesFirst.afterwards(() => console.debug(`corvane.voice ${asLine(event, what)}`));
  },

  /** Gives every event to the log of a support session as well. */
  handOnTo(next: Sink | null): void {
    sink = next;
  },

  recent: (): readonly TraceFields[] => events,

  /** Reads the statistics of a producer or a consumer. */
  readFlow(stats: unknown): VoiceFlow {
    const entries = statisticsOf(stats);
    const isAudio = ({ kind }: TraceFields) => !kind || kind === 'audio';
    const ofType = (...types: string[]) => entries.filter(({ type }) => types.includes(readText(type) ?? ''));
    const captured = ofType('media-source', 'track');
    const sent = ofType('outbound-rtp').filter(isAudio);
    const received = ofType('inbound-rtp').filter(isAudio);

    const sum = (values: readonly unknown[]) =>
      values.map(readNumber).reduce((total, value) => (value === null ? total : (total ?? 0) + value), null);
    const levels = [...captured, ...received].map(({ audioLevel }) => readNumber(audioLevel));
    return {
      samples_seconds: sum(captured.map(({ totalSamplesDuration }) => totalSamplesDuration)),
      audio_energy: sum(captured.map(({ totalAudioEnergy }) => totalAudioEnergy)),
      audio_level: levels.findLast((level) => level !== null) ?? null,
      bytes: sum([...sent.map((entry) => entry.bytesSent), ...received.map((entry) => entry.bytesReceived)]),
      packets: sum([
        ...sent.map((entry) => entry.packetsSent),
        ...received.map((entry) => entry.packetsReceived),
      ]),
    };
  },
};

function asLine(event: TraceFields, what: string): string {
  try {
    return JSON.stringify(event);
  } catch {
    return `{"what":"${what}","encode_failed":true}`;
  }
}
