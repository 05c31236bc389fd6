/*
 * Offers a button for each phone settings screen that this phone is taken to have. A press asks
 * the Android side to open the screen, and a warning appears if that doesn't work.
 */
import LeaveIcon from '~icons/material-symbols/open-in-new-rounded';
import { liveDebugChannel, type PhoneSettingsScreen } from '../../host/channels/liveDebugChannel.ts';
import { Button } from '../../ui/controls/Button.tsx';
import { CardNote, SettingsCard } from '../../ui/settingsKit/SettingsCard.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';

const screens = [
  ['battery', 'livedebug.sBattery'],
  ['autostart', 'livedebug.sAutostart'],
  ['lock_screen', 'livedebug.sLockScreen'],
  ['full_screen', 'livedebug.sFullScreen'],
  ['app_info', 'livedebug.sAppInfo'],
] as const;

/** `available`: of the screens that only some phones have. */
export function PhoneSettingsCard({ available }: { available: readonly PhoneSettingsScreen[] }) {
  // Battery and app info are offered without asking. With `available` as ['autostart'] the card
  // shows battery, autostart and app info, in the order of `screens`; with an empty list, as
  // before the page has read the phone, just battery and app info.
  const isThere = (screen: PhoneSettingsScreen) =>
    screen === 'battery' || screen === 'app_info' || available.includes(screen);
  return (
    <SettingsCard title={t('livedebug.settingsTitle')}>
      <CardNote>{t('livedebug.settingsNote')}</CardNote>
      {screens
        .filter(([screen]) => isThere(screen))
        .map(([screen, name]) => (
          <Button
            key={screen}
            kind="outlined"
            icon={<LeaveIcon />}
            data-testid={`headset-check-settings-${screen}`}
            onClick={() => open(screen)}
          >
            {t(name)}
          </Button>
        ))}
    </SettingsCard>
  );
}

/**
 * Within this module the name hides the browser's own window.open.
 */
async function open(screen: PhoneSettingsScreen): Promise<void> {
  if (await liveDebugChannel.openSettings(screen)) return;
  AppNotifications.instance.show(t('livedebug.sNotAvailable'), { type: 'warning' });
}
