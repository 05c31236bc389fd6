import { defaultShakeSettings } from '../keys/shake/ShakeSettings.ts';
import { ShakeSettingsBus } from '../keys/shake/ShakeSettingsBus.ts';
import { getIt } from '../services.ts';
import { TtsService } from '../speech/TtsService.ts';
import { AudioRouteController } from '../voice/AudioRouteController.ts';
import { HotkeySetting } from './keys/HotkeySetting.ts';
import type { SettingsController } from './SettingsController.ts';
import { type SoundSwitch, soundSwitches } from './soundSwitches.ts';

const sounds = Object.keys(soundSwitches) as SoundSwitch[];

/**
 * Puts every setting back to what a first start has, and tells the code that runs by it. Only the talk key is none. What
 * was learned about the device stays.
 */
export function resetToDefaults(settings: SettingsController): Promise<void> {
  const { store } = settings;
  settings.toggleReceiveWhisper(true);
  // The server's answer may take long, and is told by itself when it is no.
  void settings.toggleCallsWhileOnAChannel(true);
  return settings.change(
    Promise.all([
      // Past the setters, which would play the tones.
      store.removeKeys([...sounds, 'sound_message', 'call_ringtone', 'call_ringback', 'sos_timer']),
      store.removeKey('sound_output_device'),
      AudioRouteController.instance.takeUpTheOutput(),
      getIt.get(TtsService).settings.reset(),
      HotkeySetting.talk(settings).reset(),
      HotkeySetting.sos(settings).reset(),
      ShakeSettingsBus.updateFromFields(defaultShakeSettings),
      settings.setSoundToConnectedAccessory(true),
      settings.setThemeMode('dark'),
    ]),
  );
}
