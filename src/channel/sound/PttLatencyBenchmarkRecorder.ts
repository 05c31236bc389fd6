export type PttLatencyBenchmarkEvent =
  'remotePressObserved' | 'remoteReleaseObserved' | 'remoteAudioAttached';

export interface PttLatencySample {
  readonly what: 'press' | 'release' | PttLatencyBenchmarkEvent;
  /** Missing for what only happened, and took no time. */
  readonly tookMs?: number;
  /** Whether a press got the floor, or a release gave it back. */
  readonly succeeded?: boolean;
}

const kept = 200;

/** How long it takes until a press or a release is answered, and until somebody who pressed can be heard. */
export class PttLatencyBenchmarkRecorder {
  private readonly latest: PttLatencySample[] = [];
  private remotePressAt: number | null = null;

  /** The oldest first. */
  get samples(): readonly PttLatencySample[] {
    return this.latest;
  }

  markStart(): number {
    return performance.now();
  }

  recordElapsed(what: PttLatencySample['what'], since: number, succeeded?: boolean): void {
    const tookMs = performance.now() - since;
    this.add({ what, tookMs, ...(succeeded !== undefined && { succeeded }) });
  }

  recordInstant(what: PttLatencyBenchmarkEvent): void {
    if (what === 'remotePressObserved') this.remotePressAt = performance.now();
    if (what === 'remoteReleaseObserved') this.remotePressAt = null;
    this.add({ what });
  }

  recordRemoteAudioAttached(): void {
    if (this.remotePressAt === null) this.recordInstant('remoteAudioAttached');
    else this.recordElapsed('remoteAudioAttached', this.remotePressAt);
  }

  private add(sample: PttLatencySample): void {
    this.latest.push(sample);
    if (this.latest.length > kept) this.latest.shift();
  }
}
