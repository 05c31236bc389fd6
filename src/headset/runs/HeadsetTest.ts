import { PttLocalizations } from '../../ui/texts/PttLocalizations.ts';
import { PressSummary, type TestVerdict } from './PressSummary.ts';

/** One of the longer tests: the person presses as it asks, and then says how often. */
export interface HeadsetTest {
  /** Also the stem of its texts. */
  readonly id: string;
  /** How many presses it asks for, or double taps. */
  readonly target: number | null;
  readonly kind: 'taps' | 'doubleTaps' | 'offChannel' | 'free';
}

const all: readonly HeadsetTest[] = [
  { id: 'single10', target: 10, kind: 'taps' },
  { id: 'double3', target: 3, kind: 'doubleTaps' },
  // Each talk takes two presses.
  { id: 'talk5', target: 10, kind: 'taps' },
  { id: 'locked10', target: 10, kind: 'taps' },
  { id: 'background10', target: 10, kind: 'taps' },
  { id: 'offChannel5', target: 5, kind: 'offChannel' },
  { id: 'reconnect3', target: 3, kind: 'taps' },
  { id: 'otherApp5', target: 5, kind: 'taps' },
  { id: 'headsetMic5', target: 10, kind: 'taps' },
  { id: 'free', target: null, kind: 'free' },
];

const textOf = ({ id }: HeadsetTest, part = '') => PttLocalizations.of().text(`livedebug.t.${id}${part}`);

export const HeadsetTest = {
  /** In the order in which the page numbers them. */
  all,

  /** The quick test is not among them, but its runs are stored with theirs. */
  byId: (id: string): HeadsetTest => all.find((test) => test.id === id) ?? { id, target: null, kind: 'free' },

  /** From 1; 0 for a test that has no place. */
  numberOf: ({ id }: HeadsetTest): number => all.findIndex((test) => test.id === id) + 1,

  title: (test: HeadsetTest): string => textOf(test),

  /** A step on each line. */
  how: (test: HeadsetTest): string => textOf(test, '.how'),

  /** What a phone in order gives. */
  expect: (test: HeadsetTest): string => textOf(test, '.expect'),

  judge({ kind }: HeadsetTest, summary: PressSummary): TestVerdict {
    const { marked, arrived, talkStarted, sosRaised } = summary;
    switch (kind) {
      case 'taps':
        return PressSummary.verdict(summary);
      case 'doubleTaps':
        if (marked === 0 && arrived === 0) return 'nothing';
        if (sosRaised === 0 && arrived === 0) return 'noneArrived';
        return sosRaised === 0 || sosRaised < marked ? 'someLost' : 'good';
      case 'offChannel':
        return talkStarted > 0 || sosRaised > 0 ? 'someLost' : 'good';
      case 'free':
        return arrived === 0 ? 'nothing' : 'good';
    }
  },
};
