import { BootstrapRouteGuard } from '../../account/BootstrapRouteGuard.ts';
import { GuestVisit } from '../../account/guests/GuestVisit.ts';
import { WhyTheSessionEnded } from '../../account/WhyTheSessionEnded.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import type { SignInNotice } from './SignInState.ts';

interface Opening {
  notice: SignInNotice | null;
  /** The password is another one since: what was remembered of it is of no use. */
  hasNewPassword: boolean;
}

/**
 * Why the person is back at the sign-in page. Whoever asks must show it: it is told once. Only that a new password was
 * sent is told until somebody is in: the phone may kill this page, too, while they look for that password.
 */
export function openingNotice(reasonInAddress: string | null, newPasswordWasSent = false): Opening {
  const ended = WhyTheSessionEnded.take();
  const visit = GuestVisit.takeEndedNotice();
  BootstrapRouteGuard.sessionEndWasTold();
  if (reasonInAddress === 'sos_stopped') {
    return info(t('password.sosStopped'), t('password.sosStoppedTitle'), newPasswordWasSent);
  }
  if (reasonInAddress === 'password_changed') {
    return info(t('password.signInWithNew'), t('signedIn.passwordSaved'), true);
  }
  if (reasonInAddress === 'password_saved_before') return info(t('password.savedBefore'), undefined, true);
  if (ended) {
    const hasNewPassword = ended.reason === 'password_reset' || ended.reason === 'password_changed';
    const title = t(WhyTheSessionEnded.titleKeyFor(ended.reason));
    return info(ended.message ?? t('password.signedOut'), title, hasNewPassword);
  }
  if (newPasswordWasSent) return info(t('password.perhapsSaved'), undefined, true);
  if (reasonInAddress === 'password_due') return info(t('password.due'), t('password.dueTitle'));
  if (visit) return info(visit);
  if (reasonInAddress === 'session_ended') return info(t('password.signedOut'));
  return { notice: null, hasNewPassword: false };
}

function info(message: string, title?: string, hasNewPassword = false): Opening {
  return { notice: { kind: 'info', title, message }, hasNewPassword };
}
