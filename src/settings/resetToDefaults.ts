import { defaultShakeSettings } from '../keys/shake/ShakeSettings.ts';
import { ShakeSettingsBus } from '../keys/shake/ShakeSettingsBus.ts';
import { chatScopes } from '../messages/ChatScope.ts';
import { getIt } from '../services.ts';
import { TtsService } from '../speech/TtsService.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { AudioPlayerHelper } from '../ui/sounds/AudioPlayerHelper.ts';
import { HotkeySetting } from './keys/HotkeySetting.ts';
import type { SettingsController } from './SettingsController.ts';
import { type SoundSwitch, soundSwitches } from './soundSwitches.ts';

/** Puts every setting back, and tells the code that runs by it. What was learned about the device stays. */
export function resetToDefaults(settings: SettingsController): Promise<void> {
  const { store } = settings;
  // The server's answer may take long, and is told by itself when it is no.
  void settings.toggleCallsWhileOnAChannel(true);
  return settings.change(
    Promise.all([
      resetSounds(store),
      resetReadingAloud(store),
      HotkeySetting.talk(settings).reset(),
      HotkeySetting.sos(settings).reset(),
      ShakeSettingsBus.updateFromFields(defaultShakeSettings),
      store.setStringValue('sos_timer', '5'),
      store.setBoolValue('BackgroundService', true),
      settings.setSoundToConnectedAccessory(true),
      settings.toggleReceiveWhisper(true),
      settings.setThemeMode('dark'),
    ]),
  );
}

/** Past the setters, which would play the tones. */
function resetSounds(store: SharedPrefsStorageService): Promise<unknown> {
  return Promise.all([
    ...[...(Object.keys(soundSwitches) as SoundSwitch[]), 'sound_message' as const].map((key) =>
      store.setBoolValue(key, true),
    ),
    store.setStringValue('call_ringtone', AudioPlayerHelper.normalizedCallRingtone()),
    store.setStringValue('call_ringback', AudioPlayerHelper.normalizedCallRingback()),
  ]);
}

function resetReadingAloud(store: SharedPrefsStorageService): Promise<unknown> {
  const speech = getIt.get(TtsService).settings;
  return Promise.all([
    store.removeKey('tts_language'),
    speech.setEnabled(true),
    ...chatScopes.map((scope) => speech.setAutoplay(scope, true)),
    speech.setSayWhoSentIt(true),
    speech.setMessageFilter('everyMessage'),
    speech.setNoticesEnabled(true),
    speech.setOperatorAlertsEnabled(true),
    speech.setRepeatCount(1),
    speech.setRepeatIntervalSeconds(8),
    speech.setDuckChannelAudio(false),
    speech.setTemporaryMute(null),
  ]);
}
