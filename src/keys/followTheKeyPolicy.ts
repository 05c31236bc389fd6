/*
 * Reads the stored switch for 'pttHotkeys' anew whenever the policy changes or an account scope is
 * restored, and acts only when the answer differs from the last one.
 */
import { distinctUntilChanged, map, merge, type Subscription, skip } from 'rxjs';
import { CustomerAccountScope } from '../account/CustomerAccountScope.ts';
import { CustomerFeaturePolicySnapshot } from '../account/rights/CustomerFeaturePolicySnapshot.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { talkKey } from './chosenKeys.ts';
import { HotkeysOnThePhone } from './HotkeysOnThePhone.ts';

/** While the app runs, the organisation may take the talk key away, and give it back. */
export const followTheKeyPolicy = (store: SharedPrefsStorageService): Subscription =>
  merge(CustomerFeaturePolicySnapshot.changes, CustomerAccountScope.restored)
    .pipe(
      map(() => CustomerFeaturePolicySnapshot.fromPrefs(store).isSwitchedOff('pttHotkeys')),
      distinctUntilChanged(),
      skip(1),
    )
    .subscribe(() => {
      // The first answer is skipped as the starting point: off, off, on gets here once.
      talkKey.changes.next();
      void HotkeysOnThePhone.haveChanged(store);
    });
