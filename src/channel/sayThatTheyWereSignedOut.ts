import { filter } from 'rxjs';
import { GuestVisit } from '../account/guests/GuestVisit.ts';
import { AccountVisit } from '../account/visit/AccountVisit.ts';
import { WhyTheSessionEnded } from '../account/WhyTheSessionEnded.ts';
import { t } from '../ui/texts/PttLocalizations.ts';
import { sayToWhoeverDoesNotLook } from './sayOutLoud.ts';

/** Without their wish, and perhaps with the phone in their pocket: else they believe that they still hear the others. */
export function sayThatTheyWereSignedOut(): void {
  const until = AccountVisit.current.pipe(filter(Boolean));
  const why = WhyTheSessionEnded.titleKeyFor(WhyTheSessionEnded.latest?.reason ?? '');
  const ended = why === 'signedOut.title' ? t('password.signedOut') : `${t('signedOut.title')}. ${t(why)}.`;
  void sayToWhoeverDoesNotLook(GuestVisit.endedNotice ?? ended, { until });
}
