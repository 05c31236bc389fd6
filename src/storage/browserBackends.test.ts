/*
 * Checks the settings and secrets of the browser from the service down to IndexedDB. Most cases
 * write through one page and read through another opened later on the same database, which
 * separates what a page merely remembers from what reached the disk. Helpers that go to IndexedDB
 * directly inspect or damage entries behind the service's back. `DiskInTest` makes the disk full,
 * limited or stuck, and fake clocks carry a test over the waiting times. Each test starts with a
 * new, empty database factory, so they can share the name 'test'.
 */
import { IDBDatabase, IDBFactory } from 'fake-indexeddb';
import 'fake-indexeddb/auto';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { openBackends, whySettingsAreClosed } from './browserBackends.ts';
import { DiskInTest } from './DiskInTest.fixture.ts';
import { Reserve } from './Reserve.ts';
import { SharedPrefsStorageService } from './SharedPrefsStorageService.ts';
import { whatIsKnown } from './whatIsKnown.ts';

/**
 * Every call builds its own service, so two results behave like two tabs on one database, and a
 * later call like the next start. Nothing is carried over in the service object itself.
 */
const openPage = () => new SharedPrefsStorageService(() => openBackends('test')).init();

beforeEach(() => vi.stubGlobal('indexedDB', new IDBFactory()));
// Spies on prototypes and static methods outlive the database factory of a test, and a fake clock
// left in place would stop the timers of the next one. Hence all three are undone, also when a
// test fails halfway.
afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

/**
 * No version is given, so an existing database opens as it is. It has to have been set up through
 * `openBackends` first: otherwise IndexedDB would create an empty one without stores, and the
 * transactions below would throw.
 */
function openDatabase(): Promise<IDBDatabase> {
  return new Promise((resolve, reject) => {
    const request = indexedDB.open('test');
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });
}

/**
 * `getAll` gives the values without their keys, in the order of the keys. Callers that take the
 * first element therefore rely on there being just one entry, or on it not mattering which one
 * they get.
 */
async function everythingStored(store: string): Promise<unknown[]> {
  const db = await openDatabase();
  return new Promise((resolve) => {
    const request = db.transaction(store).objectStore(store).getAll();
    request.onsuccess = () => resolve(request.result);
  });
}

/**
 * Writes past the service, so no open page is told of the change and no type or cipher is applied.
 */
async function put(store: string, key: string, value: unknown): Promise<void> {
  const db = await openDatabase();
  await new Promise<void>((resolve) => {
    const transaction = db.transaction(store, 'readwrite');
    transaction.objectStore(store).put(value, key);
    // The request succeeds before the transaction is committed. Waiting for `oncomplete` means
    // that the entry is really there when the caller goes on.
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
    // Decoders commonly drop a leading U+FEFF as a byte order mark. That character and the umlaut
    // show that the text comes back exactly, not just nearly.
    await first.setSecureStringValue('saved_logins', '\uFEFF pässword');

    const next = await openPage();
    expect(next.getStringValue('display_name')).toBe('Dock 4');
    expect(next.getBoolValue('is_muted')).toBe(true);
    expect(next.getIntValue('upload_limit_mb')).toBe(25);
    expect(next.getDoubleValue('shake_x_threshold_g')).toBe(5);
    // JavaScript has one number type, so 5 alone does not tell an int from a double. The stored
    // type decides: asked for as an int, the double 5 is not found and the default -1 comes back.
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
    // The page that removes the name is not the one that wrote it, so `here` can lose it only by
    // hearing of the removal.
    await there.removeKey('active_channel_name');

    // Which of 'light' and 'dark' comes last is not fixed, so a third page reads the winner from
    // the disk. Both older pages must then agree with it, also the one whose own write lost.
    const last = (await openPage()).getStringValue('app_theme_mode');
    await vi.waitFor(() => {
      expect([here, there].map((prefs) => prefs.getStringValue('app_theme_mode'))).toEqual([last, last]);
      expect(here.hasKey('active_channel_name')).toBe(false);
    });
  });

  it('can be asked for at once, without losing what is being written meanwhile', async () => {
    // With a channel that carries nothing, the pages do not hear of each other's writes. Whatever
    // `here` learns from `there` must then come from `reload`.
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

    // Neither call is awaited before the other starts, so the reload may read the disk before
    // 'dark' is on it. It has to bring in 'Dock' without putting the older state over the page's
    // own write.
    const reloading = here.reload();
    const writing = here.setStringValue('app_theme_mode', 'dark');
    await reloading;
    expect(here.getStringValue('active_channel_name')).toBe('Dock');
    expect(here.getStringValue('app_theme_mode')).toBe('dark');
    await writing;

    await there.setStringValue('app_theme_mode', 'light');
    // The same with a conflict: the disk says 'light', and 'system' is still on its way. The
    // page's own later write must win.
    await Promise.all([here.setStringValue('app_theme_mode', 'system'), here.reload()]);
    expect(here.getStringValue('app_theme_mode')).toBe('system');
  });

  it('come onto the disk together, or not at all, when they were written in the same moment', async () => {
    const page = await openPage();
    // The spy is set after the page has opened, so transactions of the opening are not counted.
    const transaction = vi.spyOn(IDBDatabase.prototype, 'transaction');
    await Promise.all([
      page.setBoolValue('sos_countdown_active', true),
      page.setStringValue('sos_countdown_deadline_utc', 'soon'),
      page.removeKey('sos_timer'),
    ]);
    // Three changes made without waiting in between must share one write transaction. IndexedDB
    // commits a transaction whole or not at all, so a countdown can't be stored as active without
    // its deadline.
    expect(transaction.mock.calls.filter(([, mode]) => mode === 'readwrite')).toHaveLength(1);
    const next = await openPage();
    expect([
      next.getBoolValue('sos_countdown_active'),
      next.getStringValue('sos_countdown_deadline_utc'),
    ]).toEqual([true, 'soon']);
  });

  it('read as absent where the disk holds something else', async () => {
    const first = await openPage();
    await first.setStringValue('my_role', 'yes');
    // One entry claims to be an int but holds text, the other is a bare number without a type.
    // Both must count as absent, and the sound `my_role` beside them must still be read.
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
    // In latin1 each byte becomes one character, so readable ASCII text within the stored bytes
    // would show up in the search below.
    const bytes = stored.map((value) => Buffer.from(value as Uint8Array).toString('latin1'));
    expect(bytes).toHaveLength(2);
    expect(bytes.join()).not.toContain('horse');
    // Both secrets have the same text. Equal bytes would reveal that to anyone who reads the
    // store.
    expect(bytes[0]).not.toBe(bytes[1]);
    const [key] = await everythingStored('keys');
    // Web Crypto refuses to export a key that is not extractable, yet IndexedDB can store the key
    // object itself. So it can be used at the next start without its bytes ever being handed to a
    // script.
    expect((key as CryptoKey).extractable).toBe(false);
  });

  it('share one key when two pages start for the first time together', async () => {
    // Both pages find an empty database and need a key. If each kept its own, neither could read
    // what the other wrote, which the reads across pages below would show as null.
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
    // Three million characters take longer to encipher than four. If each write went to the disk
    // as soon as its cipher was ready, the long one could land last and replace 'last'. The read,
    // started before either write is awaited, must see the latest call too.
    const long = secure.write('api_token', 'x'.repeat(3_000_000));
    const short = secure.write('api_token', 'last');
    expect(await secure.read('api_token')).toBe('last');
    await Promise.all([long, short]);
  });

  it('hold although another page wrote before, and somebody asks for them in the same moment', async () => {
    const [here, there] = [await openPage(), await openPage()];
    await there.setSecureStringValue('api_token', 'renewed');
    // The read is started but not awaited, so it overlaps the write that follows. The disk still
    // holds 'renewed' then, and that older value must neither be returned nor take the place of
    // 'signed in'.
    const asked = here.getSecureStringValueFresh('api_token');
    await here.setSecureStringValue('api_token', 'signed in');
    expect(await asked).toBe('signed in');
    expect(await (await openPage()).getSecureStringValue('api_token')).toBe('signed in');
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

    // Damage gives null instead of an error, and the entry is deleted, so the next read does not
    // meet it again.
    expect(await secure.read('api_token')).toBeNull();
    expect(await everythingStored('secure')).toEqual([]);
  });

  it('do not open under another name', async () => {
    const { secure } = await openBackends('test');
    await secure.write('account a', 'secret');
    const [stored] = await everythingStored('secure');
    // The bytes are intact and the key is the same, only the name differs. Null here shows that a
    // stored secret is tied to its name, so one account's entry can't be passed off as another's.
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
    // An empty store would look like a user who has never set anything or signed in. The rejection
    // lets the caller tell that apart from a browser that can't store.
    await expect(openPage()).rejects.toThrow();
  });

  it('is slow: it is waited for, and nothing is missing', async () => {
    await (await openPage()).setStringValue('active_channel_name', 'Dock');
    // Only the timeouts are faked. A minute passes for them in one step, before the database has
    // had a turn to answer, so an opening that gave up after some time would fail here.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    const opening = openPage();
    vi.advanceTimersByTime(60_000);
    expect((await opening).getStringValue('active_channel_name')).toBe('Dock');
  });

  it('deletes the database under us: the next write begins a new one', async () => {
    const prefs = await openPage();
    await prefs.setSecureStringValue('saved_logins', 'x');
    await new Promise<void>((resolve) => {
      // IndexedDB reports success only once the open connections are closed, so this also needs
      // the page to let go of its own when the deletion asks for it.
      indexedDB.deleteDatabase('test').onsuccess = () => resolve();
    });

    // The cipher key went with the database, so the secret needs a new one while the plain write
    // needs new stores. Both start together and must end up in the same new database.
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

describe('a disk that is full', () => {
  const sos = 'own_sos_unfinished::a::1';

  it('still takes what must not be lost, in the room that is kept in reserve', async () => {
    const disk = new DiskInTest({ hasReserve: true });
    const here = await openPage();
    await here.setSecureStringValue('api_refresh_token', 'old');
    // From here on writes are refused until the reserve is given up. The refresh token matters
    // most: its old value is still on the disk and would be read at the next start if the new one
    // were dropped.
    disk.isFull = true;
    await Promise.all([
      here.setStringValue(sos, 'on'),
      here.setSecureStringValue('api_refresh_token', 'new'),
      here.setBoolValue('api_session_present', true),
    ]);

    expect(here.isKept(sos)).toBe(true);
    const next = await openPage();
    expect([next.getStringValue(sos), next.getBoolValue('api_session_present')]).toEqual(['on', true]);
    expect(await next.getSecureStringValue('api_refresh_token')).toBe('new');
  });

  it('takes no more of the reserve for what it refused before there was room', async () => {
    new DiskInTest({ hasReserve: true });
    const somethingElse = vi.spyOn(Reserve, 'next');
    const began = performance.now();
    // Both calls carry the same starting time. The first makes room; the second is for a write
    // that began before that, so its refusal says nothing about the room since made, and no more
    // is given up.
    for (const _write of [1, 2]) await Reserve.giveUp(began);
    expect(somethingElse).not.toHaveBeenCalled();
    // A time after the room was made means that it was not enough, so now the next part is asked
    // for, once.
    await Reserve.giveUp(performance.now());
    expect(somethingElse).toHaveBeenCalledOnce();
  });

  it('is asked again a moment later, though nobody writes anything else', async () => {
    const disk = new DiskInTest();
    const here = await openPage();
    disk.isFull = true;
    // The write resolves although the disk refused it. The page holds the value, and its own retry
    // has to store it, as nothing else is written afterwards.
    await here.setStringValue(sos, 'on');
    disk.isFull = false;
    await vi.waitFor(async () => expect((await openPage()).getStringValue(sos)).toBe('on'));
  });

  it('takes small values while it has no room for a large one, which is tried again more and more rarely', async () => {
    const disk = new DiskInTest();
    const here = await openPage();
    disk.largest = 1000;
    await here.setStringValue('chat_drafts', 'x'.repeat(2000));
    await new Promise((resolve) => setTimeout(resolve, 1500));
    // Each is three refusals: the connection may be closed, or the disk full.
    expect(disk.refusals).toBeLessThanOrEqual(9);
    await here.setStringValue(sos, 'on');
    expect([here.isKept(sos), (await openPage()).getStringValue(sos)]).toEqual([true, 'on']);

    disk.largest = 3000;
    // The last argument is a time limit in milliseconds, not a size. The pauses between tries have
    // grown by now, so the usual second of `waitFor` could be too short.
    await vi.waitFor(async () => expect((await openPage()).hasKey('chat_drafts')).toBe(true), 3000);
  });

  it('breaks nothing off: all that is written holds, and is stored when there is room', async () => {
    const disk = new DiskInTest();
    const here = await openPage();
    await here.setStringValue('room_name', 'Dock');
    await here.setSecureStringValue('api_token', 'old');
    await here.setSecureStringValue('api_refresh_token', 'old');
    disk.isFull = true;
    await here.setStringValue('chat_drafts', 'x'.repeat(1000));
    await here.removeKey('room_name');
    await here.setSecureStringValue('api_token', 'new');
    await here.removeSecureKey('api_refresh_token');
    // Collects what the page itself answers, before and after a reload. Changes not yet stored
    // must count as done, removals included: 'old' is still on the disk for the refresh token, but
    // the page has to say null.
    const seen = async () => [
      here.getStringValue('chat_drafts')?.length,
      here.hasKey('room_name'),
      await here.getSecureStringValueFresh('api_token'),
      await here.getSecureStringValueFresh('api_refresh_token'),
      await here.secureKeys(),
    ];
    const now = [1000, false, 'new', null, ['api_token']];
    expect(await seen()).toEqual(now);
    // `isKept` tells whether a value is on the disk, not whether the page has it: false here
    // although the draft can be read, and true at the end.
    expect(here.isKept('chat_drafts')).toBe(false);
    await here.reload();
    expect(await seen()).toEqual(now);

    disk.isFull = false;
    await here.setBoolValue('is_muted', true);
    await vi.waitFor(async () => {
      const next = await openPage();
      expect([next.getStringValue('chat_drafts')?.length, next.hasKey('room_name')]).toEqual([1000, false]);
      expect([
        await next.getSecureStringValue('api_token'),
        await next.getSecureStringValue('api_refresh_token'),
      ]).toEqual(['new', null]);
    });
    expect(here.isKept('chat_drafts')).toBe(true);
  });

  it('takes no newer value of another page away, but a session that was removed stays so', async () => {
    const disk = new DiskInTest();
    const [here, there] = [await openPage(), await openPage()];
    await here.setStringValue('active_channel_name', 'Dock');
    await here.setSecureStringValue('saved_logins', 'old');
    await here.setSecureStringValue('api_token', 'old');
    disk.isFull = true;
    await here.setStringValue('active_channel_name', 'Valley');
    await here.setSecureStringValue('saved_logins', 'new');
    // Three changes of `here` are now waiting while the disk holds the older state. The other page
    // then writes all three names, so each waiting change meets a newer value when its turn comes.
    await here.removeSecureKey('api_token');

    disk.isFull = false;
    await there.setStringValue('active_channel_name', 'Quay');
    await there.setSecureStringValue('saved_logins', 'newest');
    await there.setSecureStringValue('api_token', 'renewed');
    expect(await here.getSecureStringValueFresh('saved_logins')).toBe('newest');
    // A waiting value gives way to a newer one, but a waiting removal of the session does not.
    // Otherwise a renewal in another tab would bring back a session that was ended here.
    expect(await here.getSecureStringValueFresh('api_token')).toBeNull();
    await here.reload();
    expect(here.getStringValue('active_channel_name')).toBe('Quay');
    await vi.waitFor(async () => {
      const next = await openPage();
      expect(next.getStringValue('active_channel_name')).toBe('Quay');
      expect(await next.getSecureStringValue('saved_logins')).toBe('newest');
      expect(await next.getSecureStringValue('api_token')).toBeNull();
    });
  });
});

it('nobody waits longer than a second for a disk that hangs, and what they wrote comes after all', async () => {
  const disk = new DiskInTest();
  const here = await openPage();
  await here.setSecureStringValue('api_token', 'session');
  const goesOn = await disk.hangs('test');
  // `performance` is faked as well, so that waiting times measured with it pass together with the
  // timeouts.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] });
  const token = here.getSecureStringValue('api_token');
  const written = here.setStringValue('active_channel_name', 'Dock');
  await vi.advanceTimersByTimeAsync(1_000);
  // After a second the read answers with what the page remembers, and the write below resolves
  // without having reached the disk.
  expect(await token).toBe('session');
  await written;
  const atOnce = [here.setSecureStringValue('api_token', 'renewed'), here.getSecureStringValue('api_token')];
  // The disk is already known to hang, so these calls may not use up another second each. No time
  // passes here, only the pending promises get their turn.
  await vi.advanceTimersByTimeAsync(0);
  expect(await Promise.all(atOnce)).toEqual([undefined, 'renewed']);
  vi.useRealTimers();

  goesOn();
  await vi.waitFor(async () => {
    const next = await openPage();
    expect(next.getStringValue('active_channel_name')).toBe('Dock');
    expect(await next.getSecureStringValue('api_token')).toBe('renewed');
  });
});

it('a page that was there before the first session knows it while the disk hangs', async () => {
  const disk = new DiskInTest();
  const [here, there] = [await openPage(), await openPage()];
  await there.setSecureStringValue('api_token', 'session');
  // This page has never written the token. It must remember what it reads here, as that is its
  // only source once the disk hangs.
  expect(await here.getSecureStringValue('api_token')).toBe('session');
  const goesOn = await disk.hangs('test');
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] });
  const token = here.getSecureStringValue('api_token');
  await vi.advanceTimersByTimeAsync(1_000);
  expect(await token).toBe('session');
  goesOn();
});

it('a disk that is slow is waited for where an older session would be the end of it', async () => {
  const disk = new DiskInTest();
  const [here, there] = [await openPage(), await openPage()];
  await here.setSecureStringValue('api_refresh_token', 'served already');
  await there.setSecureStringValue('api_refresh_token', 'newest');
  const goesOn = await disk.hangs('test');
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] });
  // `here` remembers 'served already' while the disk has 'newest'. An ordinary read may fall back
  // to the remembered token after a second; the fresh read below must still be waiting after five
  // more, because renewing with a used token could end the session.
  const onTheWayOfARequest = here.getSecureStringValue('api_refresh_token');
  await vi.advanceTimersByTimeAsync(1_000);
  expect(await onTheWayOfARequest).toBe('served already');
  const forARenewal = here.getSecureStringValueFresh('api_refresh_token');
  await vi.advanceTimersByTimeAsync(5_000);
  vi.useRealTimers();
  goesOn();
  expect(await forARenewal).toBe('newest');
});

describe('site data that somebody clears', () => {
  const clear = () =>
    new Promise<void>((resolve) => {
      indexedDB.deleteDatabase('test').onsuccess = () => resolve();
    });
  const fill = async () => {
    const page = await openPage();
    await page.setBoolValue('is_user_login', true);
    await page.setSecureStringValue('api_token', 'session');
    await page.setSecureStringValue('api_refresh_token', 'next');
    return page;
  };
  afterEach(() => {
    // `whatIsKnown` is shared by the whole module, so an answer left at true would bring cleared
    // data back in later tests.
    whatIsKnown.isNeeded = async () => false;
  });

  it('is gone, unless others rely on what this page knows: then it comes back whole', async () => {
    for (const isNeeded of [false, true]) {
      whatIsKnown.isNeeded = async () => isNeeded;
      const here = await fill();
      await clear();
      // The reload is where the page notices the loss. Depending on `isNeeded` it either forgets
      // as well or writes back everything it knows, secrets included, which the new page then
      // finds.
      await here.reload();
      expect(here.getBoolValue('is_user_login')).toBe(isNeeded);
      const next = await openPage();
      expect([
        next.getBoolValue('is_user_login'),
        await next.getSecureStringValue('api_token'),
        await next.getSecureStringValue('api_refresh_token'),
      ]).toEqual(isNeeded ? [true, 'session', 'next'] : [false, null, null]);
    }
  });

  it('may have been one secret alone, also one that was only damaged', async () => {
    const here = await fill();
    const lose = async () => {
      // Forty bytes that were never enciphered take the place of one secret, while the rest of the
      // database stays intact.
      await put('secure', 'api_token', new Uint8Array(40));
      return here.getSecureStringValue('api_token');
    };
    // The order matters: with true the secret is repaired on the disk and damaged again
    // afterwards. With false it is given up for good, so that pass has to come last.
    whatIsKnown.isNeeded = async () => true;
    expect(await lose()).toBe('session');
    expect(await (await openPage()).getSecureStringValue('api_token')).toBe('session');
    whatIsKnown.isNeeded = async () => false;
    expect(await lose()).toBeNull();
  });
});

describe('settings that do not open', () => {
  it('are tried again until they do, with all that they hold', async () => {
    const disk = new DiskInTest();
    await (await openPage()).setStringValue('active_channel_name', 'Dock');
    disk.isFull = true;
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] });
    const opening = openPage();
    const pass = async (milliseconds: number) => {
      await vi.advanceTimersByTimeAsync(milliseconds);
      // `setImmediate` is not faked, so this gives the database a real turn to answer between two
      // steps of the fake clock.
      await new Promise(setImmediate);
      return whySettingsAreClosed.value;
    };
    // Half a second of trouble is not reported yet. Eight more steps make 4.5 seconds in all, and
    // by then the reason must be known, while the opening goes on trying instead of failing.
    expect(await pass(500)).toBeNull();
    for (let tries = 0; tries < 8; tries++) await pass(500);
    expect(whySettingsAreClosed.value).toBe('noRoom');
    disk.isFull = false;
    await pass(500);
    expect((await opening).getStringValue('active_channel_name')).toBe('Dock');
    expect(whySettingsAreClosed.value).toBeNull();
  });

  it('find the room that was kept in reserve', async () => {
    const disk = new DiskInTest({ hasReserve: true });
    disk.isFull = true;
    // Opening needs room on the disk too. Here the reserve provides it at once, and the list is
    // empty because nothing was stored before.
    expect((await openPage()).keys()).toEqual([]);
  });
});
