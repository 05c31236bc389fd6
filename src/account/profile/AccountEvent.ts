import { readObject } from '../../host/readers.ts';
import { optionalDateTime, parseInteger, textForm } from '../../network/contractReaders.ts';

/** Something that managers or the server did with an account: a new rank, a picture refused, a warning. */
export interface AccountEvent {
  readonly id: number;
  readonly kind: string;
  readonly said: string;
  readonly why: string;
  readonly by: string;
  readonly severity: string;
  readonly at: Date | null;
}

export const AccountEvent = {
  /** What is missing reads as empty. */
  fromJson(value: unknown): AccountEvent {
    const json = readObject(value) ?? {};
    return {
      id: parseInteger(textForm(json.id)) ?? 0,
      kind: textForm(json.kind),
      said: textForm(json.said),
      why: textForm(json.why),
      by: textForm(json.by),
      severity: textForm(json.severity),
      at: optionalDateTime(json, 'at'),
    };
  },
};
