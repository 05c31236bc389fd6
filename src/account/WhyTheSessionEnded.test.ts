/*
 * Feeds refusals to WhyTheSessionEnded.heard and reads them back with take, to show which are
 * kept, for how long and for whom. The remembered end is shared by the whole module, so each test
 * finishes with a take that finds nothing.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { AccountVisit } from './visit/AccountVisit.ts';
import { WhyTheSessionEnded } from './WhyTheSessionEnded.ts';

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

const refusal = (reason: string, code = 'customer_auth_invalid_token') => ({
  error: { code, reason, message: ' Ask Mira. ' },
});

it('remembers the reason until it is taken or old', () => {
  WhyTheSessionEnded.heard(refusal('device_removed'));
  // None of these three replaces device_removed: the first reason has no title, the second comes
  // with another code, and the string holds no error object.
  WhyTheSessionEnded.heard(refusal('bad_weather'));
  WhyTheSessionEnded.heard(refusal('password_reset', 'rate_limited'));
  WhyTheSessionEnded.heard('<html>');
  const end = WhyTheSessionEnded.take();
  expect(end).toMatchObject({ reason: 'device_removed', message: 'Ask Mira.' });
  expect(WhyTheSessionEnded.titleKeyFor(end?.reason ?? '')).toBe('signedOut.deviceRemoved');
  expect(WhyTheSessionEnded.take()).toBeNull();

  WhyTheSessionEnded.heard(refusal('password_reset'));
  // One millisecond more than the 300,000 for which an end is kept.
  vi.advanceTimersByTime(300_001);
  expect(WhyTheSessionEnded.take()).toBeNull();
});

it('tells nobody why another person’s session ended', () => {
  const comes = (accountId: string) => {
    const visit = new AccountVisit({ scopeId: accountId, accountId, serverId: 'harbour' });
    AccountVisit.current.next(visit);
    return visit;
  };
  const amara = comes('amara');
  AccountVisit.current.next(null);
  WhyTheSessionEnded.heard(refusal('password_changed'), amara);
  expect(WhyTheSessionEnded.take()).toMatchObject({ reason: 'password_changed' });

  // A second request of hers is refused once the page has told her, and a third when Mei is in.
  WhyTheSessionEnded.heard(refusal('password_changed'), amara);
  // Mei's arrival has to drop the end still waiting for Amara, and the refusal after it, which
  // names Amara's visit, must not be kept either.
  comes('mei');
  WhyTheSessionEnded.heard(refusal('password_changed'), amara);
  AccountVisit.current.next(null);
  expect(WhyTheSessionEnded.take()).toBeNull();
});
