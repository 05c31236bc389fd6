import { GuestVisit } from '../../account/guests/GuestVisit.ts';
import type { AccountProfileEntity } from '../../account/saved/AccountProfileEntity.ts';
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
  ]);
  await beginVisit(store);
  return mustChangePassword ? '/change_password' : '/ptt';
}
