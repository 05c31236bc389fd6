/*
 * Shows the names of the accessories that are connected now, one card for each, or a centred note
 * when the list is empty. It only displays: the list comes from the accessory service, and nothing
 * here connects, removes or changes a device.
 */
import HeadsetIcon from '~icons/material-symbols/headset-mic-outline-rounded';
import { AccessoryControlService } from '../../keys/AccessoryControlService.ts';
import { Card } from '../../ui/controls/Card.tsx';
import { CenteredNote } from '../../ui/elements/CenteredNote.tsx';
import { SettingsGroupLabel, SettingsList } from '../../ui/settingsKit/SettingsList.tsx';
import { SettingsScaffold } from '../../ui/settingsKit/SettingsScaffold.tsx';
import { useValue } from '../../ui/useValue.ts';
import styles from './keyPages.module.css';

/** What is connected. */
export function Cli010AccessoryControlsScreen() {
  // Read through the hook rather than once, so the page can follow the service's value. The
  // entries are plain names, which also serve as the React keys below.
  const accessories = useValue(AccessoryControlService.instance.connectedDevices);
  return (
    <SettingsScaffold title="Accessories">
      {accessories.length === 0 ? (
        <CenteredNote
          icon={HeadsetIcon}
          title="No accessory found"
          body="A wired or Bluetooth headset shows here once it is connected."
        />
      ) : (
        <SettingsList>
          <SettingsGroupLabel>Connected</SettingsGroupLabel>
          {accessories.map((name) => (
            <Card key={name} className={styles.signed}>
              <HeadsetIcon aria-hidden="true" />
              <span className={styles.title}>{name}</span>
            </Card>
          ))}
        </SettingsList>
      )}
    </SettingsScaffold>
  );
}
