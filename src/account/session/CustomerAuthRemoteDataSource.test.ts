import axios, { type AxiosResponse, type InternalAxiosRequestConfig } from 'axios';
import { beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import type { FakeAnswer } from '../../network/answering.fixture.ts';
import { Connectivity } from '../../network/Connectivity.ts';
import { CustomerAccountScope } from '../CustomerAccountScope.ts';
import { ActiveRestrictionStore } from '../rights/ActiveRestriction.ts';
import { AccountVisit } from '../visit/AccountVisit.ts';
import { WhyTheSessionEnded } from '../WhyTheSessionEnded.ts';
import { FakeCustomerServer, refusal } from './FakeCustomerServer.fixture.ts';
import { newDevice } from './newDevice.fixture.ts';
import { thisDevice } from './thisDevice.ts';

let server: FakeCustomerServer;
let device: Awaited<ReturnType<typeof newDevice>>;

beforeEach(async () => {
  server = new FakeCustomerServer();
  device = await newDevice();
});

const signInAs = (loginIdentifier: string) =>
  device.repository.login({ loginIdentifier, password: 'right', panelCode: 'DOCK', connectionCode: '' });

describe('sign-ins', () => {
  it('that are the same share one request, and start anew after a failure', async () => {
    const request = { secret: 'wrong', device: await thisDevice(device.store), panelCode: '' };
    const login = (loginIdentifier: string, more = {}) =>
      device.remote.login({ ...request, loginIdentifier, ...more }).catch((error) => error.code);
    const outcomes = await Promise.all([
      login('ada'),
      login(' ADA '),
      login('ada', { activationCode: 'SNOW' }),
      login('ada', { secret: 'right' }),
    ]);
    expect(outcomes).toMatchObject([...Array(3).fill('invalid_credentials'), { user: { userId: 'ada' } }]);
    await login('ada');
    expect(server.seen.map(({ path }) => path)).toEqual([
      '/auth/login',
      '/auth/activate',
      '/auth/login',
      '/auth/login',
    ]);
  });

  it('by a code whose answer was lost go on with the password that was chosen with it', async () => {
    const request = { loginIdentifier: 'ada', device: await thisDevice(device.store), panelCode: '' };
    const activate = (secret: string) =>
      device.remote.login({ ...request, secret, activationCode: 'USED-UP' });
    server.instead = ({ path }) =>
      path === '/auth/activate' ? refusal(422, 'activation_code_invalid') : undefined;
    expect(await activate('right')).toMatchObject({ user: { userId: 'ada' } });
    await expect(activate('never chosen')).rejects.toMatchObject({ code: 'activation_code_invalid' });
  });

  it.each([
    [{ error: { code: '', reason_code: 'timeout' } }, { code: 'request_rejected' }],
    [
      { error: { reason_code: 'device_disabled' } },
      { code: 'device_disabled', errorState: 'deviceDisabled' },
    ],
    [{ error: 'Session-Expired' }, { code: 'session_expired' }],
    [{ error_code: 'branch_not_found' }, { code: 'branch_not_found' }],
    [
      { error: { code: 'customer_branch_full', details: { reason: 'seats' } }, deny: { message: ' Full. ' } },
      { message: 'Full.', reason: 'seats' },
    ],
    ['', { code: 'request_rejected' }],
    // Whatever stands between has no say.
    ['<html>', { code: 'network_unavailable', terminal: false }],
  ])('that fail with %j say so in the one form that the app knows', async (data, expected) => {
    server.instead = () => ({ status: 400, data });
    await expect(signInAs('ada')).rejects.toMatchObject({ name: 'AccountRepositoryException', ...expected });
  });

  it.each([[[]], [''], [{ data: { session: {} } }]])('can not be answered by %j', async (data) => {
    server.instead = () => ({ data });
    await expect(signInAs('ada')).rejects.toMatchObject({ code: 'malformed_response' });
  });
});

it('remembers why the server ended the session', async () => {
  server.instead = () => refusal(401, 'customer_auth_invalid_token', { reason: 'device_removed' });
  await device.remote.refreshSession('old').catch(() => {});
  expect(WhyTheSessionEnded.take()).toMatchObject({ reason: 'device_removed' });
});

describe('an admission to voice', () => {
  const granted = { decision: 'granted', policy_revision: 1, rtc_admission_token: 'in' };

  it('is asked for once at a time, for the signed-in account and its device', async () => {
    await expect(device.remote.requestRtcAdmission('7')).rejects.toMatchObject({
      code: 'missing_session_token',
    });
    await signInAs('ada');
    server.instead = ({ path }) => (path === '/rtc/admission' ? { data: granted } : undefined);
    const { remote } = device;
    const [one, same] = await Promise.all([
      remote.requestRtcAdmission('7'),
      remote.requestRtcAdmission(' 7 '),
    ]);
    expect(one).toBe(same);
    expect(server.to('/rtc/admission')).toMatchObject([
      {
        body: {
          session_token: 'cvses_ada_1',
          device: { device_fingerprint_hash: expect.stringContaining('sha256:') },
          requested_scope: { channel_id: '7', operation: 'push_to_talk', media_intent: 'push_to_talk' },
        },
      },
    ]);
  });

  it('is asked for at once over another network, while the one before still keeps the first request', async () => {
    await signInAs('ada');
    const network = vi.spyOn(Connectivity, 'current').mockReturnValue('wifi');
    onTestFinished(() => network.mockRestore());
    const asked = () => server.to('/rtc/admission').length;
    server.instead = () => (asked() > 1 ? { data: granted } : new Promise(() => {}));
    void device.remote.requestRtcAdmission('7');
    await vi.waitFor(() => expect(asked()).toBe(1));
    network.mockReturnValue('mobile');
    const admission = device.remote.requestRtcAdmission('7');
    await vi.waitFor(() => expect(asked()).toBe(2));
    expect(await admission).toMatchObject({ decision: 'granted' });
  });

  it('is also granted to a device that has lost its id, and makes a new one', async () => {
    await signInAs('ada');
    server.instead = () => ({ data: granted });
    await device.store.removeSecureKey('customer_device_id');
    await device.remote.requestRtcAdmission('7');
    expect(await device.store.getSecureStringValue('customer_device_id')).toMatch(/^[\da-f-]{36}$/);
  });

  it.each([
    [{ ...granted, rtc_admission_token: '' }, 'rtc_admission_denied'],
    [{ ...granted, decision: 'denied', denial_code: 'channel_denied' }, 'channel_denied'],
  ])('that is none fails: %j', async (data, code) => {
    await signInAs('ada');
    server.instead = () => ({ data });
    await expect(device.remote.requestRtcAdmission('7')).rejects.toMatchObject({ code });
  });

  it('may yet be granted where only a gateway forbids it, and not where the server does', async () => {
    await signInAs('ada');
    const refused = async (answer: FakeAnswer) => {
      server.instead = ({ path }) => (path === '/rtc/admission' ? answer : undefined);
      return device.remote.requestRtcAdmission('harbour').catch(({ retryable }) => retryable);
    };
    expect(await refused({ status: 403, data: { message: 'Forbidden' } })).toBe(true);
    expect(await refused(refusal(403, 'closed_for_lunch'))).toBe(false);
  });

  it('is asked for anew when its answer got lost, long before somebody gives up waiting for their channel', async () => {
    await signInAs('ada');
    server.instead = () => ({ data: granted });
    const { adapter } = axios.defaults;
    const isLost = new Promise<void>((resolve) => {
      axios.defaults.adapter = ({ signal }) => {
        Object.assign(axios.defaults, { adapter });
        resolve();
        return new Promise((_, reject) => signal?.addEventListener?.('abort', reject));
      };
    });
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    onTestFinished(() => void vi.useRealTimers());
    const admission = device.remote.requestRtcAdmission('7');
    await isLost;
    await vi.advanceTimersByTimeAsync(11_000);
    expect(await admission).toMatchObject({ decision: 'granted' });
  });

  it('is granted by a server that takes 12 seconds, since the second try waits for longer', async () => {
    await signInAs('ada');
    const { adapter } = axios.defaults;
    onTestFinished(() => void Object.assign(axios.defaults, { adapter }));
    const slowly = (config: InternalAxiosRequestConfig): Promise<AxiosResponse> =>
      new Promise((resolve, reject) => {
        config.signal?.addEventListener?.('abort', reject);
        const answer = { data: granted, status: 200, statusText: 'OK', headers: {}, config };
        setTimeout(() => resolve(answer), 12_000);
      });
    axios.defaults.adapter = slowly;
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    onTestFinished(() => void vi.useRealTimers());
    let decision: string | undefined;
    void device.remote.requestRtcAdmission('7').then((admission) => {
      decision = admission.decision;
    });
    while (!decision) {
      await vi.advanceTimersByTimeAsync(1_000);
      await new Promise((resolve) => setImmediate(resolve));
    }
    expect(decision).toBe('granted');
  });

  it('for somebody who has left goes to nobody', async () => {
    await signInAs('ada');
    await signInAs('ben');
    server.instead = async ({ path }) => {
      if (path !== '/rtc/admission') return undefined;
      await device.repository.switchAccount('harbour:ada');
      return { data: granted };
    };
    await expect(device.remote.requestRtcAdmission('7')).rejects.toMatchObject({ code: 'request_cancelled' });
  });
});

describe('the channel list', () => {
  const list = { channels: [], policy_revision: 3 };
  const news = {
    me: { user_id: 'ada' },
    app_permissions: { ptt: false },
    upload_limit_mb: '12',
    avatar_privacy: 'team',
    restriction: { level: 'red', reason: 'Noise' },
  };
  const stored = () =>
    (['app_permissions', 'avatar_privacy', 'active_restriction'] as const).map((key) =>
      device.store.getStringValue(key),
    );

  it('brings the news about the account, also when the channels are unreadable', async () => {
    const heardOfMe = vi.fn();
    const { remote, store } = await device.open({ heardOfMe });
    await signInAs('ada');
    let answer: object = { ...list, ...news, me: undefined };
    server.instead = ({ path }) => (path === '/channels/sync' ? { data: { data: answer } } : undefined);
    expect(await remote.listChannels()).toMatchObject({ policyRevision: 3 });
    expect(stored()).toEqual([null, null, null]);

    answer = news;
    await expect(remote.listChannels()).rejects.toMatchObject({ code: 'malformed_channels_response' });
    expect(stored()).toEqual(['{"ptt":false}', 'team', expect.stringContaining('Noise')]);
    expect(store.getIntValue('upload_limit_mb')).toBe(12);
    expect(heardOfMe).toHaveBeenCalledExactlyOnceWith(news.me);

    answer = { ...list, me: {}, upload_limit_mb: 0 };
    await remote.listChannels();
    expect(stored()).toEqual(['{"ptt":false}', 'team', null]);
    expect(ActiveRestrictionStore.instance.current.value).toBeNull();
    expect(store.getIntValue('upload_limit_mb')).toBe(12);
  });

  it('writes nothing that it has heard before', async () => {
    const { remote, store } = device;
    await signInAs('ada');
    server.instead = ({ path }) => (path === '/channels/sync' ? { data: { ...list, ...news } } : undefined);
    await remote.listChannels();
    const writes = (['setStringValue', 'setIntValue', 'removeKey'] as const).map((one) =>
      vi.spyOn(store, one),
    );
    await remote.listChannels();
    expect(writes.flatMap(({ mock }) => mock.calls)).toEqual([]);
  });

  it('can be asked for before anybody needs it, and the answer is for this account alone', async () => {
    const { remote } = device;
    server.instead = ({ path }) => (path === '/channels/sync' ? { data: { ...list, ...news } } : undefined);
    const questions = () => server.to('/channels/sync').length;
    const askEarly = async () => {
      const before = questions();
      const account = CustomerAccountScope.accountInForce(device.store);
      const visit = account && new AccountVisit(account);
      AccountVisit.current.next(visit);
      if (visit) remote.askForTheChannelsEarly(visit);
      await vi.waitFor(() => expect(questions()).toBe(before + 1));
    };
    await signInAs('ada');
    await askEarly();
    expect(stored()).toEqual([null, null, null]);
    await remote.listChannels();
    expect(questions()).toBe(1);
    expect(stored()).toEqual(['{"ptt":false}', 'team', expect.stringContaining('Noise')]);

    await askEarly();
    await signInAs('ben');
    await remote.listChannels();
    expect(questions()).toBe(3);
  });
});

it('keeps a position for later that the server can not be told of', async () => {
  const keepFixForLater = vi.fn(async () => {});
  const { remote } = await device.open({ keepFixForLater });
  const captured_at = '2026-05-01T09:00:00.000Z';
  const telemetry = { lat: 1.5, longitude: 2.5, accuracy_m: 9, captured_at };
  expect(await remote.reportLocationTelemetry(telemetry)).toBe(false);
  expect(server.seen).toEqual([]);

  await signInAs('ada');
  expect(await remote.reportLocationTelemetry(telemetry)).toBe(true);
  server.instead = () => ({ fails: 'ERR_NETWORK' });
  expect(await remote.reportLocationTelemetry(telemetry)).toBe(false);
  expect(await remote.reportLocationTelemetry({ lat: 1.5 })).toBe(false);
  expect(server.to('/telemetry/location')).toHaveLength(3);
  expect(keepFixForLater).toHaveBeenCalledExactlyOnceWith({
    accountId: 'harbour:ada',
    latitude: 1.5,
    longitude: 2.5,
    accuracy: 9,
    source: 'gps',
    at: new Date(captured_at),
  });
});
