/*
 * Gives the map its first positions. Spots are written as metres from the workplace and minutes
 * before the start, and become coordinates and dates only when startingWhereabouts is called, so
 * that they are equally fresh at every start.
 */
import type { Workplace } from '../Subject.ts';
import { beside } from './positions.ts';
import type { MapRecords, Whereabouts } from './records.ts';

const rescueBase = { latitude: 54.6, longitude: -3.13 };
const harbourOffice = { latitude: 53.32, longitude: 6.93 };

interface Spot {
  /** Metres to the north and to the east of the workplace. */
  at: [number, number];
  label?: string;
  minutesAgo?: number;
  circlesAtMetres?: number;
}

/**
 * The inner keys are the ids of people, so they have to agree with the people of the same
 * workplace.
 */
const spots: Record<Workplace, Record<number, Spot>> = {
  mountainRescue: {
    1: { at: [0, 0], label: 'Rescue base' },
    2: { at: [420, 260], label: 'Valley road', circlesAtMetres: 150 },
    3: { at: [-900, 1400], label: 'First hut', minutesAgo: 3 },
    4: { at: [-880, 1430], label: 'First hut', minutesAgo: 4 },
    5: { at: [0, 0], label: 'Rescue base', minutesAgo: 1 },
    6: { at: [-14_000, -5200], label: 'North ridge', circlesAtMetres: 300 },
    7: { at: [-14_300, -5000], label: 'North ridge', circlesAtMetres: 80 },
    8: { at: [31_000, 13_000], label: 'Depot', minutesAgo: 190 },
    9: { at: [-25_000, 13_500], label: 'Boathouse', minutesAgo: 12 },
  },
  harbour: {
    101: { at: [0, 0], label: 'Harbour office', minutesAgo: 25 },
    102: { at: [120, 340], label: 'East quay', minutesAgo: 2 },
    103: { at: [2600, 900], label: 'Pilot boat', circlesAtMetres: 600 },
  },
};

export function startingWhereabouts(workplace: Workplace): MapRecords {
  const middle = workplace === 'mountainRescue' ? rescueBase : harbourOffice;
  // Person 3 lies 900 metres south of the base, which gives latitude 54.5919, and was last seen
  // three minutes ago. Person 2 circles at 150 metres around a centre 420 metres north, so they
  // begin 570 metres north of the base.
  const whereaboutsAt = ({ at, label = '', minutesAgo = 0, circlesAtMetres }: Spot): Whereabouts => ({
    ...beside(middle, ...at),
    accuracyMetres: 12,
    at: new Date(Date.now() - minutesAgo * 60_000),
    label,
    circlesAtMetres: circlesAtMetres ?? null,
  });
  // Object.entries gives the ids as text, which still works for a lookup by number, since property
  // keys are text anyway.
  const entries = Object.entries(spots[workplace]).map(([id, spot]) => [id, whereaboutsAt(spot)]);
  return { whereabouts: Object.fromEntries(entries) };
}
