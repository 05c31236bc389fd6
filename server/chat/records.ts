import type { MediaStorage, Upload } from './media/records.ts';

export interface ChatRecords {
  chat: Chat;
}

declare module '../organisation/records.ts' {
  interface Organisation extends ChatRecords {}
}

export interface Chat {
  /** Of all conversations, oldest first. None is ever taken out, so an id is never given twice. */
  messages: Message[];
  groups: Group[];
  /** How a team or a branch shows its conversation, by the conversation's key. */
  looks: Record<string, Look>;
  /** Whom each person has blocked, by person id. */
  blocked: Record<number, number[]>;
  /** The keys of the conversations that each person keeps at the top of their list, by person id. */
  pinned: Record<number, string[]>;
  prepared: { texts: string[]; revision: number };
  /** How many messages a history or a window holds. */
  pageSize: number;
  /** How long somebody must wait between two messages. */
  pauseSeconds: number;
  storage: MediaStorage;
}

export interface Group {
  id: number;
  name: string;
  icon: string;
  about: string;
  members: number[];
  /** Ids of the members who run it. */
  runBy: number[];
  /** Only those who run it write there. */
  announcesOnly: boolean;
  prepared: string[];
}

export interface Look {
  name: string;
  icon: string;
  colour: string;
  saying: string;
}

export interface Message {
  id: number;
  /** The key of its conversation. */
  conversation: string;
  /** Null where the system wrote it. */
  senderId: number | null;
  system: SystemVoice | null;
  body: string;
  content: Content;
  at: Date;
  /** By which a message that is sent twice is kept once. */
  clientKey: string | null;
  /** The same for all messages of an album. */
  groupKey: string;
  replyToId: number | null;
  quotedText: string;
  forwardedFrom: { personId: number | null; name: string } | null;
  edited: boolean;
  deleted: boolean;
  pinned: boolean;
  /** One for each person at most. */
  reactions: { personId: number; emoji: string }[];
  /** Ids of the people who took it out of their own view. */
  hiddenFor: number[];
  /** One for everybody it was written to. */
  receipts: Receipt[];
  /** How it is read aloud: its language, and whether the server has a recording. */
  speech?: { language?: string; server_speech?: boolean };
}

/** What a message carries beside its words. */
export type Content =
  | { kind: 'text' }
  | { kind: Upload['kind']; upload: Upload }
  | { kind: 'call'; callId: string; outcome: string; seconds: number }
  | { kind: 'contact'; personId: number }
  | { kind: 'location'; place: Place }
  | { kind: 'live_location'; place: Place; movedAt: Date; until: Date; stopped: boolean }
  | {
      kind: 'sos';
      place: Place | null;
      source: 'live' | 'last_known';
      placeAt: string | null;
      upload?: Upload;
    };

export interface Place {
  latitude: number;
  longitude: number;
}

export interface Receipt {
  personId: number;
  deliveredAt: Date | null;
  readAt: Date | null;
}

/** In whose name, and how urgently, the system writes. */
export interface SystemVoice {
  system_name?: string;
  author?: string;
  system_id?: number;
  system_colour?: number;
  priority?: 'normal' | 'high' | 'critical';
  topic?: string;
  speak_requested?: boolean;
  emergency_alert?: { id: number; status: 'active' | 'withdrawn' | 'over'; ends_at?: string };
}
