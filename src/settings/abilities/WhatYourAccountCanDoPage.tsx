/*
 * Lists the account's capabilities by area, each marked On or Off. Two sources feed it:
 * `justChanged` decides through `groupCapabilities` how the rows are grouped, and the permissions
 * decide what each row says. A change in the first also remounts the page through its key.
 */
import { Fragment } from 'react';
import { usePermissions } from '../../account/rights/usePermissions.ts';
import { RowWords } from '../../ui/settingsKit/RowWords.tsx';
import { SettingsGroupLabel, SettingsList } from '../../ui/settingsKit/SettingsList.tsx';
import { SettingsScaffold } from '../../ui/settingsKit/SettingsScaffold.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { useValue } from '../../ui/useValue.ts';
import { groupCapabilities } from './groupCapabilities.ts';
import { justChanged } from './openAbilities.ts';
import styles from './WhatYourAccountCanDoPage.module.css';

/** All that a manager can switch on or off for this account, and how it stands. */
export function WhatYourAccountCanDoPage() {
  const permissions = usePermissions();
  // Subscribed to rather than read once, because `openAbilities` can report another change while
  // the page is open.
  const changed = useValue(justChanged);
  const groups = groupCapabilities(changed);
  // The `|| undefined` in the data attributes makes React leave them out. A plain false would be
  // written as "false", and a selector for the bare attribute would still match.
  return (
    // Another change starts the page at its top, where that change stands.
    <SettingsScaffold key={changed.join()} title="What your account can do">
      <SettingsList>
        <p className={styles.intro}>
          Your manager decides which of these are on. Ask them if you need one that is off.
        </p>
        {groups.map(({ area, rows }) => (
          <Fragment key={area}>
            <SettingsGroupLabel>
              {area === 'justChanged' ? 'Just changed' : t(`capability.area.${area}`)}
            </SettingsGroupLabel>
            <ul className={styles.rows} data-changed={area === 'justChanged' || undefined}>
              {rows.map(({ key, icon: Icon, title, description }) => (
                <li key={key} data-on={permissions.allows(key) || undefined}>
                  <Icon aria-hidden="true" />
                  <RowWords spoken title={t(title)} subtitle={t(description)} />
                  <b>{permissions.allows(key) ? 'On' : 'Off'}</b>
                </li>
              ))}
            </ul>
          </Fragment>
        ))}
      </SettingsList>
    </SettingsScaffold>
  );
}
