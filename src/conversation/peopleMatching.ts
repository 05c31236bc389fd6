/*
 * Builds the test for the search text once through personSearch, then keeps, in their given order,
 * the people whose handle or display name passes it.
 */
import type { PeerCard } from '../messages/PeerCard.ts';
import { personSearch } from '../people/personSearch.ts';

/** By name or by handle. */
export function peopleMatching(people: readonly PeerCard[], search: string): readonly PeerCard[] {
  const isMeant = personSearch(search);
  return people.filter(({ displayName, handle }) => isMeant(handle, displayName));
}
