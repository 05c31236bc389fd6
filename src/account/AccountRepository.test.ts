/*
 * Drives signing in, renewing and leaving through a device with storage of its own, against a fake
 * customer server; both are made anew before each test. A test steers the server through
 * `server.instead`: what that returns is the answer, and `undefined` leaves the request to the
 * usual one. Most checks then look at what is left in storage, through `inForce` and
 * `everySecret`, or at what the server was sent, through `server.to`. Session numbers are counted
 * over all people: if Ada signs in first and Ben second, Ben holds `cvses_ben_2`.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { BootstrapRouteGuard } from './BootstrapRouteGuard.ts';
import { CustomerAccountScope } from './CustomerAccountScope.ts';
import { GuestVisit } from './guests/GuestVisit.ts';
import { FakeCustomerServer, refusal } from './session/FakeCustomerServer.fixture.ts';
import { newDevice, serverProfile } from './session/newDevice.fixture.ts';

let server: FakeCustomerServer;
let device: Awaited<ReturnType<typeof newDevice>>;
let printed: unknown[];

beforeEach(async () => {
  printed = [];
  // Debug output is collected instead of shown, so that tests can search it for a message or for a
  // secret.
  vi.spyOn(console, 'debug').mockImplementation((...parts) => void printed.push(...parts));
  server = new FakeCustomerServer();
  device = await newDevice();
});

const dock = { panelCode: 'DOCK', connectionCode: 'harbour.example/DOCK' };

/**
 * `more` is spread last and can replace the password or the branch. An empty `panelCode` signs in
 * without a branch.
 */
const login = (person: string, more = {}) =>
  device.repository.login({ loginIdentifier: person, password: 'right', ...dock, ...more });

/** What the app reads, without the accounts' own copies. */
function inForce() {
  const plain = [...device.plain].map(([key, { value }]) => [key, value] as const);
  // Keys with `::` are the copies that belong to one account, such as `api_refresh_token::`
  // followed by its scope id.
  return Object.fromEntries([...plain, ...device.secrets].filter(([key]) => !key.includes('::')));
}

const sessionOf = (person: string, number: number) => ({
  api_token: `cvses_${person}_${number}`,
  api_refresh_token: `cvref_${person}_${number}`,
  api_session_present: true,
  api_refresh_session_present: true,
});
/**
 * Includes the accounts' own copies. Both kinds of token begin with `cv`, so a search for it also
 * finds a session that is merely put away.
 */
const everySecret = () => [...device.secrets.values()].join();
const reports = () =>
  server.to('/reports/client-actions').map(({ body, branch }) => {
    const { action_category: category, action_outcome: outcome, reason_code: reason } = body;
    return [category, outcome, reason, branch];
  });

describe('signing in', () => {
  it('brings everything that the app runs on into force', async () => {
    // `whisper` comes as a text and not as a boolean, and has to end up as `false` in the stored
    // permissions.
    server.instead = ({ path }) =>
      path === '/auth/login'
        ? server.letIn('ada', {
            app_permissions: { ptt: true, whisper: 'yes' },
            upload_limit_mb: 20,
            integration: { connected: true, name: 'Rota', features: [] },
            principal: { password_from: 'Rota', must_change_password: true },
          })
        : undefined;
    const account = await login('ada');
    expect(account).toMatchObject({ id: 'harbour:ada', displayName: 'ADA', mustChangePassword: true });
    expect(inForce()).toMatchObject({
      ...sessionOf('ada', 1),
      active_account_id: 'harbour:ada',
      display_name: 'ADA',
      active_customer_panel_code: 'DOCK',
      active_connection_code: 'harbour.example/DOCK',
      app_permissions: '{"ptt":true,"whisper":false}',
      upload_limit_mb: 20,
      connected_system: expect.stringContaining('Rota'),
      password_from: 'Rota',
      customer_bootstrap_config: expect.stringContaining('"sos":true'),
      api_session_expires_at: expect.stringMatching(/Z$/),
    });
    expect(server.to('/auth/login')[0]).toMatchObject({
      branch: 'DOCK',
      body: {
        customer_panel_code: 'DOCK',
        credentials: { login_identifier: 'ada', secret: 'right' },
        device: { device_fingerprint_hash: expect.stringMatching(/^sha256:[0-9a-f]{64}$/) },
      },
    });
    // The report may go out after the sign-in has resolved, so it is waited for.
    await vi.waitFor(() => expect(reports()).toEqual([['login', 'succeeded', undefined, 'DOCK']]));
  });

  it('leaves nothing of the account before it in force, and nothing of its own there', async () => {
    // Some ids are random, and hexadecimal: no name of the letters a to f.
    server.instead = ({ path, body }) =>
      path === '/auth/login' && JSON.stringify(body).includes('mona')
        ? server.letIn('mona', { upload_limit_mb: 20, app_permissions: { ptt: false } })
        : undefined;
    await login('mona');
    // Ben has no branch, and his answer brings no limit or permissions of its own. Whatever of
    // these were still in force would be Mona's.
    await login('ben', { panelCode: '', connectionCode: '' });
    const bens = inForce();
    expect(bens).toMatchObject(sessionOf('ben', 2));
    expect(server.to('/auth/login').map(({ branch }) => branch)).toEqual(['DOCK', null]);
    // The list of accounts names Mona rightly, so it is taken out before the search for her
    // traces.
    const { account_profiles: _, ...withoutTheList } = bens;
    expect(JSON.stringify(withoutTheList)).not.toMatch(/mona|DOCK|upload_limit|app_permissions/i);

    // Her session is still number 1: switching brings back what was kept for her, without another
    // sign-in.
    await device.repository.switchAccount('harbour:mona');
    expect(inForce()).toMatchObject({
      ...sessionOf('mona', 1),
      ...{ active_customer_panel_code: 'DOCK', upload_limit_mb: 20 },
    });
    await expect(device.repository.switchAccount('nobody')).rejects.toThrow('Account not found.');
  });

  // After the server's answer each row gives the outcome and the reason that have to be reported.
  // A refusal counts as `denied` and has a reason; a server in trouble or out of reach counts as
  // `failed` and has none. Too many attempts are reported with the same reason as a wrong
  // password.
  it.each([
    ['is refused', refusal(401, 'customer_auth_invalid_credentials'), 'denied', 'invalid_credentials'],
    ['waits for its device', refusal(403, 'customer_device_pending'), 'denied', 'device_pending'],
    ['comes too often', refusal(429, 'customer_auth_too_many_attempts'), 'denied', 'invalid_credentials'],
    ['is asked of a server in trouble', { status: 503 }, 'failed', undefined],
    ['reaches nobody', { fails: 'ERR_NETWORK' }, 'failed', undefined],
  ])(
    'that %s changes nothing for who is in',
    async (_how, answer, outcome, reason) => {
      await login('ada');
      const before = inForce();
      server.instead = ({ path }) => (path === '/auth/login' ? answer : undefined);
      // Ben tries PIER while DOCK is in force. The report has to name the branch that was tried,
      // and the one in force has to stay.
      await expect(login('ben', { panelCode: 'PIER' })).rejects.toMatchObject({
        name: 'AccountRepositoryException',
      });
      expect(inForce()).toEqual(before);
      await vi.waitFor(() => expect(reports().at(-1)).toEqual(['login', outcome, reason, 'PIER']));
    },
    10_000,
  );

  // The last value says whether the earlier session stays. Ada's does, as Ben's waiting does not
  // concern her. If Ben himself was in, he remains the active account, but his token and branch go
  // out of force.
  it.each([
    ['somebody else is in', 'ada', true],
    ['it is that account which was in', 'ben', false],
  ])('keeps an account that waits in the list when %s', async (_when, whoIsIn, staysIn) => {
    await login(whoIsIn);
    server.instead = ({ path }) =>
      path === '/auth/login' ? server.letIn('ben', { approval: { status: 'pending' } }) : undefined;
    expect(await login('ben', { panelCode: 'PIER' })).toMatchObject({ status: 'pending', token: null });
    expect(inForce()).toMatchObject({ active_account_id: `harbour:${whoIsIn}` });
    expect(inForce().api_token).toBe(staysIn ? 'cvses_ada_1' : undefined);
    expect(inForce().active_customer_panel_code).toBe(staysIn ? 'DOCK' : undefined);
    expect(await device.repository.getAccounts()).toContainEqual(
      expect.objectContaining({ id: 'harbour:ben', status: 'pending' }),
    );
  });

  it('fails without a session, and without a server', async () => {
    // A success in all but the session. It has to be turned down without a single token being
    // stored.
    server.instead = () => server.letIn('ada', { session: null });
    await expect(login('ada')).rejects.toMatchObject({ code: 'missing_session' });
    expect(everySecret()).not.toContain('cv');
    // With no active server there is nobody to ask, which is another error than a bad answer.
    await device.store.removeKey('active_server_id');
    await expect(login('ada')).rejects.toThrow('Active server is not configured.');
  });

  it('is for the server that was asked only', async () => {
    server.instead = async ({ path }) => {
      // The server changes before the usual answer is given. Harbour's session then arrives while
      // the airport is in force, and must not be stored there.
      if (path === '/auth/login') await device.servers.setActiveServer(serverProfile('airport'));
      return undefined;
    };
    await expect(login('ada')).rejects.toThrow('Another server');
    expect(everySecret()).not.toContain('cv');
  });

  it('goes on without a configuration', async () => {
    // The sign-in itself succeeds; only the request for the configuration that follows it is
    // refused.
    server.instead = ({ path }) => (path === '/config' ? refusal(422, 'broken') : undefined);
    await login('ada');
    expect(inForce()).toMatchObject(sessionOf('ada', 1));
    expect(inForce()).not.toHaveProperty('customer_bootstrap_config');
    // The failure shows nowhere but in the debug output.
    expect(printed.map(String).join()).toContain('Optional runtime bootstrap config was skipped.');
  });

  it('lets a guest in', async () => {
    server.instead = ({ path }) =>
      path === '/auth/guest'
        ? server.letIn('guest-7', { guest: true, guest_visit: { branch_name: 'Pier' } })
        : undefined;
    await device.repository.guestLogin({ displayName: 'Eve', guestCode: '1234', ...dock });
    expect(inForce()).toMatchObject({ ...sessionOf('guest-7', 1), active_customer_panel_code: 'DOCK' });
    expect(server.to('/auth/guest')[0]).toMatchObject({
      branch: 'DOCK',
      body: { guest: { display_name: 'Eve', code: '1234' } },
    });
    // The visit is also handed over on `GuestVisit` itself, outside the device's storage.
    expect(GuestVisit.pendingPass).toMatchObject({ branchName: 'Pier' });
  });
});

// A 409 is no failure here. It still names a registration, with its fields at the top and not
// under `data`, and is kept as `duplicate`.
it.each([
  [200, { data: { registration_id: 'r1', approval: { status: 'pending' } } }, 'pending'],
  [
    409,
    { registration_id: 'r1', approval: { status: 'pending', reason_code: 'duplicate_device' } },
    'duplicate',
  ],
])('a request to join is kept in the list (status %i), and signs nobody out', async (status, data, kept) => {
  await login('ada');
  server.instead = ({ path }) => (path === '/registration-requests' ? { status, data } : undefined);
  const request = { displayName: ' Ben ', contact: 'ben@x.example', password: 'mine', panelCode: 'PIER' };
  expect(await device.repository.signup(request)).toMatchObject({ id: 'harbour:r1', status: kept });
  expect(server.to('/registration-requests')[0]?.branch).toBe('PIER');
  // PIER goes along with this one request. Ada's session and her branch stay in force.
  expect(inForce()).toMatchObject({ ...sessionOf('ada', 1), active_customer_panel_code: 'DOCK' });
});

describe('renewing the session', () => {
  it('keeps the account as it was, with its new tokens and rights', async () => {
    await login('ada');
    await device.repository.refreshSession();
    expect(inForce()).toMatchObject(sessionOf('ada', 2));
    const scopeId = CustomerAccountScope.activeScopeId(device.store);
    // The account's own copy has to get the new token too, not only the values in force.
    expect(device.secrets.get(`api_refresh_token::${scopeId}`)).toBe('cvref_ada_2');
    // What was noted at the sign-in has to survive the renewal.
    expect(await device.repository.getAccounts()).toMatchObject([
      { loginEmail: 'ada', host: 'harbour.example', connectionCode: dock.connectionCode },
    ]);
  });

  it('happens once for all pages on one store', async () => {
    await login('ada');
    // Each `open` gives another repository and store on the storage of the same device, as further
    // pages of the app would have.
    const pages = [device, await device.open(), await device.open()];
    const accounts = await Promise.all(pages.map(({ repository }) => repository.refreshSession()));
    expect(accounts).toMatchObject([{ id: 'harbour:ada' }, { id: 'harbour:ada' }, { id: 'harbour:ada' }]);
    // One page asks, and the others take over what it brought. The sign-in was session 1 and the
    // renewal is session 2; a second request would have made a third.
    expect(server.to('/session/refresh')).toHaveLength(1);
    const tokens = await Promise.all(pages.map(({ store }) => store.getSecureStringValue('api_token')));
    expect(tokens).toEqual(Array(3).fill('cvses_ada_2'));
  });

  // The last value says whether the session stays. It ends when the server turns the account down:
  // by a 401, even an empty one, by an account that is switched off, or by a rejected approval. It
  // stays when the answer settles nothing, as with a lost network, a 500, or a page of HTML, even
  // one that comes with a 403.
  it.each([
    ['is refused', refusal(401, 'customer_auth_invalid_token'), false],
    ['finds the account switched off', refusal(403, 'customer_account_disabled'), false],
    ['finds the account waiting', { data: { approval: { status: 'pending' } } }, true],
    ['finds the account turned down', { data: { approval: { status: 'rejected' } } }, false],
    ['gets no session yet', { data: { approval: { status: 'approved' } } }, true],
    ['reaches nobody', { fails: 'ERR_NETWORK' }, true],
    ['finds the server in trouble', refusal(500, ''), true],
    ['gets a page of somebody else', { data: '<html>' }, true],
    ['meets a firewall', { status: 403, data: '<html>' }, true],
    ['is refused without a word', { status: 401, data: '' }, false],
  ])(
    'that %s leaves a session: %s',
    async (_how, answer, staysIn) => {
      await login('ada');
      // Set by hand, to see that it falls together with the session and otherwise stays.
      await device.store.setBoolValue('is_user_login', true);
      server.instead = ({ path }) => (path === '/session/refresh' ? answer : undefined);
      // Whether the renewal rejects does not matter here; only what it leaves in storage is
      // checked.
      await device.repository.refreshSession().catch(() => {});
      expect(everySecret().includes('cv')).toBe(staysIn);
      expect(inForce().is_user_login).toBe(staysIn);
      expect(await device.repository.getAccounts()).toHaveLength(1);
    },
    10_000,
  );

  it('asks again with a token that somebody else has just brought', async () => {
    await login('ada');
    server.instead = async ({ path, body }) => {
      // Only the first token is refused. By then another sign-in has stored session 2, so the
      // renewal has to read the token again and ask with `cvref_ada_2`, which brings session 3.
      if (path !== '/session/refresh' || body.refresh_token !== 'cvref_ada_1') return undefined;
      await login('ada');
      return refusal(401, 'customer_auth_invalid_token');
    };
    await device.repository.refreshSession();
    expect(inForce()).toMatchObject(sessionOf('ada', 3));
  });

  it('waits for an account that was put away meanwhile', async () => {
    await login('ada');
    await login('ben');
    await device.repository.switchAccount('harbour:ada');
    server.instead = async ({ path }) => {
      // Ada is put away after her renewal was sent and before it is answered.
      if (path === '/session/refresh') await device.repository.switchAccount('harbour:ben');
      return undefined;
    };
    await device.repository.refreshSession();
    // Her new session must not push Ben's out of force. It is kept for her, and appears as number
    // 3 once she is switched back.
    expect(inForce()).toMatchObject({ ...sessionOf('ben', 2), display_name: 'BEN' });
    await device.repository.switchAccount('harbour:ada');
    expect(inForce()).toMatchObject(sessionOf('ada', 3));
  });

  it('sends its token to no other server that comes into force meanwhile', async () => {
    await login('ada');
    const { sessions, servers } = device;
    const save = sessions.save.bind(sessions);
    // The real `save` runs first and the server changes right after it. That is the moment between
    // storing the new tokens and asking for the configuration.
    sessions.save = async (...session) => {
      await save(...session);
      await servers.setActiveServer(serverProfile('airport'));
    };
    await device.repository.refreshSession();
    // The first request for a configuration belongs to the sign-in, the second to the renewal. The
    // second goes out while the airport is in force, so it must not carry harbour's token.
    await vi.waitFor(() => expect(server.to('/config')).toHaveLength(2));
    expect(server.to('/config')[1]?.token).toBeNull();
  });

  it('brings nobody back who has signed out meanwhile', async () => {
    await login('ada');
    server.instead = async ({ path }) => {
      // The sign-out is complete before the server gives its usual answer. The renewal then holds
      // a good session for somebody who has left, and has to drop it.
      if (path === '/session/refresh') await device.repository.logoutAccount('harbour:ada');
      return undefined;
    };
    expect(await device.repository.refreshSession()).toBeNull();
    expect(everySecret()).not.toContain('cv');
  });
});

describe('leaving', () => {
  // Ada has to be gone from the device whether the server accepts the sign-out, refuses it or is
  // never reached.
  it.each([
    ['agrees', undefined],
    ['refuses', refusal(401, 'session_expired')],
    ['is out of reach', { fails: 'ERR_NETWORK' }],
  ])(
    'leaves no secret behind when the server %s',
    async (_how, answer) => {
      await login('ada');
      server.instead = ({ path }) => (path === '/auth/logout' ? answer : undefined);
      await device.repository.logoutAccount('harbour:ada');
      expect(server.to('/auth/logout')[0]?.body).toEqual({ session_token: 'cvses_ada_1' });
      // The device's id is the one secret that outlasts a sign-out.
      expect([...device.secrets.keys()]).toEqual(['customer_device_id']);
      // The plain storage is searched as well, for both kinds of token and for the password, which
      // is `right`.
      expect(JSON.stringify([...device.plain])).not.toMatch(/cvses|cvref|right/);
      expect(await device.repository.getAccounts()).toHaveLength(1);
    },
    10_000,
  );

  it('leaves none either when the server had to prove itself anew since', async () => {
    await login('ada');
    // The same server is set again after its bootstrap was cleared. The session has to survive
    // this, and the sign-out still has to find all its secrets.
    await BootstrapRouteGuard.clearActiveBootstrap(device.store);
    await device.servers.setActiveServer(serverProfile('harbour'));
    expect(inForce()).toMatchObject({ ...sessionOf('ada', 1), display_name: 'ADA' });
    await device.repository.logoutAccount('harbour:ada');
    expect([...device.secrets.keys()]).toEqual(['customer_device_id']);
  });

  it('does not wait for a server that never answers', async () => {
    await login('ada');
    // Stands for the server, the report and the last words alike: none of them ever settles, so
    // the sign-out can only go on by its own time limits.
    const never = () => new Promise<undefined>(() => {});
    const lastWordsOf: unknown[] = [];
    const noteSignedOut = () => {
      // Notes who is active at this moment. The hook has to be called while the account is still
      // in force, not after it has been cleared.
      lastWordsOf.push(CustomerAccountScope.activeAccountId(device.store));
      return never();
    };
    const { repository } = await device.open({ recordAction: never, noteSignedOut });
    server.instead = never;
    // The clock is replaced only now, so that the sign-in and the opening of the page run in real
    // time.
    vi.useFakeTimers();
    const leaving = repository.logoutAccount('harbour:ada');
    // All the waiting of a sign-out has to fit into these eight seconds. If it took longer,
    // `leaving` would not settle and the test would run out of time.
    await vi.advanceTimersByTimeAsync(8_000);
    await leaving;
    vi.useRealTimers();
    expect(lastWordsOf).toEqual(['harbour:ada']);
    expect(everySecret()).not.toContain('cv');
  });

  it('of a removed account is told to its server by its own session', async () => {
    await login('ada');
    // Ben is active and has no branch, so a request that went out with his session instead of
    // Ada's would show by its token and its branch.
    await login('ben', { panelCode: '' });
    const { repository } = await device.open({ pushToken: async () => 'push' });
    await repository.deleteAccount('harbour:ada');
    await vi.waitFor(() => expect(server.to('/auth/logout')).toHaveLength(1));
    // The phone is unsubscribed and the session ended, both with Ada's own token and branch
    // although she is not the one in force.
    expect([...server.to('/wake/unsubscribe'), ...server.to('/auth/logout')]).toMatchObject([
      { token: 'cvses_ada_1', branch: 'DOCK', body: { token: 'push' } },
      { token: 'cvses_ada_1', branch: 'DOCK', body: { session_token: 'cvses_ada_1' } },
    ]);
    expect(inForce()).toMatchObject(sessionOf('ben', 2));
    expect(everySecret()).not.toContain('_ada_');

    await device.servers.setActiveServer(serverProfile('airport'));
    // The account's server is named because another one is active now. Ben's sign-out still has to
    // carry his own token.
    await repository.deleteAccount('harbour:ben', 'harbour');
    await vi.waitFor(() => expect(server.to('/auth/logout')[1]).toMatchObject({ token: 'cvses_ben_2' }));
  });
});

it('prints no secret, whatever fails', async () => {
  // The refused configuration makes the first sign-in write to the debug output, which is then
  // searched along with the rest.
  server.instead = ({ path }) => (path === '/config' ? refusal(422, 'broken') : undefined);
  await login('ada');
  const errors = [await login('ben', { password: 'wrong word' }).catch((error) => error), ...printed];
  // JSON shows the fields that an error carries, and `String` its message, which JSON leaves out
  // of a plain error. A secret could stand in either.
  expect(errors.map((error) => JSON.stringify(error) + String(error)).join()).not.toMatch(/cvses|wrong word/);
});

describe('a sign-in and a change of server', () => {
  const askedAt = () => server.to('/auth/login').map(({ host }) => host);
  const toTheAirport = () => device.servers.setActiveServer(serverProfile('airport'));

  it('is not repeated at the next server', async () => {
    server.instead = async ({ path }) => {
      // Only the first sign-in gets the answer below. A repeat would be answered as usual and show
      // up as a second host in `askedAt`.
      if (path !== '/auth/login' || askedAt().length > 1) return undefined;
      await toTheAirport();
      // The `retry-after` allows another try after a second, but by then the airport is in force
      // and would be sent a password meant for harbour.
      return { status: 503, headers: { 'retry-after': '1' } };
    };
    await expect(login('ada')).rejects.toThrow();
    // No report goes out either, as the server that was asked is no longer the active one.
    expect([askedAt(), reports()]).toEqual([['harbour.example'], []]);
  });

  it('is not sent to another server than the one it is meant for', async () => {
    await toTheAirport();
    // The sign-in names harbour while the airport is in force. It has to fail before any request
    // is sent.
    await expect(login('ada', { serverId: 'harbour' })).rejects.toThrow('Another server');
    expect(askedAt()).toEqual([]);
  });

  it("does not take the first server's answer for the second's", async () => {
    // Harbour never answers, so the first sign-in stays open for the rest of the test.
    server.instead = ({ host }) => (host === 'harbour.example' ? new Promise(() => {}) : undefined);
    void login('ada');
    await vi.waitFor(() => expect(askedAt()).toHaveLength(1));
    await toTheAirport();
    // Same person and same password as before. If a sign-in under way were shared without regard
    // to its server, this one would wait for harbour and never reach the airport.
    void login('ada');
    await vi.waitFor(() => expect(askedAt()).toEqual(['harbour.example', 'airport.example']));
  });
});

it('keeps one record of somebody who waits, also where the server does not say who they are', async () => {
  const records = () => device.accounts.getAccounts().map(({ status }) => status);
  // The answer says only that somebody waits, without a principal or an id. The record can then be
  // found again only by what was typed in.
  server.instead = () => ({ data: { ok: true, data: { approval: { status: 'pending' } } } });
  await login('ada');
  // Written with a capital it is still the same person, so no second record may appear.
  await login('Ada');
  expect(records()).toHaveLength(1);
  // Now the server says who she is. The approved account has to replace the waiting record, not
  // stand beside it.
  server.instead = () => undefined;
  await login('ada');
  expect(records()).toEqual(['approved']);
});
