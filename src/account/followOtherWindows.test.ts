/*
 * Opens two stores on the same browser backends, one for this window and one for another, and
 * checks how `followOtherWindows` reacts when the other window writes a new account. The listeners
 * push into one array, `heard`, so the order of the steps is checked along with their number. The
 * visit, the account and the permissions are shared singletons that the test sets up before it
 * subscribes.
 */
import 'fake-indexeddb/auto';
import { afterEach, expect, it, vi } from 'vitest';
import { openBackends } from '../storage/browserBackends.ts';
import { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { CustomerAccountScope } from './CustomerAccountScope.ts';
import { followOtherWindows } from './followOtherWindows.ts';
import { GuestVisit } from './guests/GuestVisit.ts';
import { MyAccount } from './profile/MyAccount.ts';
import { AppPermissions } from './rights/AppPermissions.ts';
import { SessionState } from './SessionState.ts';
import { account } from './start.ts';
import { AccountVisit } from './visit/AccountVisit.ts';
import { tellOfLeavings } from './visit/tellOfLeavings.ts';

const openWindow = () => new SharedPrefsStorageService(() => openBackends('two windows')).init();

afterEach(() => GuestVisit.ended());

it('goes on as whoever came in elsewhere, and leaves alone what is stored of them', async () => {
  const [here, there] = [await openWindow(), await openWindow()];
  await here.setStringValue('active_account_id', 'ada');
  await MyAccount.instance.heard(here, { bio: 'Ships first', role: 'Driver' });
  MyAccount.instance.start(here);
  GuestVisit.began();
  // `catchUp` tells of a leaving only if a visit is in force and its scope differs from the stored
  // one.
  AccountVisit.current.next(
    new AccountVisit(CustomerAccountScope.whichAccount('ada', CustomerAccountScope.defaultServerId())),
  );
  const heard: string[] = [];
  const permissions = AppPermissions.changes.value;
  tellOfLeavings(async (leaving) => {
    heard.push(leaving.elsewhere ? 'forget' : 'with the store');
    await account.forget?.(leaving, here);
  });
  SessionState.instance.subscribe(() => heard.push('session'));
  followOtherWindows(here, () => heard.push('start over'));

  // Theme, role and bio are no keys of who is in, so these three writes start nothing by
  // themselves; the two after them do.
  await there.setStringValue('app_theme_mode', 'light');
  await there.setStringValue('my_role', 'Medic');
  await there.setStringValue('my_bio', 'On call');
  await there.setStringValue('active_account_id', 'ben');
  await there.setBoolValue('is_user_login', true);
  await vi.waitFor(() => expect(heard).toEqual(['forget', 'start over', 'session']), 3000);

  expect(MyAccount.instance.standing.value).toMatchObject({ bio: 'On call', role: 'Medic' });
  expect(AppPermissions.changes.value).toBe(permissions + 1);
  expect(GuestVisit.isLive).toBe(false);
  await there.reload();
  expect((['my_bio', 'my_role'] as const).map((key) => there.getStringValue(key))).toEqual([
    'On call',
    'Medic',
  ]);

  // What this window does itself is no news to it.
  await here.setStringValue('active_account_id', 'ada');
  // Longer than the 500 ms that changes take to settle, so a reaction to the write above would be
  // in `heard` by now.
  await new Promise((resolve) => setTimeout(resolve, 700));
  expect(heard).toHaveLength(3);
});
