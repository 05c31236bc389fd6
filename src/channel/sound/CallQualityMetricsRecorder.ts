import type { ClientOperationDiagnostics } from '../../network/ClientOperationGuardrails.ts';

export type CallQualityAudioTransition =
  'local_audio_started' | 'local_audio_stopped' | 'remote_audio_attached' | 'remote_audio_detached';

export interface CallQualityMetricsSnapshot {
  readonly recentReconnects: number;
  readonly iceFailures: number;
  readonly lastRoundTripMs: number | null;
}

/** Counts what makes a call good or bad. */
export class CallQualityMetricsRecorder {
  readonly transitions = new Map<CallQualityAudioTransition, number>();
  private iceFailures = 0;

  recordAudioTransition(transition: CallQualityAudioTransition): void {
    this.transitions.set(transition, (this.transitions.get(transition) ?? 0) + 1);
  }

  recordIceFailure(): void {
    this.iceFailures += 1;
  }

  /** Round trips are not measured here: the link's own reading knows them. */
  snapshot({
    recentReconnects,
  }: Pick<ClientOperationDiagnostics, 'recentReconnects'>): CallQualityMetricsSnapshot {
    return { recentReconnects, iceFailures: this.iceFailures, lastRoundTripMs: null };
  }
}
