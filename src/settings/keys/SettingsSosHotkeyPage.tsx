/*
 * Builds the settings page on which the SOS hotkey is switched on and its key is chosen. The
 * switch reads and writes the SOS setting, and the group of keys gets that same setting together
 * with the talk one and the words for a key that is already used there. Outside the Android host
 * the current key is shown on its own as well.
 */
import { CustomerFeaturePolicySnapshot } from '../../account/rights/CustomerFeaturePolicySnapshot.ts';
import { inAndroidHost } from '../../host/inAndroidHost.ts';
import { Card } from '../../ui/controls/Card.tsx';
import { SettingsList } from '../../ui/settingsKit/SettingsList.tsx';
import { SettingsScaffold } from '../../ui/settingsKit/SettingsScaffold.tsx';
import { TinySwitchTile } from '../../ui/settingsKit/TinySwitchTile.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { useSettings } from '../useSettings.ts';
import { CurrentHotkey } from './CurrentHotkey.tsx';
import { HotkeySetting } from './HotkeySetting.ts';
import { KeyGroup } from './KeyGroup.tsx';
import styles from './keyPages.module.css';

const words = {
  toggle: 'Enable SOS Hotkey',
  otherMark: 'PTT',
  caption: 'Keys marked (PTT) are already used for Push-to-Talk.',
  learn: 'Press any button for SOS',
  title: 'Emergency button',
  refusal: 'That key is the talk button. Pick another.',
};

export function SettingsSosHotkeyPage() {
  const settings = useSettings();
  const hotkey = HotkeySetting.sos(settings);
  // Decides the subtitle alone: with the 'sos' right it promises the SOS timer, without it a
  // request for help in a chat. The switch works the same either way.
  const canCall = CustomerFeaturePolicySnapshot.fromPrefs(settings.store).forHelp.allows('sos');
  return (
    <SettingsScaffold title={t('settings.sosHotkey')}>
      <SettingsList>
        <Card className={styles.group}>
          <TinySwitchTile
            title={words.toggle}
            subtitle={`Press the selected key to ${canCall ? 'open the SOS timer' : 'ask for help in a chat'}.`}
            value={hotkey.isEnabled}
            onChange={(isOn) => hotkey.setEnabled(isOn)}
          />
          {/* A keyboard's key stands in no list. */}
          {!inAndroidHost && <CurrentHotkey hotkey={hotkey} />}
        </Card>
        <KeyGroup hotkey={hotkey} other={HotkeySetting.talk(settings)} words={words} />
      </SettingsList>
    </SettingsScaffold>
  );
}
