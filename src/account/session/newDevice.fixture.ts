/*
 * Builds the account side of the app for a test: store, HTTP client, data sources, session store
 * and repository, all over backends kept in memory unless others are given. Pages opened later
 * share those backends, so what one writes is there for the next. Each opening also refills the
 * global service registry, so code that looks its services up there gets those of the latest page.
 * Two servers are saved and one made active before the test gets the device, but no account is put
 * in force.
 */
import { getIt } from '../../services.ts';
import { memoryBackends, memoryPrefs } from '../../storage/memoryBackends.fixture.ts';
import {
  type PlainEntry,
  SharedPrefsStorageService,
  type StorageBackends,
} from '../../storage/SharedPrefsStorageService.ts';
import { AccountRepository } from '../AccountRepository.ts';
import { RenewsTheSession } from '../requests/AuthInterceptor.ts';
import { makeUpdateDio } from '../requests/updateDio.ts';
import { AccountLocalDataSource } from '../saved/AccountLocalDataSource.ts';
import { ServerProfileLocalDataSource } from '../servers/ServerProfileLocalDataSource.ts';
import type { AccountHooks } from './AccountHooks.ts';
import { CustomerAuthRemoteDataSource } from './CustomerAuthRemoteDataSource.ts';
import { CustomerSessionStore } from './CustomerSessionStore.ts';
import { noAccountHooks } from './noAccountHooks.fixture.ts';
import { SessionRenewal } from './SessionRenewal.ts';

/**
 * The id also serves as name and host. Trust lasts 86,400,000 ms, a day from the call, and both
 * dates are taken anew each time, so two calls with the same id can differ in them.
 */
export const serverProfile = (id: string) => ({
  id,
  name: id,
  baseUrl: `https://${id}.example/api/customer/v1`,
  socketUrl: `wss://${id}.example/rtc/signaling`,
  createdAt: new Date(),
  trustedBootstrap: true,
  trustExpiresAt: new Date(Date.now() + 86_400_000),
  lastUsedAt: null,
});

/**
 * For tests: a device on which the harbour's server is trusted, with a look at everything it keeps, unless that goes to a
 * disk.
 */
export async function newDevice(ownHooks: Partial<AccountHooks> = {}, onDisk?: StorageBackends) {
  const plain = new Map<string, PlainEntry>();
  const secrets = new Map<string, string>();
  const backends = memoryBackends();
  backends.plain = {
    ...backends.plain,
    read: (key) => plain.get(key),
    keys: () => [...plain.keys()],
    write: async (key, entry) => void plain.set(key, entry),
    remove: async (key) => void plain.delete(key),
  };
  backends.secure = {
    ...backends.secure,
    // A missing secret reads as null, whereas a missing plain entry above reads as undefined.
    read: async (key) => secrets.get(key) ?? null,
    keys: async () => [...secrets.keys()],
    write: async (key, value) => void secrets.set(key, value),
    remove: async (key) => void secrets.delete(key),
  };

  /** One more page on the same store. The last one opened is where the clients renew a session. */
  async function open(hooks: Partial<AccountHooks> = {}) {
    const store = await memoryPrefs(onDisk ?? backends);
    const http = makeUpdateDio(store);
    const parts = {
      store,
      http,
      accounts: new AccountLocalDataSource(store),
      servers: new ServerProfileLocalDataSource(store),
      remote: new CustomerAuthRemoteDataSource(http, store, { ...noAccountHooks, ...hooks }),
      sessions: new CustomerSessionStore(store),
    };
    const repository = new AccountRepository({ ...parts, hooks: { ...noAccountHooks, ...hooks } });
    // Emptied first, so that nothing registered for an earlier page is left beside the new one.
    getIt.clear();
    getIt.lazySingleton(SharedPrefsStorageService, () => store);
    getIt.lazySingleton(AccountLocalDataSource, () => parts.accounts);
    getIt.lazySingleton(AccountRepository, () => repository);
    getIt.lazySingleton(RenewsTheSession, () => ({ renew: SessionRenewal.renew, renewSoon() {} }));
    return { ...parts, repository };
  }

  // `ownHooks` reach this first page only. A later `open` starts again from the hooks that do
  // nothing, plus those it is given.
  const first = await open(ownHooks);
  await first.servers.saveServers([serverProfile('harbour'), serverProfile('airport')]);
  await first.servers.setActiveServer(serverProfile('harbour'));
  // The parts returned here stay those of the first page, even after another `open` has changed
  // what the registry hands out.
  return { ...first, plain, secrets, open };
}
