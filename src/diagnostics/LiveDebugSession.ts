import { readObject } from '../host/readers.ts';
import { optionalDateTime, parseInteger, textForm } from '../network/contractReaders.ts';

/** A support session, as the server describes it. */
export interface LiveDebugSession {
  readonly id: string;
  /** What the person tells support, so that they find this session in their list. */
  readonly code: string;
  readonly status: string;
  readonly minutes: number;
  /** `app`, or who else started it. */
  readonly startedFrom: string;
  readonly askedBy: string;
  /** Milliseconds since the epoch. */
  readonly endsAt: number | null;
  /** The highest that the server holds. */
  readonly lastSeq: number;
}

/** The id becomes one segment of a path. These can't be made into one, however they are encoded. */
const noSegment = /^\.{0,2}$|\p{Surrogate}/u;

export const LiveDebugSession = {
  fromJson(value: unknown): LiveDebugSession | null {
    const json = readObject(value);
    const id = textForm(json?.id);
    if (!json || noSegment.test(id)) return null;
    return {
      id,
      code: textForm(json.code),
      status: textForm(json.status ?? 'unknown'),
      minutes: parseInteger(textForm(json.minutes)) ?? 30,
      startedFrom: textForm(json.started_from ?? 'app'),
      askedBy: textForm(json.asked_by),
      endsAt: optionalDateTime(json, 'ends_at')?.getTime() ?? null,
      lastSeq: parseInteger(textForm(json.last_seq)) ?? 0,
    };
  },

  isActive: ({ status }: LiveDebugSession): boolean => status === 'active',
  isRequested: ({ status }: LiveDebugSession): boolean => status === 'requested',
};
