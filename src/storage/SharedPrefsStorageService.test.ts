/*
 * Checks the typed reading of plain settings, and which value of a secret wins when reads, writes
 * and removals overlap. The backends lie in memory, and a test that keeps hold of them can write
 * to them directly, as another page would, past the service's own cache. Where timing matters, a
 * backend method is replaced by one that settles only when the test says so.
 */
import { describe, expect, it, onTestFinished } from 'vitest';
import { appLifecycle } from '../host/appLifecycle.ts';
import { memoryBackends, memoryPrefs } from './memoryBackends.fixture.ts';
import { SharedPrefsStorageService } from './SharedPrefsStorageService.ts';

describe('plain settings', () => {
  it('read as the default when absent or of another type, and stay as they are', async () => {
    const prefs = await memoryPrefs();
    await prefs.setStringValue('display_name', 'true');
    await prefs.setDoubleValue('shake_x_threshold_g', 5);

    expect(prefs.getBoolValue('display_name')).toBe(false);
    expect(prefs.getBoolValue('whisper', true)).toBe(true);
    // The type it was written with decides, not the value: 5 was stored as a double, so the
    // integer reading gives the default 3.
    expect(prefs.getIntValue('shake_x_threshold_g', 3)).toBe(3);
    expect(prefs.getDoubleValue('shake_x_threshold_g')).toBe(5);
    expect(prefs.getStringValue('shake_x_threshold_g')).toBeNull();
    expect(prefs.getStringListValue('display_name')).toEqual([]);
    expect(prefs.getStringValue('display_name')).toBe('true');
  });

  it('need an open store, which opens once', async () => {
    const prefs = new SharedPrefsStorageService(async () => memoryBackends());
    // Both throw at once instead of returning a rejected promise, so the calls are wrapped in
    // functions. `reload` before opening just does nothing.
    expect(() => prefs.getStringValue('display_name')).toThrow('not open yet');
    expect(() => prefs.setStringValue('display_name', 'b')).toThrow('not open yet');
    await prefs.reload();

    await prefs.init();
    await expect(prefs.init()).rejects.toThrow('open already');
  });
});

describe('secrets', () => {
  it('are written and read before the store is open, and are still there afterwards', async () => {
    const prefs = new SharedPrefsStorageService(async () => memoryBackends());
    // The write starts the opening, and `init` joins it instead of calling the factory a second
    // time.
    await prefs.setSecureStringValue('api_token', 'one');
    await prefs.init();
    expect(await prefs.getSecureStringValueFresh('api_token')).toBe('one');
  });

  it('can be asked for again after the store failed to open', async () => {
    // The factory hands these out in turn. The second read succeeds only because a failed opening
    // is forgotten; if it were kept, 'busy' would come back each time.
    const backends = [Promise.reject(new Error('busy')), Promise.resolve(memoryBackends())];
    const prefs = new SharedPrefsStorageService(
      () => backends.shift() ?? Promise.reject(new Error('used up')),
    );
    await expect(prefs.getSecureStringValue('api_token')).rejects.toThrow('busy');
    expect(await prefs.getSecureStringValue('api_token')).toBeNull();
  });

  it('come from memory, also the absent ones, until somebody asks for a fresh look', async () => {
    const shared = memoryBackends();
    const here = await memoryPrefs(shared);
    await here.setSecureStringValue('saved_logins', 'old');
    await here.removeSecureKey('saved_logins');
    // This goes past `here`, whose cache still holds null for the removed key. Null there means
    // known to be absent and is an answer; only a key without an entry is looked up.
    await shared.secure.write('saved_logins', 'from the unseen page');

    expect(await here.getSecureStringValue('saved_logins')).toBeNull();
    expect(await here.getSecureStringValueFresh('saved_logins')).toBe('from the unseen page');
    expect(await here.getSecureStringValue('saved_logins')).toBe('from the unseen page');
  });

  it('that belong to the session are always read fresh, and the last reading is at hand', async () => {
    const shared = memoryBackends();
    const here = await memoryPrefs(shared);
    expect(here.secureValueAlreadyRead()).toBeNull();
    for (const value of ['one', 'two']) {
      await shared.secure.write('api_token', value);
      await shared.secure.write('rtc_admission_token', value);
      expect(await here.getSecureStringValue('api_token')).toBe(value);
      expect(here.secureValueAlreadyRead()).toBe(value);
      // The admission token is not among the keys that are read from the disk each time, so the
      // second round still gets the first round's value from memory.
      expect(await here.getSecureStringValue('rtc_admission_token')).toBe('one');
    }
  });

  it('keep the new value when a slow read brings the old one', async () => {
    const backends = memoryBackends();
    let answer = (_value: string) => {};
    // The read hangs until the test calls `answer`, so a write can be finished in between.
    backends.secure.read = () =>
      new Promise((resolve) => {
        answer = resolve;
      });
    const prefs = await memoryPrefs(backends);

    const reading = prefs.getSecureStringValueFresh('api_token');
    await prefs.setSecureStringValue('api_token', 'new');
    answer('old');

    // The write that was noted when the reading began is no longer the latest, so 'old' is dropped
    // and the cached 'new' is returned.
    expect(await reading).toBe('new');
    expect(prefs.secureValueAlreadyRead()).toBe('new');
  });

  it('of a session that is yet to be stored serve nobody: it would be lost with a page that is closed now', async () => {
    const backends = memoryBackends();
    const prefs = await memoryPrefs(backends);
    await prefs.setSecureStringValue('api_token', 'old');
    const { write } = backends.secure;
    let store = () => {};
    // Holds each write back until `store` is called, then passes it on to the real one.
    backends.secure.write = async (key, value) => {
      await new Promise<void>((resolve) => {
        store = resolve;
      });
      await write(key, value);
    };

    const reading = prefs.getSecureStringValue('api_token');
    const writing = prefs.setSecureStringValue('api_token', 'new');
    // From here on reads are served from the cache instead of the disk. A session's value enters
    // it only after it is stored, so 'old' still serves.
    appLifecycle.next('detached');
    // The lifecycle is shared by the whole module, and would stay detached for later tests.
    onTestFinished(() => appLifecycle.next('resumed'));
    const lastWords = () =>
      Promise.all([prefs.getSecureStringValue('api_token'), prefs.secureValueAlreadyRead()]);
    expect(await lastWords()).toEqual(['old', 'old']);
    // A settled `reading` would win, as it stands first. 'waits' shows that it still hangs on the
    // write that began after it.
    expect(await Promise.race([reading, 'waits'])).toBe('waits');
    store();
    await writing;
    expect([await reading, ...(await lastWords())]).toEqual(['new', 'new', 'new']);

    // Whoever signs out while it is being stored is out at once.
    const another = prefs.setSecureStringValue('api_token', 'newer');
    // Removing puts null in the cache at once, without waiting for the disk. When 'newer' is
    // stored at last, the removal is the latest change of the key, so the value does not get back
    // into the cache.
    const removing = prefs.removeSecureKey('api_token');
    expect(await lastWords()).toEqual([null, null]);
    store();
    await Promise.all([another, removing]);
    expect(await lastWords()).toEqual([null, null]);
  });
});
