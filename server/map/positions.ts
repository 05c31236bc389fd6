/*
 * Keeps and works out positions. A stored spot either stands still or serves as the centre of a
 * circle, along which positionOf computes the place anew at each call without storing it.
 */
import type { Organisation, Person } from '../organisation/records.ts';
import type { Place } from '../voice/places.ts';
import type { Position } from './records.ts';

const metresPerDegree = 111_195;
const metresPerSecond = 1.4;

/** The last that is known of somebody. */
export function positionOf({ whereabouts }: Organisation, { id }: Person, now = new Date()): Position | null {
  const known = whereabouts[id];
  if (!known) return null;
  const { latitude, longitude, accuracyMetres, at, circlesAtMetres: radius } = known;
  if (!radius) return { latitude, longitude, accuracyMetres, at };
  // Speed divided by radius gives radians per second. At 150 metres a full round takes about 673
  // seconds, starting due north of the spot.
  const angle = ((now.getTime() - at.getTime()) / 1000) * (metresPerSecond / radius);
  return { ...beside(known, radius * Math.cos(angle), radius * Math.sin(angle)), accuracyMetres, at: now };
}

/** One that is older than what is known changes nothing. */
export function notePosition(
  { whereabouts }: Organisation,
  { id }: Person,
  { latitude, longitude, accuracyMetres = 20, at = new Date() }: Place & Partial<Position>,
): void {
  const known = whereabouts[id];
  if (known && known.at > at) return;
  // Replaces the whole entry, so a position that somebody tells ends their circling and clears the
  // label.
  whereabouts[id] = { latitude, longitude, accuracyMetres, at, label: '', circlesAtMetres: null };
}

/** So many metres to the north and to the east. */
export function beside({ latitude, longitude }: Place, north: number, east: number): Place {
  // Degrees of longitude shrink towards the poles, hence the cosine. At latitude 54.6, 1000 metres
  // are about 0.0090 degrees north but 0.0155 degrees east.
  return {
    latitude: latitude + north / metresPerDegree,
    longitude: longitude + east / metresPerDegree / Math.cos((latitude * Math.PI) / 180),
  };
}
