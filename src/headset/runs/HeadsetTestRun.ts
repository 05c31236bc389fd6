import { readObject } from '../../host/readers.ts';
import {
  type JsonObject,
  jsonObject,
  requiredDateTime,
  requiredMap,
  requiredString,
  textForm,
} from '../../network/contractReaders.ts';
import { PressSummary } from './PressSummary.ts';

/** A headset test that was carried out. */
export interface HeadsetTestRun {
  /** The test's id. */
  readonly test: string;
  /** When it ended. */
  readonly at: Date;
  readonly summary: PressSummary;
  /** The code under which support saw it. */
  readonly session: string | null;
  /** What else a test has found: the quick one's result. */
  readonly detail: JsonObject | null;
}

export const HeadsetTestRun = {
  toJson: ({ test, at, summary, session, detail }: HeadsetTestRun): JsonObject => ({
    test,
    at: at.toISOString(),
    summary: PressSummary.toJson(summary),
    ...(session !== null && { session }),
    ...(detail && { detail }),
  }),

  /** Null for a damaged one. */
  fromJson(value: unknown): HeadsetTestRun | null {
    try {
      const json = jsonObject(value);
      return {
        test: requiredString(json, 'test'),
        at: requiredDateTime(json, 'at'),
        summary: PressSummary.fromJson(requiredMap(json, 'summary')),
        session: textForm(json.session) || null,
        detail: readObject(json.detail),
      };
    } catch {
      return null;
    }
  },
};
