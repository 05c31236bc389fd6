import { SessionPart } from '../session/SessionPart.ts';
import { CallQualityMetricsRecorder, type CallQualityMetricsSnapshot } from './CallQualityMetricsRecorder.ts';
import { PttLatencyBenchmarkRecorder } from './PttLatencyBenchmarkRecorder.ts';

/** How quickly a press is answered, and how well a call goes. */
export class VoiceMetrics extends SessionPart {
  readonly latency = new PttLatencyBenchmarkRecorder();
  readonly callQuality = new CallQualityMetricsRecorder();

  callQualityMetricsSnapshot(): CallQualityMetricsSnapshot {
    return this.callQuality.snapshot(this.session.guardrails.snapshot());
  }
}
