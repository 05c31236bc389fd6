import { readObject, readText } from '../host/readers.ts';
import { parseIsoDate } from '../network/isoDate.ts';
import { readWhole } from '../network/readWhole.ts';

const reasons = ['seen', 'not_seen', 'no_link', 'closes_by_itself', 'not_one_per_tap'] as const;

/** Whether a headset's call button still works while its microphone is open, and if not, what went wrong. */
export interface HeadsetMicCheckResult {
  readonly ok: boolean;
  readonly why: (typeof reasons)[number];
  /** How many of the taps that were asked for were noticed. */
  readonly seen: number;
  readonly asked: number;
  readonly at: Date;
}

export const HeadsetMicCheckResult = {
  /** Null for what is no result at all. What one leaves out counts as not passed. */
  fromJson(value: unknown): HeadsetMicCheckResult | null {
    const json = readObject(value);
    return (
      json && {
        ok: json.ok === true,
        why: reasons.find((reason) => reason === json.why) ?? 'not_seen',
        seen: readWhole(json.seen) ?? 0,
        asked: readWhole(json.asked) ?? 3,
        at: parseIsoDate(readText(json.at) ?? '') ?? new Date(0),
      }
    );
  },

  toJson: (result: HeadsetMicCheckResult) => ({ ...result, at: result.at.toISOString() }),
};
