import type { Place } from '../voice/places.ts';

export interface MapRecords {
  /** By the person's id. Whoever has never told where they are has none. */
  whereabouts: Record<number, Whereabouts>;
}

declare module '../organisation/records.ts' {
  interface Organisation extends MapRecords {}
}

/** Where somebody was at one moment. */
export interface Position extends Place {
  accuracyMetres: number;
  at: Date;
}

export interface Whereabouts extends Position {
  /** What the spot is called, if anything. */
  label: string;
  /** A colleague without an app walks around the spot at this distance, until they tell a position themselves. */
  circlesAtMetres: number | null;
}
