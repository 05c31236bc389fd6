/*
 * Passes the start and end of a person's SOS to the reportSosEvent hook and shows the person how
 * far each report has come. A granted call is reported and recorded for the audit; a refused one
 * is only recorded and shown, and the hook isn't called. `report` sets the status to pending
 * first, then to what the hook's result stands for in `submissions`.
 */
import { t } from '../../ui/texts/PttLocalizations.ts';
import type { SosEvent, SosEventReportResult } from '../session/SessionHooks.ts';
import { SessionPart } from '../session/SessionPart.ts';
import type { SosEventSubmissionStatus } from './SosEventSubmissionState.ts';
import type { SosPriorityCallState } from './SosPriorityCallState.ts';
import type { SosRequest } from './UnfinishedSos.ts';

const submissions: Readonly<Record<SosEventReportResult, SosEventSubmissionStatus>> = {
  sent: 'acknowledged',
  queued: 'pending',
  skippedPolicyUnavailable: 'disabled',
  skippedEndpointUnavailable: 'disabled',
  skippedQueueDisabled: 'failed',
  skippedServerDenied: 'failed',
};

/** What the voice service made of it. */
export interface Outcome {
  readonly status: string;
  readonly reasonCode: string | null;
}

/** What the organisation's server is told of this person's SOS. Of the channel's events it knows nothing. */
export class SosReports extends SessionPart {
  granted(request: SosRequest, call: SosPriorityCallState): void {
    void this.report('start', request, call);
    this.session.notices.recordAuditAction({
      category: 'sos',
      outcome: 'succeeded',
      channelScopePresent: true,
      trigger: 'sos_start',
    });
  }

  /**
   * `wasAsked` parts a call that was turned down, shown as failed, from one that was never asked
   * for, shown as disabled.
   */
  refused(reasonCode: string, { wasAsked }: { wasAsked: boolean }): void {
    this.submitted('start', wasAsked ? 'failed' : 'disabled');
    this.session.notices.recordAuditAction({
      category: 'sos',
      outcome: 'denied',
      channelScopePresent: this.state.isWanted,
      reasonCode,
    });
  }

  async report(
    type: SosEvent['type'],
    { room, requestId }: SosRequest,
    outcome: Outcome | Promise<Outcome>,
  ): Promise<void> {
    this.submitted(type, 'pending');
    // Handed over as a promise, so the hook is called at once and need not wait for the voice
    // service to decide.
    const event = async (): Promise<SosEvent> => {
      const { status, reasonCode } = await outcome;
      return { type, requestId, channelId: room, signalingStatus: status, reasonCode };
    };
    // If `outcome` fails, a hook that awaits the event fails too. That ends here as null and is
    // shown as failed, so callers may leave the report unawaited.
    const result = await this.session.hooks.reportSosEvent(event()).catch(() => null);
    this.submitted(type, result ? submissions[result] : 'failed');
  }

  /** Tells the person how far it has come. */
  private submitted(type: SosEvent['type'], status: SosEventSubmissionStatus): void {
    const message = t(`sos.report.${status}`, { what: t(`sos.report.${type}`) });
    this.session.events.sosSubmission.next({ type, status, message });
  }
}
