import type { LiveDebugEvent } from '../../diagnostics/LiveDebugEvent.ts';
import { PressOutcome } from '../../diagnostics/PressOutcome.ts';
import { readWhole } from '../../network/readWhole.ts';
import { PttLocalizations } from '../../ui/texts/PttLocalizations.ts';

/** What became of a press, as far as this version knows the word for it. */
export type PressOutcomeWord = PressOutcome | 'unknown';

export const PressOutcomeWord = {
  fromWire: (value: unknown): PressOutcomeWord => PressOutcome.fromWire(value) ?? 'unknown',
  /** A later version's word has no text yet, and is shown as its key. */
  label: (word: string): string => PttLocalizations.of().text(`livedebug.o.${word}`),
};

/** One press of a running test, as the person sees it. */
export interface PressLine {
  readonly n: number;
  readonly at: Date;
  readonly word: PressOutcomeWord;
  /** From the press to what came of it. */
  readonly ms: number | null;
}

export const PressLine = {
  of: (rows: readonly LiveDebugEvent[]): PressLine[] =>
    rows
      .filter(({ cat, name }) => cat === 'headset' && name === 'press_outcome')
      .map(({ t: at, data }) => ({
        n: readWhole(data.n) ?? 0,
        at: new Date(at),
        word: PressOutcomeWord.fromWire(data.outcome),
        ms: readWhole(data.ms),
      })),
};
