import type { Person } from '../organisation/records.ts';

export interface ReportRecords {
  /** The latest reports, oldest first. */
  reports: Report[];
  userReports: UserReport[];
}

declare module '../organisation/records.ts' {
  interface Organisation extends ReportRecords {}
}

export interface Report {
  /** Its name among the configuration's `report_endpoints`, `coming_and_going` or `telemetry`. */
  kind: string;
  personId: Person['id'];
  /** By which a report that comes twice is kept once. */
  key: string | null;
  /** As it came, without the session. */
  body: Record<string, unknown>;
}

/** What somebody reported to their managers. */
export interface UserReport {
  reference: string;
  personId: Person['id'];
  kind: string;
  title: string;
  body: string;
  reason: string;
  channelId: string;
  about: Pick<Person, 'id' | 'name'> | null;
  picture: File | null;
  sentAt: Date;
  status: 'open' | 'under_review' | 'resolved';
  answer: { text: string; at: Date } | null;
}
