/*
 * Rates a call by its worst sign: any failure, reconnect or reading other than 'good' makes it
 * 'poor' before the round trip is looked at.
 */
import type { CallQualityMetricsSnapshot } from '../../channel/sound/CallQualityMetricsRecorder.ts';
import type { LinkReading } from '../../network/LinkWatch.ts';
import type { CallQuality } from './CallLink.ts';

export function callQualityFrom(
  { quality, roundTripTime }: Pick<LinkReading, 'quality' | 'roundTripTime'>,
  { iceFailures, recentReconnects, lastRoundTripMs }: CallQualityMetricsSnapshot,
): CallQuality {
  if (iceFailures > 0 || recentReconnects > 0 || quality !== 'good') return 'poor';
  // A reading of 0 with a last time of 200 gives 'fair'.
  const time = roundTripTime >= 1 ? roundTripTime : (lastRoundTripMs ?? 0);
  if (time >= 400) return 'poor';
  return time >= 180 ? 'fair' : 'good';
}
