/*
 * Opens the device's speech screens and, after an install, checks whether the voice has arrived.
 * If a screen can't be opened, a toast says where to look by hand.
 */
import VoiceIcon from '~icons/material-symbols/record-voice-over-outline-rounded';
import { speechSettingsChannel } from '../../host/channels/speechSettingsChannel.ts';
import { untilTheAppComesBack } from '../../host/untilTheAppComesBack.ts';
import { spokenLanguageName } from '../../speech/engine/SpokenLanguage.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import type { LanguageChoice } from './LanguageChoice.ts';

const toasts = AppNotifications.instance;

/** Leads to where the missing voice is added, and takes it up when the person is back. */
export async function installVoices(choice: LanguageChoice): Promise<void> {
  // Read before the first wait, because the help can be dismissed or replaced while the person is
  // away.
  const needsDownload = choice.state.value.help?.state === 'needsDownload';
  // The general speech settings are the fallback when the installer doesn't open, and the first
  // stop when there is nothing known to download.
  const opened =
    (needsDownload && (await speechSettingsChannel.openVoiceInstaller())) ||
    (await speechSettingsChannel.openSettings());
  if (!opened) {
    toasts.info('Open your device settings and search for speech.');
    return;
  }
  await untilTheAppComesBack();
  const ready = await choice.refresh();
  // Asked after the refresh, as the person may leave the page during it. The state has subscribers
  // while the page shows it, so without any the toast is left out, though the language may still
  // have been taken up.
  const isStillShown = choice.state.observed;
  if (ready && isStillShown) {
    toasts.show(`${spokenLanguageName(ready)} is ready.`, { type: 'success', icon: VoiceIcon });
  }
}

export async function openPhoneVoices(): Promise<void> {
  if (await speechSettingsChannel.openSettings()) return;
  toasts.info('Open Android Settings and search for TTS output.');
}
