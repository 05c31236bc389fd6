import { filter } from 'rxjs';
import { GuestVisit } from '../account/guests/GuestVisit.ts';
import { AccountVisit } from '../account/visit/AccountVisit.ts';
import { t } from '../ui/texts/PttLocalizations.ts';
import { sayToWhoeverDoesNotLook } from './sayOutLoud.ts';

/** Without their wish, and perhaps with the phone in their pocket: else they believe that they still hear the others. */
export function sayThatTheyWereSignedOut(): void {
  const until = AccountVisit.current.pipe(filter(Boolean));
  void sayToWhoeverDoesNotLook(GuestVisit.endedNotice ?? t('password.signedOut'), { until });
}
