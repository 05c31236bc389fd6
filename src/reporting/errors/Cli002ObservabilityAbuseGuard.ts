import { ago } from '../../host/ago.ts';

interface Bucket {
  /** When the allowed attempts were made, oldest first. */
  attempts: number[];
  /** The longest that was ever asked for. */
  window: number;
  lastTouchedAt: number;
}

const maxBuckets = 256;

/** Lets the same thing through only so often. It forgets everything when the app stops. */
export class Cli002ObservabilityAbuseGuard {
  private readonly buckets = new Map<string, Bucket>();

  /** Allows `limit` attempts of a key within `window` milliseconds. */
  recordAttempt(key: string, limit: number, window: number): { allowed: boolean } {
    const now = Date.now();
    this.evictExpiredBuckets();
    if (!this.buckets.has(key) && this.buckets.size >= maxBuckets) this.evictOverflowBucket();
    const known = this.buckets.get(key);
    const attempts = known?.attempts.filter((at) => ago(at) < window) ?? [];
    const allowed = attempts.length < limit;
    if (allowed) attempts.push(now);
    this.buckets.set(key, { attempts, window: Math.max(window, known?.window ?? 0), lastTouchedAt: now });
    return { allowed };
  }

  private evictExpiredBuckets(): void {
    for (const [key, bucket] of this.buckets) {
      bucket.attempts = bucket.attempts.filter((at) => ago(at) < bucket.window);
      if (bucket.attempts.length === 0) this.buckets.delete(key);
    }
  }

  private evictOverflowBucket(): void {
    const [key] = [...this.buckets].reduce((oldest, one) =>
      one[1].lastTouchedAt <= oldest[1].lastTouchedAt ? one : oldest,
    );
    this.buckets.delete(key);
  }
}
