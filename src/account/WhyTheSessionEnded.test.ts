import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { WhyTheSessionEnded } from './WhyTheSessionEnded.ts';

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

const refusal = (reason: string, code = 'customer_auth_invalid_token') => ({
  error: { code, reason, message: ' Ask Mira. ' },
});

it('remembers the reason until it is taken or old', () => {
  WhyTheSessionEnded.heard(refusal('device_removed'));
  WhyTheSessionEnded.heard(refusal('bad_weather'));
  WhyTheSessionEnded.heard(refusal('password_reset', 'rate_limited'));
  WhyTheSessionEnded.heard('<html>');
  const end = WhyTheSessionEnded.take();
  expect(end).toMatchObject({ reason: 'device_removed', message: 'Ask Mira.' });
  expect(WhyTheSessionEnded.titleKeyFor(end?.reason ?? '')).toBe('signedOut.deviceRemoved');
  expect(WhyTheSessionEnded.take()).toBeNull();

  WhyTheSessionEnded.heard(refusal('password_reset'));
  vi.advanceTimersByTime(300_001);
  expect(WhyTheSessionEnded.take()).toBeNull();
});
