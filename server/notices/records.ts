export interface NoticeRecords {
  /** By the panel code of their branch. */
  notices: Record<string, Notice[]>;
}

declare module '../organisation/records.ts' {
  interface Organisation extends NoticeRecords {}
}

/** An announcement to a branch; what is left out takes the app's own default. */
export interface Notice {
  unique_id: string;
  title: string;
  description: string;
  custom_link?: string;
  show_style?: 'once' | 'times' | 'every_open' | 'must_read';
  show_times?: number;
  show_every_minutes?: number;
  starts_at?: string;
  ends_at?: string;
  origin?: 'central' | 'branch' | 'owner';
  severity?: string;
  system_name?: string;
  author?: string;
  priority?: 'normal' | 'high' | 'critical';
  speak_requested?: boolean;
  server_speech?: boolean;
}
