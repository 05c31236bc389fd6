/*
 * Lets a person choose a new password, either from the settings or because the server demands it
 * before anything else. ChangePasswordScreen holds the form: it checks for empty fields, asks the
 * service, and either shows the refusal at the field it concerns or hands over to its callbacks.
 * RequiredPasswordPage is the demanded form of it and supplies callbacks that end the session and
 * lead to the sign-in page. In both cases the new password is offered for remembering before
 * onChanged runs.
 */
import { type FormEvent, useEffect, useRef, useState } from 'react';
import { useNavigate } from 'react-router';
import { BootstrapRouteGuard } from '../account/BootstrapRouteGuard.ts';
import { AccountLocalDataSource } from '../account/saved/AccountLocalDataSource.ts';
import {
  type PasswordChangeOutcome,
  type PasswordChangeResult,
  PasswordChangeService,
} from '../account/session/PasswordChangeService.ts';
import { getIt } from '../services.ts';
import { prefs } from '../storage/SharedPrefsStorageService.ts';
import { Button } from '../ui/controls/Button.tsx';
import { SettingsScaffold } from '../ui/settingsKit/SettingsScaffold.tsx';
import { t } from '../ui/texts/PttLocalizations.ts';
import type { TextKey } from '../ui/texts/TextKey.ts';
import { PageBackground } from '../ui/theme/PageBackground.tsx';
import styles from './ChangePasswordScreen.module.css';
import { PasswordField } from './PasswordField.tsx';
import { rememberNewPassword, rememberNoneDuring } from './rememberNewPassword.ts';

/**
 * 'changed' needs no words, and 'empty' is found here without asking the service. As wordsOf is a
 * Record over this type, a new outcome without words does not compile.
 */
type Outcome = Exclude<PasswordChangeOutcome, 'changed'> | 'empty';

/** Each refusal stands at the field it is about; those about none stand above the button. */
const wordsOf: Record<Outcome, { at: 'current' | 'new' | 'confirm' | 'form'; text: TextKey }> = {
  empty: { at: 'new', text: 'password.empty' },
  tooShort: { at: 'new', text: 'password.tooShort' },
  tooLong: { at: 'new', text: 'password.tooLong' },
  reused: { at: 'new', text: 'password.reused' },
  tooCommon: { at: 'new', text: 'password.tooCommon' },
  confirmationMismatch: { at: 'confirm', text: 'password.mismatch' },
  currentRequired: { at: 'current', text: 'password.currentRequired' },
  currentWrong: { at: 'current', text: 'password.currentWrong' },
  managedBySystem: { at: 'form', text: 'password.fromWorkplace' },
  tooManyAttempts: { at: 'form', text: 'password.tooMany' },
  signedOut: { at: 'form', text: 'password.signedOut' },
  savedBefore: { at: 'form', text: 'password.savedBefore' },
  offline: { at: 'form', text: 'password.offline' },
  unanswered: { at: 'form', text: 'password.unanswered' },
  serverError: { at: 'form', text: 'password.failed' },
};

interface ChangePasswordScreenProps {
  /**
   * Just the one method, so that anything with a matching change() will do.
   */
  service: Pick<PasswordChangeService, 'change'>;
  /** The person wants the change: then the password they use now is asked for. */
  fromSettings: boolean;
  /**
   * Awaited while the form is still busy, so the button stays blocked until the callback is
   * through.
   */
  onChanged: () => Promise<void> | void;
  /** Only the sign-in helps. */
  onSignedOut: (why: 'signedOut' | 'savedBefore') => Promise<void> | void;
  onLeave: () => Promise<void> | void;
}

export function ChangePasswordScreen({
  service,
  fromSettings,
  onChanged,
  onSignedOut,
  onLeave,
}: ChangePasswordScreenProps) {
  const [current, setCurrent] = useState('');
  const [password, setPassword] = useState('');
  const [confirmation, setConfirmation] = useState('');
  // The message is the service's own wording; null means that the text from wordsOf is used.
  const [refusal, setRefusal] = useState<{ outcome: Outcome; message: string | null } | null>(null);
  const [busy, setBusy] = useState(false);
  const form = useRef<HTMLFormElement>(null);
  // Runs after the render that marks the field, as there is nothing to find before. Each refusal
  // is a new object, so saving twice with the same empty field moves the focus there twice. A
  // refusal at 'form' marks none of the fields through errorAt, and is read out by the alert
  // paragraph instead.
  useEffect(() => {
    if (refusal) form.current?.querySelector<HTMLElement>('[aria-invalid="true"]')?.focus();
  }, [refusal]);

  // There is one refusal at a time, so at most one place gets words. For currentWrong, 'current'
  // gets the text and the three others get null.
  const errorAt = (place: 'current' | 'new' | 'confirm' | 'form') => {
    if (!refusal || wordsOf[refusal.outcome].at !== place) return null;
    return refusal.message ?? t(wordsOf[refusal.outcome].text);
  };

  const save = async (event: FormEvent) => {
    event.preventDefault();
    // Submitting the form again during a change must not send a second request.
    if (busy) return;
    // The current password is checked first: in the settings, with both fields empty, the refusal
    // stands at 'current'. The demanded change has no such field and skips this.
    if (fromSettings && !current) return setRefusal({ outcome: 'currentRequired', message: null });
    if (!password) return setRefusal({ outcome: 'empty', message: null });
    setBusy(true);
    // Takes the old words away while the new answer is awaited.
    setRefusal(null);
    const { outcome, message } = await change();
    if (outcome === 'changed') {
      // The server has the new password by now, so a failure to remember it must not keep
      // onChanged from running. It comes first because onChanged may leave the page, as it does in
      // RequiredPasswordPage.
      await rememberNewPassword(password).catch(() => {});
      await onChanged();
    } else if ((outcome === 'signedOut' || outcome === 'savedBefore') && !fromSettings) {
      // From the settings these two outcomes are shown above the button like other refusals; only
      // the demanded change goes to the sign-in.
      await onSignedOut(outcome);
    } else setRefusal({ outcome, message });
    setBusy(false);
  };

  // Turns anything thrown into a serverError outcome, so that save() can show it and free the
  // button. The current password is passed on only from the settings; otherwise the service gets
  // undefined.
  const change = async (): Promise<PasswordChangeResult> => {
    try {
      return await rememberNoneDuring(() =>
        service.change(password, confirmation, fromSettings ? current : undefined),
      );
    } catch {
      return { outcome: 'serverError', message: null };
    }
  };

  // The same form for both frames below. noValidate keeps the browser's own bubbles away, so that
  // the refusals from wordsOf are what the person reads.
  const content = (
    <>
      <p className={styles.reason}>{t(fromSettings ? 'password.changeReason' : 'password.reason')}</p>
      <form ref={form} className={styles.form} onSubmit={save} noValidate>
        {/* Tells password managers whose password this is. */}
        <input type="text" autoComplete="username" value={signsInAs()} readOnly hidden />
        {fromSettings && (
          <PasswordField
            label={t('password.current')}
            autoComplete="current-password"
            value={current}
            onValueChange={setCurrent}
            error={errorAt('current')}
          />
        )}
        <PasswordField
          label={t('password.new')}
          helper={t('password.rule')}
          autoComplete="new-password"
          value={password}
          onValueChange={setPassword}
          error={errorAt('new')}
        />
        <PasswordField
          label={t('password.confirm')}
          autoComplete="new-password"
          value={confirmation}
          onValueChange={setConfirmation}
          error={errorAt('confirm')}
        />
        <p role="alert" className={styles.error}>
          {errorAt('form')}
        </p>
        <Button type="submit" big wide busy={busy}>
          {t('password.save')}
        </Button>
        <Button kind="text" wide disabled={busy} onClick={() => onLeave()}>
          {t(fromSettings ? 'action.cancel' : 'password.backToSignIn')}
        </Button>
      </form>
    </>
  );
  // The settings frame brings the title itself; the other one needs its own heading.
  if (fromSettings) {
    return (
      <SettingsScaffold title={t('password.changeTitle')}>
        <div className={styles.page}>{content}</div>
      </SettingsScaffold>
    );
  }
  return (
    <PageBackground>
      <main className={styles.page}>
        <h1 className={styles.title}>{t('password.title')}</h1>
        {content}
      </main>
    </PageBackground>
  );
}

/**
 * Empty when there is no active account or it has no login email.
 */
const signsInAs = (): string => getIt.get(AccountLocalDataSource).getActiveAccount()?.loginEmail ?? '';

/** The page that the server sends a person to before anything else. It ends at the sign-in, with the new password. */
export function RequiredPasswordPage() {
  const navigate = useNavigate();
  // Made once for the life of the page, so that the change and the end of the session go through
  // the same service.
  const [service] = useState(() => new PasswordChangeService(prefs()));

  /** They come back with the new password, and find what they were writing. */
  const signInAgain = async (notice: string) => {
    // The session ends first, then the saved sign-in is cleared, and only then does the page
    // change. With replace, Back does not return to this form. The notice in the address tells the
    // sign-in page what to say.
    await service.endTheSession();
    await BootstrapRouteGuard.clearStaleSignIn(prefs(), 'leadsNowhere');
    await navigate(`/server_setup?notice=${notice}`, { replace: true });
  };

  const signOut = async () => {
    // Unlike signInAgain, this records that the person chose to leave, and it does so before the
    // first wait. The sign-in page then opens without a notice.
    BootstrapRouteGuard.signOutWasChosen(prefs());
    await service.endTheSession();
    await BootstrapRouteGuard.clearStaleSignIn(prefs(), 'signedOut');
    await navigate('/server_setup', { replace: true });
  };

  return (
    <ChangePasswordScreen
      service={service}
      fromSettings={false}
      onChanged={() => signInAgain('password_changed')}
      onSignedOut={(why) => signInAgain(why === 'savedBefore' ? 'password_saved_before' : 'session_ended')}
      onLeave={signOut}
    />
  );
}
