import type { Profile } from '../profile/records.ts';

/**
 * What a practice server knows: these basics, and what each subject adds in its own `records.ts`. All of it is plain
 * data that a test may change while the server runs. What goes to the app as it stands keeps its names on the wire.
 */
export interface Organisation extends Basics {}

export interface Basics {
  customerId: string;
  serverId: string;
  name: string;
  /** The bare address serves the first one; a panel code names any of them. */
  branches: Branch[];
  people: Person[];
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
