import { ClientPlatform } from '../host/ThisAppsPlatformDescriptor.ts';
import { AppEndpointRegistry } from '../network/AppEndpointRegistry.ts';
import { Cli001SensitiveDataGuard } from '../network/Cli001SensitiveDataGuard.ts';
import {
  type Delivery,
  type NotWanted,
  ReportOutbox,
  type ReportRules,
  type SendOptions,
} from './sending/ReportOutbox.ts';

const categoryWords = {
  login: 'login',
  logout: 'logout',
  deviceRegistration: 'device_registration',
  pttJoin: 'ptt_join',
  pttDenied: 'ptt_denied',
  sos: 'sos',
  reportUpload: 'report_upload',
  configRefresh: 'config_refresh',
} as const;

export interface ClientAuditActionPayload {
  readonly category: keyof typeof categoryWords;
  readonly outcome: 'requested' | 'succeeded' | 'denied' | 'failed' | 'skipped' | 'queued';
  readonly trigger?: string;
  readonly reasonCode?: string;
  readonly channelScopePresent?: boolean;
  readonly reportType?: string;
}

const rules: ReportRules = {
  endpoint: 'audit_event',
  queuedAs: 'auditAction',
  needsTelemetry: false,
  idempotent: true,
};

let lastMicroseconds = 0;

/** Tells the organisation's server of what matters to its security: sign-ins, joins, refusals, calls for help. */
export const ClientAuditActionReporter = {
  async record(action: ClientAuditActionPayload): Promise<Delivery | NotWanted> {
    const occurredAt = new Date();
    // The clock has whole milliseconds, and the server would take two actions with one key for the same.
    lastMicroseconds = Math.max(occurredAt.getTime() * 1000, lastMicroseconds + 1);
    const idempotencyKey = `${categoryWords[action.category]}:${action.outcome}:${lastMicroseconds}`;
    const outbox = await ReportOutbox.open(rules);
    if (typeof outbox === 'string') return outbox;
    // Were the report of a renewal to bring about the next renewal, there would be no end of them.
    const renews = action.trigger !== 'session_refresh';
    return outbox.sendOrQueue(toSanitizedJson(action, occurredAt), { idempotencyKey, renews });
  },

  flushPending: (options?: SendOptions): Promise<number> => ReportOutbox.flush(rules, options),
};

function toSanitizedJson(action: ClientAuditActionPayload, occurredAt: Date) {
  const word = (text?: string) =>
    text === undefined ? text : Cli001SensitiveDataGuard.sanitizeClassificationToken(text, 'unspecified');
  return {
    schema_version: 'client_audit_action_v1',
    event_type: 'client_action',
    action_category: categoryWords[action.category],
    action_outcome: action.outcome,
    occurred_at: occurredAt.toISOString(),
    endpoint_profile: AppEndpointRegistry.resolveCurrent().name,
    platform_class: ClientPlatform.customerPlatform,
    trigger: word(action.trigger),
    reason_code: word(action.reasonCode),
    channel_scope_present: action.channelScopePresent,
    report_type: word(action.reportType),
  };
}
