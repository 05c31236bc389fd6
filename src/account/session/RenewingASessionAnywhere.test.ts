/*
 * Checks renewals made from the stored keys alone, by comparing the token pair in the secrets
 * before and after. The fake server numbers its sessions, so a token's number tells which sign-in
 * or renewal it came from. Several cases change the account from within the server's answer, which
 * is the moment between sending the refresh token and storing the new one.
 */
import { beforeEach, expect, it } from 'vitest';
import { FakeCustomerServer, refusal } from './FakeCustomerServer.fixture.ts';
import { newDevice } from './newDevice.fixture.ts';
import { RenewingASessionAnywhere } from './RenewingASessionAnywhere.ts';

let server: FakeCustomerServer;
let device: Awaited<ReturnType<typeof newDevice>>;

beforeEach(async () => {
  server = new FakeCustomerServer();
  device = await newDevice();
  await device.repository.login({
    loginIdentifier: 'ada',
    password: 'right',
    panelCode: 'DOCK',
    connectionCode: '',
  });
});

/**
 * The pair of the account that is active now, so it changes with a switch.
 */
const tokens = () => ['api_token', 'api_refresh_token'].map((key) => device.secrets.get(key));

it('renews with the stored keys alone, once for windows and workers together', async () => {
  const { store } = await device.open();
  const outcomes = await Promise.all([
    RenewingASessionAnywhere.tryIt(store),
    RenewingASessionAnywhere.tryIt(store),
    device.repository.refreshSession(),
  ]);
  expect(outcomes).toMatchObject([true, true, { id: 'harbour:ada' }]);
  // A second request would have carried the used-up `cvref_ada_1` and been refused.
  expect(server.to('/session/refresh')).toMatchObject([{ branch: 'DOCK' }]);
  expect(tokens()).toEqual(['cvses_ada_2', 'cvref_ada_2']);
});

// An answer without a refresh token leaves the stored one in place, as in the first and last case.
it.each([
  [{ data: { session: { token: 'new' } } }, ['new', 'cvref_ada_1']],
  [{ data: { access_token: 'new', refresh_token: 'next' } }, ['new', 'next']],
  [{ session: { session_token: 'new' } }, ['new', 'cvref_ada_1']],
])('reads a session from %j', async (data, expected) => {
  server.instead = () => ({ data });
  expect(await RenewingASessionAnywhere.tryIt(device.store)).toBe(true);
  expect(tokens()).toEqual(expected);
});

// The second case has an error body without an error status: the missing access token decides, not
// the status.
it.each([refusal(500, ''), { data: refusal(401, 'session_expired').data }, { fails: 'ERR_NETWORK' }])(
  'changes nothing after %j',
  async (answer) => {
    server.instead = () => answer;
    expect(await RenewingASessionAnywhere.tryIt(device.store)).toBe(false);
    expect(tokens()).toEqual(['cvses_ada_1', 'cvref_ada_1']);
  },
);

it('keeps the new session for an account that is put away meanwhile: its refresh token is used up', async () => {
  const { repository, secrets } = device;
  await repository.login({
    loginIdentifier: 'ben',
    password: 'right',
    panelCode: 'DOCK',
    connectionCode: '',
  });
  // Switches to ada after ben's refresh token was sent and before its answer is stored.
  server.instead = async ({ path }) => {
    if (path === '/session/refresh') await repository.switchAccount('harbour:ada');
    return undefined;
  };
  const anotherPage = await device.open();
  await RenewingASessionAnywhere.tryIt(anotherPage.store);
  expect(secrets.get('api_token')).toBe('cvses_ada_1');
  await repository.switchAccount('harbour:ben');
  // Ada signed in as 1 and ben as 2, so 3 is the renewal that came in while ben was away.
  expect(tokens()).toEqual(['cvses_ben_3', 'cvref_ben_3']);
});

it('brings nobody back who has signed out, and asks no server that is not trusted', async () => {
  server.instead = async ({ path }) => {
    if (path === '/session/refresh') await device.repository.logoutAccount('harbour:ada');
    return undefined;
  };
  expect(await RenewingASessionAnywhere.tryIt(device.store)).toBe(false);
  expect(tokens()).toEqual([undefined, undefined]);

  // With a token in place, only the missing trust can keep the request from being sent.
  await device.store.setSecureStringValue('api_refresh_token', 'left over');
  await device.store.setBoolValue('active_bootstrap_trusted', false);
  const asked = server.seen.length;
  expect(await RenewingASessionAnywhere.tryIt(device.store)).toBe(false);
  expect(server.seen).toHaveLength(asked);
});
