/*
 * Checks that `practiceIdentity` keeps one identity per folder, shared by simultaneous and later
 * calls, and replaces it once the stored one is damaged or expired. Each test works in a temporary
 * folder of its own.
 */
import { mkdtemp, readdir, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { practiceIdentity } from './identity.ts';

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'corvane-identity-'));
});
afterEach(async () => {
  vi.useRealTimers();
  await rm(folder, { recursive: true });
});

/**
 * Joins all names in the folder, so a second file left behind would give a path that does not
 * exist, and the test would fail.
 */
const onlyFile = async () => join(folder, (await readdir(folder)).join());

it('is made once, also by starts at the same moment, and read by nobody else', async () => {
  const all = await Promise.all([1, 2, 3, 4].map(() => practiceIdentity(folder)));
  all.push(await practiceIdentity(folder));

  expect(new Set(all.map((one) => one.certificateKeyHash + one.manifestKey.publicKey)).size).toBe(1);
  // The mask drops the file type bits and leaves the permissions: read and write for the owner
  // alone.
  expect((await stat(await onlyFile())).mode & 0o777).toBe(0o600);
});

it.each([
  ['damaged', async () => writeFile(await onlyFile(), '{"cert": "')],
  [
    'expired',
    async () => void vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 10 * 365 * 86_400_000 }),
  ],
])('is made anew when it is %s', async (_what, happens) => {
  const old = await practiceIdentity(folder);
  await happens();
  // Two calls at once must agree on the same replacement, and the later call below must find it
  // again.
  const [one, other] = await Promise.all([practiceIdentity(folder), practiceIdentity(folder)]);

  expect(one.certificateKeyHash).not.toBe(old.certificateKeyHash);
  expect(one.certificateKeyHash).toBe(other.certificateKeyHash);
  expect((await practiceIdentity(folder)).certificateKeyHash).toBe(one.certificateKeyHash);
});
