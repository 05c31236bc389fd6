/*
 * Checks when a stored server counts as trusted, when a stored sign-in opens the app, and what
 * clearing that sign-in leaves behind. Each test starts from the complete `signedIn` state and
 * changes only the values that matter to it, so a different result can be traced to them. The
 * clock is faked, which lets the tests step exactly onto the limits of expiry times. Some state,
 * such as the guest visit and the news of an ended session, lives outside the store and outlasts a
 * single store.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { memoryPrefs, type StoredInTest, storeAll } from '../storage/memoryBackends.fixture.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { BootstrapRouteGuard } from './BootstrapRouteGuard.ts';
import { GuestVisit } from './guests/GuestVisit.ts';
import { SessionState } from './SessionState.ts';
import { ActiveCustomerEndpoint } from './servers/ActiveCustomerEndpoint.ts';

const now = new Date('2026-05-01T12:00:00Z');
/**
 * Offsets count from the fixed `now`, not from the faked clock, so they stay put when a test
 * advances the time.
 */
const inSeconds = (seconds: number) => new Date(now.getTime() + seconds * 1000).toISOString();

beforeEach(() => vi.useFakeTimers({ now }));
afterEach(() => vi.useRealTimers());

/**
 * Satisfies every condition for trust and for entry. The session has 31 seconds left because 30
 * already counts as too few, as the closed cases below show.
 */
const signedIn = {
  active_server_id: 's',
  active_base_url: 'https://radio.harbour.example/api/customer/v1/',
  active_socket_url: 'wss://radio.harbour.example/rtc/signaling',
  active_bootstrap_trusted: true,
  active_bootstrap_trust_expires_at: inSeconds(3600),
  is_user_login: true,
  auth_mode: 'logged_in',
  api_session_present: true,
  api_session_expires_at: inSeconds(31),
  'active_account_id::s': 's:7',
  account_profiles: listOf({ id: 's:7', serverId: 's', status: 'approved' }),
};

/**
 * Takes unknown values so that a test can also put a broken entry, such as null, into the list.
 */
function listOf(...accounts: unknown[]): string {
  return JSON.stringify(accounts);
}

async function storeWith(values: StoredInTest): Promise<SharedPrefsStorageService> {
  const store = await memoryPrefs();
  // The order of the spreads matters: values of the test override the base. A key can be replaced
  // this way but not left out.
  await storeAll(store, { ...signedIn, ...values });
  return store;
}

describe('a trusted server', () => {
  it('is trusted until its time runs out, and then gets no request with a token any more', async () => {
    const store = await storeWith({ active_bootstrap_trust_expires_at: inSeconds(1) });
    const base = 'https://radio.harbour.example/api/customer/v1';
    // The stored address ends in a slash and the expected one does not: callers get it without.
    expect(ActiveCustomerEndpoint.requireTrustedCustomerApiBaseUrl(store)).toBe(base);
    expect(ActiveCustomerEndpoint.trustedRtcSignalingUrl(store)).toBe(signedIn.active_socket_url);

    // Lands exactly on the expiry time, which already counts as expired.
    vi.advanceTimersByTime(1000);
    expect(BootstrapRouteGuard.hasTrustedActiveBootstrap(store)).toBe(false);
    expect(ActiveCustomerEndpoint.trustedRtcSignalingUrl(store)).toBeNull();
    expect(() => ActiveCustomerEndpoint.requireTrustedCustomerApiBaseUrl(store)).toThrow(
      expect.objectContaining({ code: 'trusted_customer_bootstrap_required' }),
    );
    // The lookup that does not insist on trust still answers, but no longer with the stored
    // address.
    expect(ActiveCustomerEndpoint.customerApiBaseUrl(store)).toBe(
      'https://panel.corvane.example/api/customer/v1',
    );
  });

  // Each row spoils one value of a state that is otherwise trusted: the flag, a date that cannot
  // be parsed, a missing address, a plain http address, and a socket address with another path.
  it.each([
    { active_bootstrap_trusted: false },
    { active_bootstrap_trust_expires_at: 'soon' },
    { active_base_url: '' },
    { active_base_url: 'http://localhost:8080/api/customer/v1' },
    { active_socket_url: 'wss://radio.harbour.example/else' },
  ])('is not trusted with %o', async (change) => {
    expect(BootstrapRouteGuard.hasTrustedActiveBootstrap(await storeWith(change))).toBe(false);
  });

  it('is gone once it is cleared', async () => {
    const store = await storeWith({});
    await BootstrapRouteGuard.clearActiveBootstrap(store);
    expect(BootstrapRouteGuard.hasTrustedActiveBootstrap(store)).toBe(false);
    // The key has to be gone, not merely emptied.
    expect(store.hasKey('active_server_id')).toBe(false);
  });
});

describe('the way into the app', () => {
  // Besides the untouched base, these show what is tolerated: spaces around the mode, an expired
  // session that can still be refreshed, and a list with a null entry, the spelling `server_id`
  // and a status in other case and wording.
  it.each([
    {},
    { auth_mode: ' logged_in ' },
    { api_session_expires_at: inSeconds(-60), api_refresh_session_present: true },
    { account_profiles: listOf(null, { id: 's:7', server_id: 's', status: ' Accepted ' }) },
  ])('is open with %o', async (change) => {
    expect(BootstrapRouteGuard.hasRoutableSignedInAccount(await storeWith(change))).toBe(true);
  });

  // Each row alone closes the way. The guest row fails because no visit has begun in this run, and
  // the account of server `t` fails because `s` is the active one. In the last row, approval does
  // not help an account whose own mode is still a registration request.
  it.each([
    { is_user_login: false },
    { auth_mode: 'else' },
    { auth_mode: 'guest' },
    { api_session_expires_at: inSeconds(30) },
    { 'active_account_id::s': ' ' },
    { account_profiles: '{ torn' },
    { account_profiles: listOf({ id: 's:7', serverId: 't', status: 'approved' }) },
    { account_profiles: listOf({ id: 's:7', serverId: 's', status: 'pending' }) },
    {
      account_profiles: listOf({
        id: 's:7',
        serverId: 's',
        status: 'approved',
        authMode: 'registration_request',
      }),
    },
  ])('is closed with %o', async (change) => {
    expect(BootstrapRouteGuard.hasRoutableSignedInAccount(await storeWith(change))).toBe(false);
  });

  it('is open to a guest in the run in which the visit began', async () => {
    const store = await storeWith({ auth_mode: 'guest' });
    expect(BootstrapRouteGuard.isStoredGuestVisit(store)).toBe(true);
    // The stored values stay the same; only this mark, held in memory, turns a leftover guest
    // visit into a live one.
    GuestVisit.began();
    expect(BootstrapRouteGuard.hasRoutableSignedInAccount(store)).toBe(true);
    expect(BootstrapRouteGuard.isStoredGuestVisit(store)).toBe(false);
    // Also ends the visit for the tests that follow, since the mark is shared by all of them.
    await BootstrapRouteGuard.clearStaleSignIn(store, 'signedOut');
    expect(GuestVisit.isLive).toBe(false);
  });
});

describe('clearStaleSignIn', () => {
  it('signs out, tells it once, and keeps the account in the list', async () => {
    const store = await storeWith({ must_change_password: true });
    await store.setSecureStringValue('api_refresh_token', 'secret');
    let told = 0;
    const following = SessionState.instance.subscribe(() => told++);

    // Without the secure part, the refresh token survives while the flags that claim a session are
    // cleared.
    await BootstrapRouteGuard.clearStaleSignIn(store, 'leadsNowhere', { clearSecureSession: false });
    expect(await store.getSecureStringValue('api_refresh_token')).toBe('secret');
    expect(BootstrapRouteGuard.claimsASignIn(store)).toBe(false);
    expect(BootstrapRouteGuard.hasRecoverableCustomerSession(store)).toBe(false);
    expect(store.getBoolValue('must_change_password')).toBe(false);
    expect(store.getStringValue('account_profiles')).toBe(signedIn.account_profiles);

    await BootstrapRouteGuard.clearStaleSignIn(store, 'signedOut');
    expect(await store.getSecureStringValue('api_refresh_token')).toBeNull();
    // Counted over both calls: the second one takes the remaining token but finds no sign-in left
    // to announce.
    expect(told).toBe(1);
    // The instance is shared, so a listener left behind would go on counting in other tests.
    following.unsubscribe();
  });

  it('does not take the keys of a sign-in that follows at once', async () => {
    const store = await storeWith({});
    // Deliberately not awaited, so that the new sign-in writes its keys while the clearing is
    // still under way. Clearing must not remove anything written after it was called.
    const clearing = BootstrapRouteGuard.clearStaleSignIn(store, 'signedOut');
    await store.setSecureStringValue('api_token', 'new');
    await store.setBoolValue('is_user_login', true);
    await store.setBoolValue('api_session_present', true);
    await clearing;
    expect(await store.getSecureStringValue('api_token')).toBe('new');
    expect(store.getBoolValue('is_user_login')).toBe(true);
    expect(store.getBoolValue('api_session_present')).toBe(true);
  });

  it.each([true, false])(
    'takes the copy of the session along when it takes the session: %s',
    async (takes) => {
      const store = await storeWith({});
      // The copy is filed under server `s` and account `s:7`, the pair that is active in the base
      // state.
      await store.setSecureStringValue('api_token::s::s:7', 'secret');
      await BootstrapRouteGuard.clearStaleSignIn(store, 'leadsNowhere', { clearSecureSession: takes });
      expect(await store.getSecureStringValue('api_token::s::s:7')).toBe(takes ? null : 'secret');
    },
  );

  it('is the news of a while when the server ended the session', async () => {
    // Each call gets a fresh store, so the news cannot come from stored values and must be kept in
    // memory.
    const end = async () => BootstrapRouteGuard.clearStaleSignIn(await storeWith({}), 'endedByServer');
    await end();
    // The limit is inclusive: after 120,000 ms it is still news, one millisecond later it is not.
    vi.advanceTimersByTime(120_000);
    expect(BootstrapRouteGuard.sessionWasEndedByServer).toBe(true);
    vi.advanceTimersByTime(1);
    expect(BootstrapRouteGuard.sessionWasEndedByServer).toBe(false);

    await end();
    // Once told, the news is used up, although its time has not run out.
    BootstrapRouteGuard.sessionEndWasTold();
    expect(BootstrapRouteGuard.sessionWasEndedByServer).toBe(false);

    // Whoever signs out meets refusals too, and needs no news of them.
    BootstrapRouteGuard.signOutWasChosen(await storeWith({}));
    // One millisecond before the 30 seconds of silence end, a refusal is still ignored.
    vi.advanceTimersByTime(29_999);
    await end();
    expect(BootstrapRouteGuard.sessionWasEndedByServer).toBe(false);
    vi.advanceTimersByTime(1);
    // At exactly 30,000 ms an ending counts again. It has to be reported anew, because the ignored
    // one left nothing behind.
    await end();
    expect(BootstrapRouteGuard.sessionWasEndedByServer).toBe(true);
  });
});
