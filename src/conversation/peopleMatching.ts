import type { PeerCard } from '../messages/PeerCard.ts';

/** By name or by handle, in any letter case. A handle may be typed with its at sign. */
export function peopleMatching(people: readonly PeerCard[], search: string): readonly PeerCard[] {
  const words = search.trim().toLowerCase();
  const handleWords = words.replace(/^@/, '');
  return people.filter(
    ({ displayName, handle }) =>
      displayName.toLowerCase().includes(words) ||
      (handle !== '' && handle.toLowerCase().includes(handleWords)),
  );
}
