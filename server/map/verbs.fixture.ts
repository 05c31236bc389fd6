import { personCalled } from '../organisation/people.ts';
import type { Organisation } from '../organisation/records.ts';
import type { Place } from '../voice/places.ts';
import { notePosition } from './positions.ts';
import type { Position } from './records.ts';

/** A colleague stands here, and stays. With `at`, that was long ago. */
export function putOnTheMap(
  organisation: Organisation,
  handle: string,
  position: Place & Partial<Position>,
): void {
  const person = personCalled(organisation, handle);
  delete organisation.whereabouts[person.id];
  notePosition(organisation, person, position);
}
