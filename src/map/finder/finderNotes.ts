/*
 * Turns the finder's state and the current reading into the short notes under the dial. They come
 * in a fixed order: how fresh the colleague's position is, what is missing about them, the own
 * position, the compass and last the server. Several can stand together, and the list is empty
 * when nothing applies. The helpers further down word the age and the radius, and choose between
 * an area, a live position and an older one.
 */
import { PositionFix } from '../../host/PositionFix.ts';
import { ownPlaceIsOld } from '../../places/cards/livePlaceWords.ts';
import { type Direction, FinderGuidance, type FinderReading } from './FinderGuidance.ts';
import { FinderTarget } from './FinderTarget.ts';
import type { FinderState } from './TeammateFinder.ts';

/**
 * The kind names the sort of note apart from its wording; the first ones are the trust levels of a
 * reading that has a direction.
 */
export interface FinderNote {
  readonly kind:
    | Direction['trust']
    | 'area'
    | 'unsure'
    | 'unknown'
    | 'notMe'
    | 'disturbed'
    | 'noCompass'
    | 'server';
  readonly text: string;
}

/**
 * Keyed by the reason why there is no position, plus `searching`, which stands in while no reason
 * is known.
 */
const notMe = {
  searching: 'Looking for your own position. The arrow comes as soon as it is found.',
  refused:
    'Your own position is missing: this app may not use your location. Allow it, then open the finder again.',
  notFound: 'Your own position is missing. Check that location is switched on, and try under open sky.',
};

const disturbed =
  'Something nearby is pulling the compass. Move away from metal or a vehicle, and wave the phone in a figure of eight.';
const noCompass =
  'This device has no compass, so north is up and the arrow shows the direction on a map rather than from where you stand.';

/**
 * Used when the chosen colleague is lost and was in no answer so far, so there is no name to put
 * in.
 */
const notYet =
  "You can't be walked to the colleague you were looking for just now. The arrow comes as soon as you can.";

/** What stands under the dial: how far the arrow can be believed, or why there is none. */
export function finderNotes(state: FinderState, reading: FinderReading): FinderNote[] {
  const { selected, me, whyNotMe, heading, phase, isLost } = state;
  const notes: FinderNote[] = [];
  const add = (kind: FinderNote['kind'], text: string) => notes.push({ kind, text });

  if (selected && reading.trust !== 'nothing') {
    // After a failed question, or once the colleague is missing from the answer, nothing new is
    // coming in, so the position may not be called live.
    const isFollowed = phase === 'answered' && !isLost;
    notes.push(freshness(selected, reading, isFollowed));
    if (reading.unsureBy !== null) add('unsure', tooNear(selected, reading.unsureBy));
  }
  // A lost colleague's position is dropped after two minutes. The server note explains that case,
  // so this one keeps silent.
  if (selected && !selected.position && !isLost)
    add('unknown', `Nothing has reached us about where ${selected.name} is.`);
  // With a known place the note only tells its age, and only if the place is no longer new.
  if (!me) add('notMe', notMe[whyNotMe ?? 'searching']);
  // A receiver fails now and then between two positions.
  else if (whyNotMe && !PositionFix.isNew(me)) add('notMe', ownPlaceIsOld(me.at));
  if (!heading) add('noCompass', noCompass);
  else if (!heading.magneticFieldOk) add('disturbed', disturbed);
  // Being out of reach goes first: whether the colleague is really lost can't be told until an
  // answer comes again.
  if (phase === 'unreachable') add('server', 'Could not reach the server. Showing what was last known.');
  else if (isLost) add('server', selected ? `You can no longer be walked to ${selected.name}.` : notYet);
  return notes;
}

const tooNear = ({ name }: FinderTarget, metres: number): string =>
  `Your positions are only known to about ${radiusLabel(metres)}, and ${name} is nearer than that: they may be in any direction.`;

function freshness(
  target: FinderTarget,
  { trust, accuracyMetres, ageSeconds }: Direction,
  isFollowed: boolean,
): FinderNote {
  const { name } = target;
  const age = FinderGuidance.ageLabel(ageSeconds);
  // Checked before the trust level, because a mast's area stays an area however new it is.
  if (FinderTarget.isADistrict(target) && accuracyMetres !== null) {
    const text = `${name} had no satellite fix. This is the area their phone could reach the mast from - anywhere within about ${radiusLabel(accuracyMetres)} of the middle, ${age}.`;
    return { kind: 'area', text };
  }
  // Only their own phone goes on telling.
  const isTheirOwn = !FinderTarget.isADistrict(target) && !FinderTarget.wasSeenByABystander(target);
  if (trust === 'live' && isFollowed && isTheirOwn)
    return { kind: trust, text: 'Live position, updating as they move.' };
  // Also catches positions that are live by age but not followed, or not told by the colleague's
  // own phone; their kind becomes `recent`.
  if (trust !== 'stale') return { kind: 'recent', text: `Position from ${age}.` };
  const text = FinderTarget.wasSeenByABystander(target)
    ? `Last seen near here ${age} by a colleague who passed close by.`
    : `This is where ${name} was ${age} - they may have moved since.`;
  return { kind: trust, text };
}

/**
 * 850 gives "850 m", 1500 gives "1.5 km" and 12000 gives "12 km". The unit is chosen before
 * rounding, so 999.6 still reads "1000 m".
 */
function radiusLabel(metres: number): string {
  return metres < 1000 ? `${Math.round(metres)} m` : `${(metres / 1000).toFixed(metres < 10_000 ? 1 : 0)} km`;
}
