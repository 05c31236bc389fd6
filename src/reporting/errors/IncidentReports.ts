/*
 * Turns a caught error into a report of fingerprints, sends or queues it, and then notes the
 * outcome as an audit action. An error first has to find an open outbox and then pass the abuse
 * guard. The guard's counts live in the instance, so a second instance would count from zero.
 */
import { quietly } from '../../network/quietly.ts';
import { ClientAuditActionReporter } from '../ClientAuditActionReporter.ts';
import {
  type Delivery,
  type NotWanted,
  ReportOutbox,
  type ReportRules,
  type SendOptions,
} from '../sending/ReportOutbox.ts';
import { Cli002ObservabilityAbuseGuard } from './Cli002ObservabilityAbuseGuard.ts';
import { describeIncident, type HowItHappened } from './describeIncident.ts';

export type ClientErrorReportResult =
  Delivery | Exclude<NotWanted, 'skippedSessionUnavailable'> | 'skippedRateLimited';

const rules: ReportRules = { endpoint: 'incident', queuedAs: 'report', needsTelemetry: true };

/** All of the error reporter that the first page does without. */
export class IncidentReports {
  private readonly abuseGuard = new Cli002ObservabilityAbuseGuard();

  async capture(error: unknown, how: HowItHappened): Promise<ClientErrorReportResult> {
    const outbox = await ReportOutbox.open(rules);
    if (outbox === 'skippedSessionUnavailable') return 'skippedPolicyUnavailable';
    if (typeof outbox === 'string') return outbox;

    const { payload, bucketKey } = describeIncident(error, how);
    // In milliseconds, and never under half a minute: an interval of 10 seconds gives 30,000, one
    // of 60 gives 60,000.
    const window = 1000 * Math.max(outbox.gate.config.telemetryPolicy.sampleIntervalSeconds, 30);
    // The severity is part of `bucketKey`, so fatal and other errors don't use up each other's
    // attempts.
    if (!this.abuseGuard.recordAttempt(bucketKey, how.fatal ? 2 : 1, window).allowed)
      return 'skippedRateLimited';

    const result = await outbox.sendOrQueue(payload);
    if ((result === 'sent' || result === 'queued') && outbox.isStillInForce) {
      const outcome = result === 'sent' ? 'succeeded' : 'queued';
      // Not awaited: the caller gets the report's result without waiting for the audit.
      void quietly(() =>
        ClientAuditActionReporter.record({ category: 'reportUpload', outcome, reportType: 'client_error' }),
      );
    }
    return result;
  }

  flush(options?: SendOptions): Promise<number> {
    return ReportOutbox.flush(rules, options);
  }
}
