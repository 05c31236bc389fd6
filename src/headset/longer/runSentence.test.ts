/*
 * Checks the full English text that runSentence gives for each kind of test. The bare import loads
 * a module for its effect alone, before any sentence is made.
 */
import '../../ui/texts/homeTexts.ts';
import { expect, it } from 'vitest';
import { HeadsetTest } from '../runs/HeadsetTest.ts';
import { PressSummary } from '../runs/PressSummary.ts';
import { runSentence } from './runSentence.ts';

/**
 * Used by two kinds: in double3 it adds the reason at the end, while in offChannel5 it is the good
 * outcome.
 */
const offChannel = { outcomes: { ignored_off_channel: 1 } };

it.each([
  [
    'talk5',
    { arrived: 4, floor_refused: 2, outcomes: { talk_started: 2 } },
    '4 presses arrived. Talk started 2 times and stopped 0 times. The channel refused talk 2 times.',
  ],
  [
    'double3',
    { marked: 3, sos_raised: 2, sos_cancelled: 1, floor_refused: 1, ...offChannel },
    'SOS was raised 2 of 3 times and cancelled 1 times. Presses were ignored because you were not on a channel.',
  ],
  ['offChannel5', offChannel, 'Nothing started, as it should off a channel.'],
  ['offChannel5', { sos_raised: 1 }, 'Talk or SOS started off a channel. It should not.'],
  ['free', { arrived: 3 }, '3 presses recorded.'],
])('says of %s with %o: %s', (id, counts, sentence) => {
  // Counts that a row leaves out are not an error: talk5 has no marked count, and its sentence
  // names only the arrivals.
  expect(runSentence(HeadsetTest.byId(id), PressSummary.fromJson(counts))).toBe(sentence);
});
