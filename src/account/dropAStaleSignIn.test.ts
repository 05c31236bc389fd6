import { expect, it, onTestFinished } from 'vitest';
import { getIt } from '../services.ts';
import { memoryBackends, memoryPrefs } from '../storage/memoryBackends.fixture.ts';
import {
  prefs,
  SharedPrefsStorageService,
  type StorageBackends,
} from '../storage/SharedPrefsStorageService.ts';
import { BootstrapRouteGuard } from './BootstrapRouteGuard.ts';
import { CustomerAccountScope } from './CustomerAccountScope.ts';
import { dropAStaleSignIn } from './dropAStaleSignIn.ts';
import { FakeCustomerServer } from './session/FakeCustomerServer.fixture.ts';
import { newDevice, serverProfile } from './session/newDevice.fixture.ts';
import { account } from './start.ts';
import { AccountVisit } from './visit/AccountVisit.ts';
import { beginVisit } from './visit/beginVisit.ts';
import { tellOfLeavings } from './visit/tellOfLeavings.ts';

/** A disk of which each state is kept. What is written in one moment comes onto it together. */
function rememberingDisk() {
  const disk = { plain: new Map(), secure: new Map() };
  const states: (typeof disk)[] = [];
  let moment: Promise<void> | null = null;
  const write = (change: () => void) => {
    change();
    moment ??= Promise.resolve().then(() => {
      moment = null;
      states.push({ plain: new Map(disk.plain), secure: new Map(disk.secure) });
    });
    return moment;
  };
  /** Each by itself, and later: they are enciphered first. */
  const ofASecret = async (change: () => void) => {
    await new Promise((resolve) => setTimeout(resolve));
    await write(change);
  };
  const { plain, secure } = memoryBackends();
  const backends: StorageBackends = {
    plain: {
      ...plain,
      read: (key) => disk.plain.get(key),
      keys: () => [...disk.plain.keys()],
      write: (key, entry) => write(() => disk.plain.set(key, entry)),
      remove: (key) => write(() => disk.plain.delete(key)),
    },
    secure: {
      ...secure,
      read: async (key) => disk.secure.get(key) ?? null,
      write: (key, value) => ofASecret(() => disk.secure.set(key, value)),
      remove: (key) => ofASecret(() => disk.secure.delete(key)),
    },
  };
  return { backends, states };
}

type Disk = ReturnType<typeof rememberingDisk>['states'][number];

/** What the next page finds, and what is left once it has begun. */
async function beginOn({ plain, secure }: Disk) {
  AccountVisit.current.next(null);
  const left = memoryBackends();
  for (const [key, entry] of plain) await left.plain.write(key, entry);
  for (const [key, value] of secure) await left.secure.write(key, value);
  const store = await memoryPrefs(left);
  getIt.clear();
  getIt.lazySingleton(SharedPrefsStorageService, () => store);
  await dropAStaleSignIn(store);
  await beginVisit(store);
  return store;
}

async function aDevice() {
  onTestFinished(() => AccountVisit.current.next(null));
  new FakeCustomerServer();
  const { backends, states } = rememberingDisk();
  const device = await newDevice({}, backends);
  const signIn = async (loginIdentifier: string) => {
    const branch = { panelCode: '', connectionCode: '' };
    const { id } = await device.repository.login({ loginIdentifier, password: 'right', ...branch });
    await device.store.setBoolValue('is_user_login', true);
    await device.store.setStringValue('auth_mode', 'logged_in');
    await beginVisit(device.store);
    return id;
  };
  return { ...device, states, signIn };
}

it('lets everybody in as themselves, wherever the page was killed over a change of account', async () => {
  const { repository, servers, states, signIn } = await aDevice();
  await signIn('ada');
  await signIn('ben');
  await repository.switchAccount('harbour:ada');
  await servers.setActiveServer(serverProfile('airport'));
  await signIn('cleo');
  await servers.setActiveServer(serverProfile('harbour'));

  const seen = new Set<string>();
  for (const state of states) {
    const next = await beginOn(state);
    const who = AccountVisit.current.value?.accountId;
    const session = ['api_token', 'api_refresh_token'] as const;
    const tokens = await Promise.all(session.map((key) => next.getSecureStringValue(key)));
    if (who) seen.add([who, next.getStringValue('display_name'), ...tokens].join().replace(/\d/g, ''));
  }
  expect([...seen]).toEqual([
    'harbour:ada,ADA,cvses_ada_,cvref_ada_',
    // Killed over their first sign-in, they have to sign in again when this session is over.
    'harbour:ben,BEN,cvses_ben_,',
    'harbour:ben,BEN,cvses_ben_,cvref_ben_',
    'airport:cleo,CLEO,cvses_cleo_,',
    'airport:cleo,CLEO,cvses_cleo_,cvref_cleo_',
  ]);
});

it('leaves nothing of whoever signs out, wherever the page was killed over it', async () => {
  tellOfLeavings(async (leaving) => void (await account.forget?.(leaving, prefs())));
  onTestFinished(() => tellOfLeavings(async () => {}));
  const { repository, store, states, signIn } = await aDevice();
  await signIn('ben');
  const id = await signIn('ada');
  const scopeId = CustomerAccountScope.activeScopeId(store) ?? '';
  await store.setStringValue(CustomerAccountScope.scopedKey('chat_drafts', scopeId), 'Left ankle');
  const before = states.length;
  BootstrapRouteGuard.signOutWasChosen(store);
  await repository.logoutAccount(id);
  await BootstrapRouteGuard.clearStaleSignIn(store, 'signedOut');
  await repository.switchAccount('harbour:ben');

  const [sessions, left] = [new Set<string | null>(), new Set<string>()];
  for (const state of states.slice(before)) {
    const next = await beginOn(state);
    sessions.add(await next.getSecureStringValue('api_token'));
    for (const key of [...next.keys(), ...(await next.secureKeys())])
      if (/^(chat_drafts|api_)/.test(key) && key.endsWith(scopeId)) left.add(key);
  }
  expect([...sessions]).toEqual([null, 'cvses_ben_1']);
  expect([...left]).toEqual([]);
});
