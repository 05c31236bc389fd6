/*
 * Runs the bloc, its use cases, the repository and the local data source together over preferences
 * in memory; only the remote check is replaced. The clock is fake, so trust that lasts an hour can
 * run out at once. The tests follow a server from validation through saving to expiry and renewal,
 * and look at what the store holds after a refusal or damage.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { memoryPrefs } from '../../storage/memoryBackends.fixture.ts';
import { CustomerBootstrapTrustException } from '../trust/CustomerBootstrapTrustException.ts';
import { ServerConfigBloc } from './ServerConfigBloc.ts';
import { ServerProfileLocalDataSource } from './ServerProfileLocalDataSource.ts';
import { ServerProfileRepository } from './ServerProfileRepository.ts';
import { SaveServerProfileUseCase, ValidateServerUseCase } from './serverUseCases.ts';

const now = new Date('2026-05-01T12:00:00Z');

// The clock must stand still: expiry is compared with the current time to the millisecond.
beforeEach(() => vi.useFakeTimers({ now }));
afterEach(() => {
  vi.useRealTimers();
});

/** Every address leads to a server that is trusted for an hour, but for "liar.example". */
async function signInPage() {
  const store = await memoryPrefs();
  const local = new ServerProfileLocalDataSource(store);
  const repository = new ServerProfileRepository(local, {
    async validateServer(host) {
      if (host === 'liar.example') throw new CustomerBootstrapTrustException('wrong_signature');
      return {
        customerDisplayName: `The ${host}`,
        customerApiBaseUrl: `https://${host}/api/customer/v1`,
        rtcSignalingUrl: `wss://${host}/rtc/signaling`,
        expiresAt: new Date(Date.now() + 3_600_000),
      };
    },
  });
  const reports: string[] = [];
  const report = (_: unknown, source: string) => void reports.push(source);
  const bloc = new ServerConfigBloc(
    new SaveServerProfileUseCase(repository, report),
    new ValidateServerUseCase(repository, report),
  );
  const states: string[] = [];
  // A BehaviorSubject hands its current value to a new subscriber, so the initial state is the
  // first one recorded.
  bloc.state.subscribe(({ kind }) => states.push(kind));
  return { store, local, repository, bloc, states, reports };
}

describe('ServerConfigBloc', () => {
  it('puts a server that proved itself in force', async () => {
    const { bloc, states, local } = await signInPage();
    await bloc.validateAndSaveServer('harbour.example');
    expect(states).toEqual(['ServerConfigInitial', 'ServerConfigLoading', 'ServerValidatedAndSaved']);
    expect(local.getActiveServer()?.name).toBe('The harbour.example');
  });

  it('says why one did not, reports it once and leaves the active server alone', async () => {
    const { bloc, local, reports } = await signInPage();
    await bloc.validateAndSaveServer('harbour.example');
    await bloc.validateAndSaveServer('liar.example');
    expect(bloc.state.value).toEqual({
      kind: 'ServerConfigError',
      message: 'This app could not confirm that server is genuine. Ask your panel admin.',
    });
    // Only the validation is reported: the bloc returns on its failure and never reaches the save,
    // which would have reported under its own source.
    expect(reports).toEqual(['validate_server']);
    expect(local.getActiveServer()?.name).toBe('The harbour.example');
  });
});

describe('ServerProfileRepository', () => {
  const urls = ['https://harbour.example/api/customer/v1', 'wss://harbour.example/rtc/signaling'] as const;

  it('saves only what was verified, as it was verified, while it counts', async () => {
    const { repository, local } = await signInPage();
    const refused = 'Verified customer bootstrap is required.';
    await expect(repository.saveServer('Harbour', ...urls)).rejects.toThrow(refused);
    await repository.validateServer('harbour.example');
    // The addresses are compared as exact text, so one added slash makes it a server that nobody
    // verified.
    await expect(repository.saveServer('Harbour', `${urls[0]}/`, urls[1])).rejects.toThrow(refused);
    // The proof ends exactly now, with 0 ms left, and 0 already counts as expired.
    vi.advanceTimersByTime(3_600_000);
    await expect(repository.saveServer('Harbour', ...urls)).rejects.toThrow(refused);
    // All three refusals come before the first write, so the list was never touched.
    expect(local.getAllServers()).toEqual([]);
  });

  it('stops using a server whose trust has run out, and knows it again when it proves itself anew', async () => {
    const { repository, local, bloc } = await signInPage();
    await bloc.validateAndSaveServer('harbour.example');
    const before = local.getActiveServer();
    vi.advanceTimersByTime(3_600_000);
    // The profile is still in the list and its id still stored as active; it is only left out of
    // the usable ones.
    expect(local.getActiveServer()).toBeNull();
    // Switching looks among the usable servers only, so an expired one is treated like an unknown
    // one.
    await expect(repository.switchServer(before?.id ?? '')).rejects.toThrow('Server profile not found.');

    // Another server goes in between, so that the order below shows where the renewed one lands.
    await bloc.validateAndSaveServer('airport.example');
    await bloc.validateAndSaveServer('harbour.example');
    const after = local.getActiveServer();
    // The repository searches the expired profiles too and finds this one by its base URL, which
    // is how id and creation date survive.
    expect(after).toMatchObject({ id: before?.id, createdAt: before?.createdAt });
    // Saving drops the old entry and appends the new one, so harbour moves behind airport and is
    // not listed twice.
    expect(local.getServers().map((server) => server.name)).toEqual([
      'The airport.example',
      'The harbour.example',
    ]);
  });

  it('gets over a damaged list', async () => {
    const { store, local, bloc } = await signInPage();
    await bloc.validateAndSaveServer('harbour.example');
    const [good] = JSON.parse(store.getStringValue('server_profiles') ?? '');
    // Of the three entries one has an unreadable date and one is no object; each is dropped alone
    // and the good one stays.
    await store.setStringValue('server_profiles', JSON.stringify([{ ...good, createdAt: 'once' }, 3, good]));
    expect(local.getServers()).toHaveLength(1);

    await store.setStringValue('server_profiles', '{ torn');
    // Text that isn't JSON reads as an empty list instead of throwing, so the next save can write
    // a whole one over it.
    expect(local.getServers()).toEqual([]);
    await bloc.validateAndSaveServer('harbour.example');
    expect(local.getActiveServer()).not.toBeNull();
  });
});
