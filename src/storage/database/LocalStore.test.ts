import { afterEach, expect, it, vi } from 'vitest';
import { memoryBackends } from '../memoryBackends.fixture.ts';
import type { LocalDatabase } from './LocalDatabase.ts';
import { LocalDatabaseKeyStore } from './LocalDatabaseKeyStore.ts';
import { LocalStore } from './LocalStore.ts';

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const keyName = 'corvane_local_db_sqlcipher_key_v1';
const readKey = LocalDatabaseKeyStore.readOrCreateDatabasePassword;

it('makes a key once, and keeps a usable one', async () => {
  const { secure } = memoryBackends();
  // One character too few, so a new key has to replace it.
  await secure.write(keyName, 'x'.repeat(31));
  const made = await readKey(secure);
  expect(made).toMatch(/^[\w-]{43}=$/);
  expect(await readKey(secure)).toBe(made);

  // 32 characters remain after trimming, which is just enough.
  await secure.write(keyName, ` ${'y'.repeat(32)} `);
  expect(await readKey(secure)).toBe('y'.repeat(32));
});

it('makes no database with a key that the device has no room for', async () => {
  const { secure } = memoryBackends();
  // Also a minute later, when it is known already.
  for (const _try of [1, 2])
    await expect(readKey({ ...secure, isKept: () => false })).rejects.toThrow('no room');
});

it('opens once, tries again a minute after a failure, and says when something was slow', async () => {
  vi.useFakeTimers();
  const log = vi.spyOn(console, 'log').mockImplementation(() => {});
  const open = vi.fn(async (): Promise<LocalDatabase> => {
    await new Promise((resolve) => setTimeout(resolve, 2500));
    throw new Error('not today');
  });
  const store = new LocalStore(open);
  store.warmUp();
  // Attached before the clock moves, so that the rejection finds someone waiting for it.
  const opened = expect(store.database).rejects.toThrow('not today');
  await vi.runAllTimersAsync();
  await opened;
  // Still the first failure, handed out again without another opening.
  await expect(store.database).rejects.toThrow('not today');
  expect(open).toHaveBeenCalledOnce();
  // The wait has to be longer than 60,000ms; at exactly that the old failure would still stand.
  vi.advanceTimersByTime(60_001);
  const database = { run: async () => [] };
  open.mockResolvedValueOnce(database);
  expect(await Promise.all([store.database, store.database])).toEqual([database, database]);
  expect(open).toHaveBeenCalledTimes(2);
  expect(log.mock.calls).toEqual([['CorvaneStore opening the store took 2500ms']]);

  // 1500ms is below the limit of 2000ms, so the log keeps its single line.
  void store.timed('replacing the channel list', () => new Promise((resolve) => setTimeout(resolve, 1500)));
  await vi.runAllTimersAsync();
  expect(log).toHaveBeenCalledOnce();
});
