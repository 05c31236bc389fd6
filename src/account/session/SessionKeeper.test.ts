import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { getIt } from '../../services.ts';
import { CustomerFeaturePolicySnapshot } from '../rights/CustomerFeaturePolicySnapshot.ts';
import { FakeCustomerServer, refusal } from './FakeCustomerServer.fixture.ts';
import { newDevice } from './newDevice.fixture.ts';
import { SessionKeeper } from './SessionKeeper.ts';
import { SessionRenewal } from './SessionRenewal.ts';

const minutes = 60_000;

let server: FakeCustomerServer;
let device: Awaited<ReturnType<typeof newDevice>>;

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'] });
  // What an earlier test has renewed is long ago.
  vi.setSystemTime(Date.now() + 60 * minutes);
  server = new FakeCustomerServer();
  device = await newDevice();
});
afterEach(() => vi.useRealTimers());

const renewals = () => server.to('/session/refresh').length;
const signIn = () =>
  device.repository.login({ loginIdentifier: 'ada', password: 'right', panelCode: '', connectionCode: '' });
/** Lets what the timers started come to its end. */
async function pass(milliseconds: number) {
  await vi.advanceTimersByTimeAsync(milliseconds);
  for (let turn = 0; turn < 20; turn++) await new Promise(setImmediate);
}

describe('SessionRenewal', () => {
  it('renews once for all who ask at the same moment', async () => {
    await signIn();
    const before = SessionRenewal.sessionsCameGood.value;
    expect(await Promise.all([1, 2, 3].map(() => SessionRenewal.renew()))).toEqual(Array(3).fill('renewed'));
    expect([renewals(), SessionRenewal.sessionsCameGood.value - before]).toEqual([1, 1]);
    await SessionRenewal.renew();
    expect(renewals()).toBe(2);
  });

  it('goes on with the new session where a refusal of the old one comes late', async () => {
    await signIn();
    const refused = device.secrets.get('api_token');
    await SessionRenewal.renew(refused);
    expect(await SessionRenewal.renew(refused)).toBe('renewed');
    expect(renewals()).toBe(1);
    await SessionRenewal.renew(device.secrets.get('api_token'));
    expect(renewals()).toBe(2);
  });

  it('takes a refusal right after a good renewal for a race', async () => {
    await signIn();
    await SessionRenewal.renew();
    server.instead = () => refusal(401, 'customer_auth_invalid_token');
    await pass(10_000);
    expect(await SessionRenewal.renew()).toBe('renewed');
    expect(device.secrets.has('api_refresh_token')).toBe(true);
    await pass(30_000);
    expect(await SessionRenewal.renew()).toBe('refused');
    expect(device.secrets.has('api_refresh_token')).toBe(false);
  });

  it("does not take one account's refusal for a race with another's renewal", async () => {
    await signIn();
    await SessionRenewal.renew();
    await device.repository.login({
      loginIdentifier: 'bo',
      password: 'right',
      panelCode: '',
      connectionCode: '',
    });
    server.instead = () => refusal(401, 'customer_auth_invalid_token');
    expect(await SessionRenewal.renew()).toBe('refused');
  });

  it('decides nothing without a server, an account or a repository', async () => {
    expect(await SessionRenewal.renew()).toBe('unreachable');
    await signIn();
    // The last two say nothing of the session, and it stays: a request that waits for it is not refused.
    for (const answer of [refusal(500, 'broken'), refusal(400, ''), { data: {} }]) {
      server.instead = () => answer;
      expect(await SessionRenewal.renew()).toBe('unreachable');
    }
    expect(device.secrets.has('api_refresh_token')).toBe(true);
    getIt.clear();
    expect(await SessionRenewal.renew()).toBe('unreachable');
  });
});

describe('SessionKeeper', () => {
  it('renews ten minutes before the end', async () => {
    server.sessionsLastFor = 15 * minutes;
    await signIn();
    // What a sign-in still asks for has a timer of its own.
    await pass(0);
    const keeper = new SessionKeeper();
    keeper.start(device.store);
    keeper.start(device.store);
    expect(vi.getTimerCount()).toBe(1);
    await pass(4 * minutes);
    expect(renewals()).toBe(0);
    await pass(2 * minutes);
    expect(renewals()).toBe(1);
    await pass(2 * minutes);
    expect(renewals()).toBe(1);
  });

  it('tries again every 20 s until the server can be reached', async () => {
    server.sessionsLastFor = 5 * minutes;
    await signIn();
    server.sessionsLastFor = 60 * minutes;
    server.instead = ({ path }) => (path === '/session/refresh' ? refusal(500, 'broken') : undefined);
    const keeper = new SessionKeeper();
    keeper.start(device.store);
    keeper.onResumed();
    await pass(1);
    expect(renewals()).toBe(1);
    await pass(20_000);
    await pass(20_000);
    expect(renewals()).toBe(3);
    server.instead = () => undefined;
    await pass(20_000);
    await pass(60_000);
    expect(renewals()).toBe(4);
  });

  it('asks again what the account may do until the server has said it', async () => {
    server.instead = ({ path }) => (path === '/config' ? refusal(500, 'broken') : undefined);
    await signIn();
    const keeper = new SessionKeeper();
    keeper.start(device.store);
    await pass(20_000);
    const maySos = () => CustomerFeaturePolicySnapshot.fromPrefs(device.store).decision('sos');
    expect(maySos().reason).toBe('missing_feature_policy');
    server.instead = () => undefined;
    await pass(20_000);
    expect(maySos().reason).not.toBe('missing_feature_policy');
    const asked = server.to('/config').length;
    await pass(10 * minutes);
    expect(server.to('/config')).toHaveLength(asked);
  });

  it('renews a session that was refused, however long it would last', async () => {
    await signIn();
    const keeper = new SessionKeeper();
    keeper.renewSoon();
    keeper.start(device.store);
    keeper.renewSoon();
    await pass(15_000);
    keeper.renewSoon();
    await pass(15_000);
    expect(renewals()).toBe(0);
    await pass(5_000);
    await pass(60_000);
    expect(renewals()).toBe(1);

    keeper.renewSoon();
    await device.repository.logoutAccount('harbour:ada');
    await pass(60_000);
    expect([renewals(), vi.getTimerCount()]).toEqual([1, 1]);
  });
});
