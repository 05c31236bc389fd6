// @vitest-environment jsdom

import { act, renderHook } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { PermissionSheets } from '../../account/permissions/PermissionSheets.tsx';
import { PlatformPermissions } from '../../account/permissions/PlatformPermissions.ts';
import { signedInPrefs } from '../../account/signedInPrefs.fixture.ts';
import { aQuietChannel } from '../../channel/bloc/aQuietChannel.fixture.ts';
import { getIt } from '../../services.ts';
import { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { useFirstQuestions } from './useFirstQuestions.ts';

/**
 * The store is filled before it is registered, so the hook finds a signed-in account from its
 * first read.
 */
const store = await signedInPrefs();
const ada = { id: 'ada', serverId: 'harbour', status: 'approved' };
await store.setStringValue('account_profiles', JSON.stringify([ada]));
await store.setStringValue('auth_mode', 'logged_in');
await store.setBoolValue('api_refresh_session_present', true);
getIt.lazySingleton(SharedPrefsStorageService, () => store);
aQuietChannel(store);

it('explains the microphone, but not to somebody who has allowed it by joining a channel at once', async () => {
  vi.useFakeTimers();
  const status = vi.spyOn(PlatformPermissions, 'status');
  const explain = vi.spyOn(PermissionSheets, 'explain').mockResolvedValue(false);
  // The order matters: the calls to explain add up over both passes, from 0 after the first to 1
  // after the second.
  for (const joinsAtOnce of [true, false]) {
    // The mock answers for every permission. Notifications are thus not 'denied' either, and their
    // question is skipped.
    status.mockResolvedValue('restricted');
    const frame = renderHook(useFirstQuestions);
    await act(() => vi.advanceTimersByTimeAsync(500));
    // The permission arrives 500 ms after mounting, while the hook is still waiting for its
    // moment. In the second pass it stays 'restricted'.
    if (joinsAtOnce) status.mockResolvedValue('granted');
    await act(() => vi.advanceTimersByTimeAsync(2000));
    expect(explain).toHaveBeenCalledTimes(joinsAtOnce ? 0 : 1);
    // Unmounting aborts this frame's moment, so it can't ask during the next pass.
    frame.unmount();
  }
});
