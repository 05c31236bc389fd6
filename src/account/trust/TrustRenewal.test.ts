/*
 * Plays weeks of renewals in a moment: only the date is faked, and a loop moves it on and calls
 * `renewWhenDue` at each step. `afterNext` sets up a device with one saved server whose proof
 * lasts thirty days, and a case can then swap the server's answer or the network while the same
 * objects go on. What counts is which addresses were asked, which end dates were stored, and
 * whether `BootstrapRouteGuard` wants a person.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { Connectivity, type ConnectivityKind } from '../../network/Connectivity.ts';
import type { PlainKey } from '../../storage/StoredKey.ts';
import { BootstrapRouteGuard } from '../BootstrapRouteGuard.ts';
import { EndpointProfileBootstrapDataSource } from '../servers/EndpointProfileBootstrapDataSource.ts';
import { ServerProfileLocalDataSource } from '../servers/ServerProfileLocalDataSource.ts';
import { ServerProfileRepository } from '../servers/ServerProfileRepository.ts';
import { typedAddressKey } from '../servers/typedServer.ts';
import { newDevice, serverProfile } from '../session/newDevice.fixture.ts';
import { AccountVisit } from '../visit/AccountVisit.ts';
import { CustomerBootstrapTrustException } from './CustomerBootstrapTrustException.ts';
import { TrustRenewal } from './TrustRenewal.ts';

const [minute, hour, day] = [60_000, 3_600_000, 86_400_000];
const urls = {
  customerApiBaseUrl: 'https://harbour.example/api/customer/v1',
  rtcSignalingUrl: 'wss://harbour.example/rtc/signaling',
};
const refuse = (code: string) => () => {
  throw new CustomerBootstrapTrustException(code);
};

let network: ConnectivityKind;
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-05-01T12:00:00Z') });
  network = 'wifi';
  vi.spyOn(Connectivity, 'current').mockImplementation(() => network);
});
afterEach(() => {
  BootstrapRouteGuard.newProofCanNotBeAskedFor();
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/** Somebody has pressed "Next" for the panel code QUAY. The server's proof is good for thirty days each time. */
async function afterNext() {
  const { store, servers: profiles } = await newDevice();
  const proof = { ...urls, customerDisplayName: 'Harbour' };
  const lasting = () => ({ ...proof, expiresAt: new Date(Date.now() + 30 * day) });
  const asked: string[] = [];
  const here = {
    store,
    profiles,
    asked,
    proof,
    lasting,
    answer: lasting as () => ReturnType<typeof lasting>,
  };
  const servers = new ServerProfileRepository(profiles, {
    async validateServer(address) {
      // Noted before the answer, so that refusals count too and an answer can look up who was
      // asked.
      asked.push(address);
      return here.answer();
    },
  });
  await servers.validateServer('harbour.example');
  const server = await servers.saveServer('Harbour', urls.customerApiBaseUrl, urls.rtcSignalingUrl);
  // With a panel code kept as the typed address, renewals go through `panelCodes` to
  // `quay.harbour.example` rather than to `harbour.example`.
  await store.setStringValue(typedAddressKey(server), 'QUAY');
  asked.length = 0;
  const renewal = new TrustRenewal({
    store,
    profiles,
    servers,
    panelCodes: { resolve: async (code) => ({ customerDomain: `${code.toLowerCase()}.harbour.example` }) },
  });
  /** As often as the app does. */
  const pass = async (time: number, step = minute) => {
    // The clock moves before the call. The first call is due at once, as a new `TrustRenewal`
    // remembers no earlier attempt.
    for (let passed = 0; passed < time; passed += step) {
      vi.setSystemTime(Date.now() + step);
      await renewal.renewWhenDue();
    }
  };
  const ends = () => [
    store.getStringValue('active_bootstrap_trust_expires_at'),
    store.getStringValue('server_profiles'),
  ];
  // Added to `here` itself, not to a copy: the data source reads `here.answer` at every request,
  // so a case can change it later.
  return Object.assign(here, { servers, server, renewal, pass, ends });
}

it('asks where "Next" would, at a start and once a day, so that nobody has to press it again', async () => {
  const { store, asked, pass, server, profiles } = await afterNext();
  const visit = vi.fn();
  const following = AccountVisit.current.subscribe(visit);
  await pass(60 * day, hour);
  following.unsubscribe();
  expect(BootstrapRouteGuard.hasTrustedActiveBootstrap(store)).toBe(true);
  // Of 1,440 hourly calls, those at hours 1, 25 and so on up to 1,417 ask.
  expect(asked).toEqual(Array(60).fill('quay.harbour.example'));
  expect(profiles.getAllServers()).toContainEqual({ ...server, trustExpiresAt: expect.any(Date) });
  expect(visit).toHaveBeenCalledTimes(1);
});

it.each([
  ['is revoked', refuse('revoked_manifest')],
  ['names another address', { customerApiBaseUrl: 'https://other.example/api/customer/v1' }],
  ['names another voice service', { rtcSignalingUrl: 'wss://other.example/rtc/signaling' }],
  ['ends no later', { expiresAt: new Date('2026-05-31T12:00:00Z') }],
  ['has ended', { expiresAt: new Date('2026-05-01T11:00:00Z') }],
])('leaves everything as it was when the proof %s, and asks again in an hour', async (_why, change) => {
  const here = await afterNext();
  const before = here.ends();
  // Apart from the changed value, such an answer is a good one for thirty days. The proof that
  // ends no later names the very end that is stored already, which is not enough.
  here.answer = typeof change === 'function' ? change : () => ({ ...here.lasting(), ...change });
  await here.pass(3 * hour);
  expect(here.ends()).toEqual(before);
  // Asked at minutes 1, 61 and 121: while the old proof holds, a refusal is followed by an hour's
  // pause, and nobody is bothered.
  expect(here.asked).toHaveLength(3);
  expect(BootstrapRouteGuard.needsNewProof(here.store)).toBe(false);
  await here.pass(30 * day, hour);
  expect(BootstrapRouteGuard.needsNewProof(here.store)).toBe(true);
});

it('keeps the proof of a server on which an account waits, and asks none that everybody has left', async () => {
  const here = await afterNext();
  const { store, profiles, asked, pass } = here;
  const { baseUrl, socketUrl } = serverProfile('mountain');
  await profiles.saveServer(serverProfile('mountain'));
  const accounts = [
    { id: 'mei', serverId: 'mountain' },
    { id: 'carla', serverId: 'airport' },
  ];
  await store.setStringValue('account_profiles', JSON.stringify(accounts));
  // This mark is what makes mei's account wait for `mountain`; carla's has none, so it gets no
  // server asked.
  await store.setBoolValue('api_refresh_session_present::mountain::mei', true);
  // The last address noted is that of the request being answered. Mountain has to name its own
  // addresses, since a proof that names others renews nothing.
  here.answer = () => ({
    ...here.lasting(),
    ...(asked.at(-1) === 'mountain.example' && { customerApiBaseUrl: baseUrl, rtcSignalingUrl: socketUrl }),
  });
  await pass(60 * day, hour);
  expect(profiles.getServers().map(({ id }) => id)).toEqual([here.server.id, 'mountain']);
  expect(new Set(asked)).toEqual(new Set(['quay.harbour.example', 'mountain.example']));
});

it('takes the place neither of the proof that a person waits for nor of the server chosen meanwhile', async () => {
  const here = await afterNext();
  const { servers, profiles, store, renewal } = here;
  const other = {
    customerApiBaseUrl: 'https://airport.example/api/customer/v1',
    rtcSignalingUrl: 'wss://airport.example/rtc/signaling',
  };
  here.answer = () => ({ ...here.lasting(), ...other });
  await servers.validateServer('airport.example');
  vi.setSystemTime(Date.now() + day);
  const late = here.lasting();
  here.answer = () => late;
  // Begun for Harbour and left running while the person saves Airport, so that the server in force
  // changes under it.
  const renewing = renewal.renewWhenDue();
  const { id } = await servers.saveServer('Airport', other.customerApiBaseUrl, other.rtcSignalingUrl);
  await renewing;
  expect(store.getStringValue('active_server_id')).toBe(id);
  const until = Object.fromEntries(profiles.getAllServers().map((one) => [one.name, one.trustExpiresAt]));
  expect(until.Harbour).toEqual(late.expiresAt);
  // Airport's proof was given a day before `late`, so the two ends differ and a mix-up would show.
  expect(store.getStringValue('active_bootstrap_trust_expires_at')).toBe(until.Airport?.toISOString());
});

it('asks a person only once the server has answered, and goes on by itself with the next network', async () => {
  const here = await afterNext();
  const { store, pass, asked } = here;
  const needsAPerson = () => BootstrapRouteGuard.needsNewProof(store);
  network = 'none';
  await pass(31 * day, hour);
  expect([BootstrapRouteGuard.hasTrustedActiveBootstrap(store), needsAPerson()]).toEqual([false, false]);
  expect(asked).toEqual([]);

  network = 'wifi';
  here.answer = refuse('bootstrap_manifest_unavailable');
  await pass(10 * minute, 2_000);
  // With the proof over, a try is due each minute: at 2 s, 62 s and so on to 542 s, ten in all. An
  // unavailable manifest is no refusal, so no person is asked.
  expect([asked.length, needsAPerson()]).toEqual([10, false]);
  here.answer = refuse('revoked_manifest');
  await pass(minute, 2_000);
  expect(needsAPerson()).toBe(true);
  network = 'none';
  await pass(2_000, 2_000);
  expect(needsAPerson()).toBe(false);

  network = 'wifi';
  here.answer = here.lasting;
  // The pass without a network dropped the note of the last try, so the next one is due at once.
  await pass(2_000, 2_000);
  expect(BootstrapRouteGuard.hasTrustedActiveBootstrap(store)).toBe(true);
});

it.each([
  ['a server with too much to do', 429, '{}', false],
  ['a gateway whose server is being replaced', 502, '<html>', false],
  ['a page of somebody else', 200, '<html>', false],
  ['a server that has none', 404, '{}', true],
])('asks a person after %s: %i', async (_who, status, body, needsAPerson) => {
  const here = await afterNext();
  // The app's own data source with a made-up response. The content type is JSON even for `<html>`,
  // so the body has to give it away.
  const source = new EndpointProfileBootstrapDataSource(
    undefined,
    async () => new Response(body, { status, headers: { 'content-type': 'application/json' } }),
  );
  const servers = new ServerProfileRepository(here.profiles, source);
  const panelCodes = { resolve: async () => ({ customerDomain: 'harbour.example' }) };
  vi.setSystemTime(Date.now() + 31 * day);
  await new TrustRenewal({ ...here, servers, panelCodes }).renewWhenDue();
  expect(BootstrapRouteGuard.needsNewProof(here.store)).toBe(needsAPerson);
});

it('is renewed by one page at a time, and a page that has been open for long brings no old list back', async () => {
  const { store, asked, lasting, renewal } = await afterNext();
  // As a page has it that hears of nothing until it asks the disk.
  const seen = new Map(store.keys().map((key) => [key, store.getStringValue(key)]));
  // Reads come from the copy in `seen` until `reload` empties it; keys that the copy lacks are
  // read from the shared store.
  const older = Object.create(store, {
    getStringValue: { value: (key: PlainKey) => (seen.has(key) ? seen.get(key) : store.getStringValue(key)) },
    reload: { value: async () => seen.clear() },
  });
  const profiles = new ServerProfileLocalDataSource(older);
  const validateServer = async () => {
    asked.push('by the older page');
    return lasting();
  };
  // An object of its own, as in another page: it shares no running request and no note of the last
  // try, so only the lock and the stored end date keep it from asking too.
  const unseen = new TrustRenewal({
    store: older,
    profiles,
    servers: new ServerProfileRepository(profiles, { validateServer }),
    panelCodes: { resolve: async () => ({ customerDomain: 'quay.harbour.example' }) },
  });
  const all = new ServerProfileLocalDataSource(store);
  await all.saveServer(serverProfile('mountain'));
  vi.setSystemTime(Date.now() + day);
  // The second to get the lock reloads, finds a later end than it had read, and takes that as
  // renewed.
  await Promise.all([renewal.renewWhenDue(), unseen.renewWhenDue()]);
  expect(asked).toEqual(['quay.harbour.example']);
  vi.setSystemTime(Date.now() + day);
  // Now `unseen` has to store a proof itself; a list written from the old copy would lose
  // `mountain`, which was saved after the copy was made.
  await unseen.renewWhenDue();
  expect(asked).toEqual(['quay.harbour.example', 'by the older page']);
  expect(all.getAllServers().map(({ name }) => name)).toContain('mountain');
});

it('gets over a clock that was far ahead for a while', async () => {
  const here = await afterNext();
  const { store, renewal, asked } = here;
  const now = Date.now();
  here.answer = refuse('expired_manifest');
  vi.setSystemTime(now + 45 * day);
  await renewal.renewWhenDue();
  expect(BootstrapRouteGuard.needsNewProof(store)).toBe(true);
  vi.setSystemTime(now + 10_000);
  expect(BootstrapRouteGuard.needsNewProof(store)).toBe(false);
  // The last try now lies 45 days ahead. Were the pause counted by plain subtraction, nothing
  // would be due until the clock caught up.
  await renewal.renewWhenDue();
  expect(asked).toHaveLength(2);
});
