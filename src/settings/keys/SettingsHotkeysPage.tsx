/*
 * Gathers the ways to talk or call for help by key: rows that lead to the pages of the two
 * hotkeys, then the headset section with the connected accessories. The host decides much of the
 * content, as the headset explanations and the microphone switch appear only in the Android host.
 * The hotkeys are read from the settings on each render and edited on their own pages. Tapping the
 * headset heading also counts towards opening the headset check page.
 */
import { useState } from 'react';
import HeadsetIcon from '~icons/material-symbols/headset-mic-outline-rounded';
import KeyboardIcon from '~icons/material-symbols/keyboard-outline-rounded';
import PhoneIcon from '~icons/material-symbols/mobile-outline';
import SosIcon from '~icons/material-symbols/sos-rounded';
import { inAndroidHost } from '../../host/inAndroidHost.ts';
import { AccessoryControlService } from '../../keys/AccessoryControlService.ts';
import { Card } from '../../ui/controls/Card.tsx';
import type { Glyph } from '../../ui/elements/symbolInstead.tsx';
import { Pages } from '../../ui/pages/Pages.ts';
import { SettingsList } from '../../ui/settingsKit/SettingsList.tsx';
import { SettingsScaffold } from '../../ui/settingsKit/SettingsScaffold.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { useValue } from '../../ui/useValue.ts';
import { SettingsNavTile } from '../SettingsTile.tsx';
import { useSettings } from '../useSettings.ts';
import { HeadsetMicSwitch } from './HeadsetMicSwitch.tsx';
import { HotkeySetting } from './HotkeySetting.ts';
import styles from './keyPages.module.css';
import { shownHotkeys } from './shownHotkeys.ts';
import { TheHiddenDoor } from './TheHiddenDoor.ts';

/**
 * Chosen once when the module loads, as the host does not change while the app runs.
 */
const here = inAndroidHost
  ? {
      explainer:
        'The phone answers its own keys and a headset answers its own button, so both work at the same time and you can use whichever is in your hand.',
      device: { icon: PhoneIcon, title: 'This phone', subtitle: 'Its own buttons - volume, camera, search.' },
    }
  : {
      explainer:
        'A key works while this window is in front and you are not typing. The space bar works on the talk screen only.',
      device: {
        icon: KeyboardIcon,
        title: 'This keyboard',
        subtitle: 'Letters, digits, F1 to F12, the space bar.',
      },
    };

/**
 * Endings of text keys: 'headsetTap' becomes 'hotkeys.headsetTap'. They stay literal types through
 * the const assertion, and their order is the order on the page.
 */
const headsetLines = ['headsetTap', 'headsetSos', 'headsetWhen', 'headsetMultiTap'] as const;

/** Every way to talk or to call for help without touching the screen. */
export function SettingsHotkeysPage() {
  const settings = useSettings();
  // Either row can be missing. When both are, the explainer and the device heading go too, since
  // they would introduce nothing, while the headset section stays.
  const { talk, sos } = shownHotkeys(settings);
  const accessories = useValue(AccessoryControlService.instance.connectedDevices);
  // Kept in state so that one door lasts as long as the page is mounted. A door made in each
  // render would forget the earlier taps.
  const [door] = useState(() => new TheHiddenDoor());
  return (
    <SettingsScaffold title={t('settings.hotkeys')}>
      <SettingsList>
        {(talk || sos) && (
          <>
            <p className={styles.quiet}>{here.explainer}</p>
            <SectionHeading {...here.device} />
          </>
        )}
        {talk && hotkeyRow('ptt-hotkey', KeyboardIcon, t('settings.pttHotkey'), HotkeySetting.talk(settings))}
        {sos && hotkeyRow('sos-hotkey', SosIcon, t('settings.sosHotkey'), HotkeySetting.sos(settings))}

        <SectionHeading
          icon={HeadsetIcon}
          title={t('hotkeys.headsetTitle')}
          subtitle={t(inAndroidHost ? 'hotkeys.headsetNote' : 'hotkeys.headsetInABrowser')}
          testId="hotkeys-headset-heading"
          onTap={() => knock(door)}
        />
        {inAndroidHost && (
          <>
            <Card className={styles.group}>
              {headsetLines.map((line) => (
                <p key={line} className={styles.quiet}>
                  {t(`hotkeys.${line}`)}
                </p>
              ))}
            </Card>
            <HeadsetMicSwitch />
          </>
        )}
        {accessories.map((name) => (
          <p key={name} className={styles.quiet}>{`• ${name}`}</p>
        ))}
      </SettingsList>
    </SettingsScaffold>
  );
}

/**
 * A plain function that returns a tile, not a component. The subtitle puts the switch before the
 * key: a hotkey that is off reads 'Off' even with a key stored, and one that is on without a key
 * reads 'None'. The path must match a page under /settings/.
 */
const hotkeyRow = (path: string, icon: Glyph, title: string, hotkey: HotkeySetting) => (
  <SettingsNavTile
    icon={icon}
    title={title}
    subtitle={hotkey.isEnabled ? hotkey.name : 'Off'}
    onTap={() => Pages.goTo(`/settings/${path}`)}
  />
);

function SectionHeading(props: {
  icon: Glyph;
  title: string;
  subtitle: string;
  testId?: string;
  onTap?: () => void;
}) {
  // Renamed with a capital because JSX takes a lowercase tag for an HTML element.
  const { icon: Icon, title, subtitle, testId, onTap } = props;
  return (
    <div className={`${styles.signed} ${styles.heading}`} data-testid={testId} onPointerUp={onTap}>
      <Icon aria-hidden="true" />
      <div>
        <h2 className={styles.title}>{title}</h2>
        <p className={styles.quiet}>{subtitle}</p>
      </div>
    </div>
  );
}

/**
 * One key for both showing and taking back the hint, so the two calls mean the same toast.
 */
const doorHint = 'hidden-door';

/**
 * Null means this tap calls for no reaction. Zero opens the check page, and any other number is
 * shown in a brief hint: 2 gives the hint with n = 2.
 */
function knock(door: TheHiddenDoor): void {
  const left = door.tap();
  if (left === null) return;
  const toasts = AppNotifications.instance;
  // Done before the branch, so an earlier hint neither stays over the page that opens nor stands
  // beside the next one.
  toasts.takeBack(doorHint);
  if (left === 0) void Pages.goTo('/settings/headset-check');
  else toasts.show(t('livedebug.door', { n: left }), { dedupeKey: doorHint, duration: 900 });
}
