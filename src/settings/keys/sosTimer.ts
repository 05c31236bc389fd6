import { plainDigits } from '../../ui/controls/plainDigits.ts';

const [shortest, longest] = [5, 60];

function wholeNumberIn(typed: string): number | null {
  const text = plainDigits(typed);
  return /^[+-]?\d+$/.test(text.trim()) ? Number(text) : null;
}

/** The seconds of the countdown, as they are typed. */
export const sosTimer = {
  /** Null for a text that can be stored. */
  errorOf(text: string): string | null {
    if (text === '') return 'Required';
    const seconds = wholeNumberIn(text);
    if (seconds === null) return 'Invalid number';
    return seconds < shortest || seconds > longest ? `Range: ${shortest}–${longest} seconds` : null;
  },

  /** The nearest that can be stored. */
  settle: (text: string): string =>
    String(Math.min(longest, Math.max(shortest, wholeNumberIn(text) ?? shortest))),
};
