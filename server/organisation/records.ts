/**
 * What a practice server knows. All of it is plain data that a test may change while the server runs. What goes
 * to the app as it stands here keeps the names it has on the wire.
 */
export interface Organisation {
  customerId: string;
  serverId: string;
  name: string;
  /** The bare address serves the first one; a panel code names any of them. */
  branches: Branch[];
  people: Person[];
  channels: Channel[];
  devices: Device[];
  sessions: Session[];
  admissions: Admission[];
  /** How long a new session lasts, and for how many days its refresh token can take its place. */
  sessionMinutes: number;
  renewableDays: number;
  uploadLimitMb: number;
  /** Rises whenever somebody may do more, or less, than before. */
  policyRevision: number;
  config: CustomerConfig;
}

export interface Branch {
  panelCode: string;
  name: string;
  /** People who are new here get a code instead of a password. */
  activationCodes: boolean;
  /** The system whose passwords count here, where that isn't Corvane itself. */
  passwordsFrom: string | null;
  /** Outside systems that manage the branch too, with what they switch on in the app. */
  systems: ConnectedSystem[];
  /** Whether people can ask for an account in the app. */
  takesNewMembers: boolean;
  /** How many people it has room for, if there is a limit. */
  places: number | null;
  /** A manager looks at new names, words and pictures before colleagues do. */
  checksProfiles: boolean;
  guestDoor: GuestDoor | null;
  notices: Notice[];
}

export interface ConnectedSystem {
  id: number;
  name: string;
  features: string[];
}

export interface GuestDoor {
  channelId: string;
  visitMinutes: number;
  places: number;
  /** What a guest must know to come in, if anything. */
  code: string | null;
  mayTalk: boolean;
  mayChat: boolean;
}

/** Whoever waits is let in, turned down or switched off by a change of this word. */
export type Approval = 'approved' | 'pending' | 'rejected' | 'disabled';

export interface Person {
  id: number;
  name: string;
  /** They sign in with either of these. */
  handle: string;
  email: string;
  /** Nothing until the activation code has been used. A manager gives a new one with `resetPassword`. */
  password: string | null;
  activationCode: string | null;
  mustChangePassword: boolean;
  approval: Approval;
  panelCode: string;
  role: string;
  bio: string;
  /** From 1 to 10; the higher one may cut in. */
  rank: number;
  team: { name: string; rank: number } | null;
  /** What the app lets them do; whatever is not named here is allowed, but to a guest. */
  permissions: Record<string, boolean>;
  /** Who sees their picture. */
  avatarPrivacy: 'branch' | 'team' | 'channel' | 'none';
  profile: Profile;
  newDevices: NewDevices;
  restriction: Restriction | null;
  /** When they asked for their account in the app, if they did. */
  askedToJoinAt: Date | null;
  /** Only for a guest. */
  visit: GuestVisit | null;
}

/** How somebody shows themselves, beside their name and words. */
export interface Profile {
  /** The ready-made picture that stands there without a photograph; empty for none. */
  preset: string;
  photographs: Photograph[];
  /** New words that a manager has yet to read. */
  bioWaiting: string;
  acceptsWhisper: boolean;
  acceptsCallsOnChannel: boolean;
  /** What became of the account, the newest first. */
  history: AccountNews[];
}

export interface Photograph {
  id: number;
  state: 'approved' | 'pending' | 'rejected';
  showing: boolean;
  jpeg: Buffer;
}

export interface AccountNews {
  id: number;
  /** Such as `rank`, `right`, `picture` or `warning`. */
  kind: string;
  said: string;
  why: string;
  by: string;
  severity: string;
  at: string;
}

/** What holds for devices on which somebody has not signed in before. */
export interface NewDevices {
  needApproval: boolean;
  /** How many devices they may have in all. */
  most: number | null;
  /** Only these, such as `android_phone`. */
  kinds: string[] | null;
}

/** A warning that keeps somebody from talking or writing, or with `sign_in` from coming in at all. */
export interface Restriction {
  id: number;
  level: string;
  label: string;
  reason: string;
  permanent: boolean;
  restricts: ('sign_in' | 'private_chat' | 'channel_chat' | 'calls' | 'talk')[];
  starts_at: string | null;
  ends_at: string | null;
  summary: string;
}

/** The terms of the guest door when they came in; it may have closed since. */
export interface GuestVisit {
  channelId: string;
  endsAt: Date;
  mayTalk: boolean;
  mayChat: boolean;
}

export interface Channel {
  id: string;
  name: string;
  panelCode: string;
  /** Ids of the people who find it in their list. */
  members: number[];
  permissions: ChannelPermissions;
}

export interface ChannelPermissions {
  can_listen: boolean;
  can_speak: boolean;
  can_send_sos: boolean;
  can_view_map: boolean;
  can_whisper: boolean;
  recording_allowed: boolean;
}

export interface Device {
  /** `sha256:` and 64 hexadecimal digits, as the app names itself. */
  fingerprintHash: string;
  displayName: string;
  personId: number;
  approval: Approval;
}

/** Only the app has the tokens; here are their SHA-256 digests. */
export interface Session {
  personId: number;
  fingerprintHash: string;
  accessTokenHash: string;
  expiresAt: Date;
  /** A guest has none: the session ends with the visit. */
  refreshTokenHash: string | null;
  renewableUntil: Date;
  /** Set, it ends the session, and the app tells its owner why. */
  endedBecause: SessionEnd | null;
}

export type SessionEnd =
  'password_reset' | 'password_changed' | 'account_switched_off' | 'device_removed' | 'access_removed';

/** Lets one person into the voice service, for one channel or for `presence`. */
export interface Admission {
  tokenHash: string;
  personId: number;
  fingerprintHash: string;
  channelId: string;
  expiresAt: Date;
}

export interface CustomerConfig {
  api_version: string;
  /** Names one of the app's built-in endpoint profiles; it is no address. */
  rtc_signaling_url: string;
  telemetry_policy: {
    enabled: boolean;
    endpoint_path: string;
    sample_interval_seconds: number;
    max_offline_items: number;
  };
  feature_flags: Record<Feature, boolean>;
  report_endpoints: Record<string, string>;
  channel_sync_interval_seconds: number;
  turn_credential_hints: { credential_endpoint_path: string; preload: boolean; ttl_hint_seconds: number };
}

export type Feature =
  | 'webrtc_ptt'
  | 'channel_chat'
  | 'private_chat'
  | 'whisper'
  | 'sos'
  | 'map'
  | 'location_sharing'
  | 'background_audio'
  | 'prepared_messages'
  | 'ptt_hotkeys'
  | 'sos_hotkeys'
  | 'text_to_speech';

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

/** What the app's maker says about codes and versions. */
export interface Maker {
  /** Customer domains by panel code, beside those of the server's own branches. */
  panelCodes: Record<string, string>;
  maintenance: { on: boolean; title: string; message: string; back_by: string | null };
  update: {
    needed: boolean;
    must: boolean;
    version: string;
    build: number;
    notes: string;
    downloads: Download[];
  };
}

export interface Download {
  kind: 'store' | 'file';
  label: string;
  url: string;
  /** SHA-256 digests of the signing certificates whose installs this download can replace. */
  accepts?: string[];
}
