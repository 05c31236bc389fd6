import type { JsonObject } from '../network/contractReaders.ts';

/** One row of the diagnostics log. */
export interface LiveDebugEvent {
  readonly seq: number;
  /** Milliseconds since the epoch, by this device's clock. */
  readonly t: number;
  readonly cat: string;
  readonly name: string;
  /** `info`, `warn` or `error`. */
  readonly lvl: string;
  /** The same on all rows of one headset press. */
  readonly corr: string | null;
  /** Not copied: its writer leaves it alone. */
  readonly data: JsonObject;
}

export interface RowDetails {
  corr?: string | null;
  lvl?: string;
  t?: number | null;
}

export type WriteRow = (cat: string, name: string, data: JsonObject, details?: RowDetails) => void;

const categories = new Set(
  'session headset bluetooth audio ptt floor sos network app test marker'.split(' '),
);

export const LiveDebugEvent = {
  toJson: ({ seq, t, cat, name, lvl, corr, data }: LiveDebugEvent): JsonObject => ({
    seq,
    t,
    cat,
    name,
    lvl,
    ...(corr !== null && { corr }),
    ...(Object.keys(data).length > 0 && { data }),
  }),

  /** Whether the server takes such a row. */
  isValid: ({ seq, cat, name }: LiveDebugEvent): boolean =>
    seq >= 1 && categories.has(cat) && name.trim() !== '',
};
