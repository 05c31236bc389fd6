import { GuestVisit } from '../../account/guests/GuestVisit.ts';
import { ServerClock } from '../../account/requests/ServerClock.ts';
import type { AccountProfileEntity } from '../../account/saved/AccountProfileEntity.ts';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { beginVisit } from '../../account/visit/beginVisit.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';

/** Writes down what the guard of the next page reads, and gives that page. */
export async function letIn(
  store: SharedPrefsStorageService,
  { mustChangePassword }: AccountProfileEntity,
  mode: 'logged_in' | 'guest',
): Promise<string> {
  if (mode === 'guest') GuestVisit.began();
  await Promise.all([
    store.setBoolValue('is_user_login', true),
    store.setStringValue('auth_mode', mode),
    store.setBoolValue('must_change_password', mustChangePassword),
    // They know by now which one is in force.
    store.removeKey('new_password_sent'),
  ]);
  await beginVisit(store);
  // Before its first answer: on a device whose clock is off, the visit would seem to be over.
  if (mode === 'guest') ServerClock.heard(AccountVisit.current.value, GuestVisit.pass?.letInAt);
  return mustChangePassword ? '/change_password' : '/ptt';
}
