import { expect, it, onTestFinished } from 'vitest';
import { memoryBackends, memoryPrefs } from '../storage/memoryBackends.fixture.ts';
import type { StorageBackends } from '../storage/SharedPrefsStorageService.ts';
import { dropAStaleSignIn } from './dropAStaleSignIn.ts';
import { FakeCustomerServer } from './session/FakeCustomerServer.fixture.ts';
import { newDevice, serverProfile } from './session/newDevice.fixture.ts';
import { AccountVisit } from './visit/AccountVisit.ts';
import { beginVisit } from './visit/beginVisit.ts';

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
      write: (key, value) => write(() => disk.secure.set(key, value)),
      remove: (key) => write(() => disk.secure.delete(key)),
    },
  };
  return { backends, states };
}

it('lets everybody in as themselves, wherever the page was killed over a change of account', async () => {
  onTestFinished(() => AccountVisit.current.next(null));
  new FakeCustomerServer();
  const { backends, states } = rememberingDisk();
  const { store, repository, servers } = await newDevice({}, backends);
  const signIn = async (loginIdentifier: string) => {
    await repository.login({ loginIdentifier, password: 'right', panelCode: '', connectionCode: '' });
    await store.setBoolValue('is_user_login', true);
    await store.setStringValue('auth_mode', 'logged_in');
    await beginVisit(store);
  };
  await signIn('ada');
  await signIn('ben');
  await repository.switchAccount('harbour:ada');
  await servers.setActiveServer(serverProfile('airport'));
  await signIn('cleo');
  await servers.setActiveServer(serverProfile('harbour'));

  const seen = new Set<string>();
  for (const { plain, secure } of states) {
    AccountVisit.current.next(null);
    const left = memoryBackends();
    for (const [key, entry] of plain) await left.plain.write(key, entry);
    for (const [key, value] of secure) await left.secure.write(key, value);
    const next = await memoryPrefs(left);
    await dropAStaleSignIn(next);
    await beginVisit(next);
    const who = AccountVisit.current.value?.accountId;
    const session = (await next.getSecureStringValue('api_token'))?.replace(/\d/, '');
    if (who) seen.add([who, next.getStringValue('display_name'), session].join());
  }
  expect([...seen]).toEqual([
    'harbour:ada,ADA,cvses_ada_',
    'harbour:ben,BEN,cvses_ben_',
    'airport:cleo,CLEO,cvses_cleo_',
  ]);
});
