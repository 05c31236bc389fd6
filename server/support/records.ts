export interface SupportRecords {
  supportSessions: SupportSession[];
}

declare module '../organisation/records.ts' {
  interface Organisation extends SupportRecords {}
}

/** A time in which support sees the technical log of one person's app. */
export interface SupportSession {
  id: string;
  personId: number;
  code: string;
  status: 'requested' | 'active' | 'declined' | 'ended';
  minutes: number;
  startedFrom: 'app' | 'panel';
  askedBy: string;
  /** Its minutes run from when it becomes active. */
  endsAt: Date | null;
  endedBecause: string | null;
  /** The last that the app sent. */
  header: Record<string, unknown> | null;
  /** Each seq once, in the order in which they came. */
  rows: SupportRow[];
}

export interface SupportRow {
  seq: number;
  t: number | null;
  cat: string;
  name: string;
  lvl: string;
  corr: string | null;
  data: Record<string, unknown>;
}
