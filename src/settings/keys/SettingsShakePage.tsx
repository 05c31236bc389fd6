/*
 * Sets whether shaking the phone raises a call for help, and how hard the shake must be. The shake
 * settings are read from their bus, and each control sends back only the field it changes. The
 * sliders show only while shaking is enabled: one for the overall intensity in simple mode,
 * otherwise one for each axis. A device without a motion sensor gets a note, but the controls stay
 * usable.
 */
import InfoIcon from '~icons/material-symbols/info-outline-rounded';
import ShakeIcon from '~icons/material-symbols/vibration-rounded';
import { CustomerFeaturePolicySnapshot } from '../../account/rights/CustomerFeaturePolicySnapshot.ts';
import { inAndroidHost } from '../../host/inAndroidHost.ts';
import { hardestShake, lightestShake, type ShakeSettings } from '../../keys/shake/ShakeSettings.ts';
import { ShakeSettingsBus } from '../../keys/shake/ShakeSettingsBus.ts';
import { Card } from '../../ui/controls/Card.tsx';
import { SettingsList } from '../../ui/settingsKit/SettingsList.tsx';
import { SettingsScaffold } from '../../ui/settingsKit/SettingsScaffold.tsx';
import { TinySwitchTile } from '../../ui/settingsKit/TinySwitchTile.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { useSettings } from '../useSettings.ts';
import styles from './keyPages.module.css';
import { ThresholdSlider } from './ThresholdSlider.tsx';
import { useHasAccelerometer } from './useHasAccelerometer.ts';

/**
 * Both wordings need the same three fields, because the page takes the hint out for its top card
 * and hands the rest to the switch.
 */
const forAnSos = {
  hint: 'Move right for a lighter SOS trigger, left for a harder trigger.',
  title: 'Enable Shake SOS',
  subtitle: 'Allow phone motion to open the SOS timer.',
};

const forAChat = {
  hint: 'Move right for a lighter trigger, left for a harder one.',
  title: 'Shake for help',
  subtitle: 'Allow phone motion to ask for help in a chat.',
};

/**
 * The first entry of each row, here and in the axes, is the name of the shake setting that its
 * slider reads and writes. The const assertion keeps these names as literals, so they can index
 * the settings.
 */
const overall = [
  ['magG', 'Shake intensity', `Range: ${lightestShake.toFixed(1)} - ${hardestShake.toFixed(1)} g`],
] as const;

const axes = [
  ['xG', 'X Threshold', 'Left and right motion.'],
  ['yG', 'Y Threshold', 'Up and down motion.'],
  ['zG', 'Z Threshold', 'Toward and away motion.'],
] as const;

/**
 * Ends the note about the missing sensor, which is the only place it is shown.
 */
const whereTheyApply = inAndroidHost
  ? 'Everything else below still applies if you sign in on a handset that has one.'
  : 'The settings below stay in this browser: set them on your handset too.';

export function SettingsShakePage() {
  const settings = useSettings();
  const hasAccelerometer = useHasAccelerometer();
  const shake = ShakeSettingsBus.read();
  // Decides the wording alone. Without the right to send an SOS, the same switch and sliders are
  // presented as a way to ask for help in a chat.
  const canCall = CustomerFeaturePolicySnapshot.fromPrefs(settings.store).forHelp.allows('sos');
  const { hint, ...words } = canCall ? forAnSos : forAChat;
  // Takes a part of the settings, so a slider for the X axis passes just { xG: g } and switching
  // simple mode passes just { simpleMode }. The update goes through the settings controller like
  // the other changes on these pages.
  const change = (fields: Partial<ShakeSettings>) =>
    settings.change(ShakeSettingsBus.updateFromFields(fields));
  return (
    <SettingsScaffold title={t('settings.shake')}>
      <SettingsList>
        <Card className={styles.signed}>
          <ShakeIcon aria-hidden="true" />
          <p className={styles.quiet}>{hint}</p>
        </Card>
        {!hasAccelerometer && (
          <Card className={styles.signed}>
            <InfoIcon aria-hidden="true" />
            <p className={styles.quiet}>
              This device has no motion sensor, so shaking it cannot raise an emergency. {whereTheyApply}
            </p>
          </Card>
        )}
        <Card className={styles.group}>
          <TinySwitchTile {...words} value={shake.enabled} onChange={(enabled) => change({ enabled })} />
          {shake.enabled && (
            <TinySwitchTile
              title="Simple Mode"
              subtitle="Use one overall intensity. Turn off to tune X, Y, and Z."
              value={shake.simpleMode}
              onChange={(simpleMode) => change({ simpleMode })}
            />
          )}
        </Card>
        {shake.enabled &&
          (shake.simpleMode ? overall : axes).map(([field, title, caption]) => (
            <Card key={field}>
              <ThresholdSlider
                title={title}
                caption={caption}
                g={shake[field]}
                onChange={(g) => change({ [field]: g })}
              />
            </Card>
          ))}
      </SettingsList>
    </SettingsScaffold>
  );
}
