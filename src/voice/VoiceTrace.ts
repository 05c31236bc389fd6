const kept = 300;

type TraceFields = Readonly<Record<string, unknown>>;

let since: number | undefined;
const events: TraceFields[] = [];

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
    console.debug(`corvane.voice ${asLine(event, what)}`);
  },

  recent: (): readonly TraceFields[] => events,
};

function asLine(event: TraceFields, what: string): string {
  try {
    return JSON.stringify(event);
  } catch {
    return `{"what":"${what}","encode_failed":true}`;
  }
}
