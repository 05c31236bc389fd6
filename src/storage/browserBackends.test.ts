import { IDBFactory, IDBObjectStore } from 'fake-indexeddb';
import 'fake-indexeddb/auto';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { openBackends } from './browserBackends.ts';
import { SharedPrefsStorageService } from './SharedPrefsStorageService.ts';

const openPage = () => new SharedPrefsStorageService(() => openBackends('test')).init();

beforeEach(() => vi.stubGlobal('indexedDB', new IDBFactory()));
afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

function openDatabase(): Promise<IDBDatabase> {
  return new Promise((resolve, reject) => {
    const request = indexedDB.open('test');
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });
}

async function everythingStored(store: string): Promise<unknown[]> {
  const db = await openDatabase();
  return new Promise((resolve) => {
    const request = db.transaction(store).objectStore(store).getAll();
    request.onsuccess = () => resolve(request.result);
  });
}

async function put(store: string, key: string, value: unknown): Promise<void> {
  const db = await openDatabase();
  await new Promise<void>((resolve) => {
    const transaction = db.transaction(store, 'readwrite');
    transaction.objectStore(store).put(value, key);
    transaction.oncomplete = () => resolve();
  });
}

describe('the settings of the browser', () => {
  it('are there again at the next start, each with its type', async () => {
    const first = await openPage();
    await first.setStringValue('display_name', 'Dock 4');
    await first.setBoolValue('is_muted', true);
    await first.setIntValue('upload_limit_mb', 25);
    await first.setDoubleValue('shake_x_threshold_g', 5);
    await first.setStringList('wake_answered', ['a', 'b']);
    await first.setStringValue('sos_timer', 'x');
    await first.removeKey('sos_timer');
    await first.setSecureStringValue('saved_logins', '\uFEFF pässword');

    const next = await openPage();
    expect(next.getStringValue('display_name')).toBe('Dock 4');
    expect(next.getBoolValue('is_muted')).toBe(true);
    expect(next.getIntValue('upload_limit_mb')).toBe(25);
    expect(next.getDoubleValue('shake_x_threshold_g')).toBe(5);
    expect(next.getIntValue('shake_x_threshold_g', -1)).toBe(-1);
    expect(next.getStringListValue('wake_answered')).toEqual(['a', 'b']);
    expect(next.hasKey('sos_timer')).toBe(false);
    expect(await next.getSecureStringValue('saved_logins')).toBe('\uFEFF pässword');
  });

  it('reach the other pages, and the last write wins everywhere', async () => {
    const here = await openPage();
    const there = await openPage();
    await Promise.all([
      here.setStringValue('app_theme_mode', 'light'),
      there.setStringValue('app_theme_mode', 'dark'),
      here.setStringValue('active_channel_name', 'Dock'),
    ]);
    await there.removeKey('active_channel_name');

    const last = (await openPage()).getStringValue('app_theme_mode');
    await vi.waitFor(() => {
      expect([here, there].map((prefs) => prefs.getStringValue('app_theme_mode'))).toEqual([last, last]);
      expect(here.hasKey('active_channel_name')).toBe(false);
    });
  });

  it('can be asked for at once, without losing what is being written meanwhile', async () => {
    vi.stubGlobal(
      'BroadcastChannel',
      class {
        postMessage() {}
      },
    );
    const here = await openPage();
    const there = await openPage();
    await there.setStringValue('active_channel_name', 'Dock');
    expect(here.hasKey('active_channel_name')).toBe(false);

    const reloading = here.reload();
    const writing = here.setStringValue('app_theme_mode', 'dark');
    await reloading;
    expect(here.getStringValue('active_channel_name')).toBe('Dock');
    expect(here.getStringValue('app_theme_mode')).toBe('dark');
    await writing;
  });

  it('read as absent where the disk holds something else', async () => {
    const first = await openPage();
    await first.setStringValue('my_role', 'yes');
    await put('plain', 'my_team', { type: 'int', value: 'seven' });
    await put('plain', 'my_bio', 7);

    const next = await openPage();
    expect((['my_role', 'my_team', 'my_bio'] as const).filter((key) => next.hasKey(key))).toEqual([
      'my_role',
    ]);
  });
});

describe('secrets in the browser', () => {
  it('leave no readable trace, and never the same one twice', async () => {
    const prefs = await openPage();
    await prefs.setSecureStringValue('api_token', 'correct horse');
    await prefs.setSecureStringValue('api_refresh_token', 'correct horse');

    const stored = await everythingStored('secure');
    const bytes = stored.map((value) => Buffer.from(value as Uint8Array).toString('latin1'));
    expect(bytes).toHaveLength(2);
    expect(bytes.join()).not.toContain('horse');
    expect(bytes[0]).not.toBe(bytes[1]);
    const [key] = await everythingStored('keys');
    expect((key as CryptoKey).extractable).toBe(false);
  });

  it('share one key when two pages start for the first time together', async () => {
    const [here, there] = await Promise.all([openPage(), openPage()]);
    await here.setSecureStringValue('api_token', 'a');
    await there.setSecureStringValue('saved_logins', 'b');

    const next = await openPage();
    expect(await there.getSecureStringValue('api_token')).toBe('a');
    expect(await next.getSecureStringValue('api_token')).toBe('a');
    expect(await next.getSecureStringValue('saved_logins')).toBe('b');
  });

  it('take effect in the order of the calls, however long enciphering takes', async () => {
    const { secure } = await openBackends('test');
    const long = secure.write('api_token', 'x'.repeat(3_000_000));
    const short = secure.write('api_token', 'last');
    expect(await secure.read('api_token')).toBe('last');
    await Promise.all([long, short]);
  });

  it.each([
    ['cut short', (value: Uint8Array) => value.slice(0, 5)],
    ['empty', () => new Uint8Array()],
    ['changed', (value: Uint8Array) => value.with(20, (value[20] ?? 0) ^ 1)],
    ['of another kind', () => ({ text: 'plain' })],
  ])('read as absent when the stored value is %s, and are removed', async (_how, damage) => {
    const { secure } = await openBackends('test');
    await secure.write('api_token', 'secret');
    const [stored] = await everythingStored('secure');
    await put('secure', 'api_token', damage(stored as Uint8Array));

    expect(await secure.read('api_token')).toBeNull();
    expect(await everythingStored('secure')).toEqual([]);
  });

  it('do not open under another name', async () => {
    const { secure } = await openBackends('test');
    await secure.write('account a', 'secret');
    const [stored] = await everythingStored('secure');
    await put('secure', 'account b', stored);
    expect(await secure.read('account b')).toBeNull();
    expect(await secure.read('account a')).toBe('secret');
  });
});

describe('a browser that does not store', () => {
  it.each([
    ['has no database', () => vi.stubGlobal('indexedDB', undefined)],
    [
      'refuses it',
      () =>
        vi.spyOn(indexedDB, 'open').mockImplementation(() => {
          throw new DOMException('private mode', 'SecurityError');
        }),
    ],
  ])('%s: that is a failure, and no empty store', async (_how, prepare) => {
    prepare();
    await expect(openPage()).rejects.toThrow();
  });

  it('is slow: it is waited for, and nothing is missing', async () => {
    await (await openPage()).setStringValue('active_channel_name', 'Dock');
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    const opening = openPage();
    vi.advanceTimersByTime(60_000);
    expect((await opening).getStringValue('active_channel_name')).toBe('Dock');
  });

  it('has no room: who waits for the write hears it, and the value serves this run', async () => {
    const prefs = await openPage();
    vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
      throw new DOMException('disk full', 'QuotaExceededError');
    });
    await expect(prefs.setStringValue('active_channel_name', 'Dock')).rejects.toThrow('disk full');
    await expect(prefs.setSecureStringValue('saved_logins', 'secret')).rejects.toThrow('disk full');
    // An error that nobody catches would fail the run.
    void prefs.setStringValue('active_channel_name', 'Dock');
    void prefs.setSecureStringValue('saved_logins', 'secret');
    await new Promise((resolve) => setTimeout(resolve));
    expect(prefs.getStringValue('active_channel_name')).toBe('Dock');
    expect(await prefs.getSecureStringValue('saved_logins')).toBe('secret');
  });

  it('has no room: what it could not take stays as it was written, until another page writes there', async () => {
    const [here, there] = [await openPage(), await openPage()];
    await here.setStringValue('active_channel_name', 'Dock');
    await here.setSecureStringValue('api_token', 'old');
    const noRoom = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
      throw new DOMException('disk full', 'QuotaExceededError');
    });
    await expect(here.setStringValue('active_channel_name', 'Valley')).rejects.toThrow('disk full');
    await expect(here.setStringValue('room_name', '12')).rejects.toThrow('disk full');
    await expect(here.setSecureStringValue('api_token', 'new')).rejects.toThrow('disk full');
    const seen = async () => {
      await here.reload();
      const plain = (['active_channel_name', 'room_name'] as const).map((key) => here.getStringValue(key));
      return [...plain, await here.getSecureStringValue('api_token')];
    };
    expect(await seen()).toEqual(['Valley', '12', 'new']);

    noRoom.mockRestore();
    await there.setStringValue('active_channel_name', 'Quay');
    await there.setStringValue('room_name', '13');
    await there.setSecureStringValue('api_token', 'newest');
    expect(await seen()).toEqual(['Quay', '13', 'newest']);
    await here.removeKey('room_name');
    expect(await seen()).toEqual(['Quay', null, 'newest']);
  });

  it('has room again: what it could not take is stored after all', async () => {
    const here = await openPage();
    await here.setStringValue('active_channel_name', 'Dock');
    await here.setSecureStringValue('api_refresh_token', 'old');
    const noRoom = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
      throw new DOMException('disk full', 'QuotaExceededError');
    });
    void here.setStringValue('active_channel_name', 'Valley');
    void here.setStringValue('room_name', '12');
    void here.setSecureStringValue('api_refresh_token', 'new');
    await here.reload();
    await here.getSecureStringValueFresh('api_refresh_token');
    noRoom.mockRestore();

    await here.reload();
    await here.getSecureStringValueFresh('api_refresh_token');
    await vi.waitFor(async () => {
      const next = await openPage();
      expect([next.getStringValue('active_channel_name'), next.getStringValue('room_name')]).toEqual([
        'Valley',
        '12',
      ]);
      expect(await next.getSecureStringValue('api_refresh_token')).toBe('new');
    });
  });

  it('deletes the database under us: the next write begins a new one', async () => {
    const prefs = await openPage();
    await prefs.setSecureStringValue('saved_logins', 'x');
    await new Promise<void>((resolve) => {
      indexedDB.deleteDatabase('test').onsuccess = () => resolve();
    });

    await Promise.all([
      prefs.setStringValue('active_channel_name', 'Dock'),
      prefs.setSecureStringValue('api_token', 'secret'),
    ]);
    const next = await openPage();
    expect(next.getStringValue('active_channel_name')).toBe('Dock');
    expect(await next.getSecureStringValue('api_token')).toBe('secret');
    expect(await next.getSecureStringValue('saved_logins')).toBeNull();
  });
});
