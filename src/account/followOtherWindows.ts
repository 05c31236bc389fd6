import { debounceTime, filter, type Subscription } from 'rxjs';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';
import { CustomerAccountScope } from './CustomerAccountScope.ts';
import { SessionState } from './SessionState.ts';

const keysOfWhoIsIn = ['active_server_id', 'active_account_id', 'is_user_login', 'auth_mode'];
/** One account leaves and the next one comes in many small writes. */
const settlesWithin = 500;

/**
 * All windows of the app share one sign-in. When somebody signs out in another one, or goes on as somebody else, this
 * window does as well. `startOver` leaves the page that is open: it shows the person who was in.
 */
export function followOtherWindows(store: SharedPrefsStorageService, startOver: () => void): Subscription {
  return store.changedElsewhere
    .pipe(
      filter((key) => keysOfWhoIsIn.includes(key)),
      debounceTime(settlesWithin),
    )
    .subscribe(async () => {
      AppNotifications.instance.clear();
      await CustomerAccountScope.changedInAnotherWindow(store);
      startOver();
      SessionState.instance.next();
    });
}
