/*
 * Checks how sessions are presented, renewed, replaced and ended, and what a change of password
 * does to them. Each test begins with amara signed in on one device of a fresh server. Further
 * AppInTest objects stand for other devices, or carry copied tokens to show what becomes of old
 * ones. Where waiting would take too long, the tests change the records or the clock directly.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { personCalled } from '../organisation/people.ts';
import type { Organisation } from '../organisation/records.ts';
import { PracticeServer } from '../PracticeServer.ts';
import { AppInTest } from './AppInTest.fixture.ts';
import type { Session } from './records.ts';
import { resetPassword } from './verbs.fixture.ts';

let server: PracticeServer;
let organisation: Organisation;
let app: AppInTest;

beforeEach(async () => {
  server = await PracticeServer.start({ port: 0 });
  organisation = server.organisation;
  app = new AppInTest(server);
  await app.signIn('amara');
});
afterEach(async () => {
  vi.useRealTimers();
  await server.stop();
});

const amara = () => personCalled(organisation, 'amara');

/**
 * Gives amara's session, provided that the test has signed in nobody else yet.
 */
function session(): Session {
  const [first] = organisation.sessions;
  if (!first) throw new Error('Nobody is signed in.');
  return first;
}

describe('a session', () => {
  it('is presented in the header, in the body or in both, by its own device and for its own branch', async () => {
    const { token, device } = app;
    // An empty token or panel code leaves its header out of the request. Both are set on every
    // call, as they stay on the app afterwards.
    const ask = async (body: object, header = '', panelCode = '') => {
      Object.assign(app, { token: header, panelCode });
      const { status, code } = await app.ask('/channels/sync', body);
      return code ?? status;
    };
    expect(await ask({ session_token: token })).toBe(200);
    // An empty token in the body does not contradict the one in the header, and the panel code may
    // be in lower case.
    expect(await ask({ session_token: '', device }, token, 'tarnfell')).toBe(200);
    expect(await ask({ session_token: token, device }, token)).toBe(200);

    await app.signIn('jonas');
    const another = app.token;
    // Both tokens are valid, but they belong to different sessions, so the request is refused.
    expect(await ask({ session_token: token }, another)).toBe('customer_auth_invalid_token');
    expect(await ask({})).toBe('customer_auth_invalid_token');
    expect(await ask({ session_token: token, device: new AppInTest(server).device })).toBe(
      'customer_auth_invalid_token',
    );
    expect(await ask({ session_token: token }, '', 'LAKESIDE')).toBe('customer_auth_wrong_branch');
  });

  it('keeps its tokens to the app', () => {
    const known = JSON.stringify(organisation);
    expect(known).not.toContain(app.token);
    expect(known).not.toContain(app.refreshToken);
  });

  it('is renewed once by each refresh token', async () => {
    // Kept aside because renewing overwrites both on the app.
    const [token, refreshToken] = [app.token, app.refreshToken];
    session().expiresAt = new Date();
    expect(await app.probe()).toBe('401 session_expired');
    expect((await app.renew()).data).toMatchObject({
      approval: { status: 'approved' },
      user: { user_id: '1' },
    });
    // This first use of the new token is what retires the old refresh token. Without it the late
    // renewal below would succeed, as in the next test.
    expect(await app.probe()).toBe('200');

    const late = Object.assign(new AppInTest(server), { token, refreshToken });
    expect((await late.renew()).code).toBe('customer_auth_invalid_token');
    expect(await late.probe()).toBe('401 customer_auth_invalid_token');
    expect(await app.probe()).toBe('200');
    expect((await app.renew()).status).toBe(200);
  });

  it('is renewed again by whoever has lost the answer', async () => {
    const late = Object.assign(new AppInTest(server), { refreshToken: app.refreshToken });
    await app.renew();
    expect((await late.renew()).status).toBe(200);
    // The second renewal replaced the tokens that the first one brought.
    expect([await app.probe(), await late.probe()]).toEqual(['401 customer_auth_invalid_token', '200']);
  });

  it('can not be renewed for ever', async () => {
    // Moves the clock 31 days on, past the time in which the refresh token works.
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 31 * 86_400_000 });
    expect((await app.renew()).code).toBe('session_expired');
  });

  it('gives way to the next one of the same person on the device', async () => {
    const before = Object.assign(new AppInTest(server), { token: app.token });
    await app.signIn('jonas');
    expect(await before.probe()).toBe('200');
    await app.signIn('amara');
    expect(await before.probe()).toBe('401 customer_auth_invalid_token');
  });

  it('ends with the sign-out, which never fails', async () => {
    const { token: session_token } = app;
    // The header carries the token in all three rounds, so the second and third present a session
    // that is already over.
    for (const body of [{ session_token }, { session_token }, {}]) {
      expect((await app.ask('/auth/logout', body)).status).toBe(200);
    }
    // No reason follows the code, unlike for the ends in the table further down.
    expect(await app.probe()).toBe('401 customer_auth_invalid_token');
    expect((await app.renew()).code).toBe('customer_auth_invalid_token');
  });
});

// The rows hold functions because amara and her session exist only once beforeEach has run.
it.each<[string, () => void]>([
  ['password_reset', () => resetPassword(organisation, amara(), 'bluemountain')],
  ['account_switched_off', () => Object.assign(amara(), { approval: 'disabled' })],
  ['device_removed', () => organisation.devices.pop()],
  ['access_removed', () => Object.assign(session(), { endedBecause: 'access_removed' })],
])('a session that is over says %s, also when it is to be renewed', async (reason, end) => {
  end();
  expect(await app.probe()).toBe(`401 customer_auth_invalid_token ${reason}`);
  expect((await app.renew()).error).toMatchObject({ reason, details: { reason } });
});

describe('a change of password', () => {
  // What is in more comes last, so a row can replace the confirmation.
  const change = (new_password: string, more: object = {}) =>
    app.ask('/auth/password', { new_password, new_password_confirmation: new_password, ...more });

  it('is asked for before anything else, and then needs no current password', async () => {
    amara().mustChangePassword = true;
    expect(await app.probe()).toBe('403 password_change_required');
    // Renewal still works while the change is due, and the new token is the one that asks for the
    // change next.
    expect((await app.renew()).data.principal.must_change_password).toBe(true);
    expect((await change('bluemountain')).status).toBe(200);
    expect(await app.probe()).toBe('200');
  });

  it('ends the sessions on other devices', async () => {
    const other = new AppInTest(server);
    await other.signIn('amara');
    expect((await change('bluemountain', { current_password: 'clearskies' })).status).toBe(200);
    expect(await app.probe()).toBe('200');
    expect(await other.probe()).toBe('401 customer_auth_invalid_token password_changed');
    expect((await other.signIn('amara', 'bluemountain')).status).toBe(200);
  });

  // The current password is right unless a row says otherwise, so the rules for the new one are
  // reached. The word mountain has 8 characters and 17 times that is 136, above 128; clearskies
  // has just the 10 needed and so gets as far as the check for reuse.
  it.each([
    ['current_password_required', 'bluemountain', { current_password: '' }],
    ['current_password_wrong', 'bluemountain', { current_password: 'wrong' }],
    ['password_confirmation_mismatch', 'bluemountain', { new_password_confirmation: 'greymountain' }],
    ['password_too_short', 'mountain'],
    ['password_too_long', 'mountain'.repeat(17)],
    ['password_reused', 'clearskies'],
    ['password_too_common', 'Password123'],
    ['password_too_common', 'amara123456'],
    ['password_too_common', '839205716483'],
  ])('is refused with %s for %s', async (code, password, more: object = {}) => {
    expect((await change(password, { current_password: 'clearskies', ...more })).code).toBe(code);
    expect(amara().password).toBe('clearskies');
  });

  it('is not for guessing the current one, nor for passwords of the workplace', async () => {
    // Five wrong answers fill the count, so the sixth request is refused although its current
    // password is right.
    for (let i = 0; i < 5; i++) await change('bluemountain', { current_password: 'wrong' });
    expect((await change('bluemountain', { current_password: 'clearskies' })).status).toBe(429);
    // The branch is checked first, so the lock and the missing current password no longer matter.
    Object.assign(organisation.branches[0] ?? {}, { passwordsFrom: 'Rota' });
    expect((await change('bluemountain')).error).toMatchObject({
      code: 'password_managed_by_system',
      message: expect.stringContaining('Rota'),
      details: { system: 'Rota' },
    });
  });
});
