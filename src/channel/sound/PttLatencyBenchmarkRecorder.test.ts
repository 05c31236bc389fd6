/*
 * Checks, on a clock that moves only when told to, which samples carry a time and which old ones
 * are given up.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { PttLatencyBenchmarkRecorder } from './PttLatencyBenchmarkRecorder.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it('measures from a press to its voice, and keeps the last 200 samples', () => {
  const recorder = new PttLatencyBenchmarkRecorder();
  recorder.recordInstant('remotePressObserved');
  vi.advanceTimersByTime(300);
  recorder.recordRemoteAudioAttached();
  recorder.recordInstant('remoteReleaseObserved');
  recorder.recordRemoteAudioAttached();
  // The slice leaves out the press. Its release forgets when it came, so the second voice has no
  // time.
  expect(recorder.samples.slice(1)).toEqual([
    { what: 'remoteAudioAttached', tookMs: 300 },
    { what: 'remoteReleaseObserved' },
    { what: 'remoteAudioAttached' },
  ]);
  const since = recorder.markStart();
  // These 200 push out the four samples from before.
  for (let time = 0; time < 200; time++) recorder.recordElapsed('press', since, true);
  expect(recorder.samples).toEqual(Array(200).fill({ what: 'press', tookMs: 0, succeeded: true }));
});
