/*
 * Shows which business software the branch has connected, or what a connection would bring. The
 * page reads the connected system through a hook that renders it again on a change, and picks one
 * of two cards from its `connected` flag. Both cards draw their rows from the same list of
 * features: the connected card keeps those that the system reports, the other shows them all. The
 * card without a connection also leads to a sheet that explains how to ask for one.
 */
import ManagerIcon from '~icons/material-symbols/admin-panel-settings-outline-rounded';
import CheckIcon from '~icons/material-symbols/check-rounded';
import HelpIcon from '~icons/material-symbols/help-outline-rounded';
import HubIcon from '~icons/material-symbols/hub-outline-rounded';
import KeyIcon from '~icons/material-symbols/key-outline-rounded';
import LockIcon from '~icons/material-symbols/lock-outline';
import BellIcon from '~icons/material-symbols/notifications-active-outline-rounded';
import DeviceIcon from '~icons/material-symbols/phonelink-lock-outline-rounded';
import WorkIcon from '~icons/material-symbols/work-outline';
import { ConnectedSystem } from '../../account/servers/ConnectedSystem.ts';
import { Button } from '../../ui/controls/Button.tsx';
import { Pill } from '../../ui/settingsKit/Pill.tsx';
import { CardNote, SettingsCard } from '../../ui/settingsKit/SettingsCard.tsx';
import { SettingsGroupLabel, SettingsList } from '../../ui/settingsKit/SettingsList.tsx';
import { SettingsScaffold } from '../../ui/settingsKit/SettingsScaffold.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import styles from './connected.module.css';
import { connectionName, firstConnectedApp } from './connectionWords.ts';
import { CardHead, FeatureRow, Footnote } from './explaining.tsx';
import { showHowToTurnItOn } from './showHowToTurnItOn.tsx';
import { useConnectedSystem } from './useConnectedSystem.ts';

/**
 * The ids are matched against the features that a system reports, so they must be spelled as they
 * are there. The order here is the order on both cards.
 */
const features = [
  { id: 'operator_alerts', icon: BellIcon, title: 'connectedApps.feature.alerts' },
  { id: 'activation_codes', icon: KeyIcon, title: 'connectedApps.feature.codes' },
  { id: 'device_decisions', icon: DeviceIcon, title: 'connectedApps.feature.devices' },
] as const;

/**
 * The title is a text key, and its description sits under the same key with "What" added:
 * connectedApps.feature.codes goes with connectedApps.feature.codesWhat. A feature added to the
 * list needs both texts.
 */
const featureRow = ({ id, icon, title }: (typeof features)[number]) => (
  <FeatureRow key={id} icon={icon} title={t(title)} what={t(`${title}What`)} />
);

/** The business software that the branch has connected, or what a connection would bring. */
export function ConnectedAppsPage() {
  // A change of the system can swap one card for the other while the page is open.
  const system = useConnectedSystem();
  return (
    <SettingsScaffold title={t('connectedApps.title')}>
      <SettingsList testId="connected-apps-list">
        <SettingsCard>
          <CardHead icon={HubIcon} title={t('connectedApps.introTitle')} />
          <p>{t('connectedApps.intro')}</p>
        </SettingsCard>
        <SettingsGroupLabel>{t('connectedApps.groupBranch')}</SettingsGroupLabel>
        {system.connected ? <ConnectedCard system={system} /> : <NotConnectedCard />}
      </SettingsList>
    </SettingsScaffold>
  );
}

/**
 * Drawn when the system says that it is connected, even if it gives no name or no known feature;
 * both cases have a text of their own.
 */
function ConnectedCard({ system }: { system: ConnectedSystem }) {
  const name = connectionName(system);
  // The names serve as React keys and in test ids, so they have to differ from one another. They
  // are listed from two upwards; with one, the heading has to do.
  const names = ConnectedSystem.names(system);
  // Filtering our own list, not the system's, keeps the order fixed and leaves out any feature
  // that has no icon or text here. If nothing is left, a sentence takes the place of the rows.
  const brought = features.filter(({ id }) => system.features.has(id));
  return (
    <SettingsCard testId="connected-apps-connected">
      <CardHead icon={WorkIcon} title={name}>
        <CardNote>{t('connectedApps.connectedWhat')}</CardNote>
      </CardHead>
      <div className={styles.status}>
        <Pill label={t('connectedApps.stateOn')} icon={<CheckIcon />} foreground="var(--link)" />
      </div>
      <p>{t('connectedApps.onBody', { name })}</p>
      {names.length > 1 && (
        <>
          <h3 className={styles.subheading}>{t('connectedApps.onSystems')}</h3>
          <div>
            {names.map((one) => (
              <p key={one} data-testid={`connected-apps-system-${one}`}>
                {one}
              </p>
            ))}
          </div>
        </>
      )}
      <h3 className={styles.subheading}>{t('connectedApps.onBrings')}</h3>
      {brought.length > 0 ? brought.map(featureRow) : <p>{t('connectedApps.onNothingListed')}</p>}
      <Footnote icon={LockIcon}>{t('connectedApps.onManaged')}</Footnote>
    </SettingsCard>
  );
}

/**
 * Takes no system, because it says the same to every branch without a connection: the name of one
 * app as an example, and all three features as what it could bring.
 */
function NotConnectedCard() {
  return (
    <SettingsCard testId="connected-apps-not-connected">
      <CardHead icon={WorkIcon} title={firstConnectedApp}>
        <CardNote>{t('connectedApps.firstModuleWhat')}</CardNote>
      </CardHead>
      <div className={styles.status}>
        <Pill label={t('connectedApps.stateOff')} icon={<ManagerIcon />} background="transparent" />
      </div>
      <p>{t('connectedApps.offBody')}</p>
      <h3 className={styles.subheading}>{t('connectedApps.offGets')}</h3>
      {features.map(featureRow)}
      <Button
        kind="outlined"
        wide
        icon={<HelpIcon />}
        data-testid="connected-apps-how"
        onClick={showHowToTurnItOn}
      >
        {t('connectedApps.how')}
      </Button>
    </SettingsCard>
  );
}
