import { ago } from '../../host/ago.ts';
import type { LivePlace } from '../../messages/LivePlace.ts';

export function timeLeft(seconds: number): string {
  const counted = (count: number, unit: string) => `${count} ${unit}${count === 1 ? '' : 's'} left`;
  if (seconds < 60) return counted(seconds, 'second');
  const minutes = Math.floor(seconds / 60);
  if (minutes < 60) return counted(minutes, 'minute');
  return `${Math.floor(minutes / 60)} h ${`${minutes % 60}`.padStart(2, '0')} m left`;
}

/** Colleagues trust a place that is live, so they read when nothing has come of it for so long. */
export const lateAfter = 2 * 60_000;

/** What has to be said beside a share: nothing of one that runs and moves. */
export function ageOf(place: LivePlace, isLive: boolean, now: number): { title?: string; age?: string } {
  const isLate = place.movedAt !== null && now - place.movedAt.getTime() >= lateAfter;
  if (isLive) return isLate ? { age: lastKnown(place, now) } : {};
  return { title: place.stopped ? 'Sharing stopped' : 'Sharing has ended', age: lastKnown(place, now) };
}

export function lastKnown({ movedAt, latitude, longitude }: LivePlace, now: number): string {
  if (!movedAt || latitude === null || longitude === null) return 'No position was shared';
  return lastKnownFor(now - movedAt.getTime());
}

function lastKnownFor(age: number): string {
  const minutes = Math.floor(age / 60_000);
  if (minutes < 1) return 'Last known a moment ago';
  if (minutes < 60) return `Last known ${minutes} min ago`;
  const hours = Math.floor(minutes / 60);
  return hours < 24 ? `Last known ${hours} h ago` : `Last known ${Math.floor(hours / 24)} days ago`;
}

/** For the device's own place. */
export const lastKnownAt = (at: Date): string => lastKnownFor(ago(at));

/** Nobody should walk by a distance or an arrow from where they were without knowing it. */
export const ownPlaceIsOld = (at: Date): string =>
  `Your own position is not found just now. ${lastKnownAt(at)}.`;
