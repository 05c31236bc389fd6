/*
 * Lists the settings in groups, with a few switches on the page itself and rows that lead to pages
 * of their own. The settings and the feature policy come from one store, and the policy decides
 * which rows appear. While the page is in front, a poll fetches from the server into that store,
 * so that switches moved on another device catch up. The connected system is followed separately,
 * for the subtitle of its row.
 */
import { useEffect } from 'react';
import MessageIcon from '~icons/material-symbols/chat-outline-rounded';
import MoonIcon from '~icons/material-symbols/dark-mode-outline-rounded';
import BoardIcon from '~icons/material-symbols/developer-board-outline-rounded';
import SafetyIcon from '~icons/material-symbols/health-and-safety-outline-rounded';
import HubIcon from '~icons/material-symbols/hub-outline-rounded';
import InfoIcon from '~icons/material-symbols/info-outline-rounded';
import KeyboardIcon from '~icons/material-symbols/keyboard-outline-rounded';
import SunIcon from '~icons/material-symbols/light-mode-outline-rounded';
import CallIcon from '~icons/material-symbols/phone-in-talk-outline-rounded';
import VoiceIcon from '~icons/material-symbols/record-voice-over-outline-rounded';
import ResetIcon from '~icons/material-symbols/restart-alt-rounded';
import ShieldIcon from '~icons/material-symbols/shield-outline-rounded';
import SpeechIcon from '~icons/material-symbols/text-to-speech-rounded';
import CheckIcon from '~icons/material-symbols/troubleshoot-rounded';
import ShakeIcon from '~icons/material-symbols/vibration-rounded';
import SpeakerIcon from '~icons/material-symbols/volume-up-outline-rounded';
import { CustomerFeaturePolicySnapshot } from '../../account/rights/CustomerFeaturePolicySnapshot.ts';
import { RestrictionNotice } from '../../account/rights/RestrictionNotice.tsx';
import { inAndroidHost } from '../../host/inAndroidHost.ts';
import { SteadyPoll } from '../../network/SteadyPoll.ts';
import { CustomerMembersService } from '../../people/CustomerMembersService.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { IconButton } from '../../ui/controls/IconButton.tsx';
import type { Glyph } from '../../ui/elements/symbolInstead.tsx';
import { Pages } from '../../ui/pages/Pages.ts';
import { useIsInFront } from '../../ui/pages/thisPage.ts';
import { SettingsGroupLabel, SettingsList } from '../../ui/settingsKit/SettingsList.tsx';
import { SettingsScaffold } from '../../ui/settingsKit/SettingsScaffold.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { connectedAppsSubtitle } from '../connected/connectionWords.ts';
import { useConnectedSystem } from '../connected/useConnectedSystem.ts';
import { shownHotkeys } from '../keys/shownHotkeys.ts';
import { SettingsNavTile, SettingsSwitchTile } from '../SettingsTile.tsx';
import { useSettings } from '../useSettings.ts';
import { confirmReset } from './confirmReset.ts';
import { KeptVideosTile } from './KeptVideosTile.tsx';

/**
 * The interval that the poll gets. It runs just while the page is in front.
 */
const looksEvery = 20_000;

/**
 * A row that leads to a page below /settings: the path "sounds" opens /settings/sounds. The path
 * has to match a route of the app. This is a plain function and not a component, so it must not
 * use hooks.
 */
const row = (path: string, icon: Glyph, title: string, subtitle: string) => (
  <SettingsNavTile
    icon={icon}
    title={title}
    subtitle={subtitle}
    onTap={() => Pages.goTo(`/settings/${path}`)}
  />
);

/** Two of the switches may be moved on another device, also while somebody looks at them here. */
function useChoicesOfOtherDevices(store: SharedPrefsStorageService): void {
  const isLookedAt = useIsInFront();
  useEffect(() => {
    // Returning here leaves no poll behind for a page that is covered by another. When the page
    // comes back to the front, the effect runs again and a new poll starts.
    if (!isLookedAt) return;
    // What fetch gives back is not used on this page. The service gets the same store that the
    // settings are read from, which is the one link between the two.
    const round = () => new CustomerMembersService(store).fetch();
    // Asking for a round at the start matters after a return to the page: the switches need not
    // wait a whole interval for what was changed meanwhile.
    const poll = new SteadyPoll({ every: looksEvery, round, atStart: true });
    poll.start();
    // Runs when the page leaves the front, goes away or gets another store, so two polls never run
    // side by side.
    return () => poll.stop();
  }, [store, isLookedAt]);
}

/** Every setting, or the way to it. What the organisation has switched off has no row. */
export function SettingsPage() {
  const settings = useSettings();
  const system = useConnectedSystem();
  // Built anew on each render from what the store holds, so a policy that has changed shows with
  // the next render.
  const policy = CustomerFeaturePolicySnapshot.fromPrefs(settings.store);
  useChoicesOfOtherDevices(settings.store);
  const isDark = settings.themeMode === 'dark';
  // In a browser the row for keys needs at least one of the two, talk or SOS. In the Android host
  // it is there even with neither.
  const hotkeys = shownHotkeys(settings);
  // Its page also has the headset's microphone.
  const hasKeys = inAndroidHost || hotkeys.talk || hotkeys.sos;
  const hotkeysSubtitle = inAndroidHost ? t('settings.hotkeysSubtitle') : 'Keys on this keyboard';
  // Asked through forHelp, unlike the other rights. A config without any flags still leaves the
  // SOS row in place, while `sos: false` takes it away. The answer also picks the subtitle of the
  // shake row, which itself stays in both cases.
  const canCall = policy.forHelp.allows('sos');
  // Prepared messages need somewhere to be sent. With channelChat off and privateChat on, the
  // group is still shown; with both off it goes, even if preparedMessages is allowed.
  const hasChat = policy.allows('channelChat') || policy.allows('privateChat');
  // Whisper, speech and prepared messages depend on the policy, safety on the right to an SOS, and
  // the keys on the device. The heading of the messages group is inside its condition, because its
  // one row may be missing. The other groups have at least one row without a condition, so their
  // headings never stand over nothing.
  return (
    <SettingsScaffold
      title={t('settings.title')}
      actions={
        <IconButton label={t('settings.reset')} icon={<ResetIcon />} onClick={() => confirmReset(settings)} />
      }
    >
      <SettingsList>
        <RestrictionNotice />
        <SettingsGroupLabel>{t('settings.groupAppearance')}</SettingsGroupLabel>
        <SettingsSwitchTile
          icon={isDark ? MoonIcon : SunIcon}
          title={t('settings.darkMode')}
          subtitle={t(isDark ? 'settings.darkModeOn' : 'settings.darkModeOff')}
          value={isDark}
          onChange={(isOn) => settings.setThemeMode(isOn ? 'dark' : 'light')}
        />

        <SettingsGroupLabel>{t('settings.groupVoice')}</SettingsGroupLabel>
        {policy.allows('whisper') && (
          <SettingsSwitchTile
            icon={VoiceIcon}
            title={t('settings.whisper')}
            subtitle={t('settings.whisperSubtitle')}
            value={settings.receiveWhisper}
            onChange={(isOn) => settings.toggleReceiveWhisper(isOn)}
          />
        )}
        <SettingsSwitchTile
          icon={CallIcon}
          title={t('settings.callsOnChannel')}
          subtitle={t(
            settings.callsWaitForTheServer
              ? 'settings.callsOnChannelWaits'
              : 'settings.callsOnChannelSubtitle',
          )}
          value={settings.callsWhileOnAChannel}
          onChange={(isOn) => settings.toggleCallsWhileOnAChannel(isOn)}
        />
        {row('sounds', SpeakerIcon, t('settings.sounds'), t('settings.soundsSubtitle'))}
        {policy.allows('textToSpeech') &&
          row('tts', SpeechIcon, t('settings.tts'), t('settings.ttsSubtitle'))}
        {hasKeys && row('hotkeys', KeyboardIcon, t('settings.hotkeys'), hotkeysSubtitle)}

        <SettingsGroupLabel>{t('settings.groupSafety')}</SettingsGroupLabel>
        {row('privacy', ShieldIcon, t('settings.privacy'), t('settings.privacySubtitle'))}
        <KeptVideosTile />
        {canCall && row('safety', SafetyIcon, t('settings.safety'), t('settings.safetySubtitle'))}
        {/* Also without an SOS: a shake then asks for help in a chat. */}
        {row(
          'shake',
          ShakeIcon,
          t('settings.shake'),
          t(canCall ? 'settings.shakeSubtitle' : 'settings.shakeForAChat'),
        )}

        <SettingsGroupLabel>{t('settings.groupConnectedApps')}</SettingsGroupLabel>
        {row('connected-apps', HubIcon, t('settings.connectedApps'), connectedAppsSubtitle(system))}
        {row('external-modules', BoardIcon, t('settings.externalModules'), t('settings.externalModulesSub'))}

        {policy.allows('preparedMessages') && hasChat && (
          <>
            <SettingsGroupLabel>{t('settings.groupMessages')}</SettingsGroupLabel>
            {row(
              'prepared-messages',
              MessageIcon,
              t('settings.preparedMessages'),
              t('settings.preparedMessagesSubtitle'),
            )}
          </>
        )}

        <SettingsGroupLabel>{t('settings.groupDiagnostics')}</SettingsGroupLabel>
        {row('headset-check', CheckIcon, t('settings.liveDebugging'), t('settings.liveDebuggingSubtitle'))}

        <SettingsGroupLabel>{t('settings.groupAbout')}</SettingsGroupLabel>
        {row('about', InfoIcon, t('settings.about'), t('settings.aboutSubtitle'))}
      </SettingsList>
    </SettingsScaffold>
  );
}
