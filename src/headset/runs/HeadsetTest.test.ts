/*
 * Checks how each kind of headset test judges a summary of counts, and that every listed test has
 * its title, instructions and expectation. The texts are imported only for their side effect.
 */
import { expect, it } from 'vitest';
import '../../ui/texts/homeTexts.ts';
import { HeadsetTest } from './HeadsetTest.ts';
import { PressSummary, type TestVerdict } from './PressSummary.ts';

/**
 * The summary of an empty log; each case below overrides just the counts it names.
 */
const nothing = PressSummary.of([]);

// For double taps the SOS count decides: 2 raised of 3 marked is 'someLost'. 'quick' is not in the
// list, so byId treats it as 'free', where one arrived press is enough.
it.each<[string, Partial<PressSummary>, TestVerdict]>([
  ['single10', {}, 'nothing'],
  ['single10', { marked: 10 }, 'noneArrived'],
  ['single10', { marked: 10, arrived: 9, decided: 9, acted: 9 }, 'someLost'],
  ['single10', { marked: 3, arrived: 5, decided: 5, acted: 4 }, 'someLost'],
  ['single10', { marked: 3, arrived: 5, decided: 5, acted: 5 }, 'good'],
  ['double3', {}, 'nothing'],
  ['double3', { marked: 3 }, 'noneArrived'],
  ['double3', { marked: 3, arrived: 2 }, 'someLost'],
  ['double3', { arrived: 2 }, 'someLost'],
  ['double3', { marked: 3, arrived: 6, sosRaised: 2 }, 'someLost'],
  ['double3', { marked: 3, arrived: 6, sosRaised: 3 }, 'good'],
  ['offChannel5', { marked: 5, arrived: 5 }, 'good'],
  ['offChannel5', { marked: 5, arrived: 5, talkStarted: 1 }, 'someLost'],
  ['offChannel5', { marked: 5, arrived: 5, sosRaised: 1 }, 'someLost'],
  ['free', { marked: 4 }, 'nothing'],
  ['quick', { arrived: 1 }, 'good'],
])('judges %s with %o as %s', (id, counts, verdict) => {
  expect(HeadsetTest.judge(HeadsetTest.byId(id), { ...nothing, ...counts })).toBe(verdict);
});

it('has every text of every test', () => {
  const { all, title, how, expect: expected } = HeadsetTest;
  const texts = all.flatMap((test) => [title(test), how(test), expected(test)]);
  // A text that is lacking comes back as its key, which starts with this prefix.
  expect(texts.filter((text) => text.startsWith('livedebug.'))).toEqual([]);
  expect([title(HeadsetTest.byId('quick')), all.map(HeadsetTest.numberOf).at(-1)]).toEqual([
    'Quick headset test',
    10,
  ]);
});
