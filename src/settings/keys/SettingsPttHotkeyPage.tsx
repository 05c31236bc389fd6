/*
 * The page of the talk hotkey: a switch, the key now chosen, and the group in which to choose
 * another. SOS is handed to that group as the other hotkey, so a key SOS has in force is refused
 * here.
 */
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

/**
 * The mark in the caption must match otherMark, which the chips show in brackets. The toggle text
 * is also quoted in the notice after a key is saved while the hotkey is off, and the title names
 * the group of chips.
 */
const words = {
  toggle: 'Enable Hotkey',
  otherMark: 'SOS',
  caption: 'Keys marked (SOS) are already used for SOS.',
  learn: 'Press any button for PTT',
  title: 'Push to talk button',
  refusal: 'That key is the emergency button. Pick another.',
};

export function SettingsPttHotkeyPage() {
  const settings = useSettings();
  const hotkey = HotkeySetting.talk(settings);
  return (
    <SettingsScaffold title={t('settings.pttHotkey')}>
      <SettingsList>
        <Card className={styles.group}>
          <TinySwitchTile
            title={words.toggle}
            subtitle="Press and hold to talk."
            value={hotkey.isEnabled}
            onChange={(isOn) => hotkey.setEnabled(isOn)}
          />
          <CurrentHotkey hotkey={hotkey} />
        </Card>
        <KeyGroup hotkey={hotkey} other={HotkeySetting.sos(settings)} words={words} />
      </SettingsList>
    </SettingsScaffold>
  );
}
