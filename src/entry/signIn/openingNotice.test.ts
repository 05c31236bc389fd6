/*
 * Checks which notice the sign-in page opens with, and whether a remembered password is still of
 * use. Sessions and guest visits are ended through the shared state that the notice is taken from,
 * so the order of calls within a test matters.
 */
import { afterEach, expect, it } from 'vitest';
import { GuestVisit } from '../../account/guests/GuestVisit.ts';
import { WhyTheSessionEnded } from '../../account/WhyTheSessionEnded.ts';
import { openingNotice } from './openingNotice.ts';

// Takes whatever reason or goodbye a test has left, so that the next one does not start with it.
afterEach(() => void openingNotice(null));

const ended = (reason: string, message?: string) =>
  WhyTheSessionEnded.heard({ error: { code: 'customer_auth_invalid_token', reason, message } });

it('tells once why a session ended, and whether an old password is of use', () => {
  ended('device_removed', 'Nadia took this phone off.');
  expect(openingNotice('session_ended')).toEqual({
    notice: { kind: 'info', title: 'This device was taken off', message: 'Nadia took this phone off.' },
    hasNewPassword: false,
  });
  // The first call took the reason and its message, so only the reason in the address is left to
  // go by, with its general text.
  expect(openingNotice('session_ended').notice?.message).toBe('You were signed out. Sign in again.');
  expect(openingNotice(null).notice).toBeNull();

  ended('password_reset');
  expect(openingNotice(null)).toMatchObject({
    notice: { title: 'You have a new password' },
    hasNewPassword: true,
  });
});

it('tells of a saved password rather than of the session that ended with it', () => {
  // Both sources have something to tell here, and the address comes first.
  ended('password_changed');
  expect(openingNotice('password_changed')).toMatchObject({
    notice: { title: 'Password saved' },
    hasNewPassword: true,
  });
  expect(openingNotice('password_saved_before')).toMatchObject({
    notice: { message: expect.stringContaining('not with the one you typed last') },
    hasNewPassword: true,
  });
});

it('says to whoever opens the app that they need a new password', () => {
  expect(openingNotice('password_due').notice).toMatchObject({ title: 'You need a new password' });
});

it('says goodbye to a guest', () => {
  GuestVisit.began();
  GuestVisit.ended();
  expect(openingNotice(null).notice?.message).toContain('Your guest visit has ended');
});
