import { readList, readObject, readText } from '../host/readers.ts';
import { timeUntil } from '../host/timeUntil.ts';
import { textForm } from '../network/contractReaders.ts';
import { parseIsoDate } from '../network/isoDate.ts';

/** The least urgent first. An `emergency` is the branch's alarm. */
export const speechLevels = ['normal', 'high', 'critical', 'order', 'emergency', 'sos'] as const;
export const speechKinds = ['message', 'notice', 'spokenOnce', 'byHand', 'cue'] as const;

export type SpeechLevel = (typeof speechLevels)[number];
export type SpeechKind = (typeof speechKinds)[number];
export type SpeechOutcome = 'finished' | 'expired' | 'gaveUp' | 'notWanted' | 'handedOver';
export type SpeechVerdict = 'go' | 'wait' | 'drop';

type ReadUpToMark = `tts_read_up_to_${string}`;

const isReadUpToMark = (value: unknown): value is ReadUpToMark =>
  typeof value === 'string' && value.startsWith('tts_read_up_to_');

/** One thing to say. */
export interface SpeechItem {
  /** The same message, notice or alert always has the same. */
  readonly key: string;
  readonly text: string;
  readonly level: SpeechLevel;
  readonly kind: SpeechKind;
  readonly expires: Date;
  /** The language that the text names as its own. */
  readonly language: string | null;
  /** The language in which all of it is read, whatever the person has chosen. */
  readonly voice: string | null;
  readonly isOverTheMicrophone: boolean;
  /** Where the server has a recording of it; empty for none. */
  readonly serverSpeech: string;
  readonly repeats: number;
  /** Seconds between two repetitions. */
  readonly gap: number;
  /** The read-up-to mark that is raised to `markId` once it is said. */
  readonly markKey: ReadUpToMark | '';
  readonly markId: number;
  readonly saidMarks: readonly string[];
  /** The kind of conversation; empty for what is no chat message. */
  readonly scope: string;
  /** Which colleague wrote it; empty for what no colleague did. */
  readonly from: string;
  readonly machine: boolean;
  /** An operator's notice. */
  readonly operator: boolean;
  readonly system: boolean;
  /** The account's scope id; empty for cues and for what was asked for by hand. */
  readonly account: string;
  readonly emergencyAlertId: number;
  readonly messageId: number;
  /** Its place in the order of arrival; 0 until the queue gives it one. */
  order: number;
  attempts: number;
  interruptions: number;
  /** How many repetitions are finished. */
  done: number;
}

export type SpeechItemFields = Pick<SpeechItem, 'key' | 'text' | 'level' | 'kind' | 'expires'> &
  Partial<SpeechItem>;

export const urgencyOf = (level: SpeechLevel): number => speechLevels.indexOf(level);

export const isOutOfTime = ({ expires }: SpeechItem): boolean => timeUntil(expires) <= 0;

/** Such an item outlives the page that queued it, and is written down when it could not be said. */
export const missingItMatters = ({ kind }: SpeechItem): boolean => kind === 'message' || kind === 'notice';

export const SpeechItem = {
  of: (fields: SpeechItemFields): SpeechItem => ({
    language: null,
    voice: null,
    isOverTheMicrophone: false,
    serverSpeech: '',
    repeats: 1,
    gap: 0,
    markKey: '',
    markId: 0,
    saidMarks: [],
    scope: '',
    from: '',
    machine: false,
    operator: false,
    system: false,
    account: '',
    emergencyAlertId: 0,
    messageId: 0,
    order: 0,
    attempts: 0,
    interruptions: 0,
    done: 0,
    ...fields,
  }),

  toJson: (item: SpeechItem) => ({
    key: item.key,
    text: item.text,
    level: item.level,
    kind: item.kind,
    expires: item.expires.toISOString(),
    language: item.language,
    voice: item.voice,
    server_speech: item.serverSpeech,
    repeats: item.repeats,
    gap: item.gap,
    mark_key: item.markKey,
    mark_id: item.markId,
    said_marks: item.saidMarks,
    scope: item.scope,
    from: item.from,
    machine: item.machine,
    operator: item.operator,
    system: item.system,
    account: item.account,
    emergency_alert_id: item.emergencyAlertId,
    message_id: item.messageId,
    order: item.order,
    attempts: item.attempts,
    interruptions: item.interruptions,
    done: item.done,
  }),

  fromJson(value: unknown): SpeechItem | null {
    const json = readObject(value) ?? {};
    const key = readText(json.key);
    const text = readText(json.text);
    const level = speechLevels.find((name) => name === json.level);
    const kind = speechKinds.find((name) => name === json.kind);
    const expires = parseIsoDate(textForm(json.expires));
    if (key === null || text === null || !level || !kind || !expires) return null;
    if ([json.language, json.voice].some((tag) => readText(tag ?? '') === null)) return null;

    const scope = textForm(json.scope);
    // Older versions had one flag for both, and only a system's message has a scope.
    const isOlder = !('system' in json);
    const operator = json.operator === true;
    return {
      key,
      text,
      level,
      kind,
      expires,
      language: readText(json.language),
      voice: readText(json.voice),
      isOverTheMicrophone: false,
      serverSpeech: readText(json.server_speech) ?? '',
      repeats: Math.max(whole(json.repeats), 1),
      gap: whole(json.gap),
      markKey: isReadUpToMark(json.mark_key) ? json.mark_key : '',
      markId: whole(json.mark_id),
      saidMarks: readList(json.said_marks).map(textForm),
      scope,
      from: textForm(json.from),
      machine: json.machine === true,
      operator: isOlder ? operator && !scope : operator,
      system: isOlder ? operator && scope !== '' : json.system === true,
      account: textForm(json.account),
      emergencyAlertId: whole(json.emergency_alert_id),
      messageId: whole(json.message_id),
      order: whole(json.order),
      attempts: whole(json.attempts),
      interruptions: whole(json.interruptions),
      done: whole(json.done),
    };
  },
};

function whole(value: unknown): number {
  return typeof value === 'number' ? Math.trunc(value) : 0;
}
