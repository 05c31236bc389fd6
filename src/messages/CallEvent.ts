import { type JsonObject, textForm } from '../network/contractReaders.ts';
import { intAt } from './fields.ts';

/** A call, as it stands in a conversation. */
export interface CallEvent {
  /** The server's word, for `parseCallOutcome`. */
  readonly outcome: string;
  readonly seconds: number;
}

export function callEventFrom(json: JsonObject | null): CallEvent | null {
  if (!json || textForm(json.call_id) === '') return null;
  return { outcome: textForm(json.outcome), seconds: intAt(json, 'seconds') ?? 0 };
}
