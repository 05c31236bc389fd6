/*
 * Sends word of an SOS start or end through the shared outbox, which delivers it or keeps it for
 * later. `submit` opens the outbox, then waits for the event, and only then shapes it into JSON.
 * That order ties the report to the account in force at the call. `flushPending` works with the
 * same `rules`, so it looks for what `submit` has left behind.
 */
import { deviceIdKey, fingerprintHash } from '../account/session/thisDevice.ts';
import { ClientPlatform } from '../host/ThisAppsPlatformDescriptor.ts';
import { AppEndpointRegistry } from '../network/AppEndpointRegistry.ts';
import { Cli001SensitiveDataGuard } from '../network/Cli001SensitiveDataGuard.ts';
import { type Delivery, ReportOutbox, type ReportRules } from './sending/ReportOutbox.ts';

export interface SosEventPayload {
  readonly type: 'start' | 'end';
  readonly requestId: string;
  readonly channelId: string | null;
  readonly signalingStatus: string;
  readonly reasonCode: string | null;
}

export type SosEventReportResult = Delivery | 'skippedPolicyUnavailable' | 'skippedEndpointUnavailable';

const rules: ReportRules = {
  endpoint: 'sos_event',
  queuedAs: 'sosEvent',
  needsTelemetry: false,
  idempotent: true,
  token: 'both',
  // Kept apart from the payload, so that a queued event holds no device hash. Without a stored id,
  // or with a blank one, `device` is left out.
  async envelope(store) {
    const deviceId = (await store.getSecureStringValue(deviceIdKey))?.trim();
    return {
      client_platform: { os_family: ClientPlatform.customerPlatform },
      ...(deviceId && { device: { device_fingerprint_hash: await fingerprintHash(deviceId) } }),
    };
  },
};

/** Tells the organisation's server that an SOS began or ended, by another way than the channel's. */
export const CustomerSosEventReporter = {
  /** For the account in force now: by the time that the event is known whole, it may have left. */
  async submit(happened: SosEventPayload | Promise<SosEventPayload>): Promise<SosEventReportResult> {
    // Must come before the wait for the event: opened after it, the outbox could belong to whoever
    // signed in meanwhile.
    const outbox = await ReportOutbox.open(rules);
    if (outbox === 'skippedEndpointUnavailable') return outbox;
    if (typeof outbox === 'string') return 'skippedPolicyUnavailable';
    const event = await happened;
    const payload = toSanitizedJson(event);
    // Stays the same however often the event is sent again, while start and end differ: ' r1 '
    // with a start gives 'r1:sos_start'.
    const idempotencyKey = `${event.requestId.trim()}:${payload.event_type}`;
    // Whoever is safe puts the app away.
    return outbox.sendOrQueue(payload, { idempotencyKey, keepalive: true });
  },

  flushPending: (): Promise<number> => ReportOutbox.flush(rules),
};

function toSanitizedJson({ type, requestId, channelId, signalingStatus, reasonCode }: SosEventPayload) {
  // Called without its object, so this holds only while the guard's method makes no use of `this`.
  const word = Cli001SensitiveDataGuard.sanitizeClassificationToken;
  return {
    schema_version: 'customer_sos_event_v1',
    event_type: `sos_${type}`,
    occurred_at: new Date().toISOString(),
    request_id: requestId,
    channel_id: channelId || null,
    endpoint_profile: AppEndpointRegistry.resolveCurrent().name,
    signaling_status: word(signalingStatus, 'unknown'),
    ...(reasonCode?.trim() && { reason_code: word(reasonCode, 'unspecified') }),
  };
}
