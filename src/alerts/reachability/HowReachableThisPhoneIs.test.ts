/*
 * Puts three answers of the permission channel through read: granted and no answer at all both
 * count as allowed, and only denied does not.
 */
import { expect, it, vi } from 'vitest';
import { permissionsChannel } from '../../host/channels/permissionsChannel.ts';
import { HowReachableThisPhoneIs } from './HowReachableThisPhoneIs.ts';

// Makes read ask permissionsChannel, which is spied on, and not PlatformPermissions.
vi.mock('../../host/inAndroidHost.ts', () => ({ inAndroidHost: true }));

it('says that notifications are off only when the phone has said so', async () => {
  const status = vi.spyOn(permissionsChannel, 'status');
  const notices = [];
  for (const answer of ['granted', undefined, 'denied'] as const) {
    status.mockResolvedValue(answer);
    notices.push((await HowReachableThisPhoneIs.read()).notices);
  }
  expect(notices).toEqual([true, true, false]);
});
