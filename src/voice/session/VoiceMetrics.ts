import { SessionPart } from '../../channel/session/SessionPart.ts';

export interface CallQualityMetricsSnapshot {
  readonly recentReconnects: number;
  readonly iceFailures: number;
  readonly lastRoundTripMs: number | null;
}

/** How quickly a press is answered, and how well a call goes. */
export class VoiceMetrics extends SessionPart {
  callQualityMetricsSnapshot(): CallQualityMetricsSnapshot {
    const { recentReconnects } = this.session.guardrails.snapshot();
    return { recentReconnects, iceFailures: 0, lastRoundTripMs: null };
  }
}
