/*
 * Runs several visits through the one shared `GuestVisit` and checks the farewell sentence: its
 * wording, that taking it uses it up, and that it lapses after two minutes.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { GuestPass } from './GuestPass.ts';
import { GuestVisit } from './GuestVisit.ts';

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

function visit(branchName: string, leftByChoice: boolean): void {
  // Has to be there before `began`, which publishes it as the live pass and clears it.
  GuestVisit.pendingPass = GuestPass.fromLogin({ guest: true, guest_visit: { branch_name: branchName } });
  GuestVisit.began();
  expect(GuestVisit.pass?.branchName).toBe(branchName);
  // Set after `began`, which resets it.
  GuestVisit.leftByChoice = leftByChoice;
  GuestVisit.ended();
  // Signing out ends it again.
  GuestVisit.ended();
}

it('says once, and while it is news, how the visit ended', () => {
  visit('Pier 4', true);
  expect(GuestVisit.takeEndedNotice()).toBe('You have left your guest visit to Pier 4. Thanks for visiting.');
  expect(GuestVisit.takeEndedNotice()).toBeNull();

  visit('', false);
  vi.advanceTimersByTime(120_000);
  expect(GuestVisit.takeEndedNotice()).toBe(
    'Your guest visit has ended. Join again as a guest, or sign in if you have an account.',
  );

  visit('Pier 4', false);
  // One millisecond more than the notice is kept; at exactly 120 seconds it was still there.
  vi.advanceTimersByTime(120_001);
  expect(GuestVisit.takeEndedNotice()).toBeNull();

  visit('Pier 4', true);
  GuestVisit.began();
  expect(GuestVisit.pass).toBeNull();
  expect(GuestVisit.takeEndedNotice()).toBeNull();
});
