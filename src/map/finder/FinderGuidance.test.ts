/*
 * Checks the geometry of the finder's reading and the notes worded from it. A fixed pair of
 * positions on the equator keeps the expected numbers easy to work out, and each test changes only
 * what it is about. The notes are joined with a bar, so a pattern that excludes the bar also
 * proves that no second note was added.
 */
import { expect, it } from 'vitest';
import { fixAt } from '../../host/fixAt.fixture.ts';
import { FinderGuidance } from './FinderGuidance.ts';
import type { FinderTarget } from './FinderTarget.ts';
import { finderNotes } from './finderNotes.ts';
import type { FinderState } from './TeammateFinder.ts';

const me = fixAt({ latitude: 0, longitude: 0 });
/**
 * One degree along the equator: due east, and about 111,195 m away.
 */
const east = { lat: 0, lng: 1, ageSeconds: 0, accuracyM: null };

// The turn is the bearing of 90 less the heading, brought into the circle: 90 - 110 is -20, hence
// 340, and 90 - 350 is -260, hence 100.
it.each([
  [null, null],
  [70, 20],
  [110, 340],
  [350, 100],
])('a degree to the east, heading %s, turns by %s', (heading, turn) => {
  expect(FinderGuidance.read(heading, me, east)).toMatchObject({
    bearing: 90,
    turn,
    distance: expect.closeTo(111_195, 0),
  });
});

/**
 * Passing null for `place` makes the position itself null, while an empty object keeps `east` as
 * it is.
 */
function notes(changes: Partial<FinderState>, place: Partial<FinderTarget['position']> = {}, source = 'gps') {
  const selected = { userId: 2, name: 'Kim', scope: null, source, position: place && { ...east, ...place } };
  const heading = { degrees: 0, magneticFieldOk: true };
  const state: FinderState = {
    phase: 'answered',
    targets: [selected],
    selected,
    isLost: false,
    heading,
    me,
    whyNotMe: null,
    ...changes,
  };
  // The reading is made from the same state as the notes, so a missing own position reaches both.
  return finderNotes(state, FinderGuidance.read(0, state.me, selected.position))
    .map(({ text }) => text)
    .join('|');
}

// The ages sit on both sides of the limits: 60 s is live and 61 is not, 900 s is recent and 901 is
// not. Units are cut off, not rounded, so 5400 s is 1 h. In the last row an area without a known
// accuracy is worded like any other position.
it.each([
  [60, null, 'gps', /^Live position/],
  [61, null, 'gps', /^Position from 1 min ago\.$/],
  [0, null, 'seen_nearby', /^Position from just now\.$/],
  [900, null, 'seen_nearby', /^Position from 15 min ago\.$/],
  [901, null, 'gps', /^This is where Kim was 15 min ago - /],
  [5400, null, 'seen_nearby', /^Last seen near here 1 h ago by/],
  [44, 800.4, 'area', /about 800 m of the middle, just now\.$/],
  [86_400, 2500, 'area', /about 2\.5 km of the middle, 1 d ago\.$/],
  [0, 12_000, 'area', /about 12 km of/],
  [0, null, 'area', /^Position from just now\.$/],
])('words a position %s s old, within %s m, from %s', (ageSeconds, accuracyM, source, words) => {
  expect(notes({}, { ageSeconds, accuracyM }, source)).toMatch(words);
});

it('says whose position is missing', () => {
  expect(notes({}, null)).toBe('Nothing has reached us about where Kim is.');
  expect(notes({ me: null })).toMatch(/^Looking for your own position[^|]*$/);
  expect(notes({ me: null, whyNotMe: 'refused' })).toMatch(
    /^Your own position is missing: this app may not[^|]*$/,
  );
  // 200 seconds old, told as 3 min. An old fix brings no note by itself, only together with a
  // reason in `whyNotMe`.
  const before = { ...me, at: new Date(Date.now() - 200_000) };
  expect(notes({ me: before })).toMatch(/^Live[^|]*$/);
  expect(notes({ me: before, whyNotMe: 'notFound' })).toMatch(
    /\|Your own position is not found.*3 min ago\.$/,
  );
  expect(notes({ me: null, whyNotMe: 'notFound' }, null)).toMatch(/^Nothing has.*\|Your own.*switched on/);
});

it('says so where the colleague is nearer than the positions are exact, and promises nothing without answers', () => {
  // 0.004° is about 445 m, less than the 5000 m by which the own position may be off, so the
  // reading is unsure.
  const near = { ...east, lng: 0.004 };
  const rough = { ...me, accuracyMetres: 5000 };
  expect(FinderGuidance.read(0, rough, near)).toMatchObject({ unsureBy: 5000 });
  expect(FinderGuidance.read(0, me, near)).toMatchObject({ unsureBy: null });
  expect(notes({ me: rough }, near)).toMatch(
    /^Live position[^|]*\|Your positions are only known to about 5\.0 km,/,
  );
  // The position is 0 s old, yet it isn't called live while the server is out of reach.
  expect(notes({ phase: 'unreachable' })).toMatch(/^Position from just now\.\|Could not reach the server/);
});
