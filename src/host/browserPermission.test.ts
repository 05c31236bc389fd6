/*
 * Checks which calls reach the browser and which are answered from the statuses kept by name.
 * These outlive a single call, so the steps build on each other.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { browserPermission } from './browserPermission.ts';

afterEach(() => void vi.unstubAllGlobals());

it('asks the browser once for each permission, and again after a question to the person', async () => {
  const query = vi.fn(async ({ name }: { name: string }) => {
    if (name === 'midi') throw new TypeError('Unknown');
    return { name, state: 'prompt' };
  });
  vi.stubGlobal('navigator', { permissions: { query } });
  const first = await browserPermission('geolocation');
  expect(await browserPermission('geolocation')).toBe(first);
  expect(await browserPermission('camera')).toMatchObject({ name: 'camera' });
  // Three calls made two queries, one for each name.
  expect(query).toHaveBeenCalledTimes(2);

  // `afresh` passes over the kept status and puts the new one in its place, which the next plain
  // call gets.
  const next = await browserPermission('geolocation', { afresh: true });
  expect(next).not.toBe(first);
  expect(await browserPermission('geolocation')).toBe(next);
  expect(await browserPermission('midi')).toBeNull();
});
