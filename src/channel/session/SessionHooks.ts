import { Hooks } from '../../Hooks.ts';
import type { PositionFix } from '../../host/PositionFix.ts';
import type { AirKind } from '../../voice/AirKind.ts';
import type { SentName } from '../records/SentName.ts';
import type { UserGeoLocation } from '../records/UserGeoLocation.ts';

/** What the organisation's records keep of a person on a channel. */
export interface ChannelAction {
  readonly category: 'pttJoin' | 'pttDenied' | 'sos';
  readonly outcome: 'succeeded' | 'denied';
  /** Whether it was about a channel at all. */
  readonly channelScopePresent: boolean;
  readonly reasonCode?: string;
  readonly trigger?: string;
}

export interface SosEvent {
  readonly type: 'start' | 'end';
  readonly requestId: string;
  readonly channelId: string;
  readonly signalingStatus: string;
  readonly reasonCode: string | null;
}

export type SosEventReportResult =
  | 'sent'
  | 'queued'
  | 'skippedPolicyUnavailable'
  | 'skippedEndpointUnavailable'
  | 'skippedQueueDisabled'
  | 'skippedServerDenied';

export type Position = Pick<UserGeoLocation, 'latitude' | 'longitude'>;

/** What others do about a session. They live above it, so each fills in its share. */
export interface SessionHooks {
  recordAction(action: ChannelAction): Promise<unknown>;
  /** Reads a message aloud, if the person wants that. */
  readAloud(source: 'publicChat' | 'privateChat', text: string, from: string): void;
  isBlocked(userId: number): boolean;
  /** Who somebody is, by their connection. What they typed stands in only where nobody knows. */
  nameOver(socketId: string | null, given: SentName): string;
  /** The same for all connections of one person, whatever name they go by. */
  whoIsOver(socketId: string | null): string;

  /** Announcements wait until this is called again under the same name, with null. */
  holdSpeech(name: string, kind: AirKind | null): void;
  releaseSpeech(namesBeginWith: string): void;

  /** For the account in force now, however late the voice service answers. */
  reportSosEvent(event: Promise<SosEvent>): Promise<SosEventReportResult>;
  /** There is a connection again: reports that could not be sent may go out now. */
  sendPendingSosEvents(): Promise<unknown>;

  rememberMyPlace(fix: PositionFix): Promise<unknown>;
}

export const sessionHooks = new Hooks<SessionHooks>({
  recordAction: null,
  readAloud: null,
  isBlocked: null,
  nameOver: null,
  whoIsOver: null,
  holdSpeech: null,
  releaseSpeech: null,
  reportSosEvent: null,
  sendPendingSosEvents: null,
  rememberMyPlace: null,
});
