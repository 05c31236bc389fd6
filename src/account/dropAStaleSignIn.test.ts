/*
 * Replays what reached the disk up to a chosen moment, to see what the next start makes of a page
 * killed halfway. `notingDisk` records the writes in the order they land, `aDevice` signs people
 * in on top of it, and `beginOn` builds a new store from part of the record and runs the steps of
 * a start. The tests then ask who is in, and with whose data. The current visit and the service
 * registry are shared by the whole process, so `beginOn` resets both for each replay.
 */
import { describe, expect, it, onTestFinished } from 'vitest';
import { getIt } from '../services.ts';
import { memoryBackends, memoryPrefs } from '../storage/memoryBackends.fixture.ts';
import {
  type PlainEntry,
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

interface Written {
  readonly where: 'plain' | 'secure';
  readonly values: Map<string, PlainEntry | string | undefined>;
}

/** Notes what comes onto the disk together. */
function notingDisk() {
  // The order here is the order of landing, so an index into this list is a moment at which the
  // page can be killed.
  const writes: Written[] = [];
  let moment: { readonly values: Written['values']; readonly written: Promise<void> } | null = null;
  const writePlain = (key: string, entry?: PlainEntry) => {
    // Plain writes made before the queued microtask runs share one batch, so they land together or
    // not at all. If a key is written twice in that time, the later value stands.
    if (!moment) {
      const values: Written['values'] = new Map();
      const written = Promise.resolve().then(() => {
        // Closing the batch lets the next plain write open a new one. Without this, later values
        // would slip into a batch that is already on the record.
        moment = null;
        writes.push({ where: 'plain', values });
      });
      moment = { values, written };
    }
    moment.values.set(key, entry);
    return moment.written;
  };
  /** Each by itself, and later: they are enciphered first. */
  const writeSecret = async (key: string, value?: string) => {
    // A timer fires after the waiting microtasks, so a plain batch begun at the same time lands
    // first. This opens the gap in which plain values are stored and their secrets are not.
    await new Promise((resolve) => setTimeout(resolve));
    writes.push({ where: 'secure', values: new Map([[key, value]]) });
  };
  const { plain, secure } = memoryBackends();
  const backends: StorageBackends = {
    plain: {
      ...plain,
      // The caller waits for both the memory and the note, so code that awaits one write before
      // the next also shows that order in the record.
      write: (key, entry) => Promise.all([plain.write(key, entry), writePlain(key, entry)]).then(() => {}),
      // A removal is noted as a key without a value, which `beginOn` turns back into a removal.
      remove: (key) => Promise.all([plain.remove(key), writePlain(key)]).then(() => {}),
    },
    secure: {
      ...secure,
      write: (key, value) => Promise.all([secure.write(key, value), writeSecret(key, value)]).then(() => {}),
      remove: (key) => Promise.all([secure.remove(key), writeSecret(key)]).then(() => {}),
    },
  };
  return { backends, writes };
}

/** What the next page finds, and what is left once it has begun. */
async function beginOn(written: readonly Written[]) {
  // The visit of the page before must end first, or it could be mistaken for one that this start
  // began.
  AccountVisit.current.next(null);
  const left = memoryBackends();
  for (const { where, values } of written)
    for (const [key, value] of values) {
      if (value === undefined) await left[where].remove(key);
      else await left[where].write(key, value as PlainEntry & string);
    }
  const store = await memoryPrefs(left);
  // The registry is emptied so that services are made anew around the replayed store, not the one
  // of an earlier replay.
  getIt.clear();
  getIt.lazySingleton(SharedPrefsStorageService, () => store);
  // The order matters: the visit must begin from what is left once a stale sign-in is gone.
  await dropAStaleSignIn(store);
  await beginVisit(store);
  return store;
}

/**
 * The fake server is put up before the device, and the visit is ended after the test so that the
 * next one starts with nobody in.
 */
async function aDevice() {
  onTestFinished(() => AccountVisit.current.next(null));
  new FakeCustomerServer();
  const { backends, writes } = notingDisk();
  const device = await newDevice({}, backends);
  const signIn = async (loginIdentifier: string) => {
    const branch = { panelCode: '', connectionCode: '' };
    const { id } = await device.repository.login({ loginIdentifier, password: 'right', ...branch });
    // `dropAStaleSignIn` looks at this flag at the next start, so a sign-in here has to store it
    // as the app would.
    await device.store.setBoolValue('is_user_login', true);
    await device.store.setStringValue('auth_mode', 'logged_in');
    await beginVisit(device.store);
    return id;
  };
  return { ...device, backends, writes, signIn };
}

it('lets everybody in as themselves, wherever the page was killed over a change of account', async () => {
  const { repository, servers, writes, signIn } = await aDevice();
  await signIn('ada');
  await signIn('ben');
  await repository.switchAccount('harbour:ada');
  await servers.setActiveServer(serverProfile('airport'));
  await signIn('cleo');
  await servers.setActiveServer(serverProfile('harbour'));

  const seen = new Set<string>();
  // The slice includes the write at `killedAt`: index 0 replays one batch, and the last index
  // replays the whole record.
  for (const killedAt of writes.keys()) {
    const next = await beginOn(writes.slice(0, killedAt + 1));
    const who = AccountVisit.current.value?.accountId;
    const session = ['api_token', 'api_refresh_token'] as const;
    const tokens = await Promise.all(session.map((key) => next.getSecureStringValue(key)));
    // Digits are dropped so that a renewed session counts as the same person. A missing token
    // joins as nothing: ben with `cvses_ben_1` and no refresh token gives
    // `harbour:ben,BEN,cvses_ben_,`. Starts with nobody in are passed over.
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

it('goes on where they were, and with the new session once that may have served, wherever the page was killed over a renewal', async () => {
  const { repository, store, writes, signIn } = await aDevice();
  await signIn('ada');
  await store.setStringValue('room_name', '11');
  const before = writes.length;
  await repository.refreshSession();
  // The first batch after the renewal began that touches the token in force. From there on the new
  // session may have been used, so its refresh token must be found as well.
  const mayHaveServed = writes.findIndex(({ values }, index) => index >= before && values.has('api_token'));
  expect(mayHaveServed).toBeGreaterThan(0);
  for (let killedAt = before; killedAt < writes.length; killedAt++) {
    const next = await beginOn(writes.slice(0, killedAt + 1));
    expect(next.getStringValue('room_name')).toBe('11');
    // Before that moment either session will do, and just the channel is checked.
    if (killedAt < mayHaveServed) continue;
    expect(await next.getSecureStringValue('api_refresh_token')).toBe('cvref_ada_2');
  }
});

// Each row changes one stored value after the sign-in. The next start must not take that for a
// change of account left half done and lose the channel.
it.each([
  ['turned the dial', 'active_channel_id', '11'],
  ['went by another name in an earlier version of the app', 'display_name', 'Ada at the gate'],
] as const)('leaves whoever %s on their channel', async (_, key, value) => {
  const { store, backends, signIn } = await aDevice();
  await signIn('ada');
  await store.setStringValue('room_name', '11');
  await store.setStringValue(key, value);
  const next = await memoryPrefs(backends);
  await dropAStaleSignIn(next);
  expect(next.getStringValue('room_name')).toBe('11');
});

it('takes the newest session where another page stores it meanwhile', async () => {
  const { backends, signIn } = await aDevice();
  const scopeId = CustomerAccountScope.scopeId(await signIn('ada'), 'harbour');
  const { secure } = backends;
  const { read } = secure;
  // Plays another page that stores a newer session between this page's read and its next step. The
  // hook puts the real `read` back first, so it works once, and it still returns the old value. A
  // start that wrote that value back would undo `cvses_ada_2`.
  secure.read = async (key) => {
    secure.read = read;
    const value = await read(key);
    for (const one of [`api_token::${scopeId}`, 'api_token']) await secure.write(one, 'cvses_ada_2');
    return value;
  };
  const next = await memoryPrefs(backends);
  await dropAStaleSignIn(next);
  expect(await next.getSecureStringValue('api_token')).toBe('cvses_ada_2');
});

it('leaves nothing of whoever signs out, wherever the page was killed over it', async () => {
  // The listener outlasts the test, so the next line has it replaced by one that does nothing.
  tellOfLeavings(async (leaving) => void (await account.forget?.(leaving, prefs())));
  onTestFinished(() => tellOfLeavings(async () => {}));
  const { repository, store, writes, signIn } = await aDevice();
  await signIn('ben');
  const id = await signIn('ada');
  // Ada signed in last, so the active scope is hers. It has to be read now, as signing out ends
  // it.
  const scopeId = CustomerAccountScope.activeScopeId(store) ?? '';
  await store.setStringValue(CustomerAccountScope.scopedKey('chat_drafts', scopeId), 'Left ankle');
  const before = writes.length;
  // The choice is marked before anything is removed, so a start that finds the work half done can
  // tell who was leaving.
  BootstrapRouteGuard.signOutWasChosen(store);
  await repository.logoutAccount(id);
  await BootstrapRouteGuard.clearStaleSignIn(store, 'signedOut');
  await repository.switchAccount('harbour:ben');

  const [sessions, left] = [new Set<string | null>(), new Set<string>()];
  for (let killedAt = before; killedAt < writes.length; killedAt++) {
    const next = await beginOn(writes.slice(0, killedAt + 1));
    sessions.add(await next.getSecureStringValue('api_token'));
    for (const key of [...next.keys(), ...(await next.secureKeys())])
      if (/^(chat_drafts|api_)/.test(key) && key.endsWith(scopeId)) left.add(key);
  }
  // A set keeps the order of first sight: nobody is in from the first write of the sign-out, then
  // ben once he is back. A token of ada's would show up as a further entry.
  expect([...sessions]).toEqual([null, 'cvses_ben_1']);
  expect([...left]).toEqual([]);
});

describe('on a full disk that takes only some of it, a change of account mixes up nobody', () => {
  type Device = Awaited<ReturnType<typeof aDevice>>;
  const changes: Record<string, (device: Device) => Promise<unknown>> = {
    'to one that comes back': ({ repository }) => repository.switchAccount('harbour:ben'),
    'to a new one': ({ signIn }) => signIn('dora'),
    'of the server': ({ servers }) => servers.setActiveServer(serverProfile('airport')),
  };
  // Stands for the room that a write needs. JSON turns a missing value into null, so removing
  // `my_bio` counts 17 characters, and removals tend to fit where values don't.
  const sizeOf = ({ values }: Written) => JSON.stringify([...values]).length;

  it.each(Object.keys(changes))('%s', async (which) => {
    const device = await aDevice();
    const { store, servers, writes, signIn } = device;
    // Puts the owner's name into every value, so that a value under the wrong person can be
    // recognised by its text.
    const use = async (name: string) => {
      await signIn(name);
      await CustomerAccountScope.writeForActiveAccount(store, 'my_bio', `bio of ${name}`);
      await store.setStringValue('customer_channel_cache', `channels of ${name}`);
      await store.setSecureStringValue('rtc_admission_token', `admission of ${name}`);
    };
    // Cleo is left behind on the other server and ada signs in last, so ada is in force when each
    // change begins.
    await servers.setActiveServer(serverProfile('airport'));
    await use('cleo');
    await servers.setActiveServer(serverProfile('harbour'));
    await use('ben');
    await use('ada');
    // A copy is needed, because the change goes on adding to `writes`.
    const before = writes.slice();
    await changes[which]?.(device);
    const later = writes.slice(before.length);

    const mixedUp: string[] = [];
    const restart = async (how: string, taken: readonly Written[]) => {
      const next = await beginOn([...before, ...taken]);
      const who = AccountVisit.current.value?.accountId.replace(/.*:/, '');
      const inForce = [
        next.getStringValue('display_name')?.toLowerCase(),
        next.getStringValue('my_bio'),
        next.getStringValue('customer_channel_cache'),
        ...(await Promise.all(
          (['api_token', 'api_refresh_token', 'rtc_admission_token'] as const).map((key) =>
            next.getSecureStringValue(key),
          ),
        )),
      ];
      // A missing value is fine, and so is a start with nobody in. What counts as mixed up is a
      // value without the name of whoever is in, such as `bio of ada` when the visit is ben's.
      if (who && inForce.some((one) => one && !one.includes(who))) mixedUp.push(`${how}: ${who} ${inForce}`);
    };
    // Each write is refused once by itself, with the later ones still landing, and each also marks
    // a point where the disk stops. At index 0 the second case leaves the disk as it was before
    // the change.
    for (const [refused, write] of later.entries()) {
      await restart(`without ${[...write.values.keys()]}`, later.toSpliced(refused, 1));
      await restart(`only the first ${refused}`, later.slice(0, refused));
    }
    // A nearly full disk takes small writes and refuses large ones, whatever their order. With
    // sizes 17 and 40, the limit 40 lets the smaller through and the limit 17 lets none through.
    for (const size of new Set(later.map(sizeOf))) {
      await restart(
        `below ${size}`,
        later.filter((one) => sizeOf(one) < size),
      );
    }
    expect(mixedUp).toEqual([]);
  });
});
