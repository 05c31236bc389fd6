/*
 * Shows the version and build of the app, the server that it is signed in to and the credit for
 * the map, and lets somebody ask for a newer version. Version, credit and server are read afresh
 * on each render; the one piece of state is whether a check is running. The check itself reports
 * through toasts, so nothing of its answer is kept here.
 */
import { useState } from 'react';
import UpdateIcon from '~icons/material-symbols/system-update-alt-rounded';
import { ActiveCustomerEndpoint } from '../../account/servers/ActiveCustomerEndpoint.ts';
import { versionToRead } from '../../host/versionToRead.ts';
import { buildSettings } from '../../network/buildSettings.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { Pages } from '../../ui/pages/Pages.ts';
import { SettingsCard } from '../../ui/settingsKit/SettingsCard.tsx';
import { SettingsList } from '../../ui/settingsKit/SettingsList.tsx';
import { SettingsScaffold } from '../../ui/settingsKit/SettingsScaffold.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { SettingsNavTile } from '../SettingsTile.tsx';
import styles from './AboutThisAppPage.module.css';
import { checkForUpdates } from './checkForUpdates.ts';

/** Which build this is, and which server it speaks to. */
export function AboutThisAppPage() {
  const [isChecking, setChecking] = useState(false);
  const { mapCredit } = buildSettings;
  // The licence is named just for a credit that mentions OpenStreetMap; other credits end without
  // it.
  const licence = mapCredit.includes('OpenStreetMap') ? ', ODbL' : '';
  // The build follows a plus sign: "1.4.0+27" reads as "Version 1.4.0 (27)".
  const [version, build] = versionToRead.split('+');
  // Trimming comes first, since the pattern is anchored to both ends. Its g flag lets it take off
  // the scheme in front as well as the slashes behind. An empty result is shown as "Not signed
  // in".
  const panel = ActiveCustomerEndpoint.publicPanelOrigin(prefs())
    .trim()
    .replace(/^https?:\/\/|\/+$/g, '');
  const branch = prefs().getStringValue('active_customer_panel_code')?.trim();

  async function check() {
    setChecking(true);
    // The address is read when the answer is there, not at the tap, so somebody who has left this
    // page gets no toast.
    await checkForUpdates(() => Pages.address === '/settings/about');
    setChecking(false);
  }

  return (
    <SettingsScaffold title={t('settings.about')}>
      <SettingsList>
        <SettingsCard title={t('app.title')}>
          <p>{`Version ${version} (${build})`}</p>
        </SettingsCard>
        <SettingsNavTile
          icon={UpdateIcon}
          title="Check for updates"
          busy={isChecking}
          testId="about-check-for-updates"
          onTap={check}
        />
        <SettingsCard title="Your server">
          <p>{`Panel: ${panel || 'Not signed in'}`}</p>
          {branch && <p>{`Branch: ${branch}`}</p>}
        </SettingsCard>
        <p className={styles.credit}>{`Map data ${mapCredit}${licence}.`}</p>
      </SettingsList>
    </SettingsScaffold>
  );
}
