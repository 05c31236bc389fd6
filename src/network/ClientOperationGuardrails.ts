/*
 * Turns reported events into a verdict on the connection and into waits for the caller. Failures
 * are kept as lists of timestamps, thinned out by age whenever they are used, so no timer runs
 * here. Enough failures mark the connection as bad, and that verdict in turn tightens the limits
 * for reconnects, media attempts and positions. Nothing here waits or sends: callers must record
 * what they did and how it ended, or the next decision rests on an outdated picture.
 */
import { ago } from '../host/ago.ts';

export type ClientConnectivityQuality = 'online' | 'lowConnectivity' | 'offline';

export interface ClientGuardrailDecision {
  readonly allowed: boolean;
  /** For the logs. */
  readonly reason: string;
  /** Milliseconds to wait first. */
  readonly delay: number;
}

export interface ClientOperationDiagnostics {
  readonly quality: ClientConnectivityQuality;
  readonly recentReconnects: number;
  readonly reconnectsCapped: number;
  readonly socketRequestFailures: number;
  readonly socketRequestTimeouts: number;
  readonly producerFailures: number;
  readonly consumerFailures: number;
  readonly mediaAttemptsPaced: number;
  readonly lastLowConnectivityAt: Date | null;
  readonly lowConnectivityReason: string | null;
}

const seconds = 1000;
const failuresCountFor = 45 * seconds;
const mediaFailuresCountFor = 60 * seconds;
const reconnectsCountFor = 120 * seconds;
const lowConnectivityLasts = 120 * seconds;
const capped = 20 * seconds;

/**
 * Keeps a client on a bad mobile link from pressing the server with reconnects, media retries and positions. It
 * remembers what failed lately, judges the connection by it, and says how long to wait before the next attempt.
 */
export class ClientOperationGuardrails {
  private lastQuality: ClientConnectivityQuality = 'online';
  /**
   * This time and the reason below stay after a recovery, so a snapshot can still tell when and
   * why the connection was last bad.
   */
  private lowSince: number | null = null;
  private lowReason: string | null = null;
  private recentFailures: number[] = [];
  private reconnects: number[] = [];
  private readonly mediaFailures = new Map<string, number[]>();
  private locationSentAt: number | null = null;
  private readonly counts = {
    reconnectsCapped: 0,
    socketRequestFailures: 0,
    socketRequestTimeouts: 0,
    producerFailures: 0,
    consumerFailures: 0,
    mediaAttemptsPaced: 0,
  };

  /** A bad connection counts as good again when it has not failed for a while. */
  get quality(): ClientConnectivityQuality {
    // The verdict expires only when somebody reads it here. Each new mark moves `lowSince`, so the
    // two minutes count from the latest trouble, not the first.
    if (this.isLow && ago(this.lowSince ?? 0) >= lowConnectivityLasts) this.allIsWell();
    return this.lastQuality;
  }

  recordSocketRequestFailed(timedOut: boolean): void {
    this.counts.socketRequestFailures += 1;
    if (timedOut) this.counts.socketRequestTimeouts += 1;
    this.noteFailure(timedOut ? 'socket_request_timeout' : 'socket_request_failed');
  }

  recordDisconnect(): void {
    this.noteFailure('socket_disconnected');
  }

  recordSocketRequestSucceeded(): void {
    // Forgetting the reconnects makes the next one start again without a wait. Media failures
    // stay, since an answered request says nothing about them.
    this.reconnects = [];
    this.allIsWell();
  }

  recordReconnectScheduled(): void {
    // Belongs after `reconnectDecision`, which counts only earlier reconnects; recorded before it,
    // the first attempt would already wait 2 s.
    this.reconnects.push(Date.now());
  }

  recordReconnectSucceeded(): void {
    this.reconnects = [];
    this.allIsWell();
  }

  /** Whatever failed, failed on another network. */
  recordNetworkChanged(): void {
    this.reconnects = [];
    this.mediaFailures.clear();
    this.allIsWell();
  }

  recordMediaFailure(operation: string): void {
    // This is the very array that the map holds, so the push below is kept.
    const failures = this.mediaFailuresOf(operation);
    failures.push(Date.now());
    // Every operation other than `produce_audio` counts as a consumer's, whatever its suffix.
    this.counts[operation === 'produce_audio' ? 'producerFailures' : 'consumerFailures'] += 1;
    if (failures.length > 2) this.markLowConnectivity('media_retry_failure');
  }

  recordMediaSuccess(operation: string): void {
    this.mediaFailures.delete(operation);
    this.lastQuality = 'online';
  }

  recordLocationSent(): void {
    this.locationSentAt = Date.now();
  }

  /** Always allowed: a channel is never given up. Only the wait grows. */
  reconnectDecision(): ClientGuardrailDecision {
    const isLow = this.quality === 'lowConnectivity';
    // Thinned out after `quality` is read, with a limit of five within two minutes on a bad
    // connection and eight otherwise.
    this.reconnects = younger(this.reconnects, reconnectsCountFor);
    if (this.reconnects.length < (isLow ? 5 : 8)) {
      const delay = this.reconnectDelayForAttempt(this.reconnects.length, isLow);
      return { allowed: true, reason: delay > 0 ? 'reconnect_backoff_active' : 'reconnect_now', delay };
    }
    this.counts.reconnectsCapped += 1;
    // Also renews the mark of a connection that is bad already, which starts its two minutes
    // afresh.
    this.markLowConnectivity('reconnect_attempt_limit');
    return { allowed: true, reason: 'reconnect_backoff_capped', delay: capped };
  }

  reconnectDelayForAttempt(attempt: number, isLow: boolean): number {
    if (attempt < 1) return 0;
    // The wait doubles from 2 s: attempts 1 to 4 give 2, 4, 8 and 16 s, and the last is cut to 15
    // s unless the connection is bad. The limit on doublings keeps the power small for high
    // attempts.
    const doublings = Math.min(attempt - 1, 4);
    return Math.min(2 * seconds * 2 ** doublings, isLow ? capped : 15 * seconds);
  }

  mediaAttemptDecision(operation: string): ClientGuardrailDecision {
    // Read before the mark below, so the third failure on a good connection is the first to be
    // paced, but the second on a bad one.
    const allowedFailures = this.quality === 'lowConnectivity' ? 2 : 3;
    if (this.mediaFailuresOf(operation).length < allowedFailures) {
      return { allowed: true, reason: 'media_attempt_allowed', delay: 0 };
    }
    this.counts.mediaAttemptsPaced += 1;
    this.markLowConnectivity('media_retry_guardrail');
    return { allowed: true, reason: 'media_retry_paced', delay: 3 * seconds };
  }

  /** Whether a position may be sent now, when the organisation wants one every so many milliseconds. */
  locationDecision(wantedEvery: number): ClientGuardrailDecision {
    const least = (this.quality === 'lowConnectivity' ? 60 : 15) * seconds;
    const since = this.locationSentAt === null ? Infinity : ago(this.locationSentAt);
    // The longer interval wins: a wish for 5 s becomes 15 s on a good connection, while 90 s stays
    // 90 s. Before the first position, `Infinity` lets it pass.
    const allowed = since >= Math.max(least, wantedEvery);
    return { allowed, reason: allowed ? 'location_allowed' : 'location_cadence_guardrail', delay: 0 };
  }

  snapshot(): ClientOperationDiagnostics {
    // Reads the fields as they are, so taking a snapshot changes no state. The counts are totals
    // that a recovery doesn't reset.
    return {
      quality: this.lastQuality,
      recentReconnects: this.reconnects.length,
      ...this.counts,
      lastLowConnectivityAt: this.lowSince === null ? null : new Date(this.lowSince),
      lowConnectivityReason: this.lowReason,
    };
  }

  private get isLow(): boolean {
    return this.lastQuality === 'lowConnectivity';
  }

  private allIsWell(): void {
    this.recentFailures = [];
    this.lastQuality = 'online';
  }

  /** One failure is an accident, three in a row are a bad connection. */
  private noteFailure(reason: string): void {
    // Old entries go before the new one is added, so three failures spread over more than 45 s
    // don't add up.
    this.recentFailures = [...younger(this.recentFailures, failuresCountFor), Date.now()];
    if (this.recentFailures.length >= 3) this.markLowConnectivity(reason);
  }

  private markLowConnectivity(reason: string): void {
    this.lastQuality = 'lowConnectivity';
    this.lowSince = Date.now();
    this.lowReason = reason;
  }

  private mediaFailuresOf(operation: string): number[] {
    // `younger` keeps an age equal to its limit; one millisecond less drops a failure that is
    // exactly 60 s old.
    const failures = younger(this.mediaFailures.get(operation) ?? [], mediaFailuresCountFor - 1);
    this.mediaFailures.set(operation, failures);
    return failures;
  }
}

const younger = (times: readonly number[], age: number): number[] => times.filter((time) => ago(time) <= age);
