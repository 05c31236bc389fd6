export interface WakeRecords {
  wake: {
    /** Of all accounts, oldest first. None is ever taken out, so an id is never given twice. */
    events: WakeEvent[];
    subscriptions: { personId: number; token: string }[];
    /** A test closes a way to see what the others do alone. The list can always be asked for. */
    goesBy: { liveLine: boolean; push: boolean };
  };
}

declare module '../organisation/records.ts' {
  interface Organisation extends WakeRecords {}
}

/** Something that a person is to be told of, in the fields that travel. */
export interface WakeNews {
  kind: 'sos' | 'call' | 'message' | 'broadcast' | 'update' | 'invite' | 'channel';
  title: string;
  body: string;
  channel_id?: string | undefined;
  actor_user_id?: number | undefined;
  notice_id?: string;
  expires_at?: string;
  say?: Record<string, unknown>;
  data?: Record<string, unknown>;
}

export interface WakeEvent {
  id: number;
  personId: number;
  news: WakeNews;
  /** What it tells of, as `message:12`: by this it is taken back. */
  about: string | null;
  takenBack: boolean;
  /** The fingerprints of the devices that have handled it. */
  seenOn: string[];
}
