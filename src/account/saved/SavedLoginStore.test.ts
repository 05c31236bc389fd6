/*
 * Drives the store over storage in memory and compares two views of it: the list that logins
 * returns, and the raw text under the storage key. The second view shows what the list can't, such
 * as the form of a key or whether anything is left at all.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import { memoryBackends, memoryPrefs } from '../../storage/memoryBackends.fixture.ts';
import type { StorageBackends } from '../../storage/SharedPrefsStorageService.ts';
import { SavedLoginStore } from './SavedLoginStore.ts';

let backends: StorageBackends;
let store: SavedLoginStore;
/**
 * Each call makes a new store over the same backends, as if two parts of the app had each opened
 * their own.
 */
const openStore = async () => new SavedLoginStore(await memoryPrefs(backends));
const stored = () => backends.secure.read('saved_logins');

beforeEach(async () => {
  backends = memoryBackends();
  store = await openStore();
});

describe('SavedLoginStore', () => {
  it('keeps one sign-in for a person on a server, however both were typed', async () => {
    await store.save(' https://Radio.example:443/ ', ' Ann ', ' pass word ');
    await store.save('other.example', 'ann', 'x');
    // Both spellings lead to the server radio.example and the person ann, so this replaces the
    // first sign-in. The old entry is deleted rather than overwritten, which is why the new one
    // comes after other.example.
    await store.save('radio.EXAMPLE', 'ANN', 'new');

    expect(await store.logins()).toEqual([
      { address: 'other.example', username: 'ann', password: 'x' },
      { address: 'radio.EXAMPLE', username: 'ANN', password: 'new' },
    ]);
    // The key is in lower case, while the values keep the spelling of the last save.
    expect(await stored()).toContain('"radio.example|ann":{"a":"radio.EXAMPLE","u":"ANN","p":"new"}');
  });

  it('leaves nothing behind when the last sign-in is forgotten', async () => {
    await store.save('radio.example', 'ann', 'x');
    await store.save('radio.example', 'ben', 'y');
    await store.forget('https://Radio.example:443/', 'Ann ');
    expect((await store.logins()).map((login) => login.username)).toEqual(['ben']);
    await store.forget('radio.example', 'ben');
    // Null and not "{}": the key itself has to go.
    expect(await stored()).toBeNull();
  });

  it('loses nothing when two are saved at the same moment', async () => {
    const other = await openStore();
    // Without a common lock both would read an empty list, and the later write would drop the
    // earlier sign-in.
    await Promise.all([store.save('a.example', 'ann', 'x'), other.save('b.example', 'ben', 'y')]);
    expect(await store.logins()).toHaveLength(2);
  });

  // Each row gives the username, the new password, the number of changes, and then the passwords
  // of ann and ben in the order they were saved.
  it.each([
    ['the named person', 'ANN', 'new', 1, ['new', 'old']],
    ['nobody when it could be either', '', 'new', 0, ['old', 'old']],
    ['nobody when the name is unknown', 'cleo', 'new', 0, ['old', 'old']],
    ['nobody when it is the same already', 'ann', 'old', 0, ['old', 'old']],
  ])('gives a new password to %s', async (_who, username, password, changed, after) => {
    await store.save('https://radio.example:443/join', 'ann', 'old');
    await store.save('radio.example', 'ben', 'old');
    // A port other than 80 or 443 makes it another server, so this password has to stay the same
    // in each row.
    await store.save('radio.example:8443', 'ann', 'elsewhere');
    expect(await store.updatePasswordForHost('Radio.example', password, username)).toBe(changed);
    expect((await store.logins()).map((login) => login.password)).toEqual([...after, 'elsewhere']);
  });

  it('gives a new password to the only person of a server without asking who', async () => {
    await store.save('radio.example', 'ann', 'old');
    expect(await store.updatePasswordForHost('radio.example', 'new', '')).toBe(1);
    // An empty address means no server, even though a single person is saved.
    expect(await store.updatePasswordForHost('', 'newer', '')).toBe(0);
    expect(await store.logins()).toMatchObject([{ password: 'new' }]);
  });

  it.each(['not JSON', '[1]', ' ', 'null'])(
    'reads a damaged list (%s) as empty and can save again',
    async (text) => {
      await backends.secure.write('saved_logins', text);
      expect(await store.logins()).toEqual([]);
      await store.save('radio.example', 'ann', 'x');
      expect(await store.logins()).toHaveLength(1);
    },
  );

  it('passes over damaged sign-ins and keeps the good ones', async () => {
    const good = { u: 'ann', p: 'x' };
    // Two of the four can be used. The first has no address and "d" has a number for one, so their
    // keys stand in; "b" lacks a password and "c" is no object.
    await backends.secure.write(
      'saved_logins',
      JSON.stringify({ 'radio.example|ann': good, b: { u: 'ben' }, c: 7, d: { ...good, a: 5 } }),
    );
    await store.save('other.example', 'cleo', 'z');
    expect((await store.logins()).map((login) => login.address)).toEqual([
      'radio.example|ann',
      'd',
      'other.example',
    ]);
  });
});
