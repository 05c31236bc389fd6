/*
 * Checks which title, message and field come out of a failure, against the real English texts and
 * not their keys, so rewording those texts can break these cases. They cover the page's own words,
 * the server's words as fallback, and the cutting of a repeated title.
 */
import { describe, expect, it } from 'vitest';
import type { Failure } from '../../account/failure.ts';
import { explainRefusal } from './explainRefusal.ts';

/**
 * Builds a refusal from its code; message and title are given only where a case depends on them.
 */
const refused = (code: string, message = '', title = ''): Failure => ({
  ...{ kind: 'SignInRefusedFailure', code, message, title, reason: '', deviceRefused: false },
});
const atHome = { passwordsFromWorkplace: false };

describe('explainRefusal', () => {
  it('says whom to ask, which is somebody else where the workplace looks after accounts', () => {
    const switchedOff = refused('customer_account_disabled', 'This account is switched off.');
    expect(explainRefusal(switchedOff, atHome)).toMatchObject({
      title: 'Your account is switched off',
      message: 'Your manager switched this account off. Ask them to switch it back on.',
    });
    // The same failure as above: only the circumstances differ, and they alone change the message.
    expect(explainRefusal(switchedOff, { passwordsFromWorkplace: true }).message).toContain('workplace');
    expect(explainRefusal(refused('customer_auth_invalid_credentials'), atHome)).toMatchObject({
      title: 'Wrong email or password',
      goOnAt: 'password',
    });
  });

  it("keeps the server's own words where this page has none", () => {
    const limit = refused(
      'customer_device_limit_reached',
      'Two devices are allowed.',
      'Device limit reached',
    );
    // The server's own title wins over `otherwise`, which is passed here to prove just that.
    expect(explainRefusal(limit, { ...atHome, otherwise: 'join.refusedTitle' })).toMatchObject({
      title: 'Device limit reached',
      message: 'Two devices are allowed.',
    });
    // Not a refusal, so it has no code and no server title: the title stays undefined unless
    // `otherwise` gives one.
    const offline: Failure = { kind: 'CacheFailure', message: 'Check your connection and try again.' };
    expect(explainRefusal(offline, atHome)).toMatchObject({ title: undefined, message: offline.message });
    expect(explainRefusal(offline, { ...atHome, otherwise: 'join.refusedTitle' }).title).toBe(
      'Your request was not sent',
    );
  });

  it('says nothing twice', () => {
    // The title is 24 characters long; with the full stop and the space, 26 are cut from the front
    // of the message.
    const tooMany = refused('customer_auth_too_many_attempts', 'Too many wrong passwords. Wait a little.');
    expect(explainRefusal(tooMany, atHome)).toMatchObject({
      title: 'Too many wrong passwords',
      message: 'Wait a little.',
    });
  });
});
