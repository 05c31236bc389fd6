/*
 * Puts the shared password screen into the settings, with a service that reports a cut-off visit
 * and with every way out leading back through the same page exit. After a successful change the
 * message is shown first and the page is left second.
 */
import { useState } from 'react';
import { PasswordChangeService } from '../../account/session/PasswordChangeService.ts';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { sayIfCutOff } from '../../account/visit/sayIfCutOff.ts';
import { ChangePasswordScreen } from '../../entry/ChangePasswordScreen.tsx';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { Pages } from '../../ui/pages/Pages.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';

/**
 * The visit is read when the change is asked for, not when the page opens, so the check concerns
 * the account that is current at that moment.
 */
function newService(): Pick<PasswordChangeService, 'change'> {
  const service = new PasswordChangeService(prefs());
  const change: PasswordChangeService['change'] = (...passwords) =>
    sayIfCutOff(AccountVisit.current.value, { thing: 'password' }, () => service.change(...passwords));
  return { change };
}

const leave = () => Pages.leave('/settings/privacy/password');

/** A change of password that the person wants themselves: this device stays signed in. */
export function SettingsPasswordPage() {
  // React calls the function once, on the first render, so the screen keeps the same service
  // through later renders.
  const [service] = useState(newService);
  return (
    <ChangePasswordScreen
      service={service}
      fromSettings
      onChanged={async () => {
        AppNotifications.instance.success(t('password.changed'));
        await leave();
      }}
      onSignedOut={leave}
      onLeave={leave}
    />
  );
}
