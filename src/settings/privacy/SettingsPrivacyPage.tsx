/*
 * Lays out the privacy settings of the current account: the picture's audience, the blocked people
 * and, for anyone but a guest, the password and the deletion of the account. Two stored values
 * steer the last group. 'auth_mode' decides whether it appears at all, and 'password_from' decides
 * whether the password can be changed here or is only explained.
 */
import BadgeIcon from '~icons/material-symbols/badge-outline-rounded';
import OpenIcon from '~icons/material-symbols/open-in-new-rounded';
import PasswordIcon from '~icons/material-symbols/password-rounded';
import RemovePersonIcon from '~icons/material-symbols/person-remove-outline-rounded';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { Pages } from '../../ui/pages/Pages.ts';
import { RowWords } from '../../ui/settingsKit/RowWords.tsx';
import { SettingsGroupLabel, SettingsList } from '../../ui/settingsKit/SettingsList.tsx';
import { SettingsScaffold } from '../../ui/settingsKit/SettingsScaffold.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { useValue } from '../../ui/useValue.ts';
import { SettingsNavTile } from '../SettingsTile.tsx';
import { BlockedPeople } from './BlockedPeople.tsx';
import { openTheDeletionPage } from './openTheDeletionPage.ts';
import { PicturePrivacyTile } from './PicturePrivacyTile.tsx';
import styles from './SettingsPrivacyPage.module.css';

export function SettingsPrivacyPage() {
  // Without a visit only the title is shown. The visit's scope id is the key of the list, so a
  // switch of account mounts the tiles anew and a busy state or an open request of the old account
  // doesn't show up under the new one.
  const visit = useValue(AccountVisit.current);
  const isGuest = prefs().getStringValue('auth_mode')?.trim() === 'guest';
  // A missing or blank value becomes '', which counts as no workplace: '  ' leads to the tile that
  // changes the password, while 'Till ' leads to the explanation with the name 'Till'.
  const system = prefs().getStringValue('password_from')?.trim() ?? '';
  return (
    <SettingsScaffold title={t('settings.privacy')}>
      {visit && (
        <SettingsList key={visit.scopeId}>
          <SettingsGroupLabel>{t('privacy.yourPicture')}</SettingsGroupLabel>
          <PicturePrivacyTile visit={visit} />
          <SettingsGroupLabel>{t('privacy.blockedUsers')}</SettingsGroupLabel>
          <BlockedPeople visit={visit} />
          {!isGuest && (
            <>
              <SettingsGroupLabel>{t('privacy.yourAccount')}</SettingsGroupLabel>
              {system ? <PasswordFromWorkplaceTile system={system} /> : <ChangePasswordTile />}
              <DeleteAccountTile system={system} />
            </>
          )}
        </SettingsList>
      )}
    </SettingsScaffold>
  );
}

/**
 * Plain text instead of a button, as nothing can be done from here: the password is changed in the
 * named system.
 */
function PasswordFromWorkplaceTile({ system }: { system: string }) {
  return (
    <div className={styles.row} data-testid="settings-password-from-workplace">
      <span className={styles.symbol}>
        <BadgeIcon aria-hidden="true" />
      </span>
      <RowWords
        spoken
        title={`Your password comes from ${system}`}
        subtitle={`You sign in with the email and password ${system} gave you, the same for every app connected to it. To change it, ask in your own staff panel on ${system} and your manager agrees. If you forget it, your manager sets a new one in ${system}.`}
      />
    </div>
  );
}

/**
 * Leads to its own page; the path has to match the one that SettingsPasswordPage leaves.
 */
function ChangePasswordTile() {
  return (
    <SettingsNavTile
      icon={PasswordIcon}
      title={t('privacy.changePassword')}
      subtitle={t('privacy.changePasswordHint')}
      testId="settings-change-password"
      onTap={() => Pages.goTo('/settings/privacy/password')}
    />
  );
}

/**
 * Passes the system on even when it is empty, because that is how openTheDeletionPage knows
 * whether to ask first. The trailing symbol tells that the tap leads out of the app.
 */
function DeleteAccountTile({ system }: { system: string }) {
  return (
    <button type="button" className={styles.delete} onClick={() => openTheDeletionPage(system)}>
      <span className={styles.symbol}>
        <RemovePersonIcon aria-hidden="true" />
      </span>
      <RowWords spoken title={t('privacy.delete')} subtitle={t('privacy.deleteHint')} />
      <OpenIcon className={styles.leads} aria-hidden="true" />
    </button>
  );
}
