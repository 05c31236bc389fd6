/*
 * Checks where the guard sends an address, for each state that the saved settings can describe: no
 * trusted server, signed out, signed in, a new password due, an SOS still open. A fresh in-memory
 * store comes before each test, helpers write the settings of a trusted server and of a sign-in
 * into it, and `goTo` then asks the guard about one address. Null means that the person stays. The
 * clock is a fake one, so that time limits can pass at once.
 */
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { BootstrapRouteGuard } from '../account/BootstrapRouteGuard.ts';
import { CustomerAccountScope } from '../account/CustomerAccountScope.ts';
import { AccountVisit } from '../account/visit/AccountVisit.ts';
import type { OwnSos } from '../channel/sos/OwnSos.ts';
import { UnfinishedSos } from '../channel/sos/UnfinishedSos.ts';
import { getIt } from '../services.ts';
import { memoryPrefs } from '../storage/memoryBackends.fixture.ts';
import { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { guard, pageThatAsks, whereTheAppBegins } from './routeGuard.ts';

let store: SharedPrefsStorageService;
/**
 * A path is taken on the app's own host. A full link keeps its own host, which is how the links
 * from a panel get through.
 */
const goTo = (location: string) => guard(store, new URL(location, 'https://corvane.localhost'));

/**
 * The expiry lies so far ahead that moving the fake clock by minutes can't end the trust.
 */
async function trustAServer() {
  await store.setBoolValue('active_bootstrap_trusted', true);
  await store.setStringValue('active_bootstrap_trust_expires_at', '2099-01-01T00:00:00Z');
  await store.setStringValue('active_server_id', 'harbour');
  await store.setStringValue('active_base_url', 'https://harbour.example/api/customer/v1');
  await store.setStringValue('active_socket_url', 'wss://harbour.example/rtc/signaling');
}

/**
 * `authMode` changes the setting alone. The saved profile says `logged_in` either way, so a test
 * for a guest differs in this one value.
 */
async function signIn(authMode = 'logged_in') {
  await trustAServer();
  await store.setBoolValue('is_user_login', true);
  await store.setStringValue('auth_mode', authMode);
  await store.setBoolValue('api_refresh_session_present', true);
  await store.setStringValue('active_account_id', 'harbour:7');
  const account = { id: 'harbour:7', serverId: 'harbour', status: 'approved', authMode: 'logged_in' };
  await store.setStringValue('account_profiles', JSON.stringify([account]));
}

beforeEach(async () => {
  vi.useFakeTimers({ now: Date.now() + 3_600_000 });
  store = await memoryPrefs();
});
afterEach(() => {
  // That the server ended a session is remembered in the class, not in the store. A new store
  // would not remove it, and the next test could get a `session_ended` notice.
  BootstrapRouteGuard.sessionEndWasTold();
  vi.restoreAllMocks();
  vi.useRealTimers();
});

it('brings a link that sets the app up to the sign-in page, and no other', () => {
  const panel = 'https://panel.corvane.example';
  expect(goTo(`${panel}/client/setup?domain=harbour.example`)).toBe(
    '/server_setup?import=harbour.example&source=setup_link',
  );
  // With nothing in `domain` there is no server to import, so the later rules decide. On a device
  // without a server they end at the bare sign-in page.
  expect(goTo(`${panel}/client/setup?domain=`)).toBe('/server_setup');
  expect(goTo('/client/setup?domain=harbour.example')).toBe('/server_setup');
});

describe('without a trusted server', () => {
  // `/auth` is public, yet it isn't among the pages that do without a server, so it's sent on like
  // `/ptt`.
  it.each([
    ['/', null],
    ['/splash', null],
    ['/server_setup?import=x', null],
    ['/auth', '/server_setup'],
    ['/change_password', '/server_setup'],
    ['/ptt', '/server_setup'],
  ])('%s goes to %s', (from, to) => expect(goTo(from)).toBe(to));
});

it('begins at the sign-in on a device without a server, and else where that is asked', async () => {
  expect(whereTheAppBegins(store)).toBe('/server_setup');
  await trustAServer();
  expect(whereTheAppBegins(store)).toBe('/');
  await BootstrapRouteGuard.clearActiveBootstrap(store);
  expect(whereTheAppBegins(store)).toBe('/server_setup');
});

describe('signed out', () => {
  beforeEach(trustAServer);

  // `/auth/more` counts as public because a slash follows `/auth`. `/authority` merely begins with
  // the same letters and is refused.
  it.each([
    ['/auth/more', null],
    ['/server_setup', null],
    ['/ptt', '/server_setup'],
    ['/authority', '/server_setup'],
  ])('%s goes to %s', (from, to) => expect(goTo(from)).toBe(to));

  // Asking for `/ptt` doesn't use the notice up: the next addresses still get it. An `import` in
  // the query is kept beside it, and whoever adds an account isn't told.
  it('says so within two minutes after the server ended the session', async () => {
    await signIn();
    await BootstrapRouteGuard.clearStaleSignIn(store, 'endedByServer');
    expect(goTo('/ptt')).toBe('/server_setup?notice=session_ended');
    expect(goTo('/server_setup?import=x')).toBe('/server_setup?import=x&notice=session_ended');
    expect(goTo('/server_setup?add=1')).toBeNull();
    // One millisecond more than two minutes (120,000 ms).
    vi.advanceTimersByTime(120_001);
    expect(goTo('/ptt')).toBe('/server_setup');
    expect(goTo('/server_setup')).toBeNull();
  });

  it('clears what is left of a sign-in that leads nowhere', async () => {
    await signIn();
    // The settings still say that somebody is signed in, but no saved profile is left to back it.
    await store.setStringValue('account_profiles', '[]');
    expect(goTo('/ptt')).toBe('/server_setup');
    // The guard answers at once and leaves the clearing to run on, so its result has to be waited
    // for.
    await vi.waitFor(() => expect(store.getBoolValue('is_user_login')).toBe(false));
  });
});

describe('signed in', () => {
  it.each([
    ['/', null],
    ['/ptt', null],
    ['/auth', '/ptt'],
    ['/server_setup', '/ptt'],
    ['/server_setup?add=1', null],
  ])('%s goes to %s', async (from, to) => {
    await signIn();
    expect(goTo(from)).toBe(to);
  });

  // `/server_setup` stays open here, though a signed-in person is otherwise sent from it to
  // `/ptt`: that rule holds back while a password is due.
  it.each([
    ['/ptt', '/change_password'],
    ['/settings/about', '/change_password'],
    ['/change_password', null],
    ['/server_setup', null],
  ])('with a new password due, %s goes to %s', async (from, to) => {
    await signIn();
    await store.setBoolValue('must_change_password', true);
    expect(goTo(from)).toBe(to);
  });

  // `/sos_speak` isn't public, so the password rule applies, and the kept SOS turns its answer
  // from `/change_password` into `/`.
  it('with a new password due, leads whose SOS has ended with their page to where they are told', async () => {
    await signIn();
    await store.setBoolValue('must_change_password', true);
    const scopeId = CustomerAccountScope.activeScopeId(store) ?? '';
    await UnfinishedSos.keep(store, scopeId, { stands: { kind: 'unconfirmed' }, request: null, over: [] });
    expect(goTo('/sos_speak')).toBe('/');
  });

  it('with a new password due since then, lets whose page was ended during an SOS go on with it first', async () => {
    await signIn();
    getIt.lazySingleton(SharedPrefsStorageService, () => store);
    const visit = new AccountVisit(CustomerAccountScope.accountInForce(store) ?? expect.fail());
    AccountVisit.current.next(visit);
    // The current visit is shared by all tests in this file, so it must not outlast this one.
    onTestFinished(() => AccountVisit.current.next(null));
    await store.setBoolValue('must_change_password', true);
    const leadsTo = async (stands: OwnSos | null) => {
      await UnfinishedSos.keep(store, visit.scopeId, { stands, request: null, over: [] });
      return goTo('/ptt');
    };
    // The two run one after the other on the same store. With an SOS that stands, the password has
    // to wait and `/ptt` stays; once none stands, the same address leads to `/change_password`.
    expect([await leadsTo({ kind: 'unconfirmed' }), await leadsTo(null)]).toEqual([null, '/change_password']);
  });

  // The settings are changed through functions because `store` gets its value in `beforeEach`,
  // after this table has been built.
  it.each([
    ['a new password is due', '/change_password', () => store.setBoolValue('must_change_password', true)],
    [
      'the server has to prove itself',
      '/server_setup',
      () => store.setBoolValue('active_bootstrap_trusted', false),
    ],
  ])('keeps whoever is in an SOS or a call where they can end it when %s', async (_, to, isDue) => {
    await signIn();
    await isDue();
    const mayCome = vi.spyOn(pageThatAsks, 'mayCome').mockReturnValue(false);
    expect(['/ptt', '/sos_speak'].map(goTo)).toEqual([null, null]);
    mayCome.mockReturnValue(true);
    expect(goTo('/ptt')).toBe(to);
    mayCome.mockReturnValue(false);
    // Being signed out doesn't wait for `mayCome`: that rule sends the person away even while the
    // answer is false.
    await store.setBoolValue('is_user_login', false);
    expect(goTo('/ptt')).toBe('/server_setup');
  });

  // Staying on `/server_setup` is part of the proof: somebody who still counted as signed in would
  // be sent to `/ptt`.
  it('is over for a guest whose visit was in an earlier run', async () => {
    await signIn('guest');
    expect(goTo('/server_setup')).toBeNull();
    expect(goTo('/ptt')).toBe('/server_setup');
  });
});
