/*
 * Turns a snapshot of how reachable a person is into a report, unless the same was told only a
 * short while ago. `report` opens the outbox first, because the account and the settings that the
 * check needs come with it. It then compares the snapshot with the last report, and sends or
 * queues it. That last report is remembered in the object, so callers have to share `instance` for
 * the check to work across them.
 */
import type { AppLifecycle } from '../host/appLifecycle.ts';
import { AppEndpointRegistry } from '../network/AppEndpointRegistry.ts';
import { Cli001SensitiveDataGuard } from '../network/Cli001SensitiveDataGuard.ts';
import { type Delivery, type NotWanted, ReportOutbox, type ReportRules } from './sending/ReportOutbox.ts';

export type ClientAvailabilityState = 'available' | 'away' | 'background' | 'offline';

/** Whether this person could be reached at one moment. */
export interface ClientPresenceSnapshot {
  /**
   * The gap between reports is measured from this time, not from when the report is sent.
   */
  readonly capturedAt: Date;
  readonly availability: ClientAvailabilityState;
  readonly lifecycle: AppLifecycle;
  readonly foreground: boolean;
  readonly platformClass: string;
  readonly connectivityQuality: 'online' | 'offline';
  readonly reasonCode: string;
}

export type PresenceReportResult = Delivery | NotWanted | 'skippedCadenceGuardrail';

const rules: ReportRules = {
  endpoint: 'presence',
  queuedAs: 'presence',
  needsTelemetry: true,
  newestOnly: true,
  ttl: 900_000,
};

/** Tells the organisation's server whether this person can be reached, and doesn't repeat itself too soon. */
export class ClientPresenceAvailabilityReporter {
  static readonly instance = new ClientPresenceAvailabilityReporter();

  /** What was sent or queued last. */
  private last: { signature: string; at: number } | null = null;

  /** `force` sends it however short ago the last one was. */
  async report(
    snapshot: ClientPresenceSnapshot,
    { force }: { force: boolean },
  ): Promise<PresenceReportResult> {
    const outbox = await ReportOutbox.open(rules);
    // A string is the reason why no report is wanted. It goes back to the caller, and `last` stays
    // as it was.
    if (typeof outbox === 'string') return outbox;
    const { account, config } = outbox.gate;
    const { availability, lifecycle, foreground, platformClass, connectivityQuality } = snapshot;
    // A change in any of these goes out at once, and so does a change of account. `reasonCode` is
    // left out: a new reason alone doesn't get past the gap.
    const signature = [
      account?.scopeId,
      availability,
      lifecycle,
      foreground,
      platformClass,
      connectivityQuality,
    ].join('|');
    const at = snapshot.capturedAt.getTime();
    // The configured interval can lengthen the gap but not shorten it. With 60 seconds configured,
    // the gap is 60 s in the foreground and still 300 s out of sight.
    const leastGap = 1000 * Math.max(foreground ? 30 : 300, config.telemetryPolicy.sampleIntervalSeconds);
    if (!force && this.last?.signature === signature && at - this.last.at < leastGap) {
      return 'skippedCadenceGuardrail';
    }
    // A page that is out of sight may be closed at any moment.
    const result = await outbox.sendOrQueue(toSanitizedJson(snapshot), { keepalive: !foreground });

    // After any other result the last report stands, so the same state may be tried again without
    // waiting for the gap.
    if (result === 'sent' || result === 'queued') this.last = { signature, at };
    return result;
  }

  flushPending(): Promise<number> {
    return ReportOutbox.flush(rules);
  }
}

function toSanitizedJson(snapshot: ClientPresenceSnapshot) {
  // The function is taken off its object here, so it must work without `this`. It guards the
  // lifecycle, platform and reason, while availability and connectivity come from fixed sets of
  // words.
  const word = Cli001SensitiveDataGuard.sanitizeClassificationToken;
  return {
    schema_version: 'client_presence_availability_v1',
    captured_at: snapshot.capturedAt.toISOString(),
    event_type: 'presence_availability',
    availability: snapshot.availability,
    app_lifecycle: word(snapshot.lifecycle, 'unknown'),
    foreground: snapshot.foreground,
    endpoint_profile: AppEndpointRegistry.resolveCurrent().name,
    platform_class: word(snapshot.platformClass, 'unknown'),
    network_quality: snapshot.connectivityQuality,
    reason_code: word(snapshot.reasonCode, 'unspecified'),
  };
}
