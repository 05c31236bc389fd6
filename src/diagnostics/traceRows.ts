import { readObject } from '../host/readers.ts';
import type { JsonObject } from '../network/contractReaders.ts';

const firstWords = {
  floor: 'floor',
  sos: 'sos',
  ptt: 'transmit bloc ui_ptt produce whisper',
  network: 'signaling transport join rejoin resync consumer media session repair hearing_watch',
};

const categories = new Map(
  Object.entries(firstWords).flatMap(([category, words]) => words.split(' ').map((word) => [word, category])),
);

export const categoryOfTrace = (what: string): string => categories.get(what.split('.', 1)[0] ?? '') ?? 'app';

export const levelOfTrace = (what: string): string =>
  /refused|failed|gave_up|error|dropped/.test(what) ? 'warn' : 'info';

/** Fields whose texts are ids, or words of the app's own. Any other text may be a name or a message. */
const technical =
  /_(id|transport|status)$|^(becomes|from|kind|lost|missing|owner|phase|platform|room|said|source|subjects|target|to|why)$/;
/** The server fills these too, with a code or with a sentence that says who is speaking. */
const ofAVerdict = /^(code|reason|status)$/;
const oneCode = /^([a-z][a-zA-Z\d_.-]*|[A-Z\d_]+)$/;
const ofAPlace =
  /(^|_)(lat|lng|lon|latitude|longitude|altitude|accuracy|location|position|place|coords)(_|$)/i;
/** The code of a refusal or the class of an error, without the sentence that may follow. */
const errorWord = /^([a-z0-9]+(_[a-z0-9]+)+$|\w*(Error|Exception)\b)/;

/**
 * The fields of a voice event that support may see. People are promised that no messages, contacts or location are
 * sent, and the trace holds names and whatever the server said. So a text goes only under a field known to be safe.
 */
export function fieldsForSupport(fields: JsonObject): JsonObject {
  const safe = Object.entries(fields).map(([key, value]) => [key, forSupport(key, value)]);
  return Object.fromEntries(safe.filter(([, value]) => value !== undefined));
}

function forSupport(key: string, value: unknown): unknown {
  if (ofAPlace.test(key)) return undefined;
  if (key === 'answer') return verdictOf(value);
  if (typeof value === 'string') {
    if (key === 'error') return errorWord.exec(value)?.[0];
    const isSafe = ofAVerdict.test(key) ? oneCode.test(value) : technical.test(key);
    return isSafe ? value : undefined;
  }
  if (Array.isArray(value))
    return value.map((one) => forSupport(key, one)).filter((one) => one !== undefined);
  const inner = readObject(value);
  return inner ? fieldsForSupport(inner) : value;
}

/** Of the server's answer only whether it agreed, and why not: the rest says who is speaking. */
function verdictOf(answer: unknown): JsonObject | undefined {
  try {
    const { ok, granted, status, code, reason, error } = readObject(JSON.parse(String(answer))) ?? {};
    return fieldsForSupport({ ok, granted, status, code, reason, error });
  } catch {
    return undefined;
  }
}
